import { decimalMark, formatNumber, looksLikeQuantity, toBig } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { pickIntendedQuantity, pickTypedMeaning } from '@/ui/fields/askIntendedQuantity';
import { holdActionsUntilAnswered } from '@/ui/fields/editing';
import { parseLikeField, possibleMeanings } from '@/ui/fields/numberTyping';
import { showQuantityRefused } from '@/ui/scanner/codeHandling';
import { rememberAsConfirmed } from './largeQuantities';
import {
  askForNumberOwner,
  describeLastCode,
  isBeforeFirstCode,
  type LastCode,
  type NextQuantity,
  type NumberOwner,
  ownerOfNumber,
} from './numberOwner';

/** What decides whose a number is that is typed into a code field. */
export interface TypedNumberOptions {
  /** Undefined if no number can be typed for the last code. */
  last?: LastCode;
  /** Its serial or lot is due, so a number can only be its quantity. */
  isLastInHand?: boolean;
  /** Undefined if the record's codes never have a quantity. */
  next?: NextQuantity;
  /** Whether the codes that are read now can have a quantity. */
  takesQuantity: boolean;
  /** The next code's quantity stays for all further codes. */
  keepsQuantity?: boolean;
  /** Whether codes can have one or two digits. Shorter ones than three are quantities otherwise. */
  hasShortCodes?: boolean;
}

/** A text that was typed by hand. */
export interface TypedText {
  text: string;
  /** The return key has ended it, so it can't be the beginning of a longer code. */
  hasReturnKey?: boolean;
  /** Where pauses suggest that a number at its beginning ends. */
  numberEnds?: readonly number[];
  /** The user has opened it again before it was dealt with. */
  isWithdrawn?: boolean;
  /** Something else was typed or read behind it, so Backspace doesn't open it again. */
  isFollowed?: boolean;
  /** Whose the number is, if that was known while it stood in the field. */
  known?: KnownOwner;
}

/**
 * Whose a number is that was given before and stands in the field again, or of which the user has said it. Then it has no
 * `takeBack`, and is for the code that is the last one when its turn comes.
 */
export type KnownOwner = Pick<GivenNumber, 'owner' | 'previous'> & Partial<GivenNumber>;

/** A number that counts for its code, as long as that is the last one. */
export interface GivenNumber extends TypedText {
  owner: NumberOwner;
  /** `lastReadingId` as it was given; a number for the next code belongs behind the last one. */
  readingId: unknown;
  /** Gives its code the quantity back that it had before. */
  takeBack: () => void;
  /** The number before it, unless that was complete: both can be parts of one code, typed with a pause. */
  previous?: GivenNumber;
}

/**
 * The numbers that are typed into one code field. Gives each to its code, the last one or the next; where `ownerOfNumber`
 * can't know which, the user is asked. A number that was given is only changed by him, who can open the newest one again.
 */
export class TypedNumbers {
  /** The newest number, as long as it has no code yet: it waits for its turn, or the server is being asked. */
  private pending?: TypedText;
  /** What was typed last. */
  private newest?: TypedText;
  private newestGiven?: GivenNumber;
  /** Whose the number is that stands in the field, if that is known. */
  private inField?: KnownOwner;
  /** The same of the text that is dealt with, while the user can type the next one. Set it when the turn of a text has come. */
  known?: KnownOwner;
  /** The quantity that the last code has got, if it stays for the next ones. */
  private keptQuantity = '';

  constructor(private readonly getOptions: () => TypedNumberOptions) {}

  private get options(): TypedNumberOptions {
    return this.getOptions();
  }

  /** Call it with what was typed as that leaves the field. */
  noteTyped(typed: TypedText): void {
    this.closeNewest();
    this.newest = typed;
    this.pending = this.ownerOf(typed.text, { isInField: true }) ? typed : undefined;
    typed.known = this.takeOwnerFromField();
  }

  /** Call it when a typed text is dealt with, or the user is asked about it: he can't withdraw it any more. */
  endPending(typed = this.pending): void {
    if (this.pending === typed) this.pending = undefined;
  }

  /** Call it when something else is typed or read behind the newest number, also if that has to wait for its turn. */
  closeNewest(): void {
    if (this.newest) this.newest.isFollowed = true;
  }

