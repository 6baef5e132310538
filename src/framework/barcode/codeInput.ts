import {
  decimalMark,
  findScannedCode,
  formatNumber,
  isRetailBarcode,
  looksLikeQuantity,
} from '@/core/numbers';
import { Observable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import {
  type AskIntendedNumber,
  askIntendedQuantity,
  pickIntendedQuantity,
  pickTypedMeaning,
} from '@/ui/fields/askIntendedQuantity';
import { editedField, holdActionsUntilAnswered, runAfterNumberAnswer } from '@/ui/fields/editing';
import { parseLikeField, possibleMeanings } from '@/ui/fields/numberTyping';
import { showQuantityRefused } from '@/ui/scanner/codeHandling';
import { type KeyListener, KeyStream } from '@/ui/scanner/keyStream';
import {
  type CodeKindInfo,
  fetchCodeLabel,
  fetchSerialOrLot,
  pickReading,
  type Reading,
  readingsWithNumber,
  serialOrLotLabel,
  textsOfReading,
} from './codeReadings';
import { rememberAsConfirmed } from './largeQuantities';
import {
  askForNumberOwner,
  isBeforeFirstCode,
  type NumberHabit,
  type NumberOwner,
  type NumberSituation,
  numberHabit,
  ownerOfNumber,
  quantityFieldHabit,
} from './numberOwner';
import { noteWaitingInput } from './waitingInput';

/** The code that an open record has read last, and its quantity. */
export interface LastCode {
  readonly lastCodeState: NumberSituation['lastCode'];
  /** The product that the screen shows as the last one. */
  readonly lastScan?: { name: string };
  /** Sets its quantity. Returns a function that takes this back. */
  setLastQuantity: (quantity: string) => () => void;
  describeCode?: CodeKindInfo['describeCode'];
  /** Whether a code of one or two digits can come next, such as a shelf. */
  readonly isShortCodeDue?: boolean;
}

/**
 * The quantity that was typed for the next code of an open record. It belongs to the record, as it waits for that code
 * while the user chooses another mode or page.
 */
export class NextQuantity {
  /** With a decimal point; "" if there is none. */
  readonly value = new Observable('');
  /** The record's first number was typed before any code. */
  isTypedFirst = false;

  /** Sets the quantity, unless the user has typed another one already. */
  setIfEmpty(quantity = ''): void {
    if (!this.value.get()) this.value.set(quantity);
  }
}

/** What typed and scanned texts mean to the owner of a code field. */
interface CodeInputOptions {
  /** Undefined if no number can be typed for the last code. */
  last?: LastCode;
  /** Its serial or lot is due, so a number can only be its quantity. */
  isLastInHand?: boolean;
  /** Undefined if the record's codes never have a quantity. */
  next?: NextQuantity;
  /** Whether the codes that are read now can have a quantity. */
  takesQuantity: boolean;
  /** The quantity stays for all further codes. */
  keepsQuantity?: boolean;
  numberLabel?: CodeKindInfo['numberLabel'];
  /** Whether codes can have one or two digits. Shorter ones than three are quantities otherwise. */
  hasShortCodes?: boolean;
  /** While the keyboard on the screen is open, digits with the return key are always a code, and no pause ends them. */
  isKeyboardOpen: boolean;
  /** Id of the field's screen. */
  screen?: string;
  /**
   * Takes a finished code, with its quantity if it has one. Returns false if that isn't possible now. `serialOrLot`: see
   * `Reading`.
   */
  takeCode: (code: string, quantity: string, serialOrLot?: string) => boolean;
}

/** A text that was typed by hand. */
interface TypedText {
  text: string;
  /** The return key has ended it, so it can't be the beginning of a longer code. */
  hasReturnKey?: boolean;
  /** Where pauses suggest that a number at its beginning ends. */
  numberEnds?: readonly number[];
  /** The user has opened it again before it was dealt with. */
  isWithdrawn?: boolean;
}

/** A number that was typed and ended, as long as no code has followed it. */
interface EndedNumber extends TypedText {
  owner: NumberOwner;
  takeBack: () => void;
  /** The number before it, unless that was complete: both can be parts of one code, typed with a pause. */
  previous?: EndedNumber;
}

/** A reading whose code can begin with numbers that only a pause has ended. */
interface TypedReading extends Reading {
  /** The newest first. */
  firstDigits?: readonly EndedNumber[];
}

/** After so long without a key a typed number is complete. */
const NUMBER_END_MS = 2000;

/**
 * The digits that stood in a code field when another one took its place, such as when a slip has been opened. The user
 * doesn't notice that, so his next digits belong to the same number.
 */
let cutNumber: { screen: string | undefined; text: string; cutAt: number } | undefined;

/**
 * Returns where a barcode begins in the digits typed before a scan. If a scanner is held up several times, its first digits
 * look as if a hand had typed them. Undefined if the scan alone is a barcode, or both together aren't.
 */
function startOfHeldUpBarcode(typedBefore: string, code: string): number | undefined {
  const barcode = findScannedCode(typedBefore + code)?.code ?? '';
  const isHeldUp = !isRetailBarcode(code) && isRetailBarcode(barcode) && barcode.length > code.length;
  return isHeldUp ? typedBefore.length + code.length - barcode.length : undefined;
}

/** Does the same as `askIntendedQuantity`. A quantity that the user chooses isn't questioned for its size any more. */
export const askWhichQuantity: AskIntendedNumber = (meanings, use) =>
  askIntendedQuantity(meanings, meant => {
    rememberAsConfirmed(meant);
    use(meant);
  });

/**
 * Decides what typed and scanned texts mean: a code, or a number and whose. A scan is always a code. `ownerOfNumber` says
 * whose a number is, and only the server what is a code; where neither can know, the user is asked. A number that has
 * ended counts at once, and nothing but the user changes it any more. All input has its turn in the order in which it
 * came: what follows a question waits for the answer.
 */
export class CodeInput implements KeyListener {
  /** What the code field shows. */
  readonly fieldText = new Observable('');
  /** Whose the number is that stands in the field. Undefined: the text is none. */
  readonly numberOwner = new Observable<NumberOwner | 'ask' | undefined>(undefined);
  /** What the server or the user is being asked about; "" if nothing is. */
  readonly unclearText = new Observable('');
  readonly keys = new KeyStream(this);
  private endTimer?: ReturnType<typeof setTimeout>;
  private endedNumber?: EndedNumber;
  /** The number that was typed last, as long as it waits for its turn or for the server. */
  private waitingNumber?: TypedText;
  /** The ended number that stands in the field again. */
  private reopenedNumber?: EndedNumber;

  /** The quantity that the last code has got, if it stays for the next ones. */
  private keptQuantity = '';

  constructor(public options: CodeInputOptions) {}

  private get numberRules() {
    return { decimals: decimalsFor('miktar'), decimalMark: decimalMark() };
  }

  private get codeKind(): CodeKindInfo {
    return { describeCode: this.options.last?.describeCode, numberLabel: this.options.numberLabel };
  }

  /**
   * Returns whose number a text is. Undefined if it is a code, such as "0628". One with a blank behind it is the next
   * code's ("3 8690…"), and so is one with a minus, which takes away what is read next.
   */
  private ownerOf(text: string, habit = numberHabit): NumberOwner | 'ask' | undefined {
    if (!looksLikeQuantity(text.trim()) || /^0\d\d/.test(text)) return undefined;
    if (this.reopenedNumber) return this.reopenedNumber.owner;
    const { last, isLastInHand, next, takesQuantity } = this.options;
    // Where codes have no quantity, it waits for one of another mode.
    const canWait = next && (takesQuantity || !this.canBeCode(text));
    if (next && takesQuantity && /^-|\s$/.test(text)) return 'next';
    const lastCode = last?.lastCodeState ?? 'done';
    const owner = ownerOfNumber({
      lastCode: isLastInHand && lastCode === 'open' ? 'inHand' : lastCode,
      nextCode: canWait ? 'takesQuantity' : 'countsOnce',
      firstNumber: next?.isTypedFirst ? 'beforeFirstCode' : 'later',
      habit: habit.get() ?? 'unknown',
    });
    return owner === 'nobody' ? undefined : owner;
  }

  /**
   * Deals with an input when all earlier ones are dealt with. Buttons that are pressed meanwhile wait for it, too. `text`:
   * what the user has to enter again if the app is closed before that.
   */
  private inTurn(text: string, deal: () => Promise<boolean> | undefined): void {
    let forget: (() => void) | undefined;
    let isItsTurn = false;
    runAfterNumberAnswer(() => {
      isItsTurn = true;
      const answer = deal();
      if (answer) {
        forget ??= noteWaitingInput(text);
        this.unclearText.set(text.trim());
        holdActionsUntilAnswered(answer.finally(() => this.unclearText.set('')).finally(forget));
      } else forget?.();
    }, true);
    if (!isItsTurn) forget = noteWaitingInput(text);
  }

  /** Shows a text in the code field. `isByHand`: it surely isn't the beginning of a scan. */
  private showText(text: string, isByHand = true): void {
    this.fieldText.set(text);
    const isNumber = !this.options.isKeyboardOpen && (isByHand || !!this.numberOwner.get());
    this.numberOwner.set(isNumber ? this.ownerOf(text) : undefined);
  }

  /** Puts a text back into the field, so that nobody has to type it again. */
  private putBack(text: string): void {
    this.keys.putBack(text);
    this.showText(text);
  }

  /** Returns a number with the digits before it that were typed into the field that this one has replaced. */
  private joinCutNumber(text: string): string {
    const cut = cutNumber;
    const isRecent = cut && performance.now() - cut.cutAt < NUMBER_END_MS;
    if (!isRecent || cut.screen !== this.options.screen) return text;
    cutNumber = undefined;
    this.keys.putBack(cut.text + text);
    return cut.text + text;
  }

  /**
   * Shows the typed text. Ends a number after a pause, or at once if the user goes on elsewhere (`isLeaving`). Deleting
   * all digits of a number that was opened again takes it back.
   */
  onTyping(text: string, isByHand: boolean, isLeaving = false): void {
    clearTimeout(this.endTimer);
    editedField.noteFinished();
    const lastNumber = (this.waitingNumber ?? this.endedNumber)?.text ?? '';
    // Only the rest of a number can begin with its decimal mark.
    if (isByHand && !this.options.isKeyboardOpen && /^[.,]\d*$/.test(text) && /^\d+$/.test(lastNumber)) {
      this.reopenNumber(lastNumber + text);
      return;
    }
    if (isByHand && this.ownerOf(text)) text = this.joinCutNumber(text);
    this.showText(text, isByHand);
    if (this.reopenedNumber && !text) {
      this.reopenedNumber.takeBack();
      this.reopenedNumber = undefined;
    }
    if (this.options.isKeyboardOpen || !this.ownerOf(text)) return;
    // A question that opens now would cut the number in two.
    if (isByHand) editedField.noteKey();
    if (isLeaving) this.keys.finishInput();
    // "0" is mostly the beginning or the end of a longer number, and "1," always the beginning.
    else if (/[1-9]/.test(text) && !/[.,]$/.test(text))
      this.endTimer = setTimeout(() => this.keys.finishInput(), NUMBER_END_MS);
  }

  /**
   * Shows the number that was ended last once more, without its last digit, as if it hadn't ended. Deleting all digits
   * takes it back.
   */
  onBackspaceWhenEmpty(): void {
    const number = this.waitingNumber ?? this.endedNumber;
    if (number) this.reopenNumber(number.text.slice(0, -1));
  }

  /** Goes on with the number that was ended last, which now has this text. */
  private reopenNumber(text: string): void {
    const { waitingNumber, endedNumber } = this;
    if (waitingNumber) waitingNumber.isWithdrawn = true;
    else {
      this.reopenedNumber = endedNumber;
      this.endedNumber = undefined;
    }
    this.waitingNumber = undefined;
    this.keys.putBack(text);
    this.onTyping(text, true);
  }

  /** Takes a text that was typed by hand, when its turn has come. See `KeyListener`. */
  onTyped(text: string, hasReturnKey: boolean, numberEnds: readonly number[] = [], shortScan = ''): void {
    clearTimeout(this.endTimer);
    editedField.noteFinished();
    this.showText('');
    const typed: TypedText = { text, hasReturnKey, numberEnds };
    this.waitingNumber = this.ownerOf(text) ? typed : undefined;
    const endWaiting = () => {
      if (this.waitingNumber === typed) this.waitingNumber = undefined;
    };
    this.inTurn(text, () => {
      const answer = shortScan ? this.takeShortScan(typed, shortScan) : this.takeTyped(typed);
      if (!answer) endWaiting();
      return answer?.finally(endWaiting);
    });
  }

  /** Takes a scanned code, and before it what was typed, when their turn has come. See `KeyListener`. */
  onScanned(code: string, typedBefore: string, unclearDigits = 0): void {
    clearTimeout(this.endTimer);
    editedField.noteFinished();
    this.waitingNumber = undefined;
    this.showText('');
    if (unclearDigits || startOfHeldUpBarcode(typedBefore, code) !== undefined)
      this.inTurn(typedBefore + code, () => this.takeUnclearScan(code, typedBefore, unclearDigits));
    else {
      if (typedBefore) this.inTurn(typedBefore, () => this.takeTyped({ text: typedBefore }));
      this.inTurn(code, () => this.takeCode(code, true));
    }
  }

  /** Takes what still stands in the field, because that is gone. */
  close(): void {
    const { text } = this.keys;
    this.keys.finishInput();
    if (looksLikeQuantity(text)) cutNumber = { screen: this.options.screen, text, cutAt: performance.now() };
  }

  /** Takes a typed text as a number or a code. An empty one with the return key belongs to the number before it. */
  private takeTyped(typed: TypedText): Promise<boolean> | undefined {
    const { text, hasReturnKey, isWithdrawn } = typed;
    if (isWithdrawn) return undefined;
    if (!text.trim()) return hasReturnKey ? this.reconsiderNumber() : undefined;
    if ((this.options.isKeyboardOpen && hasReturnKey) || !this.ownerOf(text))
      return this.takeTypedCode(typed);
    return hasReturnKey ? this.takeNumberOrCode(typed) : this.endNumber(typed);
  }

  /** Returns whether a text can be a code here: short digits only where such codes exist, and no decimal number. */
  private canBeCode = (text: string): boolean => {
    const { hasShortCodes, last } = this.options;
    const leastDigits = hasShortCodes || last?.isShortCodeDue ? 1 : 3;
    return /^\d+$/.test(text) ? text.length >= leastDigits : /^[^.,]+$/.test(text);
  };

  /** What `readingsWithNumber` has to know of this field. */
  private kindsOfText = {
    isNumber: (text: string) => !/^0*$/.test(text) && !!this.ownerOf(text),
    isCode: this.canBeCode,
  };

  /**
   * Returns the codes that this text can be the end of: the numbers before it were ended by a pause, and can be their first
   * digits, or a number with the first digits behind it.
   */
  private readingsWithFirstDigits(text: string): TypedReading[] {
    const readings: TypedReading[] = [];
    let earlier = this.endedNumber;
    let [end, firstDigits]: [string, EndedNumber[]] = [text, []];
    while (earlier && !earlier.hasReturnKey && /^\d+$/.test(earlier.text)) {
      const { text: digits, numberEnds = [] } = earlier;
      firstDigits = [...firstDigits, earlier];
      for (const at of [...numberEnds.toReversed(), 0])
        readings.push({ number: digits.slice(0, at), code: digits.slice(at) + end, firstDigits });
      end = digits + end;
      earlier = earlier.previous;
    }
    return readings;
  }

  /**
   * Takes a return key in the empty field: it belongs to the number that a pause has just ended. If that can be a code,
   * asks the user which it is. Returns undefined if there is nothing to ask, and false if he closes the question.
   */
  private reconsiderNumber(): Promise<boolean> | undefined {
    const number = this.endedNumber;
    const readings = this.readingsWithFirstDigits('').filter(({ code }) => this.canBeCode(code));
    if (number) number.hasReturnKey = true;
    if (!readings.length) return undefined;
    return this.askForReadingOf(number!, readings).then(reading =>
      reading?.code ? this.takeReading(reading) : !!reading,
    );
  }

  /** Takes digits with the return key. Returns false, and drops them, if the user closes the question what they are. */
  private takeNumberOrCode(typed: TypedText): Promise<boolean> | undefined {
    const { text: digits, numberEnds = [] } = typed;
    const readings = [
      { number: '', code: digits },
      ...readingsWithNumber(digits, numberEnds, this.kindsOfText),
      ...this.readingsWithFirstDigits(digits),
    ].filter(({ code }) => this.canBeCode(code));
    if (!readings.length) return this.endNumber(typed);
    return this.askForReadingOf(typed, readings).then(async reading => {
      if (typed.isWithdrawn) return true;
      if (reading?.code) return this.takeReading(reading);
      if (reading) await this.endNumber(typed);
      return !!reading;
    });
  }

  /**
   * Takes a text that ends in a few characters which a scanner can have typed: unless the server knows no such code, they are
   * one, and what stands before them is a number.
   */
  private async takeShortScan(typed: TypedText, code: string): Promise<boolean> {
    const number = typed.text.slice(0, -code.length);
    const label = await fetchCodeLabel(code, this.codeKind);
    return label !== '' ? this.takeReading({ number, code }, true) : (await this.takeTyped(typed)) !== false;
  }

  /**
   * Returns what the user means by digits: one of the `readings` or, without a code, a number. Asks him where serials or
   * lots are read, or if the server knows such a code or doesn't answer. Undefined if he closes the question.
   */
  private async askForReadingOf(
    typed: TypedText,
    readings: readonly TypedReading[],
  ): Promise<TypedReading | undefined> {
    const { text: digits } = typed;
    const { numberLabel } = this.codeKind;
    const labelOf = async ({ code }: Reading, at: number) => {
      // A new serial or lot needn't be known.
      if (numberLabel && !at) return numberLabel;
      const label = await fetchCodeLabel(code, this.codeKind);
      if (code !== digits) return label === '' ? '' : translate._('Kod');
      // Without an answer the user has to say it, but where no shelf is due, numbers of one or two digits are quantities.
      return label ?? (digits.length > 2 || this.options.last?.isShortCodeDue ? translate._('Kod') : '');
    };
    const labels = await Promise.all(readings.map(labelOf));
    const codes = readings.filter((_, at) => labels[at]);
    const number = { number: digits, code: '' };
    if (!codes.length || typed.isWithdrawn) return number;
    this.waitingNumber = undefined;
    const chosen = await pickTypedMeaning([
      [digits, translate._('Miktar')],
      ...codes.map(reading => textsOfReading(reading, labels[readings.indexOf(reading)]!)),
    ]);
    if (chosen === 0) rememberAsConfirmed(digits);
    const reading = [number, ...codes][chosen ?? -1];
    const isSerialOrLot = !numberLabel && labels[readings.indexOf(reading!)] === serialOrLotLabel();
    return isSerialOrLot ? { ...reading!, serialOrLot: await fetchSerialOrLot(reading!.code) } : reading;
  }

  /** Gives a finished number to the code that it belongs to, at once if nothing has to be asked. */
  private endNumber(typed: TypedText): Promise<boolean> | undefined {
    const { text } = typed;
    const { endedNumber } = this;
    if (/^0+$/.test(text) && endedNumber && !endedNumber.hasReturnKey)
      return this.askAboutZero(typed, endedNumber);
    const owner = this.ownerOf(text);
    const meanings = possibleMeanings(text, this.numberRules);
    if (!owner || owner === 'ask' || meanings) return this.askAndEndNumber(typed, meanings);
    this.giveNumber(typed, parseLikeField(text, this.numberRules)!, owner);
    return undefined;
  }

  /**
   * Does the same after asking the user what he means by a number such as "12.500", and whose it is. Returns false, and
   * drops the number, if he closes the first question.
   */
  private async askAndEndNumber(typed: TypedText, meanings: [string, string] | undefined): Promise<boolean> {
    const { text } = typed;
    // Now he is asked about it.
    this.waitingNumber = undefined;
    const quantity = meanings ? await pickIntendedQuantity(meanings) : parseLikeField(text, this.numberRules);
    if (quantity === undefined) return false;
    if (meanings) rememberAsConfirmed(quantity);
    await numberHabit.load();
    const owner = this.ownerOf(text);
    // The code before it was removed meanwhile, and the next one can't have a quantity.
    if (!owner) showQuantityRefused(text);
    const chosenOwner = owner === 'ask' ? await this.askForOwner(text) : owner;
    if (chosenOwner) this.giveNumber(typed, quantity, chosenOwner);
    return true;
  }

  /**
   * Takes a "0" behind a number that a pause has ended: it can be the rest of that number, such as "10", or take the goods
   * away. Returns false, and drops it, if the user closes the question.
   */
  private async askAboutZero(zero: TypedText, earlier: EndedNumber): Promise<boolean> {
    const texts = [earlier.text + zero.text, zero.text];
    const at = await pickTypedMeaning(texts.map(text => [text, translate._('Miktar')]));
    if (at === undefined) return false;
    earlier.takeBack();
    this.endedNumber = earlier.previous;
    return (await this.endNumber({ text: texts[at]!, hasReturnKey: true })) !== false;
  }

  /**
   * Gives a quantity that was entered in the field beside the code to the code that a typed number would belong to. In
   * the field it waits for the next one.
   */
  takeEnteredQuantity(): void {
    const { next, keepsQuantity } = this.options;
    if (keepsQuantity) return;
    this.inTurn(next!.value.get(), () => {
      const text = next!.value.get().replace('.', decimalMark());
      const owner = this.ownerOf(text, quantityFieldHabit);
      if (owner === 'last') this.giveWaitingNumberToLast();
      // Only a habit can be asked for here: the number stands in the field until its code comes.
      if (owner !== 'ask' || this.options.last?.lastCodeState !== 'open') return undefined;
      return this.askForHabit(text, quantityFieldHabit).then(answer => {
        if (answer === 'last') this.giveWaitingNumberToLast();
        return true;
      });
    });
  }

  /**
   * Asks the user whether he types his numbers for the last code or for the next one, and keeps the answer. If he closes
   * the question, this number is the last code's, and nothing is kept. Where his habit can't tell, asks only about this
   * number; then it is the next code's if he closes the question. Undefined if it counts for none.
   */
  private async askForOwner(text: string): Promise<NumberOwner | undefined> {
    const { lastCodeState, lastScan } = this.options.last ?? {};
    if (lastCodeState === 'removed') return (await askForNumberOwner(text, lastScan?.name)) ?? 'next';
    if (lastCodeState === 'unseen')
      return (await this.askAboutLostCode(text, ['Sonraki kod', 'Yok say'])) === 1 ? undefined : 'next';
    return (await this.askForHabit(text, numberHabit)) ?? 'last';
  }

  /** Asks the user whose a number is that has no code. Returns the place of his choice, undefined if he closes the question. */
  private askAboutLostCode = (text: string, choices: readonly string[]): Promise<number | undefined> =>
    pickTypedMeaning(
      choices.map(choice => [text, translate._(choice)]),
      { question: `${text}: ${translate._('bu miktarın kodu okutulmadı. Hangi kod için?')}` },
    );

  /** Asks the user whose a number is, and keeps the answer. Undefined if he closes the question. */
  private async askForHabit(text: string, habit: NumberHabit): Promise<NumberOwner | undefined> {
    const owner = await askForNumberOwner(text);
    if (owner) habit.set(owner);
    // It no longer matters what he did at the beginning.
    if (owner && this.options.next) this.options.next.isTypedFirst = false;
    return owner;
  }

  private giveNumber(typed: TypedText, quantity: string, owner: NumberOwner): void {
    const { last, next } = this.options;
    const takeBack =
      owner === 'last' ? last!.setLastQuantity(quantity) : this.setNextQuantity(next!, quantity);
    const { reopenedNumber, endedNumber } = this;
    this.endedNumber = {
      ...typed,
      owner,
      takeBack: reopenedNumber?.takeBack ?? takeBack,
      previous: reopenedNumber
        ? reopenedNumber.previous
        : endedNumber?.hasReturnKey
          ? undefined
          : endedNumber,
    };
    this.reopenedNumber = undefined;
  }

  /** Sets the next code's quantity. Returns a function that takes this back. */
  private setNextQuantity(next: NextQuantity, quantity: string): () => void {
    const before = next.value.get();
    next.value.set(quantity);
    return () => next.value.set(before);
  }

  /** Gives the number that waits for the next code to the last one. */
  private giveWaitingNumberToLast(): void {
    const { last, next } = this.options;
    last!.setLastQuantity(next!.value.get());
    next!.value.set('');
  }

  /**
   * Asks the user about a number that still waits for its code, as he saves or leaves. If he wants to read that code, or
   * closes the question, actions that wait for the answer are dropped. Does nothing if no number waits. `goesOn`: the
   * record stays open, so the number can go on waiting, and he is only asked if it can be the last code's.
   */
  askAboutWaitingNumber(goesOn: boolean): void {
    const { last, next } = this.options;
    const quantity = next?.value.get();
    if (!quantity || quantity === this.keptQuantity) return;
    const text = formatNumber(quantity);
    const canBeLast = last?.lastCodeState === 'open' || last?.lastCodeState === 'inHand';
    if (goesOn && !canBeLast) return;
    const otherChoices = goesOn ? ['Sonraki kod'] : ['Yok say', 'Sonraki kodu okut'];
    const choices = [...(canBeLast ? ['Son okutulan'] : []), ...otherChoices];
    holdActionsUntilAnswered(
      this.askAboutLostCode(text, choices).then((at = -1) => {
        const choice = choices[at];
        if (choice === 'Son okutulan') this.giveWaitingNumberToLast();
        if (choice === 'Yok say') next!.value.set('');
        return !!choice && choice !== 'Sonraki kodu okut';
      }),
    );
  }

  /** Lets numbers belong to the other code from now on, with the one that stands in the field. */
  switchOwner(): void {
    numberHabit.set(this.numberOwner.get() === 'last' ? 'next' : 'last');
    if (this.options.next) this.options.next.isTypedFirst = false;
    if (this.reopenedNumber) {
      this.reopenedNumber.takeBack();
      this.reopenedNumber = undefined;
    }
    this.onTyping(this.keys.text, true);
  }

  /** Takes a typed text as a code, perhaps with a number before it ("3 8690…"). */
  private takeTypedCode({ text, numberEnds = [] }: TypedText): Promise<boolean> | undefined {
    const [, number = '', code = ''] = /^(\S+\s+)(\S.*)$/s.exec(text) ?? [];
    if (this.ownerOf(number)) return this.takeReading({ number, code });
    const whole: Reading = { number: '', code: text.trim() };
    const readings = readingsWithNumber(text, numberEnds, this.kindsOfText);
    const longerReadings = /^\d/.test(text) ? this.readingsWithFirstDigits(whole.code) : [];
    if (readings.length)
      return this.takeMeantReading(
        [whole, ...readings, ...longerReadings],
        this.codeKind.numberLabel ? undefined : whole,
      );
    return longerReadings.length
      ? this.takeCodeOrItsEnd(whole, longerReadings)
      : this.takeCode(whole.code, false);
  }

  /**
   * Takes the one of several readings of a typed text whose code the server knows, after asking the user if it knows
   * more than one. If it knows none, takes `otherwise`, whose owner refuses it; without that the user is asked, as the code
   * can be new. Returns false, and puts the text back, if he closes the question.
   */
  private async takeMeantReading(
    readings: readonly [whole: TypedReading, ...TypedReading[]],
    otherwise?: TypedReading,
  ): Promise<boolean> {
    const reading = await pickReading(readings, otherwise, this.codeKind);
    if (!reading) {
      this.putBack(readings[0].code);
      return false;
    }
    return this.takeReading(reading);
  }

  private async takeReading(
    { number, code, serialOrLot, firstDigits = [] }: TypedReading,
    isScanned = false,
  ): Promise<boolean> {
    for (const { takeBack } of firstDigits) takeBack();
    const isAnswered = !number || (await this.takeTyped({ text: number })) !== false;
    this.takeCode(code, isScanned, serialOrLot);
    return isAnswered;
  }

  /**
   * Takes a code that was typed after a number which only a pause has ended. If the server doesn't know the code, it can be
   * the end of a longer one.
   */
  private async takeCodeOrItsEnd(whole: Reading, longerReadings: readonly TypedReading[]): Promise<boolean> {
    if ((await fetchCodeLabel(whole.code, this.codeKind)) === '')
      return this.takeMeantReading([whole, ...longerReadings]);
    this.takeCode(whole.code, false);
    return true;
  }

  /**
   * Takes a scan of which the last digits that were typed before it can be a part, because the scanner was held up. If
   * the server can't tell, the user is asked. Returns false, and puts all of it back, if he closes the question.
   */
  private async takeUnclearScan(code: string, typedBefore: string, unclearDigits: number): Promise<boolean> {
    const clearLength = typedBefore.length - unclearDigits;
    const starts = Array.from({ length: unclearDigits + 1 }, (_, at) => clearLength + at);
    const barcodeStart = startOfHeldUpBarcode(typedBefore, code) ?? clearLength;
    if (barcodeStart < clearLength) starts.unshift(barcodeStart);
    const readings = starts.map(
      (start): Reading => ({ number: typedBefore.slice(0, start), code: typedBefore.slice(start) + code }),
    );
    // Where no number can be typed, all digits are the code's.
    const isCode = !this.ownerOf(typedBefore.slice(starts[0]));
    const reading = isCode ? readings[0] : await pickReading(readings, undefined, this.codeKind);
    if (!reading) {
      this.putBack(typedBefore + code);
      return false;
    }
    return this.takeReading(reading, true);
  }

  /**
   * Passes a code to the field's owner, with the quantity that waits for it. If he can't take it now, as while a quantity
   * is wrong, a typed code goes back into the field, and a scanned one is dropped, as it can be scanned again. Shows
   * nothing itself.
   */
  private takeCode(code: string, isScanned: boolean, serialOrLot?: string): undefined {
    const { last, next, takesQuantity, keepsQuantity, takeCode } = this.options;
    const quantity = (takesQuantity && next?.value.get()) || '';
    const isFirstCode = isBeforeFirstCode(last?.lastCodeState);
    const isTaken = takeCode(code, quantity, serialOrLot);
    this.endedNumber = undefined;
    this.reopenedNumber = undefined;
    if (!isTaken && !isScanned) this.putBack(code);
    if (!isTaken || !quantity) return;
    next!.isTypedFirst ||= isFirstCode && !keepsQuantity;
    if (keepsQuantity) this.keptQuantity = quantity;
    else next!.value.set('');
  }
}
