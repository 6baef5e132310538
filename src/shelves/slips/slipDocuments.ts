import { ACCEPTED, subKindCodes } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { keyText, type Row } from '@/core/keys';
import { shelfBatches, shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import { Big, toBig } from '@/core/numbers';
import type { AnyDocumentRow } from '@/core/records/documents';
import type { ShelfSlipOrderQuantity } from '@/core/records/stock';
import type { SlipHeader } from './slipHeader';

type DocumentNumber = 'fisno' | 'belgeno' | 'belgeno2';
/** A document whose products the slip moves, as lists have it. */
export type SlipDocument = Pick<AnyDocumentRow, '_key'> & Partial<AnyDocumentRow>;

/** A kind of documents for which a shelf slip can move products. */
export interface SlipDocumentKind {
  /** One of `shelfSlipSources`. */
  code: string;
  label: string;
  listScreen: string;
  listMethod: string;
  /** The field of a document that says its exact kind in words, such as "Mal Alım". */
  kindTextField: 'turuack' | 'turuuzun' | 'turu_txt';
  /** Fields with the numbers by which users look for a document. */
  numberFields: [field: DocumentNumber, label: string][];
}

const FISNO: [DocumentNumber, string] = ['fisno', 'Fiş No'];
const BELGENO: [DocumentNumber, string] = ['belgeno', 'Belge No'];
export const DOCUMENT_KINDS: readonly SlipDocumentKind[] = [
  {
    code: shelfSlipSources.IRS,
    label: 'İrsaliye',
    listScreen: 'Scf2210',
    listMethod: 'scf_irsaliye_listele',
    kindTextField: 'turuack',
    numberFields: [FISNO, BELGENO, ['belgeno2', 'İrsaliye No']],
  },
  {
    code: shelfSlipSources.FAT,
    label: 'Fatura',
    listScreen: 'Scf2220',
    listMethod: 'scf_fatura_listele',
    kindTextField: 'turuack',
    numberFields: [FISNO, BELGENO, ['belgeno2', 'Fatura No']],
  },
  {
    code: shelfSlipSources.SIP,
    label: 'Sipariş',
    listScreen: 'Scf2200',
    listMethod: 'scf_siparis_listele',
    kindTextField: 'turuuzun',
    numberFields: [FISNO, BELGENO],
  },
  {
    code: shelfSlipSources.MAL,
    label: 'Malzeme Fişi',
    listScreen: 'Scf2700',
    listMethod: 'scf_malzeme_fisi_listele',
    kindTextField: 'turu_txt',
    numberFields: [FISNO, BELGENO],
  },
];
/** Returns the kind with this code; undefined for slips without documents. */
export const findDocumentKind = (code: string): SlipDocumentKind | undefined =>
  DOCUMENT_KINDS.find(one => one.code === code);

/**
 * Returns the kinds of documents that the user may choose for a new slip, as code and label: those whose lists he may
 * see, and "Belgesiz" (no documents) if he has the right to that for this kind of slip (`turu`). [] if there are none.
 */
export function documentKindChoices(
  turu: string,
  hasRight: (right: string) => boolean,
): [code: string, label: string][] {
  const rightWithoutDocuments = {
    [shelfSlipKinds.entry]: 'scf.scf7100.05',
    [shelfSlipKinds.exit]: 'scf.scf7100.06',
  }[turu];
  return [
    ...DOCUMENT_KINDS.filter(one => hasRight(`scf.${one.listScreen.toLowerCase()}.00`)).map(
      (one): [string, string] => [one.code, one.label],
    ),
    ...(rightWithoutDocuments && hasRight(rightWithoutDocuments)
      ? [[shelfSlipSources.none, 'Belgesiz'] as [string, string]]
      : []),
  ];
}

/** Conditions for one of the server's lists. */
interface ListSearch {
  filters: { field: string; operator: '=' | 'IN' | '!' | 'LIKE'; value: unknown }[];
  params: Row;
}

const INCOMING = ['2', '5', '6', '8'];
const OUTGOING = ['3', '4', '7', '9', '1'];
const TRANSFER = '1';

/**
 * Returns the conditions for documents that fit the slip: of its warehouse, of its kind, and with products that come in
 * (for a slip that puts them onto shelves) or go out (for others). `number` restricts them to one: ['fisno',
 * 'IR000004'].
 */
export function createDocumentSearch(
  { turu, belgeturu, _key_sis_depo }: SlipHeader,
  number?: [field: string, text: string],
): ListSearch {
  const isEntry = turu === shelfSlipKinds.entry;
  const group = isEntry ? 'alacak' : 'borc';
  const byNumber = number ? [{ field: number[0], operator: '=' as const, value: number[1] }] : [];
  const filter = (field: keyof AnyDocumentRow, operator: '=' | 'IN' | '!' | 'LIKE', value: unknown) => ({
    field,
    operator,
    value,
  });
  const notCancelled = filter('iptal', '!', 'X');
  switch (belgeturu) {
    case shelfSlipSources.IRS:
      return {
        filters: [
          ...byNumber,
          filter('_key_sis_depo_source', '=', _key_sis_depo),
          filter('turu', 'IN', subKindCodes('IRS', { group }).join(',')),
          notCancelled,
        ],
        params: {},
      };
    case shelfSlipSources.FAT:
      return {
        filters: [
          ...byNumber,
          filter('turu', 'IN', subKindCodes('FAT', { group }).join(',')),
          filter('_key_sis_depo', '=', _key_sis_depo),
          notCancelled,
        ],
        params: {},
      };
    case shelfSlipSources.SIP:
      return {
        filters: [
          ...byNumber,
          filter('turu', 'IN', subKindCodes('SIP', { group }).join(',')),
          filter('_key_sis_depo_source', '=', _key_sis_depo),
          filter('onay', '=', ACCEPTED),
          filter('siparisdurum', 'LIKE', '+'),
        ],
        params: {},
      };
    default:
      if (!isEntry)
        return {
          filters: [
            filter('turu', 'IN', OUTGOING.join(',')),
            filter('_key_sis_depo', '=', _key_sis_depo),
            ...byNumber,
          ],
          params: {},
        };
      return {
        filters: byNumber,
        params: {
          __where: [
            {
              OR: [
                {
                  AND: [
                    ['turu', 'IN', INCOMING.map(Number)],
                    ['_key_sis_depo', '=', _key_sis_depo],
                    ['rafyerisevkedildi', '=', 'H'],
                  ],
                },
                {
                  AND: [
                    ['turu', '=', TRANSFER],
                    ['_key_sis_depo_dest', '=', _key_sis_depo],
                  ],
                },
              ],
            },
          ],
        },
      };
  }
}

/**
 * Returns the conditions for stored shelf slips that prevent this document from being added to a new one, because its
 * products must not be moved twice. Any slip with the document does; but an order can be on several slips if only one
 * is open, and a transfer between warehouses on two.
 */
export function createSearchForSlipsWith(belgeturu: string, { _key, turu }: SlipDocument): ListSearch {
  const hasDocument = { field: '_key_scf_belgeler', operator: 'ANY' as '=', value: _key };
  if (belgeturu === shelfSlipSources.SIP)
    return { filters: [hasDocument, { field: 'surec', operator: '=', value: '1' }], params: {} };
  if (belgeturu !== shelfSlipSources.MAL || String(turu) !== TRANSFER)
    return { filters: [hasDocument], params: {} };
  // Products that go from one warehouse to another need two slips: one takes them from shelves, one puts them onto
  // shelves.
  const hasThisDocument = ['_key_scf_belgeler', 'ANY', _key];
  return {
    filters: [hasDocument],
    params: {
      __whereOR: [
        { AND: [['surec', '=', '1'], hasThisDocument] },
        { AND: [['surec', '=', '2'], ['turu', '=', turu], hasThisDocument] },
      ],
    },
  };
}

/**
 * Returns why what a search has found can't be added to a slip, as a text to show: none, several, already invoiced or
 * already moved. Undefined if it is one document that can be added.
 */
export function findDocumentProblem(
  belgeturu: string,
  rows: readonly Partial<SlipDocument>[],
): string | undefined {
  if (rows.length > 1) return 'scf03210';
  if (!rows.length) return 'Belge Bulunamadı';
  const [row] = rows as [Partial<SlipDocument>];
  if (belgeturu === shelfSlipSources.IRS && row.__fatura === 'F') return 'scf03213';
  return belgeturu === shelfSlipSources.SIP && isYes(row.rafyerisevkedildi) ? 'scf03208' : undefined;
}

/** Returns a description for a slip that is made for one document: "IR000004/12 Mal Alım İrsaliye istinaden". */
export function describeDocument(belgeturu: string, document: SlipDocument): string {
  const documentKind = findDocumentKind(belgeturu)!;
  return `${document.fisno}/${document.belgeno ?? ''} ${document[documentKind.kindTextField] ?? ''} ${documentKind.label} istinaden`;
}

/**
 * What has to be done when the user wants to close a slip. `refuse`: show this text, it can't be closed. `ask`: ask
 * this question, then close it. `convert`: first make new documents of the slip's, invoices ('FAT') or what the user
 * chooses. 'close': close it.
 */
export type ClosingStep = { refuse: string } | { ask: string } | { convert: 'choose' | 'FAT' } | 'close';

/**
 * Returns what has to be done to close a slip of this kind. `rows` say whether all products of its documents were
 * moved; [] if none was, undefined for a slip without documents, which can always be closed.
 */
export function findClosingStep(
  { turu, belgeturu }: SlipHeader,
  rows?: readonly { rafyerisevkedildi: string }[],
): ClosingStep {
  if (!rows) return 'close';
  const isSomethingLeft = rows.some(row => !isYes(row.rafyerisevkedildi, true));
  const isOrder = belgeturu === shelfSlipSources.SIP;
  if (turu === shelfSlipKinds.entry && !isOrder) return isSomethingLeft ? { ask: 'scf03212' } : 'close';
  if (!rows.length) return { refuse: 'scf03201' };
  if (isSomethingLeft) return { refuse: 'scf03211' };
  if (isOrder) return { convert: 'choose' };
  return belgeturu === shelfSlipSources.IRS ? { convert: 'FAT' } : 'close';
}

/**
 * Returns the server's name for the operation that makes new documents of the slip's: invoices ('FAT') or dispatch
 * notes ('IRS').
 */
export const batchOperationOf = ({ turu, belgeturu }: SlipHeader, newKind: 'FAT' | 'IRS'): string =>
  belgeturu === shelfSlipSources.IRS
    ? shelfBatches.notesOut
    : shelfBatches[turu === shelfSlipKinds.entry ? 'ordersIn' : 'ordersOut'][newKind];

/** Quantity by key of an order's line, in the product's main unit: { '9223…': '12' }. */
export type OrderQuantities = Readonly<Record<string, string>>;

/**
 * Adds up what was moved for each line of the orders, in the product's main unit, less the quantities in `subtracted`:
 * a text such as "12.5" by the line's key. Lines of which nothing is left are missing; {} for documents other than
 * orders.
 */
export function sumByOrderLine(
  rows: readonly Partial<ShelfSlipOrderQuantity>[],
  subtracted: OrderQuantities = {},
): OrderQuantities {
  const sums: Record<string, Big> = {};
  for (const row of rows) {
    const key = keyText(row._key_scf_siparis_kalemi);
    sums[key] = (sums[key] ?? new Big(0)).plus(toBig(row.anamiktar) ?? 0);
  }
  const differences = Object.entries(sums).map(
    ([key, sum]) => [key, sum.minus(subtracted[key] ?? 0)] as const,
  );
  return Object.fromEntries(
    differences.filter(([, sum]) => sum.gt(0)).map(([key, sum]) => [key, sum.toFixed()]),
  );
}