  private get lastReadingId(): unknown {
    return this.options.last?.lastReadingId;
  }

  /** Whether a number can be that of the code that was read last. */
  private get canLastHaveQuantity(): boolean {
    const state = this.options.last?.lastCodeState;
    return state === 'open' || state === 'inHand';
  }

  /** Returns the number, unless another code has followed it since, or the last one can't have it any more. */
  private ifStillLast<Number extends KnownOwner>(number: Number | undefined): Number | undefined {
    const isLastGone = number?.owner === 'last' && !this.canLastHaveQuantity;
    const isFollowed = !!number?.takeBack && number.readingId !== this.lastReadingId;
    return isLastGone || isFollowed ? undefined : number;
  }

  /** The newest number that was given to a code. Undefined if another code has followed it. */
  get given(): GivenNumber | undefined {
    return this.ifStillLast(this.newestGiven);
  }

  private get numberRules() {
    return { decimals: decimalsFor('miktar'), decimalMark: decimalMark() };
  }

  /**
   * Returns whose number a text is, `ask` if only the user knows. Undefined if it is a code: no number, one that begins with
   * zeros, such as "0628", or any number where codes have no quantity. One with a blank behind it is the next code's
   * ("3 8690…"), and so is one with a minus, which takes away what is read next. The text is the one that is dealt with, or
   * `isInField`.
   */
  ownerOf(text: string, { isInField = false } = {}): NumberOwner | 'ask' | undefined {
    if (!looksLikeQuantity(text.trim()) || /^0\d\d/.test(text)) return undefined;
    const known = this.ifStillLast(isInField ? this.inField : this.known);
    if (known) return known.owner;
    const { last, isLastInHand, next, takesQuantity } = this.options;
    // Where codes have no quantity, it waits for one of another mode.
    const canWait = next && (takesQuantity || !this.canBeCode(text));
    if (next && takesQuantity && /^-|\s$/.test(text)) return 'next';
    const lastCode = last?.lastCodeState ?? 'none';
    const owner = ownerOfNumber({
      lastCode: isLastInHand && lastCode === 'open' ? 'inHand' : lastCode,
      nextCode: canWait ? 'takesQuantity' : 'countsOnce',
      habit: next?.habit ?? 'unknown',
    });
    return owner === 'nobody' ? undefined : owner;
  }

  /** Call it when a text leaves the field. Returns what is to be `known` when its turn comes. */
  takeOwnerFromField(): KnownOwner | undefined {
    const { inField } = this;
    this.inField = undefined;
    return inField;
  }

  /** Returns whether a text can be a code here: short digits only where such codes exist, and no decimal number. */
  canBeCode = (text: string): boolean => {
    const { hasShortCodes, last } = this.options;
    const leastDigits = hasShortCodes || last?.isShortCodeDue ? 1 : 3;
    return /^\d+$/.test(text) ? text.length >= leastDigits : /^[^.,]+$/.test(text);
  };

  /**
   * Gives a finished number to its code. Returns undefined if that is done. If the user has to be asked first, what he
   * means or for which code, returns whether he has answered; if not, the number counts for none.
   */
  give(typed: TypedText): Promise<boolean> | undefined {
    const { given } = this;
    const { text } = typed;
    if (/^0+$/.test(text) && given && !given.hasReturnKey) return this.askAboutZeros(typed, given);
    const owner = this.ownerOf(text);
    const meanings = this.meaningsOf(text);
    if (!owner || owner === 'ask' || meanings) return this.askAndGive(typed, meanings);
    this.giveTo(owner, typed, parseLikeField(text, this.numberRules)!);
    return undefined;
  }

  /**
   * Asks the user about zeros that he has typed behind a number after a pause: they are its end, as in "120", or 0 takes its
   * place, as the goods were wrong. Gives what he means to the number's code. Returns false, and leaves the number, if he closes
   * the question.
   */
  private async askAboutZeros(zeros: TypedText, number: GivenNumber): Promise<boolean> {
    const texts = [number.text + zeros.text, zeros.text];
    this.endPending();
    const at = await pickTypedMeaning(texts.map(text => [text, translate._('Miktar')]));
    if (at === undefined) return false;
    zeros.text = texts[at]!;
    this.known = number;
    this.newestGiven = undefined;
    return this.give(zeros) ?? true;
  }

