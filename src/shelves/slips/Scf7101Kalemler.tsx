/*
 * Defines the list of document lines with an amount left, and the panel above it where the user
 * sets order and wanted values. Panel and request share one Levels object kept in the screen's
 * props: the panel writes to it and reloads, and the request is built from what it then holds. A
 * caller may put its own Levels there, and the list then works on that one.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { useObservable } from '@/core/observable';
import type { ShelfSlipDocumentLine } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import type { ListContext } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { Icon } from '@/ui/buttons/Icon';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvMultiLookup } from '@/ui/lookup/NuvMultiLookup';
import { companyOrder, FIELDS, fieldOf, type Level, type Levels, partOf } from './levels';
import { known } from './steps';

const levelsOf = ({ screenParams }: ListContext): Levels => {
  // Stored on first use, so that the panel and `baseRequest` get the same object whichever asks
  // first. If each call made its own, a choice in the panel would not reach the request.
  screenParams.props.levels ??= companyOrder();
  return screenParams.props.levels;
};

/** Two fields that the lines are ordered by, each with the values that are wanted of it. */
function Ordering({ list }: { list: ListContext }) {
  const order = levelsOf(list);
  // Observed, so the panel redraws when the order is set, also from elsewhere.
  const { levels } = useObservable(order);
  const [open, setOpen] = useState(false);
  // Replaces the level at one position and leaves the others as they are: change(1, { direction:
  // 'ASC' }) turns only the second one round. The new order has to be set before the reload,
  // because the request reads it from there.
  const change = (at: number, part: Partial<Level>) => {
    order.set({ levels: levels.map((one, n) => (n === at ? { ...one, ...part } : one)), chosen: true });
    list.reload();
  };
  // Levels without a field are left out of the summary. If the first has a field going up and the
  // second has none, only the first label with ↑ appears; with no field at all the heading shows
  // '-'.
  const said = levels
    .filter(({ code }) => code)
    .map(({ code, direction }) => `${translate._(fieldOf(code).label)} ${direction === 'ASC' ? '↑' : '↓'}`);
  return (
    <View style={styles.panel}>
      <Pressable role="button" aria-expanded={open} onPress={() => setOpen(!open)} style={styles.head}>
        <Text style={styles.text}>{`${translate._('Sıralama')}: ${said.join(', ') || '-'}`}</Text>
        <Icon name={open ? 'chevron-up' : 'chevron-down'} size={20} />
      </Pressable>
      {open
        ? levels.map((level, at) => {
            // The lookup of values appears only for a field that names a list, and such a field
            // must name its `value` too, since that is asserted below. Choosing another field
            // empties the values, as they belong to the former one.
            const { list: offered, value, filter } = fieldOf(level.code);
            return (
              <View key={at} style={styles.level}>
                <NuvCombo
                  label={`${at + 1}. ${translate._('Alan')}`}
                  options={FIELDS.map(({ code, label }) => [code, label] as const)}
                  value={level.code}
                  onChange={code => change(at, { code, values: [] })}
                  style={styles.field}
                />
                <NuvCombo
                  label="Yön"
                  options={[
                    ['DESC', 'Azalan'],
                    ['ASC', 'Artan'],
                  ]}
                  value={level.direction}
                  onChange={direction => change(at, { direction: direction as Level['direction'] })}
                  style={styles.direction}
                />
                {offered ? (
                  <NuvMultiLookup
                    label="Değerler"
                    targetscreenid={offered}
                    targetresultkey={value!}
                    filter={filter}
                    value={level.values}
                    onChange={values => change(at, { values })}
                    style={styles.values}
                  />
                ) : null}
              </View>
            );
          })
        : null}
    </View>
  );
}

/** The lines of a slip's documents that still wait for their shelf. */
export const Scf7101Kalemler = defineList<ShelfSlipDocumentLine>({
  code: 'Scf7101Kalemler',
  ...known('scf7105'),
  title: 'Belge Kalemleri',
  method: 'scf_rafyeri_fisi_belge_kalemleri_listele',
  rights: { list: true },
  // The order is read when the request is built, not when the list is defined. Lines with nothing
  // left, a `kalanmiktar` of 0, are not asked for.
  baseRequest: list => ({ ...partOf(levelsOf(list).get()), searchTrees: [['kalanmiktar', '>', '0']] }),
  options: [
    {
      key: 'rafyeritakibi',
      title: 'Raf Yeri Takibi Olmayanları da Dahil Et',
      choices: [
        ['t', 'Hayır'],
        ['f', 'Evet'],
      ],
      initialValue: 't',
      // 'f' sends no condition rather than the opposite one, so goods without shelf tracking come
      // in addition to the tracked ones and not instead of them.
      requestPart: value => (value === 't' ? { searchTrees: [['rafyeritakibi', '=', 't']] } : {}),
    },
  ],
  headers: [Ordering],
  searchFields: ['rafyerikodu'],
  row: {
    nameField: 'stokkartkodu',
    fieldTypes: { kalanmiktar: 'numeric' },
    // Greys the goods without shelf tracking, which sets them apart once the option above lets
    // them in.
    backgroundColor: row => (!isYes(row.rafyeritakibi, true) ? '#9e9999' : undefined),
    design: rowDesign(
      ['fisno #FF6D00 14 left 1', 'kalanmiktar+birimadi #00994C 14 right 1 miktar'],
      ['stokkartkodu black 14 left 1', 'stokkartaciklama black 14 left 2'],
    ),
  },
  rowMenu: [designAction],
});

/**
 * Field and direction share a row at 3 to 2. The values take the full width and so wrap onto a row
 * of their own.
 */
const styles = StyleSheet.create({
  panel: { paddingHorizontal: 12, backgroundColor: colors.TEXTLIGHT },
  head: { minHeight: 44, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  text: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  level: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 8 },
  field: { flex: 3 },
  direction: { flex: 2 },
  values: { flexBasis: '100%' },
});
