import { currentTime, formatTimeWithSeconds } from '@/core/days';
import { ACCEPTED, subKindCodes } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { type Key, keyText, type Row, sameKey } from '@/core/keys';
import { shelfBatches, shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import { Big, toBig } from '@/core/numbers';
import type { AnyDocumentRow } from '@/core/records/documents';
import type {
  ScannedShelfProduct,
  ShelfMovement,
  ShelfSlipDocumentLine,
  ShelfSlipOrderQuantity,
} from '@/core/records/stock';
import type { Day, Decimal } from '@/core/records/values';

export type { Row };

/** What decides on a shelf slip, without screen or network. */

export interface SlipHeader {
  /** None until it is started. */
  _key?: Key;
  fisno: string;
  tarih: Day;
  saat: string;
  aciklama: string;
  turu: string;
  belgeturu: string;
  surec: string;
  _key_sis_depo: unknown;
}

/** The time of day as slips have it, to the second. */
export const currentTimeWithSeconds = (): string => formatTimeWithSeconds(currentTime());

export const isTransfer = ({ turu }: Pick<SlipHeader, 'turu'>): boolean => turu === shelfSlipKinds.transfer;
/** Its codes belong to lines of documents. */
export const hasDocuments = (slip: Pick<SlipHeader, 'turu' | 'belgeturu'>): boolean =>
  !isTransfer(slip) && slip.belgeturu !== shelfSlipSources.none;

/** What a slip is stored as when it starts, and what tells it from a colleague's of the same number. */
export const createSlipBody = (
  header: SlipHeader,
  documents: readonly Key[],
): Omit<SlipHeader, '_key' | 'surec'> & { _key_scf_belgeler: readonly Key[] } => ({
  fisno: header.fisno,
  tarih: header.tarih,
  saat: header.saat,
  turu: header.turu,
  belgeturu: header.belgeturu,
  _key_scf_belgeler: documents,
  _key_sis_depo: header._key_sis_depo,
  aciklama: header.aciklama,
});

export const SLIP_TITLES: Record<string, string> = {
  [shelfSlipKinds.entry]: 'Raf Giriş Fişi',
  [shelfSlipKinds.exit]: 'Raf Çıkış Fişi',
  [shelfSlipKinds.transfer]: 'Raf Transfer Fişi',
};

type DocumentNumber = 'fisno' | 'belgeno' | 'belgeno2';
/** A document of a slip. */
export type SlipDocument = Pick<AnyDocumentRow, '_key'> & Partial<AnyDocumentRow>;

export interface SlipDocumentKind {
  code: string;
  label: string;
  listScreen: string;
  listMethod: string;
  /** The field with the words for a document's kind. */
  kindTextField: 'turuack' | 'turuuzun' | 'turu_txt';
  /** The numbers that it is found by. */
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
export const findDocumentKind = (code: string): SlipDocumentKind | undefined =>
  DOCUMENT_KINDS.find(one => one.code === code);

/** What a slip can be worked against, by the rights of its user. */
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

interface ListSearch {
  filters: { field: string; operator: '=' | 'IN' | '!' | 'LIKE'; value: unknown }[];
  params: Row;
}

const INCOMING = ['2', '5', '6', '8'];
const OUTGOING = ['3', '4', '7', '9', '1'];
const TRANSFER = '1';

/** The documents that a slip may take: those that bring goods into its warehouse, or take them out of it. */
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

/** Slips that hold a document already: it can't be worked twice. */
export function createSearchForSlipsWith(belgeturu: string, { _key, turu }: SlipDocument): ListSearch {
  const hasDocument = { field: '_key_scf_belgeler', operator: 'ANY' as '=', value: _key };
  if (belgeturu === shelfSlipSources.SIP)
    return { filters: [hasDocument, { field: 'surec', operator: '=', value: '1' }], params: {} };
  if (belgeturu !== shelfSlipSources.MAL || String(turu) !== TRANSFER)
    return { filters: [hasDocument], params: {} };
  // What one warehouse gave out, the other one takes in: two slips of different kinds.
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

/** Why the documents found can't join the slip. */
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

/** What a slip over one document is about: "IR000004/12 Mal Alım İrsaliye istinaden". */
export function describeDocument(belgeturu: string, document: SlipDocument): string {
  const documentKind = findDocumentKind(belgeturu)!;
  return `${document.fisno}/${document.belgeno ?? ''} ${document[documentKind.kindTextField] ?? ''} ${documentKind.label} istinaden`;
}

export type ClosingStep =
  | { refuse: string }
  | { ask: string }
  /** Its documents become others first; the user says which where there is a choice. */
  | { convert: 'choose' | 'FAT' }
  | 'close';

/** What closing a slip leads to. `rows` say how far its documents have been worked; none for a slip without documents. */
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

export const batchOperationOf = ({ turu, belgeturu }: SlipHeader, newKind: 'FAT' | 'IRS'): string =>
  belgeturu === shelfSlipSources.IRS
    ? shelfBatches.notesOut
    : shelfBatches[turu === shelfSlipKinds.entry ? 'ordersIn' : 'ordersOut'][newKind];

/** So much of each order line, in its main unit. */
export type OrderQuantities = Readonly<Record<string, string>>;

/** How much of each order line was worked; `before`: since then. */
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

export interface ChosenShelf {
  _key: Key;
  kod: string;
}

/**
 * A line of the slip's documents. Without documents, the product that was scanned, with those fields of such a line that
 * it has.
 */
export type ShelfLine = Partial<ShelfSlipDocumentLine>;

/** Goods on their way to a shelf. What is read for them, or done with them, makes another one of it. */
export interface PendingMovement {
  /** The code as it was read; "" for a line picked in the list. */
  code: string;
  /** The document lines that the code fits; just one, without a key, where the slip has no documents. */
  lines: ShelfLine[];
  line: ShelfLine;
  name: string;
  amount: string;
  /** Nobody has typed the quantity: it is all that is left. */
  proposed?: boolean;
  /** As it stood before digits were typed behind its scan, which can still be the beginning of a code. */
  before?: Pick<PendingMovement, 'amount' | 'proposed'>;
  /** The user was asked whether so much is meant. */
  isOdd?: boolean;
  /** The places that hold it; none given: any will do. */
  held?: (ChosenShelf & { amount?: string })[];
  /** The shelf that was read last for it. */
  shelf?: Key;
  /** It stays as it is for as long as nobody knows whether it is booked. */
  sent?: 'now' | 'unheard';
  /** How much was booked there before this was sent. */
  was?: string;
  /** It takes the place of this line of the log. */
  corrects?: number;
  /** The operation that goes first, since it was booked wrongly, and how much it was. */
  replaces?: { _key: Key; amount?: string };
}

/** Kept by serial or lot. */
export const isTracked = ({ takip }: Pick<ShelfLine, 'takip'>): boolean => takip === 'S' || takip === 'L';
/** Goods with serials or lots can't be moved before it is known which of them it is. */
const lacksSerialOrLot = ({ line, code }: Pick<PendingMovement, 'line' | 'code'>): boolean =>
  line.takip !== 'B' && !code;

type MovementState = 'nothing' | 'picked' | 'unnumbered' | 'inHand' | 'atShelf' | 'sent';

/** How far the goods in hand are. */
function movementStateOf(movement: PendingMovement | undefined): MovementState {
  if (!movement) return 'nothing';
  if (movement.sent) return 'sent';
  if (lacksSerialOrLot(movement)) return 'unnumbered';
  // Only a line of the list: the goods themselves say more.
  if (!movement.code) return 'picked';
  return movement.shelf === undefined ? 'inHand' : 'atShelf';
}

/** What a code is for the goods in hand: `piece` is one more of them. */
export type CodeMeaning = 'itsShelf' | 'shelf' | 'piece' | 'goods';
/** `wait`: it is for the next goods, and is looked at again when these are booked. */
type CodeAction = 'choose' | 'book' | 'add' | 'name' | 'take' | 'wait';

const CODE_ACTIONS: Record<MovementState, Record<CodeMeaning, CodeAction>> = {
  nothing: { itsShelf: 'choose', shelf: 'choose', piece: 'take', goods: 'take' },
  picked: { itsShelf: 'book', shelf: 'choose', piece: 'take', goods: 'take' },
  unnumbered: { itsShelf: 'book', shelf: 'choose', piece: 'name', goods: 'name' },
  inHand: { itsShelf: 'choose', shelf: 'choose', piece: 'add', goods: 'wait' },
  atShelf: { itsShelf: 'book', shelf: 'choose', piece: 'wait', goods: 'wait' },
  sent: { itsShelf: 'wait', shelf: 'wait', piece: 'wait', goods: 'wait' },
};
export const codeActionFor = (movement: PendingMovement | undefined, meaning: CodeMeaning): CodeAction =>
  CODE_ACTIONS[movementStateOf(movement)][meaning];

/** Why a movement can't be booked yet. */
export function findMissingInput(
  header: SlipHeader,
  movement: PendingMovement | undefined,
  shelf: ChosenShelf | undefined,
  targetShelf: ChosenShelf | undefined,
): string | undefined {
  if (!movement) return isTransfer(header) ? 'Stok seçimi yapınız' : 'scf03194';
  if (!shelf) return 'scf03195';
  if (lacksSerialOrLot(movement)) return 'scf03237';
  if (!isTransfer(header)) return undefined;
  if (!targetShelf) return 'Hedef raf yeri seçimi yapınız.';
  return sameKey(shelf._key, targetShelf._key) ? 'Hedef raf yeri, raf yeri ile aynı olamaz.' : undefined;
}

/** What the server is sent to add a shelf movement. */
interface MovementBody
  extends Partial<ShelfSlipDocumentLine>,
    Pick<ShelfMovement, '_key_scf_rafyeri' | '_key_scf_rafyeri_dest' | 'miktar'> {
  /** Kind of the slip's documents. */
  belgeturu: string;
  /** Kind of the slip. */
  fistur: string;
  /** The serial or lot; for other products the code as it was scanned. */
  serilot: string;
  /** The same as `belgeturu`. */
  turkisa: string;
  /** Only for material slips. */
  _key_sis_depo?: unknown;
}

/** A movement as the server books it. */
export const createMovementBody = (
  header: SlipHeader,
  { line, code, amount }: PendingMovement,
  shelf: ChosenShelf,
  targetShelf?: ChosenShelf,
): MovementBody => ({
  _key: header._key,
  _key_kalem: line._key_kalem ?? 0,
  _key_scf_fatura_kalemi: line._key_scf_fatura_kalemi ?? 0,
  _key_scf_irsaliye_kalemi: line._key_scf_irsaliye_kalemi ?? 0,
  _key_scf_malzeme_fisi_kalemi: line._key_scf_malzeme_fisi_kalemi ?? 0,
  _key_scf_rafyeri: shelf._key,
  _key_scf_rafyeri_dest: targetShelf?._key ?? 0,
  _key_scf_siparis_kalemi: line._key_scf_siparis_kalemi ?? 0,
  _key_scf_stokkart: line._key_scf_stokkart,
  _key_scf_stokkart_birimleri: line._key_scf_stokkart_birimleri,
  belgeturu: header.belgeturu,
  fistur: header.turu,
  miktar: amount,
  serilot: code,
  takip: line.takip,
  turkisa: header.belgeturu,
  kalanmiktar: line.kalanmiktar,
  ...(header.belgeturu === shelfSlipSources.MAL && { _key_sis_depo: header._key_sis_depo }),
});

/** The line that stands for a stock read without a document. `lots`: the quantity of a lot is proposed, too. */
export function createLineOfProduct(
  product: ScannedShelfProduct,
  code: string,
  proposesLotQuantity: boolean,
): ShelfLine {
  const proposedQuantity: Decimal =
    product.turu === 'S' ? '1' : proposesLotQuantity ? (product.kalanmiktar ?? '0') : '0';
  return {
    kalanmiktar: proposedQuantity,
    _key_scf_stokkart: product._key,
    _key_scf_stokkart_birimleri: product.birimkey ?? product.anabirimkey,
    takip: product.takip || product.turu,
    barkodlar: code,
    stokkartaciklama: product.stokaciklama ?? product.aciklama,
    birimadi: product.birimadi,
  };
}
