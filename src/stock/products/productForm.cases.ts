/*
 * Describes, as data, how the product form Scf2101 behaves: each case names a mode, optional
 * screen parameters and edits, and then either values of the body or the message that stops the
 * user. An undefined value in a body stands for a field that is left out.
 */
import type { FormCase } from '@/framework/form/testing';

const form = 'Scf2101';
const typed = { stokkartkodu: 'Y1', aciklama: 'Yeni' };

/**
 * In the second case "ticari_mal" is a key of the menu, not a value of stokkartturu such as "TCR".
 * The form's initial values find no such kind and fall back to the first one that the user may
 * add.
 */
export const cases: FormCase[] = [
  {
    form,
    does: 'adds a raw material with its main unit, without what it has no use for',
    mode: 'New',
    parameters: { stokkartturu: 'HMD' },
    edits: typed,
    body: { ...typed, stokkartturu: 'HMD', seriuretim: undefined, seriprefix: undefined, ov_oran: undefined },
  },
  {
    form,
    does: 'a card made for an unknown code takes the first kind that the user may add',
    mode: 'New',
    parameters: { stokkartturu: 'ticari_mal', _barkodNo: '869' },
    edits: { ...typed, stokkartkodu: 'Y2' },
    body: { stokkartturu: 'TCR' },
  },
  {
    form,
    does: 'tracked by serial, with the tax by rate',
    mode: 'Modify',
    edits: { takip: 'S', seriuretim: 'E', seriprefix: 'A', ov_uygulama: '1', ov_oran: '5', ov_tutar: '9' },
    body: { seriuretim: 'E', seriprefix: 'A', ov_oran: '5', ov_tutar: undefined, m_birimler: [] },
  },
  {
    form,
    does: 'keeps a withholding code by its name, with its rate',
    mode: 'Modify',
    edits: { kdvtevkifatkodu: { _key: 9223365439785137090n, kodu: '601', orani: '0.4' } },
    body: { kdvtevkifatorani: '0.4', kdvtevkifatkodu: '601' },
  },
  {
    form,
    does: 'asks for a VAT rate that was emptied',
    mode: 'Modify',
    edits: { kdvsatis: null, kdvalis: '0' },
    expectedMessage: 'KDV Satış alanlarını doldurunuz!',
  },
  {
    form,
    does: 'refuses a main menu',
    mode: 'Modify',
    edits: { _key_rst_menugrubu: { _key: 9223365439785130005n, anamenu: 'E' } },
    body: { _key_rst_menugrubu: 0 },
  },
  {
    form,
    does: 'a copy needs a code of its own',
    mode: 'Copy',
    expectedMessage: 'Stok Kodu alanlarını doldurunuz!',
  },
];
