import { useState } from 'react';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { keyOf, keyText, sameKey } from '@/core/keys';
import { methods, priceKinds } from '@/core/methods';
import type { StocktakeRow } from '@/core/records/stock';
import type { OperationTypeRow } from '@/core/records/system';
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
import type { Choice, ListAction, ListDefinition } from '@/framework/list/types';
import { maySeeStockLevels } from '@/framework/records/amountRights';
import { rowDesign } from '@/framework/rows/rowDesign';
import { askUser, DialogBox, openSheet } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { hasStocktakeDraft } from './openStocktake';

/** How the server writes the slips for missing and surplus products when a stocktake is finished. */
interface FinishOptions {
  /** Kind of the price at which the differences are valued. */
  fiyatturu: string;
  /** "True": writes ordinary incoming and outgoing material slips in place of a stocktake slip. */
  sairfislerikullan: string;
  /** Key of the slips' upper operation. */
  ustislem: unknown;
}
interface LoadedData {
  upperOperations: Choice[];
  /** What the user has chosen for the last stocktake that he finished here. */
  lastOptions: Omit<FinishOptions, 'ustislem'>;
}

/** Asks the user how to finish a stocktake: at which price, and which slips. */
function FinishDialog(p: {
  title: string;
  upperOperations: Choice[];
  initialOptions: FinishOptions;
  close: (options?: FinishOptions) => void;
}) {
  const [options, setOptions] = useState(p.initialOptions);
  const renderField = (name: keyof FinishOptions, label: string, choices: Choice[]) => (
    <NuvCombo
      label={label}
      options={choices as [string, string][]}
      value={options[name]}
      onChange={value => setOptions({ ...options, [name]: value })}
    />
  );
  return (
    <DialogBox
      title={p.title}
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, onPress: () => p.close(options) },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => p.close() },
      ]}
    >
      {renderField('fiyatturu', 'Fiyat', priceKinds)}
      {renderField('sairfislerikullan', 'Depo sayım fişi yerine sair giriş, çıkış malzeme fişleri oluştur', [
        ['True', 'Evet'],
        ['False', 'Hayır'],
      ])}
      {p.upperOperations.length ? renderField('ustislem', 'Üst İşlem Türü', p.upperOperations) : null}
    </DialogBox>
  );
}

/** Returns whether a stocktake isn't finished yet, by its row: a colleague can have finished it since. */
const isUnfinished = (row: StocktakeRow): boolean => sameKey(row.durum, 1);

/**
 * The entry that finishes a stocktake. Asks the user how; the server then writes slips for missing and surplus
 * products, and nothing more can be counted. Warns him before if this device has codes that aren't counted yet: he can
 * finish it all the same. Tells him when it is finished.
 */
const finishAction: ListAction<StocktakeRow, LoadedData> = {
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
    const { upperOperations, lastOptions } = list.loadedData;
    const usersOperation = upperOperations.find(([key]) =>
      sameKey(key, data.ontanimli__key_sis_ust_islem_turu),
    );
    const defaultOperation =
      keyText(keyOf(row._key_sis_ust_islem_turu)) || usersOperation?.[0] || upperOperations[0]?.[0];
    const operation = upperOperations.length ? defaultOperation : 0;
    const title = `${translate._('Sayımı Bitir [Fiş Bilgileri]')}: ${row.fisno}`;
    const options = await openSheet<FinishOptions>(title, close => (
      <FinishDialog
        title={title}
        upperOperations={upperOperations}
        initialOptions={{ ...lastOptions, ustislem: operation }}
        close={close}
      />
    ));
    if (!options) return;
    const { ustislem, ...otherOptions } = options;
    Object.assign(lastOptions, otherOptions);
    const params = {
      _key: row._key,
      ...otherOptions,
      _key_sis_ust_islem_turu_fis: upperOperations.length ? ustislem : 0,
      _key_sis_ust_islem_turu: operation,
    };
    const isFinished = await list.sendRowChange(
      row,
      'scf_sayimfisi_kapat',
      { params },
      { isDone: now => !!now && !isUnfinished(now) },
    );
    const text = translate._('fiş numaralı depo sayım fişi kapatılmıştır.');
    if (isFinished) infoPanel.updatePanel(`<< ${row.fisno} >> ${text}`, 'Success');
  },
};

/** The entry that opens the list of material slips that finishing a stocktake has written. */
const slipsAction = screenAction<StocktakeRow>(
  'Scf2700',
  'Malzeme Fişleri',
  row => ({
    listFilter: [{ field: '_key_scf_depo_sayimi', operator: '=', value: row._key }],
    parameters: { sifTur: row.turu, sifType: 'MAL' },
  }),
  { key: 'malzemeFisleri', right: 'scf.scf2700.00' },
);

/**
 * Asks the server how many lines a stocktake has, and returns that as a text for the question before it is deleted:
 * "Sayılan satır: 12". Undefined if there are none, or the server doesn't answer.
 */
const describeLines = ({ _key }: StocktakeRow): Promise<string | undefined> =>
  describeRowCount('Sayılan satır', 'scf_sayimfisi_kalemi_listele', {
    filters: [{ field: '_key_scf_sayimfisi', operator: '=', value: _key }],
  });

const listBody: Omit<ListDefinition<StocktakeRow, LoadedData>, 'code'> = {
  title: 'Depo Sayım Listesi',
  method: 'scf_sayimfisi_listele',
  rights: standardRights('scf.scf2350'),
  searchFields: ['fisno', 'aciklama', 'tarih'],
  async load() {
    const rows = await fetchRows<OperationTypeRow>(methods.ustIslem, { limit: 0, offset: 0 });
    const upperOperations = (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]).reverse();
    return { upperOperations, lastOptions: { fiyatturu: priceKinds[0]![0], sairfislerikullan: 'True' } };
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
  rowMenu: row => [
    removeAction,
    viewAction,
    ...(isUnfinished(row) ? [finishAction] : []),
    slipsAction,
    designAction,
  ],
  // Whoever may not see this warehouse's stock levels counts without knowing them.
  reports: ({ _key_sis_depo }, { hasRight }) =>
    maySeeStockLevels(hasRight, _key_sis_depo)
      ? [reportAction('scf2361a', 'Depo Sayım Analizi', slipParameter, 'scf.scf2350.01')]
      : [],
  remove: { method: 'scf_sayimfisi_sil', entityName: 'Sayım Fişi', describeContents: describeLines },
};

/** Users begin a stocktake here, open one to count, and finish it. */
export const StocktakeList = defineList<StocktakeRow, LoadedData>({ ...listBody, code: 'Scf2350' });
/** Users pick other stocktakes here, whose lines are then added to the open one. */
export const StocktakePickList = defineList<StocktakeRow, LoadedData>({
  ...listBody,
  code: 'Scf2360',
  // Shows the stocktakes of all branches until one is chosen.
  options: [{ ...branchOption('_key_sis_sube', { includesNone: true }), initialValue: undefined }],
});
