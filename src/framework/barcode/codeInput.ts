import { Platform } from 'react-native';
import type { Row } from '@/core/keys';
import { methods } from '@/core/methods';
import { decimalMark, findScannedCode, looksLikeQuantity } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { listArguments, rowsOf, webservice } from '@/core/webservice';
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

/** Takes the quantity that is typed for the last code. A code field without it takes none after a code. */
export interface LastScanQuantity {
  /** Whether there is such a code, and it can have a quantity. */
  readonly acceptsQuantity: boolean;
  /** The last code is dealt with, such as a product that is on its shelf: a number can only be the next one's. */
  readonly isDone?: boolean;
  /**
   * The user types each quantity before its code, as he did for the first one. Set by `CodeInput`, and kept here because
   * it holds as long as the record is open.
   */
  quantityComesFirst?: boolean;
  /**
   * The quantity that counts again if the digits that follow turn out to be a code. Undefined: an empty text brings it
   * back.
   */
  readonly quantity?: string;
  /** Sets the quantity; an empty text takes it back. */
  typeQuantity: (quantity: string) => void;
  /** Call it when no further digit follows. */
  finishTyping?: () => void;
  /**
   * Describes what has this text as its code, undefined if nothing has. Without this function, products are searched on
   * the server.
   */
  describeCode?: (code: string) => Promise<string | undefined>;
}

/** A scanned code, and what was typed by hand before it and not finished. */
interface Scan {
  code: string;
  typedBefore: string;
}

/** What typed and scanned texts mean to the owner of a code field. */
interface CodeInputOptions {
  lastScanQuantity?: LastScanQuantity;
  /** Whether a quantity can be typed before a code: "3 8690…". */
  acceptsQuantityPrefix: boolean;
  /** Set if the codes are serials or lots, which can look like a quantity: what to call them in a question. */
  numberLabel?: string;
  /** While the keyboard on the screen is open, digits with the return key are always a code. */
  isKeyboardOpen: boolean;
  /**
   * Takes a finished code, with the quantity that was typed before it, if any. One that was typed with a blank after it
   * is still part of `code`: "3 8690…". Returns false if that isn't possible now.
   */
  takeCode: (code: string, quantity?: string) => boolean;
}

/** Does the same as `askIntendedQuantity`. A quantity that the user chooses isn't questioned for its size any more. */
export const askWhichQuantity: AskIntendedNumber = (meanings, use) =>
  askIntendedQuantity(meanings, meant => {
    rememberAsConfirmed(meant);
    use(meant);
  });

/** No product has a shorter code, or one like a decimal number. Three to five digits can also be a quantity. */
const POSSIBLE_CODE = /^[^.,]{3,}$/;
/** Whoever has typed it goes on meanwhile. */
const LOOKUP_TIMEOUT_MS = 2000;

/** Undefined, without a message, if there is no row or no answer within two seconds. */
const fetchFirstRow = async (method: string, args: Row): Promise<Row | undefined> =>
  rowsOf(await webservice.call<Row[]>(method, args, { silent: true, ms: LOOKUP_TIMEOUT_MS }))?.[0];

/**
 * Asks the server for the product that has this text as its code, and returns a text for a question: "Kod: Elma".
 * Undefined for less than three characters and decimal numbers, without asking, and if there is no such product or no
 * answer within two seconds. Shows nothing.
 */
export async function fetchProductText(code: string): Promise<string | undefined> {
  if (!POSSIBLE_CODE.test(code)) return undefined;
  const found = await fetchFirstRow(methods.barkodOku, { barkodtipi: 'BARKOD', barkodlist: [code] });
  return found?.stokkart && `${translate._('Kod')}: ${found.stokkart.aciklama}`;
}

/** Asks the server whether there is a serial or lot with this number. False without an answer within two seconds. */
async function fetchIsSerialOrLot(number: string): Promise<boolean> {
  const filters = [{ field: 'numarasi', operator: '=', value: number }];
  const args = listArguments({ filters, limit: 1 });
  const rows = await Promise.all(
    ['scf_lot_listele', 'scf_seri_listele'].map(method => fetchFirstRow(method, args)),
  );
  return rows.some(Boolean);
}

/**
 * Decides what typed and scanned texts mean: a code, or a quantity and whose. A scan is always a code. A typed quantity
 * is that of the code before it. But if the user has typed the record's first quantity before any code, each one is the
 * next code's, and so is always one with a blank after it: "3 8690…". While he is asked what he means, further input
 * waits.
 */
