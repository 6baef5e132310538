import { defineForm } from '@/framework/form/define';

export const Scf1701 = defineForm({
  code: 'Scf1701',
  title: 'Cari Grup Şirketi',
  module: 'scf',
  template: ['scf1701', 'SHS'],
  api: 'scf_cari_grupsirket',
});
