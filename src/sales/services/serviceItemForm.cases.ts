import type { FormCase } from '@/framework/form/testing';

const form = 'Scf2801';

export const cases: FormCase[] = [
  {
    form,
    does: "adds a service without taxes that it hasn't",
    mode: 'New',
    edits: { hizmetkartkodu: 'Y1', aciklama: 'Yeni hizmet', ov_uygulama: '-' },
    body: { hizmetkartkodu: 'Y1', ov_uygulama: '-' },
  },
  {
    form,
    does: 'demands a description, whatever the template says',
    mode: 'Modify',
    edits: { aciklama: '' },
    expectedMessage: 'Açıklama alanlarını doldurunuz!',
  },
  {
    form,
    does: 'sends no unit that nobody touched, and the rate of the withholding code',
    mode: 'Modify',
    edits: { kdvtevkifatkodu: { _key: 9223365439785137090n, kodu: '601', orani: '0.4' } },
    body: { kdvtevkifatorani: '0.4', kdvtevkifatkodu: '601', m_birimler: [], m_silinecek_birimler: [] },
  },
  {
    form,
    does: 'a copy needs a code of its own',
    mode: 'Copy',
    expectedMessage: 'Hizmet Kodu alanlarını doldurunuz!',
  },
];