export class CodeInput implements KeyListener {
  /** What the code field shows. */
  readonly fieldText = new Observable('');
  /** Whose quantity the shown text is: the last code's or the next one's. Undefined: it is none. */
  readonly quantityOwner = new Observable<'last' | 'next' | undefined>(undefined);
  readonly keys = new KeyStream(this);
  /** The last code was scanned, not typed. */
  private followsScan = false;
  /** A code has been taken before. */
  private followsCode = false;
  /** The quantity last given to `lastScanQuantity`, and the one that it has replaced. */
  private reportedQuantity = '';
  private previousQuantity = '';
  /** The next code's quantity, which stays in the field after the return key. */
  private keptQuantity = '';

  constructor(public options: CodeInputOptions) {}

  private get numberRules() {
    return { decimals: decimalsFor('miktar'), decimalMark: decimalMark() };
  }

  /** Whether no code has been read into the record since it was opened. */
  get isFirstCode(): boolean {
    return !this.followsCode && !this.options.lastScanQuantity?.acceptsQuantity;
  }

  /** From now on takes each typed quantity for the next code. */
  expectQuantityFirst(): void {
    const { lastScanQuantity } = this.options;
    if (lastScanQuantity) lastScanQuantity.quantityComesFirst = true;
  }

  /** Returns whose quantity a typed text is. Undefined if it is none, or if that code can't have one. */
  private findOwnerOf(text: string): 'last' | 'next' | undefined {
    const { lastScanQuantity, acceptsQuantityPrefix } = this.options;
    if (!looksLikeQuantity(text.trim())) return undefined;
    const isForNext =
      lastScanQuantity?.quantityComesFirst ||
      lastScanQuantity?.isDone ||
      /\s$/.test(text) ||
      this.isFirstCode;
    if (acceptsQuantityPrefix && isForNext) return 'next';
    return lastScanQuantity?.acceptsQuantity ? 'last' : undefined;
  }

  /**
   * Returns whose quantity a typed text most likely is, although a short code could look the same: that of a code that
   * was scanned, not typed, or that of the next one if the user types each quantity first. Undefined if it is neither.
   */
  private findLikelyOwnerOf(text: string): 'last' | 'next' | undefined {
    const { lastScanQuantity, isKeyboardOpen } = this.options;
    const owner = isKeyboardOpen ? undefined : this.findOwnerOf(text);
    const isLikely = owner === 'next' ? lastScanQuantity?.quantityComesFirst : this.followsScan;
    return isLikely ? owner : undefined;
  }

  /** Shows a text in the code field, and whose quantity it is. */
  private showText(text: string): void {
    this.fieldText.set(text);
    this.quantityOwner.set(this.options.isKeyboardOpen ? undefined : this.findOwnerOf(text));
  }

  /** Puts a text back into the field, so that nobody has to type it again. */
  private putBack(text: string): void {
    this.keys.putBack(text);
    this.showText(text);
  }

  /**
   * Sets the last code's quantity while the user types it, if it has changed. An empty text brings back the one that
   * counted before the typing.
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
    if (text !== this.keptQuantity) this.keptQuantity = '';
    const isClear = this.findLikelyOwnerOf(text) === 'last' && !possibleMeanings(text, this.numberRules);
    // On a device the field shows what was typed in any case.
    this.showText(isClear && Platform.OS === 'web' ? '' : text);
    if (!isByHand) return;
    runAfterNumberAnswer(() => {
      if (this.keys.text !== text) return;
      // After a pressed button the typing begins anew, as the scanned code may be gone.
      if (isLeaving && this.findLikelyOwnerOf(text) === 'last') this.keys.finishInput();
      else this.reportQuantity((isClear && parseLikeField(text, this.numberRules)) || '');
    }, true);
  }

  /**
   * Takes a text that the user has finished typing. If it looks like a quantity, it is that of the last code, but after
   * the return key only if that code was scanned; then he is also asked if the digits can be a product's code. If he
   * types quantities before their codes, it stays in the field for the next one; he is asked after a second return key,
   * and if no code follows. Everything else is a code. Does nothing if the text is blank.
   */
  onTyped(text: string, hasReturnKey: boolean): void {
    const isFirstReturnKey = hasReturnKey && text !== this.keptQuantity;
    this.showText('');
    if (!text.trim()) return;
    runAfterNumberAnswer(() => {
      const likelyOwner = this.findLikelyOwnerOf(text);
      if (likelyOwner === 'next' && isFirstReturnKey) this.keepForNextCode(text);
      else if (likelyOwner === 'next' || (likelyOwner && hasReturnKey))
        holdActionsUntilAnswered(this.askForMeaning(text, hasReturnKey));
      else if (!hasReturnKey && this.findOwnerOf(text) === 'last') this.takeQuantity(text);
      else this.splitAndTakeCode(text, false);
    }, true);
  }

