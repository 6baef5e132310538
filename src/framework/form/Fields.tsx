import {
  type ComponentRef,
  createContext,
  type RefObject,
  useContext,
  useEffect,
  useRef,
  useState,
} from 'react';
import { Platform, type ScrollView, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { keyOf } from '@/core/keys';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { ReadOnlyStyle } from '@/ui/fields/Field';
import { FieldChain } from '@/ui/fields/FieldChain';
import { findOption } from '@/ui/fields/options';
import { Columns } from '@/ui/page/columns';
import { controlOf } from './controls';
import type { FormModel } from './formModel';
import { hasQuickActions, openQuickActions } from './quickActions';
import { choicesOf, isEmptyValue, isMissingValue, valueName } from './template';
import { useForm } from './useForm';

/**
 * Makes a browser lay out and paint each field by itself, which is faster. The margins leave room for the frame of the
 * focused field.
 */
const rowInBrowser = Platform.select({
  web: { contain: 'content', marginHorizontal: -4, paddingHorizontal: 4, paddingTop: 2, marginTop: -2 },
}) as ViewStyle | undefined;

type ScrollViewRef = RefObject<ComponentRef<typeof ScrollView> | null>;

export const FieldScrollContext = createContext<ScrollViewRef | undefined>(undefined);

/**
 * Scrolls to the field as soon as `form.fieldToReveal` names it, also if its page is only opened for that. Returns the
 * ref that the field's view needs for it. Sets no focus.
 */
function useScrollToField(form: FormModel, name: string) {
  const box = useRef<ComponentRef<typeof View>>(null);
  const scroll = useContext(FieldScrollContext);
  useEffect(() => {
    const scrollIfTargeted = () => {
      const content = scroll?.current?.getInnerViewRef();
      if (form.fieldToReveal.get() !== name || !content) return;
      form.fieldToReveal.set(undefined);
      box.current?.measureLayout(content, (_x, y) => scroll?.current?.scrollTo({ y: Math.max(0, y - 120) }));
    };
    scrollIfTargeted();
    return form.fieldToReveal.watch(scrollIfTargeted);
  }, [form, name, scroll]);
  return box;
}

/**
 * Returns whether a view-only record leaves the field out because nothing is entered. 0 and an unticked check box count
 * as entered. A field with a control of the form's own (`def.controls`) is never left out.
 */
function isHiddenInReadView(form: FormModel, name: string): boolean {
  const { field, value } = form.observableField(name).get();
  if (form.def.controls?.[valueName(name)]) return false;
  switch (field.widgettype) {
    case 'callbackwidget':
      return !field.views;
    case 'combo':
      return !findOption(choicesOf(field), keyOf(value));
    case 'coordinate':
      return !Number(value?.x) || !Number(value?.y);
    default:
      return isEmptyValue(field.widgettype, value);
  }
}

/** Shows one field and writes what the user enters into the form. Only this row is drawn again while he types. */
function FieldRow({ form, name, order }: { form: FormModel; name: string; order: number }) {
  const { field, value } = useObservable(form.observableField(name));
  const marksMissing = useObservable(form.marksMissingFields);
  // Most dates are filled in by the form, so an empty one is easily taken for filled.
  const isMarked = marksMissing || (form.isNew && field.widgettype === 'date');
  const missing = isMarked && isMissingValue(field, value);
  const Control = form.def.controls?.[valueName(name)] ?? controlOf(field);
  const box = useScrollToField(form, name);
  return (
    <View ref={box} style={[styles.row, rowInBrowser]}>
      <Control
        field={field}
        form={form}
        order={order}
        label={field.title ?? ''}
        value={value}
        mandatory={isYes(field.mandatory)}
        error={missing ? 'Bu alanı doldurun.' : form.invalidReason(name)}
        readonly={field.readonly}
        labelAtLeft={!data.isDynamicViewDesignVertical}
        testID={valueName(name)}
        onLabelPress={
          hasQuickActions(field) ? () => void openQuickActions(appServices, form, field) : undefined
        }
        onChange={next => form.setWhileTyping(name, next)}
        onDone={(_, row) => form.leaveField(name, row)}
        onProblemChange={reason => form.setInvalidReason(name, reason)}
      />
    </View>
  );
}

/** Number of fields that are drawn at once; the others follow a moment later. More than fits on any screen. */
const FIRST_DRAWN = 20;

interface FieldsProps {
  form: FormModel;
  names: readonly string[];
  /** Shows the fields below each other, however wide the window is. */
  isSingleColumn?: boolean;
}

/** Shows the fields of one page: as inputs, or as plain texts if the form is view-only or all of them are locked. */
export function Fields(p: FieldsProps) {
  const { form, names } = p;
  const isLocked = (name: string) => form.observableField(name).get().field.readonly;
  // A page with nothing to enter, such as a document's totals, reads better as texts.
  const isReadOnly = () => form.isReadOnly.get() || (names.length > 0 && names.every(isLocked));
  return useObservable(form.revision, isReadOnly) ? <ReadView {...p} /> : <FieldRows {...p} />;
}

/** Shows fields below or beside each other, as the window allows. */
function FieldRows({ form, names, isSingleColumn }: FieldsProps) {
  const [drawsAll, setDrawsAll] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setDrawsAll(true));
    return () => clearTimeout(timer);
  }, []);
  return (
    <FieldChain>
      <Columns isWide={isSingleColumn ? false : undefined}>
        {(drawsAll ? names : names.slice(0, FIRST_DRAWN)).map((name, order) => (
          <FieldRow key={name} form={form} name={name} order={order} />
        ))}
      </Columns>
    </FieldChain>
  );
}

