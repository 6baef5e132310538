/*
 * Draws the lines of one tab from the form's observable line list and turns the user's gestures
 * into form actions. Each line's values pass through `toCardValues` before they are shown, so the
 * card, the line's description and the designer agree on what is hidden. Opening and adding go to
 * `editLine` and `addLine` unless the tab names its own action, which is emitted on the form as a
 * `press:` event. Removal changes the line list directly and then marks the field as changed. One
 * `locked` flag governs adding, removing and most of the tab's own menu entries.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { appServices, confirmRemoval } from '@/framework/appServices';
import { currencyInForm } from '@/framework/records/amountCurrency';
import { titleOfRow } from '@/framework/rows/cellText';
import { defaultDetailDesign, type RowDesign } from '@/framework/rows/rowDesign';
import { MoreButton } from '@/ui/buttons/MoreButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { VirtualList } from '@/ui/page/VirtualList';
import { DesignedRow } from '../rows/DesignedRow';
import type { FormModel } from './formModel';
import { addLine, editLine } from './formSteps';
import { cardColumns, cardFieldName, useCardDesign } from './lineCards';
import { isStoredOrCopied, type Line } from './lineList';
import { chooseLineAction } from './lineMenu';
import { lineTitle } from './lineTitle';
import type { Page } from './template';
import type { LinesTab, Values } from './types';

/**
 * Returns the layout of a tab's cards for users without their own: the tab's `card`, else the fields that the server
 * marks as shown.
 */
function standardDesign(tab: LinesTab, page: Page): RowDesign {
  // A `card` that is an array holds only field names and still has to be made into a design; any
  // other is a finished design.
  if (tab.card && !Array.isArray(tab.card)) return tab.card;
  // Only a missing `card` falls back to the page's fields. An empty array counts as given and
  // yields a design made from no names.
  return defaultDetailDesign(tab.card ?? page.alanlar.filter(field => isYes(field.show)).map(cardFieldName));
}

/**
 * Shows the lines of a tab as cards: a tap opens a line or runs the tab's `tapAction`, a long press opens its menu. The
 * button below adds a line.
 */