  /**
   * Takes a scanned code. What was typed before it counts as the last code's quantity, this one's, or a code of its
   * own; if it can't be any of these, the user is told that it was ignored.
   */
  onScanned(code: string, typedBefore: string, unclearDigits = 0): void {
    this.keptQuantity = '';
    this.showText('');
    runAfterNumberAnswer(() => {
      let scanned: Scan | undefined = { code, typedBefore };
      if (unclearDigits)
        holdActionsUntilAnswered(
          this.findMeantScan(scanned, unclearDigits).then(meant => {
            scanned = meant;
            return !!meant;
          }),
        );
      // Before whatever was typed and scanned meanwhile.
      runAfterNumberAnswer(() => {
        if (scanned) this.takeScanned(scanned);
        else this.putBack(typedBefore + code);
      }, true);
    }, true);
  }

  /**
   * Takes a scan of which it is clear where the code begins. What was typed before it is a quantity or a code of its
   * own.
   */
  private takeScanned({ code, typedBefore }: Scan): void {
    const before = typedBefore || this.takeKeptQuantity();
    if (looksLikeQuantity(before.trim())) this.takeQuantityAndCode(before, code, true);
    else {
      if (before.trim()) this.splitAndTakeCode(before, false);
      this.splitAndTakeCode(code, true);
    }
  }

  /**
   * Takes a code, and the quantity typed before it for the one that it belongs to. Tells the user if that is none, and
   * asks him if the quantity is ambiguous, such as "12.500".
   */
  private takeQuantityAndCode(quantityText: string, code: string, isScanned: boolean): void {
    const owner = this.findOwnerOf(quantityText);
    if (owner === 'next' && this.isFirstCode) this.expectQuantityFirst();
    if (owner === 'last') this.takeQuantity(quantityText);
    if (!owner) showQuantityRefused(quantityText.trim());
    if (owner !== 'next') {
      this.splitAndTakeCode(code, isScanned);
      return;
    }
    this.reportQuantity('');
    const meanings = possibleMeanings(quantityText.trim(), this.numberRules);
    let quantity = parseLikeField(quantityText.trim(), this.numberRules);
    if (meanings)
      askWhichQuantity(meanings, meant => {
        quantity = meant;
      });
    runAfterNumberAnswer(() => this.takeCode(code, isScanned, quantity), true);
  }

  /**
   * Takes what still stands in the field, because that is gone. Tells the user that a quantity for the next code was
   * ignored.
   */
  close(): void {
    const { text } = this.keys;
    if (text && text === this.keptQuantity) showQuantityRefused(this.keys.takeText());
    else this.keys.finishInput();
  }

  /** Puts the next code's quantity back into the field, unless something newer stands there. */
  private keepForNextCode(quantityText: string): void {
    this.keptQuantity = quantityText;
    if (!this.keys.text) this.putBack(quantityText);
  }

  /** Returns the quantity that was kept for this code, and takes it out of the field. "" if there is none. */
  private takeKeptQuantity(): string {
    const { keptQuantity, keys } = this;
    this.keptQuantity = '';
    if (keptQuantity && keys.text === keptQuantity) {
      keys.takeText();
      this.showText('');
    }
    return keptQuantity;
  }