/**
 * Returns the whole names ("scf_fis.tarih") of the form's leading fields among `names`, the most important first; [] if
 * there are none. On the first page of a view-only record also those of the other pages.
 */
function leadingFieldNames(form: FormModel, names: readonly string[]): string[] {
  const pages = form.shownPages.get();
  const candidates =
    form.isReadOnly.get() && pages[0]?.fields[0] === names[0] ? pages.flatMap(page => page.fields) : names;
  return (form.def.leadingFields ?? []).flatMap(
    lead => candidates.find(name => valueName(name) === lead) ?? [],
  );
}

/**
 * Shows fields as plain texts, the leading ones first and larger. Empty fields are left out. A page of nothing but
 * numbers, such as a document's totals, has them right-aligned under one another.
 */
function ReadView({ form, names }: FieldsProps) {
  const [leading, others] = useForm(form, () => {
    const first = leadingFieldNames(form, names);
    const withoutHidden = (fieldNames: readonly string[]) =>
      fieldNames.filter(name => !isHiddenInReadView(form, name));
    return [withoutHidden(first), withoutHidden(names.filter(name => !first.includes(name)))] as const;
  });
  const isWaiting = useObservable(form.pendingCallCount) > 0;
  if (!leading.length && !others.length)
    return isWaiting ? null : <Text style={styles.blank}>{translate._('Bilgi girilmemiş.')}</Text>;
  const isSum = [...leading, ...names].every(
    name => form.observableField(name).get().field.widgettype === 'numeric',
  );
  return (
    <View style={isSum && styles.sum}>
      <ReadOnlyStyle value={isSum ? 'leadAmount' : 'lead'}>
        <FieldRows form={form} names={leading} isSingleColumn={isSum} />
      </ReadOnlyStyle>
      <ReadOnlyStyle value={isSum ? 'amount' : 'text'}>
        <FieldRows form={form} names={others} isSingleColumn={isSum} />
      </ReadOnlyStyle>
    </View>
  );
}

const styles = StyleSheet.create({
  // As high as the one beside it.
  row: { flexGrow: 1 },
  sum: { width: '100%', maxWidth: 480, alignSelf: 'flex-end' },
  blank: { padding: 24, fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK, textAlign: 'center' },
});
