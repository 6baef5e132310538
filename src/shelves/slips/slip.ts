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

export interface Slip {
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
export const now = (): string => formatTimeWithSeconds(currentTime());

export const isTransfer = ({ turu }: Pick<Slip, 'turu'>): boolean => turu === shelfSlipKinds.transfer;
/** Its codes belong to lines of documents. */
export const hasDocuments = (slip: Pick<Slip, 'turu' | 'belgeturu'>): boolean =>
  !isTransfer(slip) && slip.belgeturu !== shelfSlipSources.none;

/** What a slip is stored as when it starts, and what tells it from a colleague's of the same number. */
export const startOf = (
  slip: Slip,
  documents: readonly Key[],
): Omit<Slip, '_key' | 'surec'> & { _key_scf_belgeler: readonly Key[] } => ({
  fisno: slip.fisno,
  tarih: slip.tarih,
  saat: slip.saat,
  turu: slip.turu,
  belgeturu: slip.belgeturu,
  _key_scf_belgeler: documents,
  _key_sis_depo: slip._key_sis_depo,
  aciklama: slip.aciklama,
});

export const KINDS: Record<string, string> = {
  [shelfSlipKinds.entry]: 'Raf Giriş Fişi',
  [shelfSlipKinds.exit]: 'Raf Çıkış Fişi',
  [shelfSlipKinds.transfer]: 'Raf Transfer Fişi',
};

type DocumentNumber = 'fisno' | 'belgeno' | 'belgeno2';
/** A document of a slip. */
export type SlipDocument = Pick<AnyDocumentRow, '_key'> & Partial<AnyDocumentRow>;

export interface Source {
  code: string;
  label: string;
  screen: string;
  method: string;
  /** The field with the words for a document's kind. */
  kind: 'turuack' | 'turuuzun' | 'turu_txt';
  /** The numbers that it is found by. */
  numbers: [field: DocumentNumber, label: string][];
}

const FISNO: [DocumentNumber, string] = ['fisno', 'Fiş No'];
const BELGENO: [DocumentNumber, string] = ['belgeno', 'Belge No'];
export const SOURCES: readonly Source[] = [
  {
    code: shelfSlipSources.IRS,
    label: 'İrsaliye',
    screen: 'Scf2210',
    method: 'scf_irsaliye_listele',
    kind: 'turuack',
    numbers: [FISNO, BELGENO, ['belgeno2', 'İrsaliye No']],
  },
  {
    code: shelfSlipSources.FAT,
    label: 'Fatura',
    screen: 'Scf2220',
    method: 'scf_fatura_listele',
    kind: 'turuack',
    numbers: [FISNO, BELGENO, ['belgeno2', 'Fatura No']],
  },
  {
    code: shelfSlipSources.SIP,
    label: 'Sipariş',
    screen: 'Scf2200',
    method: 'scf_siparis_listele',
    kind: 'turuuzun',
    numbers: [FISNO, BELGENO],
  },
  {
    code: shelfSlipSources.MAL,
    label: 'Malzeme Fişi',
    screen: 'Scf2700',
    method: 'scf_malzeme_fisi_listele',
    kind: 'turu_txt',
    numbers: [FISNO, BELGENO],
  },
];
export const sourceOf = (code: string): Source | undefined => SOURCES.find(one => one.code === code);

/** What a slip can be worked against, by the rights of its user. */
export function offered(turu: string, can: (right: string) => boolean): [code: string, label: string][] {
  const without = { [shelfSlipKinds.entry]: 'scf.scf7100.05', [shelfSlipKinds.exit]: 'scf.scf7100.06' }[turu];
  return [
    ...SOURCES.filter(one => can(`scf.${one.screen.toLowerCase()}.00`)).map((one): [string, string] => [
      one.code,
      one.label,
    ]),
    ...(without && can(without) ? [[shelfSlipSources.none, 'Belgesiz'] as [string, string]] : []),
  ];
}

interface Search {
  filters: { field: string; operator: '=' | 'IN' | '!' | 'LIKE'; value: unknown }[];
  params: Row;
}

const INCOMING = ['2', '5', '6', '8'];
const OUTGOING = ['3', '4', '7', '9', '1'];
const TRANSFER = '1';

/** The documents that a slip may take: those that bring goods into its warehouse, or take them out of it. */
export function searchOf(
  { turu, belgeturu, _key_sis_depo }: Slip,
  number?: [field: string, text: string],
): Search {
  const isEntry = turu === shelfSlipKinds.entry;
  const group = isEntry ? 'alacak' : 'borc';
  const found = number ? [{ field: number[0], operator: '=' as const, value: number[1] }] : [];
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
          ...found,
          filter('_key_sis_depo_source', '=', _key_sis_depo),
          filter('turu', 'IN', subKindCodes('IRS', { group }).join(',')),
          notCancelled,
        ],
        params: {},
      };
    case shelfSlipSources.FAT:
      return {
        filters: [
          ...found,
          filter('turu', 'IN', subKindCodes('FAT', { group }).join(',')),
          filter('_key_sis_depo', '=', _key_sis_depo),
          notCancelled,
        ],
        params: {},
      };
    case shelfSlipSources.SIP:
      return {
        filters: [
          ...found,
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
            ...found,
          ],
          params: {},
        };
      return {
        filters: found,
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
export function holdersOf(belgeturu: string, { _key, turu }: SlipDocument): Search {
  const holds = { field: '_key_scf_belgeler', operator: 'ANY' as '=', value: _key };
  if (belgeturu === shelfSlipSources.SIP)
    return { filters: [holds, { field: 'surec', operator: '=', value: '1' }], params: {} };
  if (belgeturu !== shelfSlipSources.MAL || String(turu) !== TRANSFER)
    return { filters: [holds], params: {} };
  // What one warehouse gave out, the other one takes in: two slips of different kinds.
  const own = ['_key_scf_belgeler', 'ANY', _key];
  return {
    filters: [holds],
    params: {
      __whereOR: [
        { AND: [['surec', '=', '1'], own] },
        { AND: [['surec', '=', '2'], ['turu', '=', turu], own] },
      ],
    },
  };
}

/** Why the documents found can't join the slip. */
export function refusal(belgeturu: string, rows: readonly Partial<SlipDocument>[]): string | undefined {
  if (rows.length > 1) return 'scf03210';
  if (!rows.length) return 'Belge Bulunamadı';
  const [row] = rows as [Partial<SlipDocument>];
  if (belgeturu === shelfSlipSources.IRS && row.__fatura === 'F') return 'scf03213';
  return belgeturu === shelfSlipSources.SIP && isYes(row.rafyerisevkedildi) ? 'scf03208' : undefined;
}

/** What a slip over one document is about: "IR000004/12 Mal Alım İrsaliye istinaden". */
export function describe(belgeturu: string, document: SlipDocument): string {
  const source = sourceOf(belgeturu)!;
  return `${document.fisno}/${document.belgeno ?? ''} ${document[source.kind] ?? ''} ${source.label} istinaden`;
}

export type Closing =
  | { refuse: string }
  | { ask: string }
  /** Its documents become others first; the user says which where there is a choice. */
  | { convert: 'choose' | 'FAT' }
  | 'close';

/** What closing a slip leads to. `rows` say how far its documents have been worked; none for a slip without documents. */
export function closing({ turu, belgeturu }: Slip, rows?: readonly { rafyerisevkedildi: string }[]): Closing {
  if (!rows) return 'close';
  const isUndone = rows.some(row => !isYes(row.rafyerisevkedildi, true));
  const isOrder = belgeturu === shelfSlipSources.SIP;
  if (turu === shelfSlipKinds.entry && !isOrder) return isUndone ? { ask: 'scf03212' } : 'close';
  if (!rows.length) return { refuse: 'scf03201' };
  if (isUndone) return { refuse: 'scf03211' };
  if (isOrder) return { convert: 'choose' };
  return belgeturu === shelfSlipSources.IRS ? { convert: 'FAT' } : 'close';
}

export const batchOf = ({ turu, belgeturu }: Slip, into: 'FAT' | 'IRS'): string =>
  belgeturu === shelfSlipSources.IRS
    ? shelfBatches.notesOut
    : shelfBatches[turu === shelfSlipKinds.entry ? 'ordersIn' : 'ordersOut'][into];

/** So much of each order line, in its main unit. */
export type Amounts = Readonly<Record<string, string>>;

/** How much of each order line was worked; `before`: since then. */
export function orderAmounts(
  rows: readonly Partial<ShelfSlipOrderQuantity>[],
  before: Amounts = {},
): Amounts {
  const sums: Record<string, Big> = {};
  for (const row of rows) {
    const key = keyText(row._key_scf_siparis_kalemi);
    sums[key] = (sums[key] ?? new Big(0)).plus(toBig(row.anamiktar) ?? 0);
  }
  const more = Object.entries(sums).map(([key, sum]) => [key, sum.minus(before[key] ?? 0)] as const);
  return Object.fromEntries(more.filter(([, sum]) => sum.gt(0)).map(([key, sum]) => [key, sum.toFixed()]));
}

export interface Place {
  _key: Key;
  kod: string;
}

/**
 * A line of the slip's documents. Without documents, the product that was scanned, with those fields of such a line that
 * it has.
 */
export type ShelfLine = Partial<ShelfSlipDocumentLine>;

/** Goods on their way to a shelf. What is read for them, or done with them, makes another one of it. */
export interface Movement {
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
  before?: Pick<Movement, 'amount' | 'proposed'>;
  /** The user was asked whether so much is meant. */
  isOdd?: boolean;
  /** The places that hold it; none given: any will do. */
  held?: (Place & { amount?: string })[];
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
export const isNumbered = ({ takip }: Pick<ShelfLine, 'takip'>): boolean => takip === 'S' || takip === 'L';
/** Goods with serials or lots can't be moved before it is known which of them it is. */
const lacksNumber = ({ line, code }: Pick<Movement, 'line' | 'code'>): boolean => line.takip !== 'B' && !code;

type State = 'nothing' | 'picked' | 'unnumbered' | 'inHand' | 'atShelf' | 'sent';

/** How far the goods in hand are. */
function stateOf(movement: Movement | undefined): State {
  if (!movement) return 'nothing';
  if (movement.sent) return 'sent';
  if (lacksNumber(movement)) return 'unnumbered';
  // Only a line of the list: the goods themselves say more.
  if (!movement.code) return 'picked';
  return movement.shelf === undefined ? 'inHand' : 'atShelf';
}

/** What a code is for the goods in hand: `piece` is one more of them. */
export type Reading = 'itsShelf' | 'shelf' | 'piece' | 'goods';
/** `wait`: it is for the next goods, and is looked at again when these are booked. */
type Doing = 'choose' | 'book' | 'add' | 'name' | 'take' | 'wait';

const CODES: Record<State, Record<Reading, Doing>> = {
  nothing: { itsShelf: 'choose', shelf: 'choose', piece: 'take', goods: 'take' },
  picked: { itsShelf: 'book', shelf: 'choose', piece: 'take', goods: 'take' },
  unnumbered: { itsShelf: 'book', shelf: 'choose', piece: 'name', goods: 'name' },
  inHand: { itsShelf: 'choose', shelf: 'choose', piece: 'add', goods: 'wait' },
  atShelf: { itsShelf: 'book', shelf: 'choose', piece: 'wait', goods: 'wait' },
  sent: { itsShelf: 'wait', shelf: 'wait', piece: 'wait', goods: 'wait' },
};
export const doingOf = (movement: Movement | undefined, reading: Reading): Doing =>
  CODES[stateOf(movement)][reading];

/** Why a movement can't be booked yet. */
export function lacking(
  slip: Slip,
  movement: Movement | undefined,
  place: Place | undefined,
  target: Place | undefined,
): string | undefined {
  if (!movement) return isTransfer(slip) ? 'Stok seçimi yapınız' : 'scf03194';
  if (!place) return 'scf03195';
  if (lacksNumber(movement)) return 'scf03237';
  if (!isTransfer(slip)) return undefined;
  if (!target) return 'Hedef raf yeri seçimi yapınız.';
  return sameKey(place._key, target._key) ? 'Hedef raf yeri, raf yeri ile aynı olamaz.' : undefined;
}

/** What the server is sent to add a shelf movement. */
interface MovementToAdd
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
export const bookingOf = (
  slip: Slip,
  { line, code, amount }: Movement,
  place: Place,
  target?: Place,
): MovementToAdd => ({
  _key: slip._key,
  _key_kalem: line._key_kalem ?? 0,
  _key_scf_fatura_kalemi: line._key_scf_fatura_kalemi ?? 0,
  _key_scf_irsaliye_kalemi: line._key_scf_irsaliye_kalemi ?? 0,
  _key_scf_malzeme_fisi_kalemi: line._key_scf_malzeme_fisi_kalemi ?? 0,
  _key_scf_rafyeri: place._key,
  _key_scf_rafyeri_dest: target?._key ?? 0,
  _key_scf_siparis_kalemi: line._key_scf_siparis_kalemi ?? 0,
  _key_scf_stokkart: line._key_scf_stokkart,
  _key_scf_stokkart_birimleri: line._key_scf_stokkart_birimleri,
  belgeturu: slip.belgeturu,
  fistur: slip.turu,
  miktar: amount,
  serilot: code,
  takip: line.takip,
  turkisa: slip.belgeturu,
  kalanmiktar: line.kalanmiktar,
  ...(slip.belgeturu === shelfSlipSources.MAL && { _key_sis_depo: slip._key_sis_depo }),
});

/** The line that stands for a stock read without a document. `lots`: the quantity of a lot is proposed, too. */
export function freeLine(stock: ScannedShelfProduct, code: string, lots: boolean): ShelfLine {
  const left: Decimal = stock.turu === 'S' ? '1' : lots ? (stock.kalanmiktar ?? '0') : '0';
  return {
    kalanmiktar: left,
    _key_scf_stokkart: stock._key,
    _key_scf_stokkart_birimleri: stock.birimkey ?? stock.anabirimkey,
    takip: stock.takip || stock.turu,
    barkodlar: code,
    stokkartaciklama: stock.stokaciklama ?? stock.aciklama,
    birimadi: stock.birimadi,
  };
}
