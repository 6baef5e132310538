/*
 * Lets the user work on those lines of a completion that belong to one group. `LineGroup` filters
 * them from the model's full list and draws a `LineRow` for each; the rows keep no copy of the
 * values. A typed quantity goes straight to `completion.lines`, while opening, adding and removing
 * first wait for a form or a confirmation and change the lines only after it. When the model's
 * `shown` changes, the group is filtered and drawn again.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { sameKey } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import type { OrderToCompleteLine } from '@/core/records/production';
import { translate } from '@/core/translate';
import { appServices, confirmRemoval } from '@/framework/appServices';
import { chooseLineAction } from '@/framework/form/lineMenu';
import type { SavedRecord } from '@/framework/form/loadedForm';
import { selectedEntry } from '@/framework/form/optionEntries';
import { MoreButton } from '@/ui/buttons/MoreButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { FieldChain } from '@/ui/fields/FieldChain';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { VirtualList } from '@/ui/page/VirtualList';
import { leadingNumber } from '../formula';
import { type CompletionLine, type LineGroupKind, lineKind } from './completionLines';
import type { OpenCompletion } from './openCompletion';

/** Returns code and name of a line's product. */
const productName = ({ values }: CompletionLine): string =>
  [values.stokkodu, values.stokaciklama].filter(Boolean).join(' ');

/** Returns the name of the selected unit, "" if there is none. */
const unitName = (units: unknown) => String(selectedEntry(units)?.[1] ?? '');

/** Shows the lines of one group with fields for the real quantities, and a button that adds a line. */
export function LineGroup({ completion, group }: { completion: OpenCompletion; group: LineGroupKind }) {
  // A group can cover several kinds, so a line is matched against `kinds`, while a new line is
  // opened with the single `group.kind`. The cast only widens the type, so that `includes` accepts
  // any text.
  const lines = useObservable(completion.lines.shown).filter(({ values }) =>
    (group.kinds as readonly string[]).includes(lineKind(values)),
  );

  /** Opens the form of a line, or of a new one, and takes over what the user has confirmed there. */
  async function editLine(line?: CompletionLine) {
    // Taken from the first line of the whole order and not of this group, so that a line added to
    // an empty group still gets its `_key_ure_is_emri`. It is undefined if the order has no lines
    // at all.
    const firstLine = completion.lines.shown.get()[0]?.values;
    const answer: SavedRecord | undefined = await completion.app.openScreen('Ure3201KalemiDetay', {
      mod: 'Modify',
      title: `${group.label} Kalemi`,
      data: line?.values ?? {},
      parameters: {
        kalemturu: group.kind,
        turu: completion.orderKind,
        comingIsEmriKey: firstLine?._key_ure_is_emri,
        dimensions: completion.dimensions,
      },
    });
    // Without an answer the user hasn't confirmed the form, and the lines stay untouched.
    // Otherwise an existing line is found by its `id` and not by its position, which may have
    // changed while the form was open.
    if (!answer) return;
    const values = answer.body as OrderToCompleteLine;
    if (line) completion.lines.replaceLine(line.id, values);
    else completion.lines.addLine(values);
  }

  /** Removes a line if the user confirms it. */
  async function removeLine(line: CompletionLine) {
    // Reached by a long press on the row as well as from its menu, so the question is asked here,
    // once for both ways.
    if (await confirmRemoval(appServices, productName(line))) completion.lines.removeLine(line.id);
  }

  /** Lets the user choose whether to open or to remove a line. */
  const openMenu = (line: CompletionLine) =>
    chooseLineAction({
      title: productName(line),
      open: () => editLine(line),
      remove: () => removeLine(line),
    });

  // Rows are keyed by `id`, so two lines with the same product stay distinct. The `testID`s use
  // the untranslated label and are therefore the same in each language, unlike the button's text.
  return (
    <View style={styles.group}>
      <FieldChain>
        <VirtualList
          data={lines}
          keyOf={line => String(line.id)}
          rowHeight={170}
          testID={group.label}
          footer={
            <NuvButton
              text={`${translate._('YENİ EKLE')} (${translate._(group.label)})`}
              testID={`YENİ EKLE ${group.label}`}
              color={colors.BUTTONLIGHT}
              textColor={colors.BUTTONDARK}
              style={styles.add}
              onPress={() => void editLine()}
            />
          }
          renderItem={line => (
            <LineRow
              line={line}
              completion={completion}
              onPress={() => void editLine(line)}
              onRemove={() => void removeLine(line)}
              onMenu={() => void openMenu(line)}
            />
          )}
        />
      </FieldChain>
    </View>
  );
}

