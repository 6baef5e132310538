/*
 * Defines a list of the document lines whose `kalanmiktar` is above 0, headed by a folding panel
 * for the sort order and filter values. Panel and request share one observable order, kept in the
 * list's screen parameters. A choice in the panel is written to that observable first, then the
 * list is reloaded, and `baseRequest` turns the current order into part of the query.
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
import {
  createLineOrder,
  findSortField,
  type ObservableLineOrder,
  requestPartOf,
  SORT_FIELDS,
  type SortLevel,
} from './lineOrder';
import { storedUnder } from './shelfMovementLists';

/** Returns the order that the opening screen has handed over, or the company's. */
const lineOrderOf = ({ screenParams }: ListContext): ObservableLineOrder => {
  // The new order has to be stored, not just returned: the panel and `baseRequest` both come
  // through here and must get the same object, or choices in the panel would never reach the
  // request.
  screenParams.props.levels ??= createLineOrder();
  return screenParams.props.levels;
};

/**
 * Lets the user choose two fields to order the lines by, and values to filter by. Lists the lines again after each
 * change.
 */
function LineOrderPanel({ list }: { list: ListContext }) {
  const order = lineOrderOf(list);
  // Subscribes the panel, so that it renders again with the new levels after `order.set`.
  const { levels } = useObservable(order);
  const [isOpen, setIsOpen] = useState(false);
  // Replaces one level by its position and keeps the others. `change(1, { direction: 'ASC' })`
  // leaves level 0 as it is, and the code and values of level 1 too.
  const change = (at: number, part: Partial<SortLevel>) => {
    order.set({
      levels: levels.map((one, n) => (n === at ? { ...one, ...part } : one)),
      isChosenByUser: true,
    });
    // Must follow `order.set`, because the request reads the order from the observable.
    list.reload();
  };
  // Levels with an empty code are left out of the heading. If no level has a code, the panel shows
  // "-" instead.
  const levelTexts = levels
    .filter(({ code }) => code)
    .map(
      ({ code, direction }) => `${translate._(findSortField(code).label)} ${direction === 'ASC' ? '↑' : '↓'}`,
    );
  return (
    <View style={styles.panel}>
      <Pressable role="button" aria-expanded={isOpen} onPress={() => setIsOpen(!isOpen)} style={styles.head}>
        <Text style={styles.text}>{`${translate._('Sıralama')}: ${levelTexts.join(', ') || '-'}`}</Text>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} />
      </Pressable>
      {isOpen
        ? levels.map((level, at) => {
            // The value lookup appears just for fields with a `valuesScreen`, and such a field
            // needs a `valueField` as well. Choosing another field empties `values`, since they
            // were picked for the former one.
            const { valuesScreen: offered, valueField, valuesFilter } = findSortField(level.code);
            return (
              <View key={at} style={styles.level}>
                <NuvCombo
                  label={`${at + 1}. ${translate._('Alan')}`}
                  options={SORT_FIELDS.map(({ code, label }) => [code, label] as const)}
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
                  onChange={direction => change(at, { direction: direction as SortLevel['direction'] })}
                  style={styles.direction}
                />
                {offered ? (
                  <NuvMultiLookup
                    label="Değerler"
                    targetscreenid={offered}
                    targetresultkey={valueField!}
                    filter={valuesFilter}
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

/** Users pick a line of the slip's documents, in place of scanning its product. */
export const DocumentLineList = defineList<ShelfSlipDocumentLine>({
  code: 'Scf7101Kalemler',
  ...storedUnder('scf7105'),
  title: 'Belge Kalemleri',
  method: 'scf_rafyeri_fisi_belge_kalemleri_listele',
  rights: { list: true },
  baseRequest: list => ({
    ...requestPartOf(lineOrderOf(list).get()),
    searchTrees: [['kalanmiktar', '>', '0']],
  }),
  options: [
    {
      key: 'rafyeritakibi',
      title: 'Raf Yeri Takibi Olmayanları da Dahil Et',
      choices: [
        ['t', 'Hayır'],
        ['f', 'Evet'],
      ],
      initialValue: 't',
      // 'f' adds no condition instead of asking for 'f', so lines with and without shelf tracking
      // are listed together.
      requestPart: value => (value === 't' ? { searchTrees: [['rafyeritakibi', '=', 't']] } : {}),
    },
  ],
  headers: [LineOrderPanel],
  searchFields: ['rafyerikodu'],
  row: {
    nameField: 'stokkartkodu',
    fieldTypes: { kalanmiktar: 'numeric' },
    // Greys lines without shelf tracking, which matters once the option above is set to 'f'.
    backgroundColor: row => (!isYes(row.rafyeritakibi, true) ? '#9e9999' : undefined),
    design: rowDesign(
      ['fisno #FF6D00 14 left 1', 'kalanmiktar+birimadi #00994C 14 right 1 miktar'],
      ['stokkartkodu black 14 left 1', 'stokkartaciklama black 14 left 2'],
    ),
  },
  rowMenu: [designAction],
});

const styles = StyleSheet.create({
  panel: { paddingHorizontal: 12, backgroundColor: colors.TEXTLIGHT },
  head: { minHeight: 44, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  text: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  level: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 8 },
  field: { flex: 3 },
  direction: { flex: 2 },
  values: { flexBasis: '100%' },
});
