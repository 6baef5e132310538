import { Platform } from 'react-native';
import type { Row } from '@/core/keys';
import { methods } from '@/core/methods';
import { decimalMark, findScannedCode, looksLikeQuantity } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { rowsOf, webservice } from '@/core/webservice';
import {
  type AskIntendedNumber,
  askIntendedQuantity,
  pickTypedMeaning,
} from '@/ui/fields/askIntendedQuantity';
import { holdActionsUntilAnswered, runAfterNumberAnswer } from '@/ui/fields/editing';
import { parseLikeField, possibleMeanings } from '@/ui/fields/numberTyping';
import { showQuantityRefused } from '@/ui/scanner/codeHandling';
import { type KeyListener, KeyStream } from '@/ui/scanner/keyStream';
import { rememberAsConfirmed } from './largeQuantities';

/** Takes the quantity that is typed for the code that was scanned last. */
export interface LastScanQuantity {
  /** Whether there is such a code. If not, typed digits are a code themselves. */
  readonly acceptsQuantity: boolean;
  /** The quantity typed on the screen's keys. It counts again if the digits that follow turn out to be a code. */
  readonly quantity?: string;
  /** Sets the quantity; an empty text takes it back. */
  typeQuantity: (quantity: string) => void;
  /**
   * Describes what has these digits as its code, undefined if nothing has. Without this function, products are searched
   * on the server.
   */
  describeShortCode?: (digits: string) => Promise<string | undefined>;
}

/** What typed and scanned texts mean to the owner of a code field. */
interface CodeInputOptions {
  /** Takes digits typed after a scan as that code's quantity. Undefined: digits are always a code. */
  lastScanQuantity?: LastScanQuantity;
  /** Whether a quantity can be typed before a code: "3 8690…". */
  acceptsQuantityPrefix: boolean;
  /** Set if the codes are serials or lots, which can look like a quantity: what to call them in a question. */
  numberLabel?: string;
  /** While the keyboard on the screen is open, typed digits are a code. */
  isKeyboardOpen: boolean;
  /** Takes a finished code. Returns false if that isn't possible now. */
  takeCode: (code: string) => boolean;
}

/**
 * Asks the user which quantity an ambiguous number means. One that he chooses isn't questioned for its size any more.
 */
export const askWhichQuantity: AskIntendedNumber = (meanings, use) =>
  askIntendedQuantity(meanings, meant => {
    rememberAsConfirmed(meant);
    use(meant);
  });

/** Products without a printed barcode have such codes, which can also be a quantity. */
const SHORT_CODE = /^\d{3,5}$/;
/** Whoever has typed it goes on meanwhile. */
const LOOKUP_TIMEOUT_MS = 2000;

/**
 * Asks the server for the product that has these three to five digits as its code, and returns a text for a question:
 * "Kod: Elma". Undefined for other texts, without asking, and if there is no such product or no answer within two
 * seconds. Shows nothing.
 */
export async function fetchProductText(digits: string): Promise<string | undefined> {
  if (!SHORT_CODE.test(digits)) return undefined;
  const args = { barkodtipi: 'BARKOD', barkodlist: [digits] };
  const answer = await webservice.call<Row[]>(methods.barkodOku, args, {
    silent: true,
    ms: LOOKUP_TIMEOUT_MS,
  });
  const product = rowsOf(answer)?.[0]?.stokkart;
  return product && `${translate._('Kod')}: ${product.aciklama}`;
}

/**
 * Decides what typed and scanned texts mean: a code, or the quantity of the code before. A scan is always a code;
 * digits typed after it are its quantity. While the user is asked, further input waits.
 */
export class CodeInput implements KeyListener {
  /** What the code field shows. */
  readonly fieldText = new Observable('');
  readonly keys = new KeyStream(this);
  /** The last code was scanned, not typed. */
  private followsScan = false;
  /** A code has been taken before. */
  private followsCode = false;
  /** The quantity last given to the owner, and the one that it has replaced. */
  private reportedQuantity = '';
  private previousQuantity = '';

  constructor(public options: CodeInputOptions) {}

  /** Returns the decimals and the decimal mark of typed quantities. */
  private get numberRules() {
    return { decimals: decimalsFor('miktar'), decimalMark: decimalMark() };
  }

  /** Returns whether a typed text is the quantity of the code that was just scanned. */
  private isQuantityAfterScan = (text: string): boolean =>
    this.followsScan &&
    !this.options.isKeyboardOpen &&
    !!this.options.lastScanQuantity?.acceptsQuantity &&
    looksLikeQuantity(text);

  /**
   * Passes the quantity typed so far to `lastScanQuantity`, which sets it for the code that was scanned last; does
   * nothing if it hasn't changed. An empty one brings back the quantity that counted before the typing.
   */
  private reportQuantity(quantity: string): void {
    const { lastScanQuantity } = this.options;
    if (quantity === this.reportedQuantity) return;
    if (!this.reportedQuantity) this.previousQuantity = lastScanQuantity?.quantity ?? '';
    lastScanQuantity?.typeQuantity(quantity || this.previousQuantity);
    this.reportedQuantity = quantity;
  }

  /**
   * Shows the typed text in the field. After a pause (`isByHand`), if it can only be the quantity of the code scanned
   * before, also sets that. With `isLeaving`, as the user has pressed a button, finishes such a quantity. Takes no
   * code: `onTyped` does.
   */
  onTyping(text: string, isByHand: boolean, isLeaving = false): void {
    const isClear = this.isQuantityAfterScan(text) && !possibleMeanings(text, this.numberRules);
    // On a device the field shows what was typed in any case.
    this.fieldText.set(isClear && Platform.OS === 'web' ? '' : text);
    if (!isByHand) return;
    runAfterNumberAnswer(() => {
      if (this.keys.text !== text) return;
      // After a pressed button the typing begins anew, as the scanned code may be gone.
      if (isLeaving && this.isQuantityAfterScan(text)) this.keys.finishInput();
      else this.reportQuantity((isClear && parseLikeField(text, this.numberRules)) || '');
    }, true);
  }

