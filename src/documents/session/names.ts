/*
 * Gives the editing session its vocabulary for documents: the field names of keys, lines and
 * footers, and the server method for each operation.
 */
import { methods } from '@/core/methods';
import type { SessionNames } from './documentSession';

/**
 * The key's name differs on opening: `key` there, `tsifm_key` otherwise.
 */
export const documentSession: SessionNames = {
  module: 'scf',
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
};
