import { data } from '@/core/data';
import { methods } from '@/core/methods';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import { insist } from '@/framework/session/road';
import type { SessionNames } from '@/framework/session/sessionNames';
import type { Road } from './documentRoad';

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

interface Stored {
  type: string;
  turu: unknown;
  key: unknown;
}

/** Another document as it is stored; undefined without an answer, false where it can't be read. */
export async function readStored(road: Road, { type, turu, key }: Stored): Promise<Row | false | undefined> {
  const other = new EditingSession(documentSession, road.io.call);
  const opened = await insist(road, () => other.open({ key, sifType: type, sifTur: String(turu) }));
  void other.forget();
  return opened.state === 'done' ? (other.document ?? false) : opened.state === 'refused' ? false : undefined;
}
