/*
 * Describes, as plain data, what the personnel forms send or refuse when somebody saves them. A
 * case names the form and the mode, may choose a stored record, opening parameters and edits, and
 * then expects either a body to be sent or a text to be said. Cases with "said" stop at the first
 * thing that is lacking, so those for a new leave supply one more value each time.
 */
import { today } from '@/core/days';
import type { FormCase } from '@/framework/form/testing';

/**
 * Passed as an opening parameter where a case is about something other than a lacking employee.
 * Number and name are also what the case for record 1002 expects to be sent.
 */
const somebody = { _key: 5, sicilno: '1002', adisoyadi: 'Oğuz Narsöken' };

export const cases: FormCase[] = [
  {
    form: 'Per1001',
    does: 'sends no untouched payment, and a code for an empty branch of activity',
    mode: 'Modify',
    edits: { csgbiskolu: '' },
    body: { csgbiskolu: '00', m_sabit_odemekesintiler: [], m_silinen_sabitodemekesintiler: [] },
  },
  {
    form: 'Per1001',
    does: 'a copy needs a number of its own',
    mode: 'Copy',
    said: 'Sicil No alanlarını doldurunuz!',
  },
  {
    form: 'Per1001',
    does: 'a copy takes its payments along as new ones; what was emptied stays empty',
    mode: 'Copy',
    edits: { sicilno: 'Y1', gorevi: '' },
    body: { _key: undefined, gorevi: '', m_silinen_sabitodemekesintiler: [] },
  },
  {
    form: 'Per1061',
    does: 'a change names the employee, and leaves the days alone',
    mode: 'Modify',
    // Chosen by number, because the expected body names this very employee.
    record: row => row.personelsicilno === '1002',
    edits: { aciklama: 'x' },
    body: { _key_per_personel: expect.objectContaining({ sicilno: '1002', adisoyadi: 'Oğuz Narsöken' }) },
  },
  {
    form: 'Per1061',
    does: 'asks for the person first',
    mode: 'New',
    said: 'Personel bilgisi belirtilmelidir.',
  },
  {
    form: 'Per1061',
    does: 'then for the kind of leave',
    mode: 'New',
    parameters: { _key_per_personel: somebody },
    said: 'İzin türü belirtilmelidir.',
  },
  {
    form: 'Per1061',
    does: 'a leave of no days is none',
    mode: 'New',
    parameters: { _key_per_personel: somebody },
    edits: { _key_per_izinkarti: { _key: 7 }, baslangictarihi: '2027-05-01', bitistarihi: '2027-05-01' },
    said: 'İzin gün sayısı SIFIR olmamalıdır. Bitiş tarihi işe dönülen gündür',
  },
  {
    form: 'Per1301',
    does: 'a deduction needs its own item, not an extra earning',
    mode: 'New',
    parameters: { _key_per_personel: somebody },
    edits: { turu: 'K', _key_per_odemekesinti: { _key: 3 }, tutar: '10', tarih: today() },
    said: 'Ek kazanç-kesinti-yardım girilmelidir.',
  },
  {
    form: 'Per1301',
    does: 'a slip that changes its kind drops the item of the old one',
    mode: 'Modify',
    // Has to be an extra earning: its item is the one that must become 0 once the kind is K.
    record: row => row.turu === 'E',
    edits: { turu: 'K', _key_per_kesinti: { _key: 9 } },
    body: { _key_per_kesinti: 9, _key_per_odemekesinti: 0, _key_per_sosyalyardim: 0 },
  },
  {
    form: 'Per1091',
    does: 'alimony has no total that could be missing',
    mode: 'Modify',
    // The list tells the kind as a word, while the body carries its letter, N.
    record: row => row.turuack === 'Nafaka',
    edits: { toplamtutar: '0.0' },
    body: { turu: 'N' },
  },
  {
    form: 'Per1091',
    does: 'a garnishment does',
    mode: 'New',
    parameters: { _key_per_personel: somebody },
    edits: { turu: 'I', dosyano: '1', toplamtutar: '0' },
    said: 'İcra tutarı girilmelidir.',
  },
  {
    form: 'Per1301',
    does: 'a copy for the same employee keeps his number',
    mode: 'Copy',
    record: row => row.personelsicilno === '1001',
    body: { _key: undefined, sicilno: '1001' },
  },
  {
    form: 'Per1091',
    does: 'alimony keeps no total that was meant for a garnishment',
    mode: 'Modify',
    // Starts from a garnishment, so that there are totals to be emptied.
    record: row => row.turuack === 'İcra',
    edits: { turu: 'N' },
    body: { turu: 'N', toplamtutar: null, tahsiledilentutar: null },
  },
];