  /**
   * Returns the scan with those of the last digits typed before it that belong to its code, because the scanner was held
   * up: the longest code that the server knows. If it knows none, lets the user choose. Undefined if he closes the
   * question.
   */
  private async findMeantScan({ code, typedBefore }: Scan, unclearDigits: number): Promise<Scan | undefined> {
    this.reportQuantity('');
    const { lastScanQuantity, acceptsQuantityPrefix, numberLabel } = this.options;
    const describe = lastScanQuantity?.describeCode ?? fetchProductText;
    const isKnown = async (scan: Scan) =>
      (await Promise.all([describe(scan.code), fetchIsSerialOrLot(scan.code)])).some(Boolean);
    const scans = Array.from({ length: unclearDigits + 1 }, (_, at): Scan => {
      const start = typedBefore.length - unclearDigits + at;
      return { code: typedBefore.slice(start) + code, typedBefore: typedBefore.slice(0, start) };
    });
    if (!acceptsQuantityPrefix) return scans[0];
    const areKnown = await Promise.all(scans.map(isKnown));
    const known = scans.find((_, at) => areKnown[at]);
    if (known) return known;
    const codeLabel = numberLabel ?? translate._('Kod');
    const chosen = await pickTypedMeaning(
      scans.map(scan =>
        scan.typedBefore
          ? [`${scan.typedBefore} + ${scan.code}`, `${translate._('Miktar')} + ${codeLabel}`]
          : [scan.code, codeLabel],
      ),
    );
    return scans[chosen ?? -1];
  }

  /**
   * Sets a finished quantity for the code that was scanned last. Asks the user first if the number is ambiguous, such
   * as "12.500"; if he closes the question, the quantity before counts again.
   */
  private takeQuantity(text: string): void {
    const report = (quantity = '') => {
      this.reportQuantity(quantity);
      this.reportedQuantity = '';
      if (quantity) this.options.lastScanQuantity?.finishTyping?.();
    };
    const meanings = possibleMeanings(text, this.numberRules);
    if (meanings) askWhichQuantity(meanings, report);
    else report(parseLikeField(text, this.numberRules));
  }

  /**
   * Takes digits as the last code's quantity, that of the next one if the user types them first, or a code. Asks him
   * only if more than one of these is possible. They can be a code only after the return key, and where serials or lots
   * are read or the server knows a product with that code. For the next code they stay in the field; if he is through
   * and they can be nothing else, he is told that they were ignored. Returns false if he closes the question: then the
   * digits are dropped, and the quantity before counts again.
   */
  private async askForMeaning(text: string, hasReturnKey: boolean): Promise<boolean> {
    const { lastScanQuantity, numberLabel } = this.options;
    const { quantityComesFirst, acceptsQuantity, describeCode = fetchProductText } = lastScanQuantity!;
    const codeMeaning = hasReturnKey && (numberLabel ?? (await describeCode(text)));
    const meanings = {
      last: acceptsQuantity && translate._(quantityComesFirst ? 'Son okutulanın miktarı' : 'Miktar'),
      next: quantityComesFirst && translate._('Sonraki kodun miktarı'),
      code: codeMeaning,
    };
    const possible = (['last', 'next', 'code'] as const).filter(one => meanings[one]);
    const isQuestion = possible.length > 1;
    const at = isQuestion ? await pickTypedMeaning(possible.map(one => [text, String(meanings[one])])) : 0;
    const chosen = possible[at ?? -1];
    if (chosen === 'last') {
      if (isQuestion) rememberAsConfirmed(text);
      this.takeQuantity(text);
      return true;
    }
    this.reportQuantity('');
    if (chosen === 'code') this.takeCode(text, false);
    else if (chosen && !isQuestion && !hasReturnKey) showQuantityRefused(text);
    else if (chosen) this.keepForNextCode(text);
    return !!chosen;
  }

  /**
   * Takes a text as a code, perhaps with its quantity before it ("3 8690…"). If it begins with digits typed without a
   * blank, as in "58690123456789", takes these as a quantity. Asks the user if a quantity is ambiguous, such as
   * "12.500"; if he closes the question, it is 1.
   */
  private splitAndTakeCode(text: string, isScanned: boolean): void {
    // The next code can have been typed right after a quantity, without a return key between them.
    const { code, quantity } = (!isScanned && this.followsCode && findScannedCode(text)) || {};
    if (code && quantity && !text.includes(' ') && this.findOwnerOf(quantity)) {
      this.takeQuantityAndCode(quantity, code, false);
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
   * into the field, and a scanned one is dropped, as it can be scanned again. Shows nothing itself.
   */
  private takeCode(code: string, isScanned: boolean, quantity?: string): void {
    if (this.options.takeCode(code, quantity)) {
      this.followsScan = isScanned;
      this.followsCode = true;
    } else if (!isScanned)
      this.putBack(quantity ? `${quantity.replace('.', this.numberRules.decimalMark)} ${code}` : code);
  }
}
