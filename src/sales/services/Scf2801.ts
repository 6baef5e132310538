import { firstUnit, specialTaxes, unitLine, units, vatRates, withholdingRate } from '@/framework/form/cards';
import { defineForm, defineLineForm } from '@/framework/form/define';

export const Scf2801 = defineForm({
  code: 'Scf2801',
  leadingFields: ['aciklama'],
  title: 'Hizmet Kartı Bilgileri',
  template: ['scf2801', 'SHS'],
  api: 'scf_hizmetkart',
  emptiedInCopy: ['hizmetkartkodu'],
  tabs: [units('Scf2801Birimler')],
  initialValues: form => ({
    kdvalis: form.parameter('scf.hizmet.aliskdvorani'),
    kdvsatis: form.parameter('scf.hizmet.satiskdvorani'),
    kdvsatistoptan: form.parameter('scf.hizmet.satiskdvoranitoptan'),
  }),
  fieldStates: form => ({
    hizmetkartkodu: { required: true },
    aciklama: { required: true },
    ...vatRates(form),
    ...specialTaxes(form),
  }),
  rules: [firstUnit, withholdingRate],
});

export const Scf2801Birimler = defineLineForm({ ...unitLine, code: 'Scf2801Birimler' });
