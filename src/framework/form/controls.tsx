import type { ComponentType } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import type { FieldProps } from '@/ui/Field';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { NuvMultiLookup } from '@/ui/lookup/NuvMultiLookup';
import { NuvNumberInput, NuvTextInput, type TextKind } from '@/ui/NuvTextInput';
import type { FormModel } from './model';
import type { FieldDefinition } from './template';

/** What every control is given. The whole row comes along from lookups. */
export interface ControlProps extends Omit<FieldProps<any>, 'onChange' | 'onDone'> {
  field: FieldDefinition;
  form: FormModel;
  order: number;
  onChange: (value: any) => void;
  onDone: (value?: any, row?: any) => void;
}

const TAXPAYER = ['tckimliknotnb', 'verginumarasitnb', 'tnb'];

function kindOf({ widgettype, extrawidgettype: extra }: FieldDefinition): TextKind {
  if (widgettype === 'note' || widgettype === 'txe') return 'note';
  if (widgettype === 'telefon' || extra === 'phone') return 'phone';
  if (extra === 'numeric' || TAXPAYER.includes(extra)) return 'digits';
  return extra === 'email' ? 'email' : 'text';
}

function TextControl({ field, ...p }: ControlProps) {
  const kind = kindOf(field);
  const call = kind === 'phone' || kind === 'email' ? kind : undefined;
  const text = String(p.value ?? '');
  return (
    <NuvTextInput
      {...p}
      value={text}
      kind={kind}
      upper={field.autoCapitalize === 'none' ? false : undefined}
      maxLength={p.testID === 'tckimlikno' ? 11 : Number(field.minMaxlen ?? field.maxlen) || undefined}
      actions={
        call && text
          ? [
              {
                icon: call === 'phone' ? 'ico_phone_call' : 'ico_send_email',
                label: call === 'phone' ? 'Ara' : 'E-posta gönder',
                onPress: () => void zxcommon.getPhoneSmsMail(call, text),
              },
            ]
          : undefined
      }
    />
  );
}

const NumberControl = ({ field, ...p }: ControlProps) => (
  <NuvNumberInput
    {...p}
    decimals={field.precision === undefined ? undefined : Number(field.precision)}
    limit={Number(field.limit) || undefined}
    maxLength={Number(field.minMaxlen) || undefined}
  />
);

const targetOf = (field: FieldDefinition) => ({
  targetscreenid: field.targetscreenid ?? '',
  targetresultkey: field.targetresultkey ?? '_key',
  infofields: field.infofields,
  filter: field.filter,
  optional_parameters: field.optional_parameters,
  optional_delete: field.optional_delete,
});

const LookupControl = ({ field, ...p }: ControlProps) => (
  <NuvLookup {...p} {...targetOf(field)} codeIsKey={p.testID === 'kdvtevkifatkodu'} />
);

const MultiLookupControl = ({ field, ...p }: ControlProps) => (
  <NuvMultiLookup {...p} {...targetOf(field)} definition={field} />
);

/** The server can be newer than the app: what it can't draw must not vanish silently. */
const Unknown = ({ label }: ControlProps) => (
  <>
    <Text style={styles.label}>{translate._(label)}</Text>
    <Text style={styles.unknown}>{translate._('Tanımsız içerik, geliştiriciye başvurun.')}</Text>
  </>
);

const controls: Record<string, ComponentType<ControlProps>> = {
  text: TextControl,
  telefon: TextControl,
  note: TextControl,
  txe: TextControl,
  numeric: NumberControl,
  lookup: LookupControl,
  mlookup: MultiLookupControl,
};

export const controlOf = (field: FieldDefinition): ComponentType<ControlProps> =>
  controls[field.widgettype] ?? Unknown;

const styles = StyleSheet.create({
  label: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK, fontWeight: '600' },
  unknown: { color: colors.TEXTERROR, fontSize: fonts.FONTSIZETEXT, marginBottom: 12 },
});
