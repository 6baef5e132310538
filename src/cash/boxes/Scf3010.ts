import { data } from '@/core/data';
import { today } from '@/core/days';
import { hasKey } from '@/core/keys';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { actionsOnRecord, designAction, viewOnTap } from '@/framework/list/standardActions';
import type { ListContext, RequestPart, Row } from '@/framework/list/types';
import { exchangeFormOf, formOfMovement, movementId } from '@/framework/records/formOfMovement';
import { rowDesign } from '@/framework/rows/rowDesign';
import { rowNames } from '../slips/kinds';
import { type CashBox, statements } from './box';

interface Movement {
  fisno: string;
  belgeno: string;
  faturano: string;
  tarih: string;
  saat: string;
  turu: string;
  kasacaribankakodu: string;
  kasacaribanka: string;
  dovizborc: string;
  dovizalacak: string;
  doviz: string;
  kbakiye_yerel: string;
  fisaciklamasi: string;
}

const kinds = { cari: 'True', banka: 'True', otel: 'True', kasa: 'True', fatura: 'True', ceksenet: 'True' };
const boxOf = ({ screenParams }: ListContext): CashBox | undefined => screenParams.parameters?.dataScreen;

/** Without a box the list would show everybody's. */
function movementsOf(list: ListContext): RequestPart {
  const box = boxOf(list);
  if (!hasKey(box?._key)) return { matchesNothing: true };
  const days = { tarihbaslangic: data.donem_baslangic_tarihi, tarihbitis: today() };
  return { params: { _key: box!._key, ...days, ...kinds } };
}

export const Scf3010 = defineList<Movement>({
  code: 'Scf3010',
  title: 'Kasa Hareketleri',
  method: 'scf_kasakart_hareket_listele',
  fieldListParams: { ...kinds, tarihbaslangic: '2000-01-01', tarihbitis: '2099-12-31' },
  rights: { list: true },
  baseRequest: movementsOf,
  headers: [createHeading(list => [boxOf(list)?.adi, boxOf(list)?.kasakartkodu])],
  searchFields: ['turu', 'faturano', 'fisno'],
  row: {
    nameField: 'fisno',
    // Slips and exchanges each count their keys on their own.
    identityOf: (row: Row) => `${row.bilgi}/${movementId(row)}`,
    valueTexts: { turu: rowNames },
    design: rowDesign(
      [
        '"Fiş:"+fisno #FF6D00 14 left 1',
        '"Bel:"+belgeno #FF6D00 14 center 1',
        'tarih+saat #00994C 14 right 1',
      ],
      ['turu black 12 left 1', 'kasacaribankakodu+kasacaribanka black 12 left 5', 'yok'],
      [
        '"(B):"+dovizborc+doviz black 12 bold right 1 para',
        '"(A):"+dovizalacak+doviz black 12 bold right 1 para',
        'kbakiye_yerel black 12 bold right 1 yerelpara',
      ],
      ['fisaciklamasi black 12 italic left 5', 'yok', 'yok'],
    ),
  },
  record: row => exchangeFormOf(row) ?? formOfMovement(row),
  tapAction: viewOnTap,
  rowMenu: [designAction],
  addMenu: (_, list) => actionsOnRecord(statements, boxOf(list)!, 'reader'),
  addButton: { label: 'Yazdır', icon: 'reader' },
});