  /**
   * Takes a text that the user has finished typing. If it looks like a quantity, it is that of the last code, but after
   * the return key only if that code was scanned; then he is also asked if the digits can be a product's code.
   * Everything else is a code. Does nothing if the text is blank.
   */
  onTyped(text: string, hasReturnKey: boolean): void {
    this.fieldText.set('');
    if (!text.trim()) return;
    runAfterNumberAnswer(() => {
      if (hasReturnKey && this.isQuantityAfterScan(text))
        holdActionsUntilAnswered(this.takeQuantityOrCode(text));
      else if (!hasReturnKey && this.isQuantityOfLastCode(text)) this.takeQuantity(text);
      else this.splitAndTakeCode(text, false);
    }, true);
  }

  /**
   * Returns whether digits that weren't ended by the return key are the last code's quantity, however that code was
   * entered.
   */
  private isQuantityOfLastCode = (text: string): boolean =>
    !!this.options.lastScanQuantity?.acceptsQuantity && looksLikeQuantity(text);

  /**
   * Takes a scanned text as a code, whatever it looks like. What was typed before it counts as the last code's
   * quantity, this one's, or a code of its own; if it can't be any of these, the user is told that it was ignored. If
   * he is being asked something about a quantity, waits for his answer.
   */
  onScanned(code: string, typedBefore: string): void {
    this.fieldText.set('');
    runAfterNumberAnswer(() => {
      if (this.isQuantityOfLastCode(typedBefore)) this.takeQuantity(typedBefore);
      else if (
        looksLikeQuantity(typedBefore.trim()) &&
        this.options.acceptsQuantityPrefix &&
        (!this.followsCode || /\s$/.test(typedBefore))
      )
        return this.splitAndTakeCode(`${typedBefore.trim()} ${code}`, true);
      else if (looksLikeQuantity(typedBefore.trim())) showQuantityRefused(typedBefore);
      else if (typedBefore.trim()) this.splitAndTakeCode(typedBefore, false);
      this.splitAndTakeCode(code, true);
    }, true);
  }

  /**
   * Sets a finished quantity for the code that was scanned last. Asks the user first if the number is ambiguous, such
   * as "12.500"; if he closes the question, the quantity before counts again.
   */
  private takeQuantity(text: string): void {
    const report = (quantity = '') => {
      this.reportQuantity(quantity);
      this.reportedQuantity = '';
    };
    const meanings = possibleMeanings(text, this.numberRules);
    if (meanings) askWhichQuantity(meanings, report);
    else report(parseLikeField(text, this.numberRules));
  }

  /**
   * Takes digits as the last code's quantity. If they can be a code, too, lets the user choose: always where serials or
   * lots are read, else if the server knows a product with that code. Returns false if he closes the question: then the
   * digits are dropped and the quantity before counts again.
   */
  private async takeQuantityOrCode(text: string): Promise<boolean> {
    const { lastScanQuantity, numberLabel } = this.options;
    const codeMeaning =
      numberLabel ?? (await (lastScanQuantity?.describeShortCode ?? fetchProductText)(text));
    const readings = [translate._('Miktar'), codeMeaning ?? ''].map(said => [text, said] as const);
    const chosen = codeMeaning && (await pickTypedMeaning(readings));
    if (chosen === 0) rememberAsConfirmed(text);
    if (codeMeaning && chosen !== 0) this.reportQuantity('');
    else this.takeQuantity(text);
    this.reportedQuantity = '';
    if (chosen === 1) this.takeCode(text, false);
    return !codeMeaning || chosen !== undefined;
  }

  /**
   * Takes a text as a code, perhaps with its quantity before it ("3 8690…"). If it begins with digits typed for the
   * code before, as in "58690123456789", takes these as that one's quantity. Asks the user if a quantity is ambiguous,
   * such as "12.500".
   */
  private splitAndTakeCode(text: string, isScanned: boolean): void {
    // The next code can have been typed right after a quantity, without a return key between them.
    const { code, quantity } = (!isScanned && this.followsCode && findScannedCode(text)) || {};
    if (code && quantity && this.isQuantityOfLastCode(quantity)) {
      this.takeQuantity(quantity);
      runAfterNumberAnswer(() => this.takeCode(code, false), true);
      return;
    }
    // The digits reported as a quantity were the beginning of this code.
    this.reportQuantity('');
    const [quantityText = '', ...rest] = text.trim().split(' ');
    const meanings = rest.length ? possibleMeanings(quantityText, this.numberRules) : undefined;
    let fullText = text;
    if (meanings)
      askWhichQuantity(meanings, (meant = '1') => {
        fullText = [meant.replace('.', this.numberRules.decimalMark), ...rest].join(' ');
      });
    runAfterNumberAnswer(() => this.takeCode(fullText, isScanned), true);
  }

  /**
   * Passes a code to the field's owner. If he can't take it now, as while a quantity is wrong, a typed code goes back
   * into the field, and a scanned one is dropped. Shows nothing itself.
   */
  private takeCode(code: string, isScanned: boolean): void {
    if (this.options.takeCode(code)) {
      this.followsScan = isScanned;
      this.followsCode = true;
    } else if (!isScanned) {
      // A typed code goes back into the field, so that nobody has to type it again. A scan can be repeated.
      this.keys.putBack(code);
      this.fieldText.set(code);
    }
  }
}
