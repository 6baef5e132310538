import { documentKinds, type SifType, turuList } from '@/core/documentKinds';
import { report, to } from '@/framework/list/entries';
import type { Action, Params, Right, Row } from '@/framework/list/types';

/** Menu entries that the lists of several kinds of documents have in common. */

export const linkedTasks = to(
  'Gts1000',
  'Bağlı Görevler',
  row => ({ defaultParam: { _baglibelgekey: row._key } }),
  { key: 'bagligorevler', right: 'gts.gts1000.00' },
);

/** Goods that a document gives away leave their shelf, others go onto one. */
export const newShelfSlip = (type: SifType): Action =>
  to(
    'Scf7101',
    'Raf Yeri Fişi Oluştur',
    row => ({
      mod: 'New',
      title: 'Raf Yeri Fişi',
      isDataCopy: false,
      data: { surec: '1', turu: turuList(type, { group: 'borc' }).includes(String(row.turu)) ? '2' : '1' },
      aktarPrms: { fisno: row.fisno, _key_sis_depo: row._key_sis_depo_source, belgeTuru: type },
    }),
    { key: 'rafyerifisiolustur', right: 'scf.scf7100.02' },
  );

/** A report on one record, which can be mailed to its account. `field` names the record to the report. */
export const reportOn = (
  code: string,
  text: string,
  right: Right,
  { field = 'fisno', key = '_key', more }: { field?: string; key?: string; more?: Params } = {},
): Action =>
  report(
    code,
    text,
    row => ({
      mailToParams: { getirWsKey: row._key_scf_carikart, getirWsName: 'scf_carikart_getir' },
      [field]: { _key: row[key], [field]: row[field] },
      ...more,
    }),
    right,
  );

/** The lines of another kind that belong to this document: made from its own, or their origin. */
export const linkedLines = (screen: string, of: SifType, own: SifType, right: Right): Action =>
  to(
    screen,
    `Bağlı ${documentKinds[of].title} Kalemleri`,
    row => ({ defaultParam: row._key, parameters: { sifTur: row.turu ?? '', sifType: own } }),
    { key: `bagli${of}`, right },
  );

/** The row's background says which shop on the internet it came from. */
const ORIGINS: Record<string, string> = { B2B: '#ceecfb', B2C: '#e2fad9' };
export const originGround = (row: Row): string | undefined => ORIGINS[row.orijin];
