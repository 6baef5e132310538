import { useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { findRowByKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import type { StocktakeLineRow } from '@/core/records/stock';
import { appServices } from '@/framework/appServices';
import { NuvListPageView } from '@/framework/list/ListView';
import { fetchRows } from '@/framework/list/listService';
import { openMenuOnTap } from '@/framework/list/standardActions';
import type { ListContext, ListDefinition } from '@/framework/list/types';
import { useList } from '@/framework/list/useList';
import { confirmWithLines, DELETE_QUESTION } from '@/framework/question/saveConfirmation';
import { rowDesign } from '@/framework/rows/rowDesign';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { formatCountedQuantity } from './countedQuantity';
import type { OpenStocktake } from './openStocktake';
import type { CorrectedQuantity, LineToCorrect } from './stocktakeLine';

/** What the screen for a line is opened with, and the menu entry that does it, by the kind of line. */
const LINE_KINDS = {
  variant: { text: 'Varyantlar', title: ['Varyant Görüntüle', 'Varyant Düzenle'], seriMod: 'varyant' },
  serial: { text: 'Seriler', title: ['Seri', 'Seri'], seriMod: 'seri' },
  lot: { text: 'Lotlar', title: ['Lot', 'Lot'], seriMod: 'seri' },
  plain: { text: 'Düzenle', title: ['Kalem Görüntüle', 'Kalem İncele'], seriMod: 'barkod' },
} as const;
/**
 * Returns what a line is made of: variants, serials, lots, or just a quantity ('plain'). Variants count first, if the
 * product has several of these.
 */
const lineKindOf = (row: StocktakeLineRow): keyof typeof LINE_KINDS =>
  Number(row.ozelliksayisi) > 0
    ? 'variant'
    : row.takip === 'S'
      ? 'serial'
      : row.takip === 'L'
        ? 'lot'
        : 'plain';

/**
 * Opens the screen in which the user corrects a line, or only sees it with `isReadOnly`, and waits. That screen saves
 * his changes. Reads the list of lines again when he comes back.
 */
async function openLine(
  stocktake: OpenStocktake,
  row: StocktakeLineRow,
  list: ListContext,
  { isReadOnly }: { isReadOnly: boolean },
): Promise<void> {
  const kind = lineKindOf(row);
  await navigation.openScreen('Scf2361KalemDuzenle', {
    mod: isReadOnly ? 'View' : 'Modify',
    seriMod: LINE_KINDS[kind].seriMod,
    title: LINE_KINDS[kind].title[isReadOnly ? 0 : 1],
    onCorrected: (quantity?: CorrectedQuantity) => stocktake.handleCorrectedLine(row, quantity),
    parameters: {
      stokkartkodu: row.stokkodu,
      stokaciklama: row.stokadi,
      key: row._key,
      kalem: {
        key: row._key,
        countKey: stocktake.key,
        stokkartKey: row._key_scf_stokkart,
        sayimmiktari: row.sayimmiktari,
        birimadi: row.birimadi,
        birimKey: row._key_scf_stokkart_birimleri,
      } satisfies LineToCorrect,
    },
  });
  stocktake.forgetSums();
  await list.reload();
}

const LIST_METHOD = 'scf_sayimfisi_kalemi_listele';
/** Returns the filter with which the server finds only this line. */
const keyFilterOf = ({ _key }: StocktakeLineRow) => ({ field: '_key', operator: '=', value: _key });

/**
 * Returns the definition of the list of a stocktake's lines. A line's menu opens it to correct it, or deletes it on the
 * server after a question that names its present quantity. With `isReadOnly` lines can only be looked at.
 */
export const createLineList = (
  stocktake: OpenStocktake,
  { isReadOnly }: { isReadOnly: boolean },
): ListDefinition<StocktakeLineRow> => ({
  code: 'sayimFisiKalem',
  title: 'Kalemler',
  method: LIST_METHOD,
  fieldListCode: false,
  rights: { list: true },
  baseRequest: { filters: [['_key_scf_sayimfisi', '=', stocktake.key]] },
  createSearch: text => ({
    params: { __whereOR: ['stokadi', 'stokkodu', 'birimadi'].map(field => [field, text]) },
  }),
  row: {
    nameField: 'stokkodu',
    fieldTypes: { sayimmiktari: 'numeric' },
    badge: row => ({ variant: 'V', serial: 'S', lot: 'L', plain: undefined })[lineKindOf(row)],
    design: rowDesign(
      ['stokadi black 14 bold left 3', 'stokkodu #1E8CCC 12 right 1'],
      ['sayimmiktari+birimadi black 18 bold left 1 miktar'],
    ),
  },
  tapAction: openMenuOnTap,
  rowMenu: row => [
    ...(isReadOnly
      ? []
      : [
          {
            key: 'delete',
            text: 'Sil',
            icon: 'trash' as const,
            async run(_: StocktakeLineRow, list: ListContext) {
              const mayDelete = await confirmWithLines(appServices, DELETE_QUESTION, async () => {
                // Colleagues can have counted more since the list was read.
                const now = findRowByKey(
                  await fetchRows<StocktakeLineRow>(LIST_METHOD, { filters: [keyFilterOf(row)] }),
                  row._key,
                );
                return now && `${now.stokadi} (${formatCountedQuantity(now.sayimmiktari)} ${now.birimadi})`;
              });
              if (!mayDelete) return list.reload();
              const isDeleted = await list.sendRowChange(row, 'scf_sayimfisi_kalemi_sil', {
                key: row._key,
                params: '',
              });
              if (isDeleted) stocktake.handleDeletedLine(row);
              else stocktake.forgetSums();
            },
          },
        ]),
    {
      key: 'modify',
      text: isReadOnly && lineKindOf(row) === 'plain' ? 'Görüntüle' : LINE_KINDS[lineKindOf(row)].text,
      icon: 'create',
      run: (_: StocktakeLineRow, list: ListContext) => openLine(stocktake, row, list, { isReadOnly }),
    },
  ],
});

/**
 * The tab with all lines of a stocktake, also those that colleagues have counted, and a field to search them. The list
 * is read again after each code that is counted meanwhile.
 */
export function StocktakeLinesTab({
  componentId,
  stocktake,
  isReadOnly,
}: {
  componentId: string;
  stocktake: OpenStocktake;
  isReadOnly: boolean;
}) {
  const [definition] = useState(() => createLineList(stocktake, { isReadOnly }));
  const { model, state } = useList(definition, 'class', { componentId });
  const [searchText, setSearchText] = useState('');
  const codeCount = useObservable(stocktake.scans.codes, codes => codes.length);
  const lastCodeCount = useRef(codeCount);
  useEffect(() => {
    if (codeCount < lastCodeCount.current) void model?.reload();
    lastCodeCount.current = codeCount;
  }, [codeCount, model]);
  if (!model || !state) return null;
  /** Shows only lines whose name, code or unit contains this text; "" shows all. */
  const search = (text: string) => {
    setSearchText(text);
    model.searchFor(text);
  };
  return (
    <View style={styles.fill}>
      <NuvTextInput
        label="Arama"
        hideLabel
        placeholder="Arama"
        upper={false}
        value={searchText}
        onChange={setSearchText}
        onDone={search}
        actions={searchText ? [{ icon: 'close', label: 'Aramayı temizle', onPress: () => search('') }] : []}
        testID="deposayim-kalemara"
        style={styles.search}
      />
      <NuvListPageView model={model} state={state} />
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 }, search: { margin: 8 } });
