import { data } from '@/core/data';
import { methods } from '@/core/methods';
import type { SessionNames } from '@/framework/session/sessionNames';

export const documentSession: SessionNames = {
  key: 'tsifm_key',
  openKey: 'key',
  lines: 'm_kalemler',
  footers: 'm_altlar',
  save: 'tsifm_save',
  forget: 'tsifm_forget',
  open: methods.tsifmGetir,
  end: methods.tsifmIslem,
  change: methods.tsifmDegistir,
  line: methods.tsifmKalemIslem,
  lineChange: methods.tsifmKalemDegistir,
  lineDetail: methods.tsifmKalemDetayIslem,
  addLines: methods.tsifmKalemEkle,
  scan: methods.tsifmBarkodIslem,
  footer: methods.tsifmAltIslem,
  footerChange: methods.tsifmAltDegistir,
  named: [methods.tsifmGetir],
  marks: ['_key_kalemturu', '_key_scf_stokkart', '_key_scf_siparis_kalemi', '_key_scf_irsaliye_kalemi'],
  batch: 'multi_barcode',
  // None with group separators.
  codes: rows =>
    rows.map(row => (typeof row.no === 'string' ? { ...row, no: row.no.replaceAll('\u001d', '') } : row)),
  scanFields: () => ({ stokBilgiGosterme: data.isStokBilgiGöstermeModu || '' }),
};