  /**
   * Returns the two quantities that a number such as "1.250" can mean: 1250 or, as scales write it, 1.25. Undefined if it can
   * mean only one, also because quantities have fewer decimals.
   */
  private meaningsOf(text: string): [string, string] | undefined {
    const { decimals, decimalMark } = this.numberRules;
    const meanings = possibleMeanings(text, { decimalMark });
    const isRounded = meanings && !toBig(meanings[1])!.round(decimals).eq(meanings[1]);
    return decimals > 0 && !isRounded ? meanings : undefined;
  }

  /**
   * Asks the user which of the `meanings` a number such as "12.500" has, and for which code it is, as far as either is unclear.
   * Then gives it to that code. Returns false, and gives it to none, if he closes a question.
   */
  private async askAndGive(typed: TypedText, meanings: [string, string] | undefined): Promise<boolean> {
    const { text } = typed;
    this.endPending();
    const quantity = meanings ? await pickIntendedQuantity(meanings) : parseLikeField(text, this.numberRules);
    if (quantity === undefined) return false;
    if (meanings) rememberAsConfirmed(quantity);
    const owner = this.ownerOf(text);
    // The code before it was removed meanwhile, and the next one can't have a quantity.
    if (!owner) showQuantityRefused(text);
    const { last, next } = this.options;
    const answer = owner === 'ask' ? await askForNumberOwner(text, last!, { next }) : (owner ?? 'nobody');
    if (answer && answer !== 'nobody') this.giveTo(answer, typed, quantity);
    return !!answer;
  }

  /** Sets the last or the next code's quantity, in place of the present one. `quantity`: the typed one with a decimal point. */
  private giveTo(owner: NumberOwner, typed: TypedText, quantity: string): void {
    const { given, lastReadingId } = this;
    const { last, next } = this.options;
    const before = this.ifStillLast(this.known);
    // Only now, as an earlier number can have waited for the server when he said it.
    const isChosen = before && !before.takeBack;
    const otherHabit = owner === 'next' ? 'behindCodes' : 'beforeCodes';
    if (isChosen && next!.habit === otherHabit) next!.forgetHabit();
    const takeBack =
      owner === 'last'
        ? last!.setLastQuantity(quantity)
        : next!.replace(quantity, { isCorrection: !!before?.takeBack });
    const previous = before ? before.previous : given?.hasReturnKey ? undefined : given;
    this.newestGiven = Object.assign(typed, {
      owner,
      readingId: lastReadingId,
      takeBack: before?.takeBack ?? takeBack,
      previous,
    });
    this.known = undefined;
  }

  /** The newest number, as long as the next key can still change it: nothing else was typed or read since. */
  get openNumber(): TypedText | undefined {
    const number = this.pending ?? this.given;
    return number?.isFollowed ? undefined : number;
  }

  /**
   * Call it when `openNumber` stands in the field again: what is typed there now belongs to the same code. If the number
   * counts already, it does so until it is replaced; if it was still waiting for its turn or the server, it is dropped.
   */
  reopenNewest(): void {
    const { pending, given } = this;
    this.inField = pending ? pending.known : given;
    if (pending) pending.isWithdrawn = true;
    else this.newestGiven = undefined;
    this.pending = undefined;
  }

  /**
   * Call it when the user has deleted all that stood in the field. If it was a given number, its code has the quantity back that
   * it had before.
   */
  noteFieldEmptied(): void {
    if (!this.inField) this.closeNewest();
    this.takeBackReopened();
  }

  private takeBackReopened(): void {
    this.inField?.takeBack?.();
    this.inField = undefined;
  }

  /** Makes the number in the field count for this code. If that isn't the user's habit, he is asked about the next number. */
  chooseOwner(owner: NumberOwner): void {
    const { given } = this;
    this.takeBackReopened();
    this.inField = { owner, previous: given?.hasReturnKey ? undefined : given };
  }

