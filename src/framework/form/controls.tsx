import type { ComponentType } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { isYes, writeFlagLike } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { keyOf } from '@/core/keys';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import { isAmountField } from '@/framework/records/amountCurrency';
import { NuvAccordion } from '@/ui/accordion/NuvAccordion';
import { finishEditing } from '@/ui/fields/editing';
import type { FieldAction, FieldProps } from '@/ui/fields/Field';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvDatePicker, NuvTimePicker } from '@/ui/fields/NuvDatePicker';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvNumberInput, NuvTextInput, type TextKind } from '@/ui/fields/NuvTextInput';
import { lookupsBefore, UNRESOLVED_CODE } from '@/ui/lookup/lookup';
import { NuvImageField } from '@/ui/lookup/NuvImageField';
import { NuvKeyEdit } from '@/ui/lookup/NuvKeyEdit';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { NuvMultiLookup } from '@/ui/lookup/NuvMultiLookup';
import { NuvCoordinate } from '@/ui/map/NuvCoordinate';
import { iconOfServer } from '@/utils/images/icons';
import type { FormModel } from './formModel';
import {
  branchOrWarehouseName,
  choicesOf,
  decimalsOfField,
  type FieldDefinition,
  isQuantityField,
  numberSeriesOf,
  valueName,
} from './template';

/** What every control is given. A lookup calls `onDone` with the whole row that the user has chosen. */
export interface ControlProps extends Omit<FieldProps<any>, 'onChange' | 'onDone'> {
  field: FieldDefinition;
  form: FormModel;
  order: number;
  onChange: (value: any) => void;
  onDone: (value?: any, row?: any) => void;
}

const TAXPAYER_NUMBERS = ['tckimliknotnb', 'verginumarasitnb', 'tnb'];

/** Returns what kind of text a field takes, which decides on its keyboard and checks. */
function textKindOf({ fieldname, widgettype, extrawidgettype: extra }: FieldDefinition): TextKind {
  if (widgettype === 'note' || widgettype === 'txe') return 'note';
  if (widgettype === 'telefon' || extra === 'phone') return 'phone';
  if (extra === 'numeric' || TAXPAYER_NUMBERS.includes(extra ?? '')) return 'digits';
  // The server doesn't mark all e-mail fields, and other texts are written in capitals.
  return extra === 'email' || /e-?(posta|mail)\d?$/i.test(fieldname) ? 'email' : 'text';
}

/**
 * Creates a button beside a field that opens the device's phone app with this number, or its mail app with this
 * address, without a question. If the device has none, the user is told. It also works in a locked field.
 */
const createContactButton = (kind: 'phone' | 'email', text: string): FieldAction => ({
  icon: kind === 'phone' ? 'phone' : 'mail',
  label: kind === 'phone' ? 'Ara' : 'E-posta gönder',
  worksWhenReadOnly: true,
  onPress: () => void zxcommon.getPhoneSmsMail(kind, text),
});

/**
 * Creates the field's extra button. Pressing it first takes over the typed text, then emits 'press:<value name>' for
 * the form's rules.
 */
const createRuleButton = (field: FieldDefinition, form: FormModel): FieldAction => ({
  icon: 'sync',
  label: field.press!,
  onPress: () => finishEditing(() => form.emit(`press:${valueName(field.fieldname)}`)),
});

function TextControl({ field, ...p }: ControlProps) {
  const kind = textKindOf(field);
  const contactKind = kind === 'phone' || kind === 'email' ? kind : undefined;
  const text = String(p.value ?? '');
  return (
    <NuvTextInput
      {...p}
      value={text}
      kind={kind}
      upper={field.autoCapitalize === 'none' ? false : undefined}
      maxLength={p.testID === 'tckimlikno' ? 11 : Number(field.minMaxlen ?? field.maxlen) || undefined}
      actions={[
        ...(contactKind && text ? [createContactButton(contactKind, text)] : []),
        ...(field.press ? [createRuleButton(field, p.form)] : []),
      ]}
    />
  );
}

/**
 * Returns a function for each later discount field that is shown and not locked, in order. Each sets a value there as
 * if the user had typed it, so that "5+3", typed in this field, fills the next one, too. Undefined if this field isn't
 * a discount, [] if it is the last.
 */
function settersOfLaterDiscounts(
  { fieldname }: FieldDefinition,
  form: FormModel,
): ((value: string) => void)[] | undefined {
  const [, name = '', number] = /^(.*indirim)(\d)$/.exec(fieldname) ?? [];
  if (!number) return undefined;
  return form.shownFields
    .filter(one => one.fieldname.startsWith(name) && /^\d$/.test(one.fieldname.slice(name.length)))
    .filter(one => one.fieldname > fieldname && !one.readonly)
    .map(one => (value: string) => {
      form.setWhileTyping(one.fieldname, value);
      form.leaveField(one.fieldname);
    });
}

function NumberControl({ field, ...p }: ControlProps) {
  const Input = isQuantityField(field) ? NuvQuantityInput : NuvNumberInput;
  return (
    <Input
      {...p}
      unit={field.unit}
      isMoney={isAmountField(valueName(field.fieldname))}
      {...decimalsOfField(field)}
      limit={Number(field.limit) || undefined}
      onFurtherNumbers={settersOfLaterDiscounts(field, p.form)}
      maxLength={Number(field.minMaxlen) || undefined}
    />
  );
}

