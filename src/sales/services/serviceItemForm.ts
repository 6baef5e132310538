import type { ServiceItem, ServiceItemUnit } from '@/core/records/stock';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import {
  copyWithholdingRate,
  createUnitsTab,
  presetMainUnit,
  specialTaxStates,
  unitLineForm,
  vatRateStates,
} from '@/framework/form/productCards';

/** A service: its prices by unit, its VAT and other taxes. */
export const ServiceItemForm = defineForm<ServiceItem>({
  code: 'Scf2801',
  leadingFields: ['aciklama'],
  title: 'Hizmet Kartı Bilgileri',
  template: ['scf2801', 'SHS'],
  api: 'scf_hizmetkart',
  emptiedInCopy: ['hizmetkartkodu'],
  tabs: [createUnitsTab('Scf2801Birimler')],
  initialValues: form => ({
    kdvalis: form.parameter('scf.hizmet.aliskdvorani'),
    kdvsatis: form.parameter('scf.hizmet.satiskdvorani'),
    kdvsatistoptan: form.parameter('scf.hizmet.satiskdvoranitoptan'),
  }),
  fieldStates: form => ({
    hizmetkartkodu: { required: true },
    aciklama: { required: true },
    ...vatRateStates(form),
    ...specialTaxStates(form),
  }),
  rules: [presetMainUnit, copyWithholdingRate],
});

/** One unit of a service, with its prices. */
export const ServiceItemUnitForm = defineLineForm<ServiceItemUnit, ServiceItem>({
  ...unitLineForm,
  code: 'Scf2801Birimler',
});
