import type { CurrencyExchangeRow } from '@/core/records/cash';
import { defineList } from '@/framework/list/defineList';
import { standardRights } from '@/framework/list/standardActions';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Currency exchanges, each with the amount received ("Alınan") and the one given ("Verilen"). */
export const ExchangeList = defineList<CurrencyExchangeRow>({
  code: 'Scf3200',
  title: 'Döviz İşlem Listesi',
  method: 'scf_doviz_islem_listele',
  rights: { ...standardRights('scf.scf3200'), list: 'scf.scf3200' },
  searchFields: ['tarih', 'belgeno', 'fisno'],
  row: {
    nameField: 'belgeno',
    design: rowDesign(
      ['belgeno #FF6D00 15 left 1', 'yok', '_date black 15 right 1'],
      ['kasaadi black 15 left 3', 'yok', 'aciklama black 15 right 3'],
      [
        '"Alınan :" #00994C 15 left 1',
        'tutari+dovizturu #00994C 15 center 1 para',
        '"("+dovizkuru+")" #00994C 15 right 1 dövizkuru',
      ],
      [
        '"Verilen :" red 15 left 1',
        'tutari2+dovizturu2 red 15 center 1 para',
        '"("+dovizkuru2+")" red 15 right 1 dövizkuru',
      ],
    ),
  },
  record: recordForms.exchange,
  remove: { method: 'scf_doviz_islem_sil', entityName: 'Döviz İşlemi' },
});
