/*
 * Lets the user build a list's sort order by tapping fields, and hands it over only on
 * confirmation. The draft lives in React state that starts from the model's sorts. Taps on field
 * rows go through `nextSorts`, while the chips above reverse or remove a sort directly; both put a
 * new array into the state, which redraws chips and rows together. A sort's place in that array is
 * its rank, so order matters everywhere the array is changed.
 */
import { useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { columnOf, type ListField } from '@/framework/rows/listFields';
import { Icon } from '@/ui/buttons/Icon';
import { Columns } from '@/ui/page/columns';
import type { UserSort } from './listMemory';
import { QueryPage, type QueryPageProps, useFieldSearch } from './QueryPage';

/**
 * Returns the sorts after a tap on a field: a new one sorts descending, a descending one ascending, and an ascending
 * one no more. Other fields stay. The field whose title comes first in the alphabet sorts first.
 */
function nextSorts(sorts: UserSort[], field: ListField): UserSort[] {
  // Sorts are matched by column name, as in the page's own lookup; both must use `columnOf`, or a
  // chosen field would look unchosen.
  const name = columnOf(field);
  const now = sorts.find(sort => sort.field === name)?.sorttype;
  const others = sorts.filter(sort => sort.field !== name);
  // The third tap ends here, and the remaining sorts keep their order.
  if (now === 'ASC') return others;
  // `now` is undefined for a field not yet chosen, which gives DESC; here it can otherwise only be
  // DESC, which gives ASC.
  const next: UserSort = { field: name, sorttype: now ? 'ASC' : 'DESC', title: field.title };
  // `sort` works in place, but on a fresh array, so the state's array stays untouched. With
  // "Tutar" chosen, tapping "Çek" gives Çek, Tutar: the order of taps doesn't count.
  return [...others, next].sort((a, b) => a.title.localeCompare(b.title, 'tr'));
}

/** The page on which the user chooses the fields to sort by. */
export function NuvSortsPage({ componentId, model }: QueryPageProps) {
  const { fields, box } = useFieldSearch(model);
  // Read on the first render only. Leaving without confirming drops the draft, and the model keeps
  // its sorts.
  const [sorts, setSorts] = useState(model.state.sorts);
  const top = (
    <>
      {box}
      <ChosenSorts sorts={sorts} onChange={setSorts} />
    </>
  );
  return (
    <QueryPage componentId={componentId} title="Sıralama" onConfirm={() => model.setSorts(sorts)} top={top}>
      <Columns>
        {fields.map(field => {
          // -1 for a field that isn't chosen; `sorts[-1]` is then undefined, and so are
          // `direction` and `word`.
          const at = sorts.findIndex(sort => sort.field === columnOf(field));
          const direction = sorts[at]?.sorttype;
          const word = direction && translate._(direction === 'ASC' ? 'Artan' : 'Azalan');
          // The rank is shown only from two sorts on: `at` 1 with ASC reads "2. Artan", a single
          // sort just "Artan".
          return (
            <Pressable
              key={field.fieldname}
              role="button"
              accessibilityLabel={word ? `${field.title}, ${word}` : field.title}
              onPress={() => setSorts(nextSorts(sorts, field))}
              style={({ pressed }) => [styles.row, pressed && styles.pressed]}
            >
              <Text style={[styles.title, direction && styles.chosen]}>{translate._(field.title)}</Text>
              {direction ? (
                <View style={styles.mark}>
                  <Text style={styles.word}>{sorts.length > 1 ? `${at + 1}. ${word}` : word}</Text>
                  <Icon
                    name={direction === 'ASC' ? 'arrow-up' : 'arrow-down'}
                    size={22}
                    color={colors.NUVLOGORED}
                  />
                </View>
              ) : null}
            </Pressable>
          );
        })}
      </Columns>
    </QueryPage>
  );
}

/** Draws the chosen sorts above all fields. Each can be reversed or removed. */
function ChosenSorts({ sorts, onChange }: { sorts: UserSort[]; onChange: (sorts: UserSort[]) => void }) {
  if (!sorts.length) return null;
  // Copies the sort because the original belongs to the state. Field and title stay, so its rank
  // does too.
  const reversed = (one: UserSort): UserSort => ({
    ...one,
    sorttype: one.sorttype === 'ASC' ? 'DESC' : 'ASC',
  });
  // Chips find their sort by identity, which holds because the handlers close over the array being
  // drawn. Removing the last one passes an empty array, and the band disappears.
  return (
    <ScrollView
      horizontal
      style={styles.band}
      contentContainerStyle={styles.chips}
      showsHorizontalScrollIndicator={false}
    >
      {sorts.map(sort => (
        <View key={sort.field} style={styles.chip}>
          <Pressable
            role="button"
            accessibilityLabel={`${sort.title}: ${translate._('yönü değiştir')}`}
            onPress={() => onChange(sorts.map(one => (one === sort ? reversed(one) : one)))}
            style={styles.turn}
          >
            <Icon
              name={sort.sorttype === 'ASC' ? 'arrow-up' : 'arrow-down'}
              size={20}
              color={colors.TEXTLIGHT}
            />
            <Text style={styles.chipText}>{translate._(sort.title)}</Text>
          </Pressable>
          <Pressable
            role="button"
            accessibilityLabel={`${sort.title}: ${translate._('sıralamadan çıkar')}`}
            onPress={() => onChange(sorts.filter(one => one !== sort))}
            style={styles.out}
          >
            <Icon name="close" size={18} color={colors.TEXTLIGHT} />
          </Pressable>
        </View>
      ))}
    </ScrollView>
  );
}

/**
 * A ScrollView grows by default; the zeros in `band` keep it as high as its chips. The radius of
 * 22 is half of the 44 high buttons, which rounds the chip's ends fully.
 */
const styles = StyleSheet.create({
  band: { flexGrow: 0, flexShrink: 0, marginTop: 12 },
  chips: { paddingHorizontal: 12, gap: 8 },
  chip: { flexDirection: 'row', borderRadius: 22, backgroundColor: colors.NUVLOGORED },
  turn: { flexDirection: 'row', alignItems: 'center', gap: 6, minHeight: 44, paddingLeft: 12 },
  out: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  chipText: { color: colors.TEXTLIGHT, fontSize: fonts.FONTSIZESMALLTEXT },
  row: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.BORDERCOLOR,
  },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  title: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  chosen: { fontWeight: 'bold' },
  mark: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  word: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.NUVLOGORED },
});