  /**
   * Calls `take`, which takes a code, with the quantity that waits for it, "" for none. Returns its result; if that is
   * false, the quantity goes on waiting.
   */
  giveToNextCode(take: (quantity: string) => boolean): boolean {
    const { last, next, takesQuantity, keepsQuantity } = this.options;
    const quantity = (takesQuantity && next?.value.get()) || '';
    const isFirstCode = isBeforeFirstCode(last?.lastCodeState);
    const isTyped = this.newestGiven?.owner === 'next';
    const isTaken = take(quantity);
    this.newestGiven = undefined;
    this.known = undefined;
    if (!isTaken || !quantity) return isTaken;
    // A weight is never that of the next goods, too.
    const isKept = keepsQuantity && !quantity.includes('.');
    if (isFirstCode) {
      if (isTyped) next!.noteTypedFirst();
      else next!.isEnteredFirst = true;
    }
    if (isKept) this.keptQuantity = quantity;
    else next!.value.set('');
    return true;
  }

  /**
   * Asks the user whether a quantity that was entered in the field "Miktar" is the last code's, and returns a promise of true.
   * Also asks whoever always types behind his codes, as this field stands before them. Undefined, without a question, if a typed
   * number couldn't be the last code's, or if `isEnteredFirst` holds. Unless he says that it is the last code's, the quantity
   * stays there and waits for the next one.
   */
  giveEnteredQuantity(): Promise<boolean> | undefined {
    const { last, next } = this.options;
    const text = next!.value.get().replace('.', decimalMark());
    const owner = this.ownerOf(text);
    if (!owner || owner === 'next' || next!.isEnteredFirst || last?.lastCodeState !== 'open')
      return undefined;
    return askForNumberOwner(text, last, { lastName: last.lastScan?.name }).then(answer => {
      if (answer === 'last') this.giveNextQuantityToLast();
      next!.isEnteredFirst = answer === 'next';
      return true;
    });
  }

  /** Gives the quantity that waits for the next code to the last one. */
  private giveNextQuantityToLast(): void {
    const { last, next } = this.options;
    last!.setLastQuantity(next!.value.get());
    next!.value.set('');
  }

  /**
   * Asks the user about a quantity that still waits for the next code, as he saves or leaves. If he wants to read that code,
   * or closes the question, actions that wait for the answer are dropped. Does nothing if none waits. `goesOn`: the record
   * stays open, so the quantity can go on waiting, and he is only asked if it can be the last code's.
   */
  askAboutNextQuantity(goesOn: boolean): void {
    const { next } = this.options;
    const quantity = next?.value.get();
    if (!quantity || quantity === this.keptQuantity) return;
    const canBeLast = this.canLastHaveQuantity;
    if (goesOn && !canBeLast) return;
    const otherChoices = goesOn ? ['Sonraki kod'] : ['Yok say', 'Sonraki kodu okut'];
    const choices = [...(canBeLast ? ['Son okutulan'] : []), ...otherChoices];
    holdActionsUntilAnswered(
      this.pickOwner(quantity, choices).then(choice => {
        if (choice === 'Son okutulan') this.giveNextQuantityToLast();
        if (choice === 'Yok say') next!.value.set('');
        return !!choice && choice !== 'Sonraki kodu okut';
      }),
    );
  }

  /**
   * Call it when a code's turn has come. Of two numbers that were typed for it the first can have been meant for the code
   * before: asks the user, and gives it to that one if he says so. Returns undefined if there is nothing to ask, as when he has
   * only typed the same number again; else a promise of true.
   */
  askAboutFirstOfTwo(): Promise<boolean> | undefined {
    const { next } = this.options;
    const first = next?.replaced;
    const second = next?.value.get();
    if (!first || !second) return undefined;
    next!.replaced = '';
    if (first === second || first === this.keptQuantity || !this.canLastHaveQuantity) return undefined;
    return this.pickOwner(first, ['Son okutulan', 'Yok say']).then(choice => {
      if (choice === 'Son okutulan') this.options.last!.setLastQuantity(first);
      return true;
    });
  }

  /** Asks the user whose a quantity is that has no code. Returns his choice, undefined if he closes the question. */
  private async pickOwner(quantity: string, choices: readonly string[]): Promise<string | undefined> {
    const text = formatNumber(quantity);
    const labelOf = (choice: string) =>
      choice === 'Son okutulan' ? describeLastCode(this.options.last!) : translate._(choice);
    const at = await pickTypedMeaning(
      choices.map(choice => [text, labelOf(choice)]),
      { question: `${text}: ${translate._('bu miktarın kodu okutulmadı. Hangi kod için?')}` },
    );
    return choices[at ?? -1];
  }
}