export function LineTab({ form, tab, page }: { form: FormModel; tab: LinesTab; page: Page }) {
  const lines = useObservable(form.lineList(tab.linesField).observableLines);
  const viewOnly = useObservable(form.isReadOnly);
  const columns = cardColumns(page, tab.choiceTexts);
  const { types, fieldNames } = columns;
  const [design, openDesigner] = useCardDesign(
    form,
    form.def.code + tab.linesField,
    standardDesign(tab, page),
    columns,
  );
  // Either reason is enough: the whole form is view-only, or just its lines are locked.
  const locked = viewOnly || form.linesLocked;
  // Of lines that only the server's template knows no removal would be sent.
  const mayRemove = !locked && !!form.linesTab(tab.linesField);
  const title = lineTitle(page.pagename);
  const hiddenNames = form.hiddenLineFields(tab.linesField);
  // `toCardValues` spreads these blanks last, so they win over both the line's values and
  // `cardTexts`. A hidden `fiyat`, for instance, becomes `{ fiyat: '' }`, and the line itself
  // keeps its value.
  const hiddenAsEmpty = Object.fromEntries(hiddenNames.map(name => [name, '']));
  // What the user has entered himself he always sees.
  const toCardValues = (values: Values) => ({
    ...values,
    ...tab.cardTexts?.(values),
    ...((tab.isComputed || isStoredOrCopied(values)) && hiddenAsEmpty),
  });
  // A tab that says nothing allows adding. A function is asked again at each render, so its answer
  // can follow the form; `locked` still overrules a yes.
  const mayAdd = typeof tab.mayAdd === 'function' ? tab.mayAdd(form) : (tab.mayAdd ?? true);

  // With the title “Not” and a row titled “Eski” this gives “Not: Eski”. An empty part is dropped
  // together with its colon.
  const describeLine = (line: Line) =>
    [title, titleOfRow(design, toCardValues(line.values), types, { isFormLine: true })]
      .filter(Boolean)
      .join(': ');

  // The tab's objection comes before the question, so the user isn't asked to confirm a removal
  // that would then be refused.
  async function confirmAndRemove(line: Line, index: number) {
    const refusal = tab.findRemovalProblem?.(index, line.values, form);
    // A text refuses and is shown as a warning, `true` refuses silently, and any falsy answer lets
    // the removal go on.
    if (refusal) return void (refusal !== true && appServices.showMessage(refusal, 'Warning'));
    if (!(await confirmRemoval(appServices, describeLine(line)))) return;
    // Removes by id, not by `index`, which may be out of date if the list changed while the
    // question was open.
    form.lineList(tab.linesField).remove(line.id);
    form.markAsChanged(tab.linesField);
    if (tab.removedMessage) appServices.showMessage(tab.removedMessage, 'Warning');
  }

  function onTap(line: Line, index: number) {
    if (tab.tapAction) form.emit(`press:${tab.tapAction}`, line.values, index);
    else void editLine(appServices, form, tab.linesField, line.id);
  }

  function openMenu(line: Line, index: number) {
    // An entry has to pass both tests: on locked lines it needs `worksInViewMode`, and its
    // `isShown`, if there is one, must accept this line.
    const extraEntries = (tab.lineActions ?? []).filter(
      ({ worksInViewMode, isShown }) =>
        (worksInViewMode || !locked) && (!isShown || isShown(line.values, form)),
    );
    return chooseLineAction({
      title: describeLine(line),
      open: tab.lineForm ? () => editLine(appServices, form, tab.linesField, line.id) : undefined,
      isReadOnly: locked || tab.isLocked?.(line.values, form),
      extraEntries: extraEntries.map(({ key, text }) => ({
        key,
        text,
        // Handlers get the line's own values, not the card's, so fields blanked on the card are
        // still filled here.
        run: () => form.emit(`press:${key}`, line.values, index),
      })),
      remove: mayRemove ? () => confirmAndRemove(line, index) : undefined,
      openDesigner: () => openDesigner(toCardValues(line.values)),
    });
  }

  // `index` counts from 0 and the labels from 1. The design goes in as `extraData` because it can
  // change while `lines` stays the same.
  return (
    <View style={styles.tab}>
      <VirtualList
        data={lines}
        keyOf={line => String(line.id)}
        extraData={design}
        testID={page.pagename}
        style={styles.list}
        renderItem={(line, index) => (
          <View style={[styles.row, index % 2 === 1 && styles.odd]}>
            <Pressable
              role="button"
              accessibilityLabel={`${title} ${index + 1}`}
              onPress={() => onTap(line, index)}
              onLongPress={() => void openMenu(line, index)}
              style={({ pressed }) => [styles.line, pressed && styles.pressed]}
            >
              <DesignedRow
                widthTaken={44}
                design={design}
                row={toCardValues(line.values)}
                types={types}
                currencyOf={name => currencyInForm(fieldNames[name] ?? '', line.values, form.values)}
                isFormLine
              />
            </Pressable>
            <MoreButton rowName={`${title} ${index + 1}`} onPress={() => void openMenu(line, index)} />
          </View>
        )}
      />
      {lines.length ? null : <Text style={styles.none}>{translate._('Henüz satır yok.')}</Text>}
      {mayAdd && !locked && (tab.lineForm || tab.addAction) ? (
        <AddLineButton
          onPress={() =>
            tab.addAction
              ? form.emit(`press:${tab.addAction}`)
              : void addLine(appServices, form, tab.linesField)
          }
        />
      ) : null}
    </View>
  );
}

/**
 * The `testID` stays fixed while the visible text follows the language.
 */
export const AddLineButton = ({ onPress }: { onPress: () => void }) => (
  <NuvButton
    text={translate._('YENİ EKLE')}
    testID="YENİ EKLE"
    color={colors.BUTTONLIGHT}
    textColor={colors.BUTTONDARK}
    style={styles.add}
    onPress={onPress}
  />
);

/**
 * `odd` comes after `row` in the style array, so its background replaces the row's. Index 1, the
 * second card, is the first to get it.
 */
const styles = StyleSheet.create({
  tab: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  list: { flex: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    backgroundColor: '#dcecf5',
    borderBottomWidth: 1,
    borderColor: '#fff',
  },
  odd: { backgroundColor: '#fff5f5' },
  pressed: { opacity: 0.7 },
  line: { flex: 1, minHeight: 48, flexDirection: 'row', alignItems: 'center' },
  none: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
  add: { margin: 8, borderWidth: 1, borderColor: colors.BUTTONDARK },
});
