import { Platform } from 'react-native';
import type { Row } from '@/core/keys';
import { methods } from '@/core/methods';
import { decimalMark, findScannedCode, looksLikeQuantity } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { rowsOf, webservice } from '@/core/webservice';
import { type AskIntendedNumber, askIntendedQuantity, pickTypedMeaning } from '@/ui/fields/askMeant';
import { holdActionsUntilAnswered, runAfterNumberAnswer } from '@/ui/fields/editing';
import { parseLikeField, possibleMeanings } from '@/ui/fields/numberTyping';
import { type Hears, KeyStream } from '@/ui/scanner/keyStream';
import { refuseQuantity } from '@/ui/scanner/read';
import { confirmQuantity } from './usual';

/** The goods that were read last. Their quantity can be typed as long as there are some. */
export interface Counted {
  readonly isCounted: boolean;
  /** What was typed for them on the screen's keys, and counts again if these digits belong to a code. */
  readonly quantity?: string;
  type: (quantity: string) => void;
  /** What else is called by such digits, in words; a barcode if not given. */
  called?: (digits: string) => Promise<string | undefined>;
}

/** What codes and digits are for where they are typed. */
interface Use {
  /** What digits stand for that a hand types behind a scan; none: they are a code. */
  counted?: Counted;
  /** A code can stand for several: "3 8690…". */
  takesMany: boolean;
  /** Its codes are serials or lots, which are called so: whatever a hand types can be one. */
  numbers?: string;
  /** The keyboard on the screen is open: that one is for codes. */
  isOpen: boolean;
  /** False: it can't be taken now. */
  give: (code: string) => boolean;
}

/** Whoever has said which quantity he means isn't asked whether it is right. */
export const which: AskIntendedNumber = (meanings, use) =>
  askIntendedQuantity(meanings, meant => {
    confirmQuantity(meant);
    use(meant);
  });

/** Goods without a printed code have one like this, and so many pieces are counted, too. */
const SHORT_CODE = /^\d{3,5}$/;
/** Whoever has typed it goes on meanwhile. */
const LOOK_MS = 2000;

/** The goods that have such a short code. */
export async function goodsCalled(digits: string): Promise<string | undefined> {
  if (!SHORT_CODE.test(digits)) return undefined;
  const args = { barkodtipi: 'BARKOD', barkodlist: [digits] };
  const answer = await webservice.call<Row[]>(methods.barkodOku, args, { silent: true, ms: LOOK_MS });
  const goods = rowsOf(answer)?.[0]?.stokkart;
  return goods && `${translate._('Kod')}: ${goods.aciklama}`;
}

/**
 * What is scanned is a code, however much it looks like a quantity. Digits that a hand types behind it are how many there are; they
 * are shown where they count. Whatever comes while its user is asked waits, in its order.
 */
export class CodeKeys implements Hears {
  /** What its field shows. */
  readonly shown = new Observable('');
  readonly keys = new KeyStream(this);
  private isBehindScan = false;
  /** Something was entered before. */
  private isBehind = false;
  /** So much has been told of the goods before, and what stood there until then. */
  private told = '';
  private before = '';

  constructor(public use: Use) {}

  private get rules() {
    return { decimals: decimalsFor('miktar'), decimalMark: decimalMark() };
  }

  private isCount = (text: string): boolean =>
    this.isBehindScan && !this.use.isOpen && !!this.use.counted?.isCounted && looksLikeQuantity(text);

  private tell(quantity: string): void {
    const { counted } = this.use;
    if (quantity === this.told) return;
    if (!this.told) this.before = counted?.quantity ?? '';
    counted?.type(quantity || this.before);
    this.told = quantity;
  }

  typing(text: string, isHand: boolean, isLeft = false): void {
    const isClear = this.isCount(text) && !possibleMeanings(text, this.rules);
    // A device shows in the field what was typed there.
    this.shown.set(isClear && Platform.OS === 'web' ? '' : text);
    if (!isHand) return;
    runAfterNumberAnswer(() => {
      if (this.keys.text !== text) return;
      // What is typed behind a pressed button begins anew: its goods may have gone.
      if (isLeft && this.isCount(text)) this.keys.end();
      else this.tell((isClear && parseLikeField(text, this.rules)) || '');
    }, true);
  }

  typed(text: string, isReturned: boolean): void {
    this.shown.set('');
    if (!text.trim()) return;
    runAfterNumberAnswer(() => {
      if (isReturned && this.isCount(text)) holdActionsUntilAnswered(this.countOrGive(text));
      else if (!isReturned && this.isMany(text)) this.said(text);
      else this.enter(text, false);
    }, true);
  }

  /** Digits without a return key are how many there are of what was read last, also where its code was typed. */
  private isMany = (text: string): boolean => !!this.use.counted?.isCounted && looksLikeQuantity(text);

  scanned(code: string, before: string): void {
    this.shown.set('');
    runAfterNumberAnswer(() => {
      if (this.isMany(before)) this.said(before);
      else if (
        looksLikeQuantity(before.trim()) &&
        this.use.takesMany &&
        (!this.isBehind || /\s$/.test(before))
      )
        return this.enter(`${before.trim()} ${code}`, true);
      else if (looksLikeQuantity(before.trim())) refuseQuantity(before);
      else if (before.trim()) this.enter(before, false);
      this.enter(code, true);
    }, true);
  }

  /** So many it is. */
  private said(text: string): void {
    const say = (quantity = '') => {
      this.tell(quantity);
      this.told = '';
    };
    const meanings = possibleMeanings(text, this.rules);
    if (meanings) which(meanings, say);
    else say(parseLikeField(text, this.rules));
  }

  /** With the return key digits can be a code as well: its user is asked where there is one. What comes meanwhile waits. */
  private async countOrGive(text: string): Promise<boolean> {
    const { counted, numbers } = this.use;
    const code = numbers ?? (await (counted?.called ?? goodsCalled)(text));
    const readings = [translate._('Miktar'), code ?? ''].map(said => [text, said] as const);
    const meant = code && (await pickTypedMeaning(readings));
    if (meant === 0) confirmQuantity(text);
    if (code && meant !== 0) this.tell('');
    else this.said(text);
    this.told = '';
    if (meant === 1) this.give(text, false);
    return !code || meant !== undefined;
  }

  private enter(text: string, isScanned: boolean): void {
    // Who types the next code behind a quantity makes no return key between them.
    const { code, quantity } = (!isScanned && this.isBehind && findScannedCode(text)) || {};
    if (code && quantity && this.isMany(quantity)) {
      this.said(quantity);
      runAfterNumberAnswer(() => this.give(code, false), true);
      return;
    }
    // What looked like a quantity was the beginning of a code.
    this.tell('');
    const [many = '', ...rest] = text.trim().split(' ');
    const meanings = rest.length ? possibleMeanings(many, this.rules) : undefined;
    let whole = text;
    if (meanings)
      which(meanings, (meant = '1') => {
        whole = [meant.replace('.', this.rules.decimalMark), ...rest].join(' ');
      });
    runAfterNumberAnswer(() => this.give(whole, isScanned), true);
  }

  private give(code: string, isScanned: boolean): void {
    if (this.use.give(code)) {
      this.isBehindScan = isScanned;
      this.isBehind = true;
    } else if (!isScanned) {
      // Nobody types it twice; a scan is made again.
      this.keys.put(code);
      this.shown.set(code);
    }
  }
}
