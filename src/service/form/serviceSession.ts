import type { SessionNames } from '@/framework/session/sessionNames';

export const serviceSession: SessionNames = {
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
  named: ['shy_getir', 'shy_degistir'],
  texts: ['shy_degistir'],
  marks: ['_key_kalemturu'],
  batch: 'multi_barcode',
  addsUnseen: true,
};
