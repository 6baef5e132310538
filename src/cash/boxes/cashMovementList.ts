import { cashRowKindNames } from '@/cash/slips/slipKinds';
import { data } from '@/core/data';
import { today } from '@/core/days';
import { hasKey } from '@/core/keys';
import type { CashBoxMovement } from '@/core/records/cash';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { actionsOnRecord, designAction, viewOnTap } from '@/framework/list/standardActions';
import type { ListContext, RequestPart } from '@/framework/list/types';
import { exchangeFormOf, formOfMovement, movementId } from '@/framework/records/formOfMovement';
import { rowDesign } from '@/framework/rows/rowDesign';
import { type CashBoxSummary, statementActions } from './cashBoxStatements';

/** Parameters by which the server returns the movements of all kinds. */
const ALL_MOVEMENT_KINDS = {
  cari: 'True',
  banka: 'True',
  otel: 'True',
  kasa: 'True',
  fatura: 'True',
  ceksenet: 'True',
};
/** Returns the cash box that the list was opened for. */
const cashBoxOf = ({ screenParams }: ListContext): CashBoxSummary | undefined =>
  screenParams.parameters?.dataScreen;

/**
 * Returns the request for all movements of the list's cash box, from the start of the fiscal period until today.
 * Matches nothing if no cash box was given, because the server would return those of all.
 */
function createBaseRequest(list: ListContext): RequestPart {
  const cashBox = cashBoxOf(list);
  if (!hasKey(cashBox?._key)) return { matchesNothing: true };
  const period = { tarihbaslangic: data.donem_baslangic_tarihi, tarihbitis: today() };
  return { params: { _key: cashBox!._key, ...period, ...ALL_MOVEMENT_KINDS } };
}

/**
 * What has gone in and out of one cash box, which the opening screen passes as `parameters.dataScreen`. A tap opens the
 * slip, invoice or exchange of a movement.
 */
export const CashMovementList = defineList<CashBoxMovement>({
  code: 'Scf3010',
  title: 'Kasa Hareketleri',
  method: 'scf_kasakart_hareket_listele',
  fieldListParams: { ...ALL_MOVEMENT_KINDS, tarihbaslangic: '2000-01-01', tarihbitis: '2099-12-31' },
  rights: { list: true },
  baseRequest: createBaseRequest,
  headers: [createHeading(list => [cashBoxOf(list)?.adi, cashBoxOf(list)?.kasakartkodu])],
  searchFields: ['turu', 'faturano', 'fisno'],
  row: {
    nameField: 'fisno',
    // A slip and an exchange can have the same key.
    identityOf: row => `${row.bilgi}/${movementId(row)}`,
    valueTexts: { turu: cashRowKindNames },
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
  addMenu: (_, list) => actionsOnRecord(statementActions, cashBoxOf(list)!, 'reader'),
  addButton: { label: 'Yazdır', icon: 'reader' },
});
