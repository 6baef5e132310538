/*
 * Runs rows through recordAccess with a record and a user who has either no right or every right,
 * and compares the resulting access and messages. The records bring their own locks, so a case
 * covers the lock conditions as well as the way recordAccess combines them. Cases share no
 * changing state.
 */
import { recordAccess } from '@/framework/list/openRecord';
import type { RecordForm } from '../list/types';
import { shippedLocks } from './locks';
import { records } from './records';

/**
 * Only the locks differ from the order record. A partly shipped order, '* Kısmen', stays free
 * under shippedLocks, though orderLocks would close it.
 */
const changedOrder = { ...records.order, locks: shippedLocks };
/**
 * What is left when no lock applies: 'look' is off, the other two are on. The lock invoiced names
 * 'lines' as closed, so its case expects just 'change'.
 */
const FREE = 'change lines';
const clerk = () => false;
const chief = () => true;

test.each<[record: RecordForm, row: object, who: () => boolean, access: string, message: string]>([
  [records.order, { siparisdurum: '+ Bekleyen Miktarlar Var' }, clerk, FREE, ''],
  [records.order, { siparisdurum: '+ Bekleyen Miktarlar Var', onay: 'KABUL' }, clerk, 'look', 'scf02125'],
  [records.order, { siparisdurum: '+ Bekleyen Miktarlar Var', onay: 'KABUL' }, chief, FREE, ''],
  [records.order, { siparisdurum: '- Tamamı Sevk Edilmiş' }, chief, 'look', ''],
  [changedOrder, { siparisdurum: '- Tamamı Sevk Edilmiş' }, chief, 'look', ''],
  [changedOrder, { siparisdurum: '* Kısmen' }, chief, FREE, ''],
  [records.offer, { siparisdurum: '+ Siparis Tamam.' }, chief, 'look', 'scf00770'],
  [records.invoice, { iptal: 'X', muhasebelesme: 'M' }, chief, 'look lines', 'scf02124'],
  [records.invoice, { muhasebelesme: 'M' }, chief, 'look', 'scf02126'],
  [records.dispatchNote, { __fatura: 'F' }, chief, 'change', 'scf02127'],
  [records.dispatchNote, { __fatura: 'F', kilitli: 't' }, clerk, 'look', 'scf02127,scf02123'],
  [records.dispatchNote, { _key_shy_servisformu_bagli: '0' }, chief, FREE, ''],
  [records.invoice, { kilitli: 't' }, clerk, 'look', 'scf02123'],
  [records.invoice, { kilitli: 't' }, chief, FREE, ''],
  [records.delivery, { irsaliyefisno: '' }, clerk, FREE, ''],
  [records.delivery, { irsaliyefisno: 'IR000024' }, chief, 'look', 'scf03653'],
  [
    records.delivery,
    { durumack: 'Faturalandı' },
    chief,
    'look',
    'Faturalandırılmış teslimat fişleri değiştirilemez!',
  ],
  [records.accountSlip, { kilitli: 't' }, clerk, 'look', 'Hata: Belge kilitlenmiştir. Değiştirilemez!'],
  // Whatever the form is called where it is opened.
  [{ ...records.invoice, title: 'Fatura Bilgileri' }, { iptal: 'X' }, chief, 'look lines', 'scf02124'],
  [{ screen: 'Scf2191', title: 'Marka Bilgileri' }, { kilitli: 't' }, clerk, FREE, ''],
])('%o %o', (record, row, who, access, message) => {
  // Keeps the names of the flags that are true, in the order recordAccess returns them, so
  // reordering its properties would break these comparisons.
  const { messages, ...found } = recordAccess(row, record, who);
  expect(
    Object.entries(found)
      .flatMap(([name, is]) => (is ? [name] : []))
      .join(' '),
  ).toBe(access);
  expect(messages.join()).toBe(message);
});
