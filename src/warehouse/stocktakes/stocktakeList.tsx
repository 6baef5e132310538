import { useState } from 'react';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { keyOf, keyText, sameKey } from '@/core/keys';
import { methods, priceKinds } from '@/core/methods';
import { translate } from '@/core/translate';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { describeRowCount, fetchRows } from '@/framework/list/listService';
import { pushScreen } from '@/framework/list/openRecord';
import {
  designAction,
  recordForm,
  removeAction,
  reportAction,
  screenAction,
  slipParameter,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import type { Choice, ListAction, ListDefinition, Row } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { askUser, DialogBox, openSheet } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { hasStocktakeDraft } from './openStocktake';

interface Closing {
  fiyatturu: string;
  sairfislerikullan: string;
  ustislem: unknown;
}
/** Offered again for the next count that is closed in this list. */
interface Loaded {
  operations: Choice[];
  last: Omit<Closing, 'ustislem'>;
}

function CloseBox(p: {
  title: string;
  operations: Choice[];
  start: Closing;
  close: (answer?: Closing) => void;
}) {
  const [chosen, choose] = useState(p.start);
  const field = (name: keyof Closing, label: string, options: Choice[]) => (
    <NuvCombo
      label={label}
      options={options as [string, string][]}
      value={chosen[name]}
      onChange={value => choose({ ...chosen, [name]: value })}
    />
  );
  return (
    <DialogBox
      title={p.title}
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, onPress: () => p.close(chosen) },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => p.close() },
      ]}
    >
      {field('fiyatturu', 'Fiyat', priceKinds)}
      {field('sairfislerikullan', 'Depo sayım fişi yerine sair giriş, çıkış malzeme fişleri oluştur', [
        ['True', 'Evet'],
        ['False', 'Hayır'],
      ])}
      {p.operations.length ? field('ustislem', 'Üst İşlem Türü', p.operations) : null}
    </DialogBox>
  );
}

const isOpen = (row: Row): boolean => sameKey(row.durum, 1);

/** The server finishes the count and writes slips for what is missing and what is left over. */
const closeCount: ListAction<Row, Loaded> = {
  key: 'sayim_kapat',
  text: 'Sayımı Kapat',
  icon: 'lock',
  right: 'change',
  async run(row, list) {
    if (await hasStocktakeDraft(row._key)) {
      const text = 'Bu cihazda sayıma henüz eklenmemiş kodlar var. Kapatırsanız eklenemezler.';
      const choices = ['Vazgeç', 'Yine de Kapat'] as const;
      if ((await askUser({ type: 'Warning', title: 'Sayım Bitmedi', text, choices })) !== 'Yine de Kapat')
        return;
    }
    const { operations, last } = list.loadedData;
    // The count's own, else its user's: the slips for what is missing go where his other slips go.
    const mine = operations.find(([key]) => sameKey(key, data.ontanimli__key_sis_ust_islem_turu));
    const own = keyText(keyOf(row._key_sis_ust_islem_turu)) || mine?.[0];
    const first = operations.length ? own || operations[0]![0] : 0;
    const title = `${translate._('Sayımı Bitir [Fiş Bilgileri]')}: ${row.fisno}`;
    const answer = await openSheet<Closing>(title, close => (
      <CloseBox title={title} operations={operations} start={{ ...last, ustislem: first }} close={close} />
    ));
    if (!answer) return;
    const { ustislem, ...others } = answer;
    Object.assign(last, others);
    const params = {
      _key: row._key,
      ...others,
      _key_sis_ust_islem_turu_fis: operations.length ? ustislem : 0,
      _key_sis_ust_islem_turu: first,
    };
    const isClosed = await list.sendRowChange(
      row,
      'scf_sayimfisi_kapat',
      { params },
      { isDone: now => !!now && !isOpen(now) },
    );
    const said = translate._('fiş numaralı depo sayım fişi kapatılmıştır.');
    if (isClosed) infoPanel.updatePanel(`<< ${row.fisno} >> ${said}`, 'Success');
  },
};

const slips = screenAction<Row>(
  'Scf2700',
  'Malzeme Fişleri',
  row => ({
    listFilter: [{ field: '_key_scf_depo_sayimi', operator: '=', value: row._key }],
    parameters: { sifTur: row.turu, sifType: 'MAL' },
  }),
  { key: 'malzemeFisleri', right: 'scf.scf2700.00' },
);

const counted = ({ _key }: Row) =>
  describeRowCount('Sayılan satır', 'scf_sayimfisi_kalemi_listele', {
    filters: [{ field: '_key_scf_sayimfisi', operator: '=', value: _key }],
  });

const counts: Omit<ListDefinition<Row, Loaded>, 'code'> = {
  title: 'Depo Sayım Listesi',
  method: 'scf_sayimfisi_listele',
  rights: standardRights('scf.scf2350'),
  searchFields: ['fisno', 'aciklama', 'tarih'],
  async load() {
    const rows = await fetchRows(methods.ustIslem, { limit: 0, offset: 0 });
    const operations = (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]).reverse();
    return { operations, last: { fiyatturu: priceKinds[0]![0], sairfislerikullan: 'True' } };
  },
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['"Fiş :"+fisno #FF6D00 13 left 1', 'aciklama black 14 left 1', 'tarih #00994C 14 right 1'],
      ['durumack black 12 left 1', 'depoadi black 14 left 1', 'farkmiktarturuack black 14 right 1'],
    ),
  },
  record: recordForm('Scf2361', 'Depo Sayım Fişi'),
  addMenu: [
    {
      key: 'ekle',
      text: 'Sayım Fişi Ekle',
      right: 'add',
      screen: 'Scf2361SayimFisiEkle',
      run: (_, list) => pushScreen('Scf2361SayimFisiEkle', { mod: 'New', title: 'Sayım Fişi Ekle' }, list),
    },
  ],
  rowMenu: row => [removeAction, viewAction, ...(isOpen(row) ? [closeCount] : []), slips, designAction],
  reports: [reportAction('scf2361a', 'Depo Sayım Analizi', slipParameter, 'scf.scf2350.01')],
  remove: { method: 'scf_sayimfisi_sil', entityName: 'Sayım Fişi', describeContents: counted },
};

/** The counts, and the same list where a count picks others to take over their lines. */
export const StocktakeList = defineList<Row, Loaded>({ ...counts, code: 'Scf2350' });
export const StocktakePickList = defineList<Row, Loaded>({
  ...counts,
  code: 'Scf2360',
  // Counts of every branch until one is chosen.
  options: [{ ...branchOption('_key_sis_sube', { includesNone: true }), initialValue: undefined }],
});
