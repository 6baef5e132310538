import type { Row, SessionNames } from '@/framework/session/editingSession';

/** A line's stock or service. */
export const itemOf = (line: Row): Row => {
  const item = line._key_kalemturu;
  return item && typeof item === 'object' ? item : { _key: item };
};

/** A line's units stand in one list with the key of the chosen one among them. */
export function unitsOf(line: Row): { units: [key: any, name: string][]; chosen: unknown } {
  const list: any[] = Array.isArray(line._key_scf_kalem_birimleri) ? line._key_scf_kalem_birimleri : [];
  return {
    units: list.filter(Array.isArray) as [any, string][],
    chosen: list.findLast(one => !Array.isArray(one)),
  };
}

export const serviceSession: SessionNames = {
  module: 'shy',
  key: 'shy_key',
  openKey: 'shy_key',
  lines: 'm_malzemehizmet',
  save: 'shy_save',
  forget: 'shy_forget',
  open: 'shy_getir',
  end: 'shy_islem',
  change: 'shy_degistir',
  line: 'shy_malzemehizmet_islem',
  lineChange: 'shy_malzemehizmet_degistir',
  lineDetail: 'shy_malzemehizmet_detay_islem',
  addLines: 'shy_malzemehizmet_ekle',
  scan: 'shy_barkod_islem',
  bare: [
    'shy_islem',
    'shy_malzemehizmet_islem',
    'shy_malzemehizmet_degistir',
    'shy_malzemehizmet_detay_islem',
    'shy_malzemehizmet_ekle',
    'shy_barkod_islem',
  ],
  texts: ['shy_degistir'],
  marks: ['_key_kalemturu'],
  nameOf: line => {
    const item = itemOf(line);
    return String(item.aciklama ?? item.stokkartkodu ?? item.hizmetkartkodu ?? '');
  },
  batch: 'multi_barcode',
  addsUnseen: true,
};
