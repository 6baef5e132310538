/*
 * Pins down which rule in a form's lock list takes effect and what the user may still do
 * afterwards. A form and a row go into recordAccess with a function that answers for the user's
 * rights, and the outcome is reduced to two strings. Only some locks depend on rights, which is
 * why similar rows appear with both users.
 */
import { recordAccess } from '@/framework/list/openRecord';
import type { RecordForm } from '@/framework/list/types';
import { recordForms } from './recordForms';
import { changeRequestLocks } from './recordLocks';

const changedOrder = { ...recordForms.order, locks: changeRequestLocks };
const FREE = 'change lines';
/**
 * Refuses whatever right is asked about, so acceptedLock and the locks for kilitli hold; chief
 * lifts them.
 */
const clerk = () => false;
const chief = () => true;

// Order within a lock list matters: an invoice both cancelled and accounted gets only 'scf02124'
// and keeps its lines, because cancelledLock stands before accountedLock, which would close them
// too. No lock of these forms gives 'scf02123'; recordAccess adds it for kilitli beside the form's
// own message, as in 'scf02127,scf02123'.
test.each<[record: RecordForm, row: object, who: () => boolean, access: string, message: string]>([
  [recordForms.order, { siparisdurum: '+ Bekleyen Miktarlar Var' }, clerk, FREE, ''],
  [recordForms.order, { siparisdurum: '+ Bekleyen Miktarlar Var', onay: 'KABUL' }, clerk, 'look', 'scf02125'],
  [recordForms.order, { siparisdurum: '+ Bekleyen Miktarlar Var', onay: 'KABUL' }, chief, FREE, ''],
  [recordForms.order, { siparisdurum: '- Tamamı Sevk Edilmiş' }, chief, 'look', ''],
  [changedOrder, { siparisdurum: '- Tamamı Sevk Edilmiş' }, chief, 'look', ''],
  [changedOrder, { siparisdurum: '* Kısmen' }, chief, FREE, ''],
  [recordForms.offer, { siparisdurum: '+ Siparis Tamam.' }, chief, 'look', 'scf00770'],
  [recordForms.invoice, { iptal: 'X', muhasebelesme: 'M' }, chief, 'look lines', 'scf02124'],
  [recordForms.invoice, { muhasebelesme: 'M' }, chief, 'look', 'scf02126'],
  [recordForms.dispatchNote, { __fatura: 'F' }, chief, 'change', 'scf02127'],
  [recordForms.dispatchNote, { __fatura: 'F', kilitli: 't' }, clerk, 'look', 'scf02127,scf02123'],
  [recordForms.dispatchNote, { _key_shy_servisformu_bagli: '0' }, chief, FREE, ''],
  [recordForms.invoice, { kilitli: 't' }, clerk, 'look', 'scf02123'],
  [recordForms.invoice, { kilitli: 't' }, chief, FREE, ''],
  [recordForms.delivery, { irsaliyefisno: '' }, clerk, FREE, ''],
  [recordForms.delivery, { irsaliyefisno: 'IR000024' }, chief, 'look', 'scf03653'],
  [
    recordForms.delivery,
    { durumack: 'Faturalandı' },
    chief,
    'look',
    'Faturalandırılmış teslimat fişleri değiştirilemez!',
  ],
  [recordForms.accountSlip, { kilitli: 't' }, clerk, 'look', 'Hata: Belge kilitlenmiştir. Değiştirilemez!'],
  // Whatever the form is called where it is opened.
  [{ ...recordForms.invoice, title: 'Fatura Bilgileri' }, { iptal: 'X' }, chief, 'look lines', 'scf02124'],
  [{ screen: 'Scf2191', title: 'Marka Bilgileri' }, { kilitli: 't' }, clerk, FREE, ''],
])('%o %o', (record, row, who, access, message) => {
  const { messages, ...found } = recordAccess(row, record, who);
  expect(
    Object.entries(found)
      .flatMap(([name, is]) => (is ? [name] : []))
      .join(' '),
  ).toBe(access);
  // A lock without a text contributes '', so a completely shipped order expects '' here although
  // it is closed.
  expect(messages.join()).toBe(message);
});
