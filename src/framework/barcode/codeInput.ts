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

/** The goods that were read last. Their quantity can be typed as long as there are some. */
export interface LastScanQuantity {
  readonly acceptsQuantity: boolean;
  /** What was typed for them on the screen's keys, and counts again if these digits belong to a code. */
  readonly quantity?: string;
  typeQuantity: (quantity: string) => void;
  /** What else is called by such digits, in words; a barcode if not given. */
  describeShortCode?: (digits: string) => Promise<string | undefined>;
}

/** What codes and digits are for where they are typed. */
interface CodeInputOptions {
  /** What digits stand for that a hand types behind a scan; none: they are a code. */
  lastScanQuantity?: LastScanQuantity;
  /** A code can stand for several: "3 8690…". */
  acceptsQuantityPrefix: boolean;
  /** Its codes are serials or lots, which are called so: whatever a hand types can be one. */
  numberLabel?: string;
  /** The keyboard on the screen is open: that one is for codes. */
  isKeyboardOpen: boolean;
  /** False: it can't be taken now. */
  takeCode: (code: string) => boolean;
}

/** Whoever has said which quantity he means isn't asked whether it is right. */
export const askWhichQuantity: AskIntendedNumber = (meanings, use) =>
  askIntendedQuantity(meanings, meant => {
    rememberAsConfirmed(meant);
    use(meant);
  });

/** Goods without a printed code have one like this, and so many pieces are counted, too. */
const SHORT_CODE = /^\d{3,5}$/;
/** Whoever has typed it goes on meanwhile. */
const LOOKUP_TIMEOUT_MS = 2000;

/** The goods that have such a short code. */
export async function fetchProductText(digits: string): Promise<string | undefined> {
  if (!SHORT_CODE.test(digits)) return undefined;
  const args = { barkodtipi: 'BARKOD', barkodlist: [digits] };
  const answer = await webservice.call<Row[]>(methods.barkodOku, args, {
    silent: true,
    ms: LOOKUP_TIMEOUT_MS,
  });
  const goods = rowsOf(answer)?.[0]?.stokkart;
  return goods && `${translate._('Kod')}: ${goods.aciklama}`;
}

/**
 * What is scanned is a code, however much it looks like a quantity. Digits that a hand types behind it are how many there are; they
 * are shown where they count. Whatever comes while its user is asked waits, in its order.
 */
export class CodeInput implements KeyListener {
  /** What its field shows. */
  readonly fieldText = new Observable('');
  readonly keys = new KeyStream(this);
  private followsScan = false;
  /** Something was entered before. */
  private followsCode = false;
  /** So much has been told of the goods before, and what stood there until then. */
  private reportedQuantity = '';
  private previousQuantity = '';

  constructor(public options: CodeInputOptions) {}

  private get numberRules() {
    return { decimals: decimalsFor('miktar'), decimalMark: decimalMark() };
  }

  private isQuantityAfterScan = (text: string): boolean =>
    this.followsScan &&
    !this.options.isKeyboardOpen &&
    !!this.options.lastScanQuantity?.acceptsQuantity &&
    looksLikeQuantity(text);

  private reportQuantity(quantity: string): void {
    const { lastScanQuantity } = this.options;
    if (quantity === this.reportedQuantity) return;
    if (!this.reportedQuantity) this.previousQuantity = lastScanQuantity?.quantity ?? '';
    lastScanQuantity?.typeQuantity(quantity || this.previousQuantity);
    this.reportedQuantity = quantity;
  }

  onTyping(text: string, isHand: boolean, isLeft = false): void {
    const isClear = this.isQuantityAfterScan(text) && !possibleMeanings(text, this.numberRules);
    // A device shows in the field what was typed there.
    this.fieldText.set(isClear && Platform.OS === 'web' ? '' : text);
    if (!isHand) return;
    runAfterNumberAnswer(() => {
      if (this.keys.text !== text) return;
      // What is typed behind a pressed button begins anew: its goods may have gone.
      if (isLeft && this.isQuantityAfterScan(text)) this.keys.finishInput();
      else this.reportQuantity((isClear && parseLikeField(text, this.numberRules)) || '');
    }, true);
  }

