import { firstUnit, specialTaxes, unitLine, units, vatRates, withholdingRate } from '@/framework/form/cards';
import { defineForm, defineLineForm } from '@/framework/form/define';

export const Scf2801 = defineForm({
  code: 'Scf2801',
  lead: ['aciklama'],
  title: 'Hizmet Kartı Bilgileri',
  template: ['scf2801', 'SHS'],
  api: 'scf_hizmetkart',
  clears: ['hizmetkartkodu'],
  tabs: [units('Scf2801Birimler')],
  first: f => ({
    kdvalis: f.par('scf.hizmet.aliskdvorani'),
    kdvsatis: f.par('scf.hizmet.satiskdvorani'),
    kdvsatistoptan: f.par('scf.hizmet.satiskdvoranitoptan'),
  }),
  look: f => ({
    hizmetkartkodu: { must: true },
    aciklama: { must: true },
    ...vatRates(f),
    ...specialTaxes(f),
  }),
  rules: [firstUnit, withholdingRate],
});

export const Scf2801Birimler = defineLineForm({ ...unitLine, code: 'Scf2801Birimler' });
