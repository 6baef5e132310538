import { type Key, sameKey } from '@/core/keys';
import { shelfSlipSources } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import type { ScannedShelfProduct, ShelfMovement, ShelfSlipDocumentLine } from '@/core/records/stock';
import type { Decimal } from '@/core/records/values';
import { translate } from '@/core/translate';
import { isTransfer, type SlipHeader } from './slipHeader';

/** A shelf, by key and code. */
export interface ChosenShelf {
  _key: Key;
  kod: string;
}

/**
 * A line of the slip's documents. Without documents, the product that was scanned, with those fields of such a line that
 * it has.
 */
export type ShelfLine = Partial<ShelfSlipDocumentLine>;

/**
 * A product that was scanned or picked, on its way onto or off a shelf, and isn't known to be on the slip yet. Changes
 * make a new object. The device stores it, so its fields keep their names.
 */
export interface PendingMovement {
  /** Id of the queued code that it began with. Means nothing after a restart. */
  scan?: number;
  /** The scanned code; for a tracked product its serial or lot. "" for a line that was picked from a list. */
  code: string;
  /** The barcode by which the product was scanned, if it was. */
  barcode?: string;
  /** All open lines of the documents that the code fits. One line without a key if the slip has no documents. */
  lines: ShelfLine[];
  /** The one of them that the movement is for. */
  line: ShelfLine;
  /** Name of the product. */
  name: string;
  /** Quantity, in the unit of `line`. */
  amount: string;
  /** What earlier scans of the product have counted. A number that is typed now is added to it. */
  earlier?: string;
  /** The quantity is proposed: nobody has entered or counted it. */
  proposed?: boolean;
  /** The quantity is unusually large, and the user was asked to confirm it. */
  isOdd?: boolean;
  /** Shelves that the product lies on, with its quantity there. Undefined if any shelf can be chosen. */
  held?: (ChosenShelf & { amount?: string })[];
  /** Key of the shelf that was scanned last for it. */
  shelf?: Key;
  /**
   * 'now': it is being sent. 'unheard': it got no answer, and nobody knows whether it is on the slip. Until that is
   * known it can't be changed.
   */
  sent?: 'now' | 'unheard';
  /** What the slip had of this product on this shelf before it was sent. */
  was?: string;
  /** Id of the scan log's entry that it corrects. */
  corrects?: number;
  /** The stored movement with the wrong quantity, which is deleted first, and that quantity. */
  replaces?: { _key: Key; amount?: string };
}

/** The product is tracked by serial or lot. */
export const isTracked = ({ takip }: Pick<ShelfLine, 'takip'>): boolean => takip === 'S' || takip === 'L';
/**
 * The movement corrects a stored one that is deleted already: without it the slip has neither the old quantity nor the
 * new one.
 */
export const hasLostStoredMovement = ({ corrects, replaces }: PendingMovement): boolean =>
  corrects !== undefined && !replaces;
/** Tells the user that the product's serial or lot has to be scanned, as a text to show. */
export const serialOrLotHint = ({ takip }: Pick<ShelfLine, 'takip'>): string =>
  translate._(takip === 'S' ? 'Seri numarasını okutun.' : 'Lot numarasını okutun.');
/** Its line was picked from a list, and nothing was scanned or entered for it since. */
export const isOnlyPicked = ({ code, proposed, shelf, line }: PendingMovement): boolean =>
  !code && !!proposed && shelf === undefined && !isTracked(line);
/** The serial or lot has yet to be scanned. False for products that have none. */
const lacksSerialOrLot = ({ line, code }: Pick<PendingMovement, 'line' | 'code'>): boolean =>
  line.takip !== 'B' && !code;

/**
 * What is still missing until the movement can be added. 'pickedFromList': its product wasn't scanned yet. 'hasShelf':
 * its shelf was scanned. 'sent': from the moment when it is sent until it is known to be stored or not.
 */
/** What the user has to do next for the product that he is moving; `sent`: wait until it is clear whether it is on the slip. */
type MovementState = 'none' | 'pickedFromList' | 'lacksSerialOrLot' | 'lacksShelf' | 'hasShelf' | 'sent';

function movementStateOf(movement: PendingMovement | undefined): MovementState {
  if (!movement) return 'none';
  if (movement.sent) return 'sent';
  if (lacksSerialOrLot(movement)) return 'lacksSerialOrLot';
  // A line that was picked from a list can still be completed by scanning the product.
  if (!movement.code) return 'pickedFromList';
  return movement.shelf === undefined ? 'lacksShelf' : 'hasShelf';
}

/**
 * What a scanned code is for the pending movement. 'sameShelf': its shelf, scanned once more; 'otherShelf': any other
 * shelf; 'sameCode': the product's own code once more; 'otherCode': another product, or a serial or lot.
 */
export type CodeMeaning = 'sameShelf' | 'otherShelf' | 'sameCode' | 'otherCode';
/**
 * What has to be done with a scanned code. 'wait': keep it until the pending movement is done, then look at it again.
 */
type CodeAction = 'setShelf' | 'addMovement' | 'addPieces' | 'setSerialOrLot' | 'findProduct' | 'wait';

const CODE_ACTIONS: Record<MovementState, Record<CodeMeaning, CodeAction>> = {
  none: { sameShelf: 'setShelf', otherShelf: 'setShelf', sameCode: 'findProduct', otherCode: 'findProduct' },
  pickedFromList: {
    sameShelf: 'addMovement',
    otherShelf: 'setShelf',
    sameCode: 'findProduct',
    otherCode: 'findProduct',
  },
  lacksSerialOrLot: {
    sameShelf: 'addMovement',
    otherShelf: 'setShelf',
    sameCode: 'setSerialOrLot',
    otherCode: 'setSerialOrLot',
  },
  lacksShelf: { sameShelf: 'setShelf', otherShelf: 'setShelf', sameCode: 'addPieces', otherCode: 'wait' },
  hasShelf: { sameShelf: 'addMovement', otherShelf: 'setShelf', sameCode: 'wait', otherCode: 'wait' },
  sent: { sameShelf: 'wait', otherShelf: 'wait', sameCode: 'wait', otherCode: 'wait' },
};
export const codeActionFor = (movement: PendingMovement | undefined, meaning: CodeMeaning): CodeAction =>
  CODE_ACTIONS[movementStateOf(movement)][meaning];

/**
 * Returns why the movement can't be added yet, as a text to show: no product, no shelf, no serial or lot, or the same
 * shelf twice. Undefined if nothing is missing. `targetShelf` only counts for transfers.
 */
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

/** `targetShelf`: only for transfers. */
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

/**
 * Returns a line for a product that was scanned for a slip without documents. The quantity to propose (`kalanmiktar`)
 * is what the warehouse has of a lot if `proposesLotQuantity`, else the one piece that was scanned.
 */
export function createLineOfProduct(
  product: ScannedShelfProduct,
  code: string,
  proposesLotQuantity: boolean,
): ShelfLine {
  const isStocked = proposesLotQuantity && toBigOrZero(product.kalanmiktar).gt(0);
  const proposedQuantity: Decimal = product.turu !== 'S' && isStocked ? product.kalanmiktar! : '1';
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
