/*
 * Lists cases for the account form as data: each gives a mode, the edits, and either the body
 * expected to be sent or the message that stops the save.
 */
import type { FormCase } from '@/framework/form/testing';

const form = 'Scf1101';
/**
 * The least that a new account needs here. The second case takes the code "Y2" instead, so the two
 * new accounts differ.
 */
const typed = { carikartkodu: 'Y1', unvan: 'Yeni' };
/** The first account with several addresses, all of them stored. */
const withAddresses = (row: any) => row.carikartkodu === '120.003';

/**
 * An `undefined` in a body expects that field to be left out, such as `tckimlikno` for the "KRLS"
 * account. The changed account expects empty lists, since none of its lines was touched.
 */
export const cases: FormCase[] = [
  {
    form,
    does: 'adds an account with its main address',
    mode: 'New',
    edits: typed,
    body: { ...typed, _key: undefined, potansiyel: 'H', acikrizaformuonayi: undefined, m_yetkililer: [] },
  },
  {
    form,
    does: 'starts with the kind of account that the opening screen gives',
    mode: 'New',
    parameters: { cari_tipi: 'KRLS' },
    edits: { ...typed, carikartkodu: 'Y2', verginumarasi: '1234567890' },
    body: { carikayitturu: 'KRLS', tckimlikno: undefined },
  },
  {
    form,
    does: 'a changed account is sent without its unchanged lines',
    mode: 'Modify',
    record: withAddresses,
    edits: { kisaaciklama: 'x', _key_sis_sube: 0 },
    body: { _key_sis_sube: 0, m_adresler: [], m_silinecek_adresler: [], m_bankahesaplari: [] },
  },
  {
    form,
    does: 'a copy needs a code of its own',
    mode: 'Copy',
    expectedMessage: 'alanlarını doldurunuz!',
  },
  {
    form,
    does: 'a tax number with a point is refused before other checks',
    mode: 'New',
    edits: { verginumarasi: '123.456' },
    expectedMessage: 'Lütfen Vergi No ve TC Kimlik No alanlarını kontrol ediniz!',
  },
];