interface RowProps {
  line: CompletionLine;
  completion: OpenCompletion;
  onPress: () => void;
  onRemove: () => void;
  onMenu: () => void;
}

/** Shows one line: its product, its warehouse, what was planned, and inputs for the real quantities. */
function LineRow({ line: { id, values }, completion, onPress, onRemove, onMenu }: RowProps) {
  // Undefined if no known warehouse has this key. The row then shows an empty text in its place,
  // as both names are read with `?.` and filtered.
  const warehouse = data.depolar.find(one => sameKey(one._key, values._key_sis_depo));
  // Planned and real quantities each have their own unit, so a row's two numbers can't be compared
  // without looking at both: with 12 Adet in a Koli, a plan of 2 Koli is met by 24 Adet.
  const plannedUnit = unitName(values._key_scf_stokkart_birimleri_plan);
  const realUnit = unitName(values._key_scf_stokkart_birimleri_gercek);
  /** Returns the input for one of the real quantities. */
  const quantityInput = (field: keyof OrderToCompleteLine, label: string) => (
    <NuvQuantityInput
      key={field}
      labelAtLeft
      label={`${label} (${realUnit})`}
      value={leadingNumber(values[field])?.toFixed()}
      onChange={value => completion.lines.changeValue(id, field, value)}
      style={styles.input}
    />
  );
  // Each entry of `dimensions` stands for a pair of fields: the number 3 shows `ozelalan3_plan`
  // and lets the user change `ozelalan3_gercek`. An empty plan is shown as 0, but a real quantity
  // without a number leaves its input empty. `quantityInput` is called as a function, so a redraw
  // after each change keeps the same input and its focus. Its edits go to the model under the
  // line's `id` and the field's name.
  return (
    <View style={styles.row}>
      <View style={styles.head}>
        <Pressable
          role="button"
          accessibilityLabel={`${values.stokkodu} ${values.stokaciklama}`}
          onPress={onPress}
          onLongPress={onRemove}
          style={({ pressed }) => [styles.names, pressed && styles.pressed]}
        >
          <Text style={styles.code}>{values.stokkodu}</Text>
          <Text style={styles.name}>{values.stokaciklama}</Text>
          <Text style={styles.place}>
            {[warehouse?.subeadi, warehouse?.depoadi].filter(Boolean).join(' - ')}
          </Text>
        </Pressable>
        <MoreButton rowName={String(values.stokkodu)} onPress={onMenu} />
      </View>
      {completion.dimensions.map(([n, label]) => (
        <View key={n}>
          <Text
            style={styles.plan}
          >{`${label} (Plan) ${values[`ozelalan${n}_plan`] || 0} ${plannedUnit}`}</Text>
          {quantityInput(`ozelalan${n}_gercek`, `${label} (Gerçek)`)}
        </View>
      ))}
      <Text style={styles.plan}>
        {`${translate._('Planlanan Miktar')}: ${formatNumber(values.miktar_plan)} ${plannedUnit}`}
      </Text>
      {quantityInput('miktar_gercek', translate._('Gerçekleşen Miktar'))}
    </View>
  );
}

/**
 * `names` takes the width that the menu button leaves, and its `minHeight` keeps the area to press
 * tall enough when the texts are short. `input` has no bottom margin, because `gap` in `row`
 * already separates the inputs.
 */
const styles = StyleSheet.create({
  group: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  row: { padding: 12, gap: 4, borderBottomWidth: 1, borderColor: colors.BORDERCOLOR },
  head: { flexDirection: 'row' },
  names: { flex: 1, minHeight: 48 },
  pressed: { opacity: 0.6 },
  code: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTORANGE },
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  place: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  plan: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  input: { marginBottom: 0 },
  add: { margin: 8, borderWidth: 1, borderColor: colors.BUTTONDARK },
});
