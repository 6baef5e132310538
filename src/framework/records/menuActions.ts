import { documentKinds, goodsDirection, type SifType } from '@/core/documentKinds';
import { hasKey } from '@/core/keys';
import { shelfSlipKinds, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import type { AnyDocumentRow, OrderRow } from '@/core/records/documents';
import type { Right } from '@/core/rights';
import { newRecordAction, reportAction, screenAction } from '@/framework/list/standardActions';
import type { ListAction, Params, Row } from '@/framework/list/types';

/** Menu entries that the lists of several kinds of documents have in common. */

/** Returns an entry of the add button for each kind of document that can be added. */
export const addDocumentActions = (type: SifType) =>
  documentKinds[type].subKinds
    .filter(kind => kind.addRight)
    .map(({ turu, name, addRight: right }) =>
      newRecordAction(turu, `[${turu}] ${name}`, { sifTur: turu }, { right, icon: 'receipt' }),
    );

/**
 * Returns the menu entry that opens the form of a new task about a row, for users who may add tasks. `taskParameters`:
 * what the form begins with. Nothing is stored until the user saves it.
 */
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

/** Returns the document's account as a lookup value. Dispatch notes have other columns for it. */
const accountOfDocument = (row: Partial<AnyDocumentRow>): Params => ({
  _key: row._key_scf_carikart,
  carikartkodu: row.__carikodu ?? row.__carikartkodu,
  unvan: row.__cariunvan ?? row.__carifirma,
});

/**
 * Returns two menu entries for a document: one opens the form of a new meeting note about it, the other the list of its
 * notes. Each is only shown to users with the right to it. Nothing is stored until the user saves the note.
 */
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

/**
 * Returns a list with one menu entry, which opens a map with the addresses of the document's customer or supplier; []
 * if the document has none.
 */
export const mapActions = (row: Row): ListAction[] =>
  hasKey(row._key_scf_carikart)
    ? [
        screenAction('Scf1100Adresler', 'Haritada Göster', one => ({ cariKey: one._key_scf_carikart }), {
          key: 'haritadagoster',
          right: 'scf.scf1100.01',
        }),
      ]
    : [];

/** Opens the payments of an invoice, or of the invoices made from an order. */
export const paymentsAction = screenAction(
  'Scf4210',
  'Ödemeler',
  row => ({ defaultParam: { _key: row._key } }),
  {
    key: 'odemeler',
    right: 'scf.scf2220.00',
  },
);

/**
 * Returns the menu entry that opens the list of tasks linked with a record. A task that the user adds there begins with
 * `newTaskParameters`. Changes nothing in the record.
 */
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

/**
 * Returns the entry that opens the tasks linked with a document. `listScreen`: where documents of its type are picked.
 */
export const documentTasksAction = (listScreen: string): ListAction =>
  tasksAction(row => ({
    belge: { _key: row._key, fisno: row.fisno, list: listScreen },
    ...(hasKey(row._key_scf_carikart) && { _key_scf_carikart: accountOfDocument(row) }),
  }));

/**
 * Returns the menu entry that opens the form of a new shelf slip for a document: out of the shelf if the document sends
 * products away, as a sale does, else onto it. Nothing is stored until the user saves the form.
 */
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
        turu: goodsDirection(type, row.turu) === 'out' ? shelfSlipKinds.exit : shelfSlipKinds.entry,
      },
      aktarPrms: {
        fisno: row.fisno,
        _key_sis_depo: row._key_sis_depo_source,
        belgeTuru: shelfSlipSources[type],
      },
    }),
    { key: 'rafyerifisiolustur', right: 'scf.scf7100.02' },
  );

/**
 * Returns the menu entry that opens the page of a report, filled in for this record; the user runs it there, and can
 * mail it to the record's customer or supplier. `field`: the report's parameter for the record. `key`: the row's field
 * with the record's key. `more`: further parameters.
 */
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

/**
 * Returns the menu entry that opens a list of lines of another type of document (`linkedType`): those that were made
 * from this document, or from which it was made. For an offer these are the lines of its orders. `documentType`: the
 * type of this document.
 */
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
/** Returns the background colour of documents that come from a web shop; undefined for others. */
export const colorByOrigin = (row: Pick<OrderRow, 'orijin'>): string | undefined =>
  COLOR_BY_ORIGIN[row.orijin];