  onTyped(text: string, isReturned: boolean): void {
    this.fieldText.set('');
    if (!text.trim()) return;
    runAfterNumberAnswer(() => {
      if (isReturned && this.isQuantityAfterScan(text))
        holdActionsUntilAnswered(this.takeQuantityOrCode(text));
      else if (!isReturned && this.isQuantityOfLastCode(text)) this.takeQuantity(text);
      else this.splitAndTakeCode(text, false);
    }, true);
  }

  /** Digits without a return key are how many there are of what was read last, also where its code was typed. */
  private isQuantityOfLastCode = (text: string): boolean =>
    !!this.options.lastScanQuantity?.acceptsQuantity && looksLikeQuantity(text);

  onScanned(code: string, before: string): void {
    this.fieldText.set('');
    runAfterNumberAnswer(() => {
      if (this.isQuantityOfLastCode(before)) this.takeQuantity(before);
      else if (
        looksLikeQuantity(before.trim()) &&
        this.options.acceptsQuantityPrefix &&
        (!this.followsCode || /\s$/.test(before))
      )
        return this.splitAndTakeCode(`${before.trim()} ${code}`, true);
      else if (looksLikeQuantity(before.trim())) showQuantityRefused(before);
      else if (before.trim()) this.splitAndTakeCode(before, false);
      this.splitAndTakeCode(code, true);
    }, true);
  }

  /** So many it is. */
  private takeQuantity(text: string): void {
    const report = (quantity = '') => {
      this.reportQuantity(quantity);
      this.reportedQuantity = '';
    };
    const meanings = possibleMeanings(text, this.numberRules);
    if (meanings) askWhichQuantity(meanings, report);
    else report(parseLikeField(text, this.numberRules));
  }

  /** With the return key digits can be a code as well: its user is asked where there is one. What comes meanwhile waits. */
  private async takeQuantityOrCode(text: string): Promise<boolean> {
    const { lastScanQuantity, numberLabel } = this.options;
    const code = numberLabel ?? (await (lastScanQuantity?.describeShortCode ?? fetchProductText)(text));
    const readings = [translate._('Miktar'), code ?? ''].map(said => [text, said] as const);
    const meant = code && (await pickTypedMeaning(readings));
    if (meant === 0) rememberAsConfirmed(text);
    if (code && meant !== 0) this.reportQuantity('');
    else this.takeQuantity(text);
    this.reportedQuantity = '';
    if (meant === 1) this.takeCode(text, false);
    return !code || meant !== undefined;
  }

  private splitAndTakeCode(text: string, isScanned: boolean): void {
    // Who types the next code behind a quantity makes no return key between them.
    const { code, quantity } = (!isScanned && this.followsCode && findScannedCode(text)) || {};
    if (code && quantity && this.isQuantityOfLastCode(quantity)) {
      this.takeQuantity(quantity);
      runAfterNumberAnswer(() => this.takeCode(code, false), true);
      return;
    }
    // What looked like a quantity was the beginning of a code.
    this.reportQuantity('');
    const [many = '', ...rest] = text.trim().split(' ');
    const meanings = rest.length ? possibleMeanings(many, this.numberRules) : undefined;
    let whole = text;
    if (meanings)
      askWhichQuantity(meanings, (meant = '1') => {
        whole = [meant.replace('.', this.numberRules.decimalMark), ...rest].join(' ');
      });
    runAfterNumberAnswer(() => this.takeCode(whole, isScanned), true);
  }

  private takeCode(code: string, isScanned: boolean): void {
    if (this.options.takeCode(code)) {
      this.followsScan = isScanned;
      this.followsCode = true;
    } else if (!isScanned) {
      // Nobody types it twice; a scan is made again.
      this.keys.putBack(code);
      this.fieldText.set(code);
    }
  }
}
