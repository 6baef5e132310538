import { useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { findRowByKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { appServices } from '@/framework/appServices';
import { NuvListPageView } from '@/framework/list/ListView';
import { fetchRows } from '@/framework/list/listService';
import { openMenuOnTap } from '@/framework/list/standardActions';
import type { ListContext, ListDefinition, Row } from '@/framework/list/types';
import { useList } from '@/framework/list/useList';
import { confirmWithLines, DELETE_QUESTION } from '@/framework/question/saveConfirmation';
import { rowDesign } from '@/framework/rows/rowDesign';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { holdCodeForScreen } from '@/ui/scanner/keyRouting';
import { formatCountedQuantity } from './countedQuantity';
import type { OpenStocktake } from './openStocktake';

const KINDS = {
  variant: { text: 'Varyantlar', title: ['Varyant Görüntüle', 'Varyant Düzenle'], seriMod: 'varyant' },
  serial: { text: 'Seriler', title: ['Seri', 'Seri'], seriMod: 'seri' },
  lot: { text: 'Lotlar', title: ['Lot', 'Lot'], seriMod: 'seri' },
  plain: { text: 'Düzenle', title: ['Kalem Görüntüle', 'Kalem İncele'], seriMod: 'barkod' },
} as const;
const lineKind = (row: Row): keyof typeof KINDS =>
  Number(row.ozelliksayisi) > 0
    ? 'variant'
    : row.takip === 'S'
      ? 'serial'
      : row.takip === 'L'
        ? 'lot'
        : 'plain';

/** Opens a line to be mended. */
async function openLine(
  stocktake: OpenStocktake,
  row: Row,
  list: ListContext,
  isViewed: boolean,
): Promise<void> {
  const kind = lineKind(row);
  await navigation.openScreen('Scf2361KalemDuzenle', {
    mod: isViewed ? 'View' : 'Modify',
    seriMod: KINDS[kind].seriMod,
    title: KINDS[kind].title[isViewed ? 0 : 1],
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
      },
    },
    onNextCode: (code: string) => holdCodeForScreen(list.componentId, code),
  });
  stocktake.forgetSums();
  await list.reload();
}

const LINES = 'scf_sayimfisi_kalemi_listele';
const keyFilterOf = ({ _key }: Row) => ({ field: '_key', operator: '=', value: _key });

export const createLineList = (stocktake: OpenStocktake, isViewed: boolean): ListDefinition => ({
  code: 'sayimFisiKalem',
  title: 'Kalemler',
  method: LINES,
  fieldListCode: false,
  rights: { list: true },
  baseRequest: { filters: [['_key_scf_sayimfisi', '=', stocktake.key]] },
  createSearch: text => ({
    params: { __whereOR: ['stokadi', 'stokkodu', 'birimadi'].map(field => [field, text]) },
  }),
  row: {
    nameField: 'stokkodu',
    fieldTypes: { sayimmiktari: 'numeric' },
    badge: row => ({ variant: 'V', serial: 'S', lot: 'L', plain: undefined })[lineKind(row)],
    design: rowDesign(
      ['stokadi black 14 bold left 3', 'stokkodu #1E8CCC 12 right 1'],
      ['sayimmiktari+birimadi black 18 bold left 1 miktar'],
    ),
  },
  tapAction: openMenuOnTap,
  rowMenu: row => [
    ...(isViewed
      ? []
      : [
          {
            key: 'delete',
            text: 'Sil',
            icon: 'trash-outline',
            async run(_: Row, list: ListContext) {
              const may = await confirmWithLines(appServices, DELETE_QUESTION, async () => {
                const now = findRowByKey(await fetchRows(LINES, { filters: [keyFilterOf(row)] }), row._key);
                return now && `${now.stokadi} (${formatCountedQuantity(now.sayimmiktari)} ${now.birimadi})`;
              });
              if (!may) return list.reload();
              const isGone = await list.sendRowChange(row, 'scf_sayimfisi_kalemi_sil', {
                key: row._key,
                params: '',
              });
              if (isGone) stocktake.handleDeletedLine(row);
              else stocktake.forgetSums();
            },
          },
        ]),
    {
      key: 'modify',
      text: isViewed && lineKind(row) === 'plain' ? 'Görüntüle' : KINDS[lineKind(row)].text,
      icon: 'create-outline',
      run: (_: Row, list: ListContext) => openLine(stocktake, row, list, isViewed),
    },
  ],
});

/** All that has been counted on the slip, whoever counted it. */
export function StocktakeLines(p: { componentId: string; stocktake: OpenStocktake; isViewed: boolean }) {
  const [def] = useState(() => createLineList(p.stocktake, p.isViewed));
  const { model, state } = useList(def, 'class', { componentId: p.componentId });
  const [text, setText] = useState('');
  // A code that was still on its way when the lines were opened has come in: they hold it now.
  const left = useObservable(p.stocktake.scans.codes, scans => scans.length);
  const before = useRef(left);
  useEffect(() => {
    if (left < before.current) void model?.reload();
    before.current = left;
  }, [left, model]);
  if (!model || !state) return null;
  const search = (wanted: string) => {
    setText(wanted);
    model.searchFor(wanted);
  };
  return (
    <View style={styles.fill}>
      <NuvTextInput
        label="Arama"
        hideLabel
        placeholder="Arama"
        upper={false}
        value={text}
        onChange={setText}
        onDone={search}
        actions={text ? [{ icon: 'close', label: 'Aramayı temizle', onPress: () => search('') }] : []}
        testID="deposayim-kalemara"
        style={styles.search}
      />
      <NuvListPageView model={model} state={state} />
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 }, search: { margin: 8 } });
