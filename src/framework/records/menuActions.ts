import { documentKinds, type SifType, subKindCodes } from '@/core/documentKinds';
import { hasKey } from '@/core/keys';
import { shelfSlipKinds, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import { newRecordAction, reportAction, screenAction } from '@/framework/list/standardActions';
import type { ListAction, Params, Right, Row } from '@/framework/list/types';

/** Menu entries that the lists of several kinds of documents have in common. */

/** What the add button of a document list offers: an entry for each kind that the user may add. */
export const addDocumentActions = (type: SifType) =>
  documentKinds[type].subKinds
    .filter(kind => kind.addRight)
    .map(({ turu, name, addRight: right }) =>
      newRecordAction(turu, `[${turu}] ${name}`, { sifTur: turu }, { right, icon: 'receipt-outline' }),
    );

/** For the menu of a row that a task may be about; `about` names the account to the task's form. */
export const newTaskAction = <R extends Row>(taskParameters: (row: R) => Params): ListAction<R> =>
  screenAction(
    'Gts1001',
    'Görev Ekle',
    row => ({ mod: 'New', title: 'Görev Tanımı', parameters: taskParameters(row) }),
    {
      key: 'gorev_ekle',
      right: 'gts.gts1000.02',
    },
  );

/** Whose document it is. Dispatch notes name him in columns of their own. */
const accountOfDocument = (row: Row): Params => ({
  _key: row._key_scf_carikart,
  carikartkodu: row.__carikodu ?? row.__carikartkodu,
  unvan: row.__cariunvan ?? row.__carifirma,
});

/** What was said with the account about this document. */
export const meetingNoteActions = (type: SifType): ListAction[] => {
  const field = `_key_${documentKinds[type].table}`;
  const about = (row: Row) => ({
    [field]: { _key: row._key, fisno: row.fisno },
    _key_scf_carikart: accountOfDocument(row),
  });
  return [
    screenAction(
      'Gts2001',
      'Görüşme Notu Ekle',
      row => ({ mod: 'New', isDataCopy: false, parameters: about(row) }),
      {
        key: 'gorusmenotu',
        right: 'gts.gts2000.02',
      },
    ),
    screenAction(
      'Gts2000',
      'Görüşme Notları',
      row => ({
        filterScreenParameter: [{ field, operator: '=', value: row._key }],
        newParameters: about(row),
      }),
      { key: 'gorusmenotlari', right: 'gts.gts2000.00' },
    ),
  ];
};

/** Where the document's account is; without one there is no entry. */
export const mapActions = (row: Row): ListAction[] =>
  hasKey(row._key_scf_carikart)
    ? [
        screenAction('Scf1100Adresler', 'Haritada Göster', one => ({ cariKey: one._key_scf_carikart }), {
          key: 'haritadagoster',
          right: 'scf.scf1100.01',
        }),
      ]
    : [];

/** What was paid of an invoice, or of those made from an order. */
export const paymentsAction = screenAction(
  'Scf4210',
  'Ödemeler',
  row => ({ defaultParam: { _key: row._key } }),
  {
    key: 'odemeler',
    right: 'scf.scf2220.00',
  },
);

/** The tasks about a record. Who adds one there doesn't say again what it is about. */
export const tasksAction = <R extends Row>(
  newTaskParameters: (row: R) => Params,
  key = 'bagligorevler',
): ListAction<R> =>
  screenAction(
    'Gts1000',
    'Bağlı Görevler',
    row => ({ defaultParam: { _baglibelgekey: row._key }, newParameters: newTaskParameters(row) }),
    { key, right: 'gts.gts1000.00' },
  );

/** The same for a document; `list`: where it is picked from. */
export const documentTasksAction = (listScreen: string): ListAction =>
  tasksAction(row => ({
    belge: { _key: row._key, fisno: row.fisno, list: listScreen },
    ...(hasKey(row._key_scf_carikart) && { _key_scf_carikart: accountOfDocument(row) }),
  }));

/** Goods that a document gives away leave their shelf, others go onto one. */
export const newShelfSlipAction = (type: 'IRS' | 'FAT' | 'SIP'): ListAction =>
  screenAction(
    'Scf7101',
    'Raf Yeri Fişi Oluştur',
    row => ({
      mod: 'New',
      title: 'Raf Yeri Fişi',
      isDataCopy: false,
      data: {
        surec: shelfSlipStates.open,
        turu: subKindCodes(type, { group: 'borc' }).includes(String(row.turu))
          ? shelfSlipKinds.exit
          : shelfSlipKinds.entry,
      },
      aktarPrms: {
        fisno: row.fisno,
        _key_sis_depo: row._key_sis_depo_source,
        belgeTuru: shelfSlipSources[type],
      },
    }),
    { key: 'rafyerifisiolustur', right: 'scf.scf7100.02' },
  );

/** A report on one record, which can be mailed to its account. `field` names the record to the report. */
export const recordReportAction = (
  code: string,
  text: string,
  right: Right,
  { field = 'fisno', key = '_key', more }: { field?: string; key?: string; more?: Params } = {},
): ListAction =>
  reportAction(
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
export const linkedLinesAction = (
  screen: string,
  linkedType: SifType,
  documentType: SifType,
  right: Right,
): ListAction =>
  screenAction(
    screen,
    `Bağlı ${documentKinds[linkedType].title} Kalemleri`,
    row => ({ defaultParam: row._key, parameters: { sifTur: row.turu ?? '', sifType: documentType } }),
    { key: `bagli${linkedType}`, right },
  );

/** The row's background says which shop on the internet it came from. */
const COLOR_BY_ORIGIN: Record<string, string> = { B2B: '#ceecfb', B2C: '#e2fad9' };
export const colorByOrigin = (row: Row): string | undefined => COLOR_BY_ORIGIN[row.orijin];