/**
 * Returns those props of a lookup control that the template's field decides: the list in which the user picks, its
 * filter, and which field of the picked row is shown (`_key` if the template names none). Fetches nothing.
 */
export const lookupPropsOf = (field: FieldDefinition) => ({
  targetscreenid: field.targetscreenid ?? '',
  targetresultkey: field.targetresultkey ?? '_key',
  infofields: field.infofields,
  filter: field.filter,
  optional_parameters: field.optional_parameters,
  optional_delete: field.optional_delete,
  codeIsKey: valueName(field.fieldname) === 'kdvtevkifatkodu',
});

const LookupControl = ({ field, ...p }: ControlProps) => (
  <NuvLookup
    {...p}
    {...lookupPropsOf(field)}
    resolveFilter={
      field.filter &&
      (async at => {
        await Promise.allSettled(lookupsBefore(at));
        return p.form.observableField(field.fieldname).get().field.filter;
      })
    }
    isBeingFilled={useObservable(p.form.lookupsBeingFilled, names =>
      names.includes(valueName(field.fieldname)),
    )}
    autoFocus={field.autoFocus}
    pendingLookup={() => p.form.pendingLookup(field.fieldname)}
    onPendingLookupChange={pendingLookup => p.form.setPendingLookup(field.fieldname, pendingLookup)}
    onUnresolved={typed => p.onProblemChange?.(typed && UNRESOLVED_CODE)}
  />
);

const MultiLookupControl = ({ field, ...p }: ControlProps) => (
  <NuvMultiLookup {...p} {...lookupPropsOf(field)} />
);

const ComboControl = ({ field, ...p }: ControlProps) => (
  <NuvCombo
    {...p}
    reportsSameChoice
    value={keyOf(p.value)}
    options={choicesOf(field)}
    unlistedText={branchOrWarehouseName(p.value)}
  />
);

const MultiComboControl = ({ field, ...p }: ControlProps) => (
  <NuvAccordion
    {...p}
    value={Array.isArray(p.value) ? p.value.map(keyOf) : []}
    widgetinit={field.widgetinit}
  />
);

const DateControl = ({ field, ...p }: ControlProps) => (
  <NuvDatePicker {...p} clearable={!isYes(field.optional_delete)} onlyPast={p.testID === 'dogumtarihi'} />
);

const TimeControl = ({ field, ...p }: ControlProps) => (
  <NuvTimePicker {...p} clearable={!isYes(field.optional_delete)} />
);

const CheckControl = ({ field: _, ...p }: ControlProps) => {
  /** Returns on or off in the form in which this record stores it. */
  const toStoredFlag = (on: boolean) => writeFlagLike(p.value, on);
  return (
    <NuvSwitch
      {...p}
      value={isYes(p.value)}
      style={styles.check}
      onChange={on => p.onChange(toStoredFlag(on))}
      onDone={() => p.onDone()}
    />
  );
};

/**
 * Shows the field of a record's number. New records and copies fetch one when they are opened; stored records keep
 * theirs.
 */
const KeyEditControl = ({ field, form, ...p }: ControlProps) => (
  <NuvKeyEdit
    {...p}
    onAutomaticNumber={number => form.setAsForm(field.fieldname, number)}
    widgetUpdate={field.widgetUpdate !== false}
    getDataOnStart={(form.isNew || form.isCopy) && field.getDataOnStart !== false}
    maxLength={Number(field.maxlen) || undefined}
    series={numberSeriesOf(field)}
  />
);

function CoordinateControl({ field, form, ...p }: ControlProps) {
  const { fieldname_x: x = '', fieldname_y: y = '' } = field;
  return (
    <NuvCoordinate
      {...p}
      value={p.value ?? { x: null, y: null }}
      onChange={next => {
        form.setWhileTyping(x, next.x);
        form.setWhileTyping(y, next.y);
      }}
      onDone={() => {
        form.leaveField(x);
        form.leaveField(y);
      }}
    />
  );
}

const ButtonControl = ({ field, form, ...p }: ControlProps) => (
  <NuvImageField
    {...p}
    readonly={p.readonly && !field.views}
    icon={iconOfServer(field.icon)}
    callbackMessage={field.callbackMessage!}
    onPress={message => form.emit(`press:${message}`)}
  />
);

/** Tells the user that the app can't show this field, such as a new kind from a newer server. */
const UnknownControl = ({ label }: ControlProps) => (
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
  keyedit: KeyEditControl,
  lookup: LookupControl,
  mlookup: MultiLookupControl,
  combo: ComboControl,
  mcombo: MultiComboControl,
  date: DateControl,
  datetime: DateControl,
  time: TimeControl,
  check: CheckControl,
  coordinate: CoordinateControl,
  callbackwidget: ButtonControl,
};

/** Returns the control that draws a field; for unknown kinds one that says so. */
export const controlOf = (field: FieldDefinition): ComponentType<ControlProps> =>
  controls[field.widgettype] ?? UnknownControl;

const styles = StyleSheet.create({
  check: { marginBottom: 12 },
  label: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK, fontWeight: '600' },
  unknown: { color: colors.TEXTERROR, fontSize: fonts.FONTSIZETEXT, marginBottom: 12 },
});
