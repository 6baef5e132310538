import { looksLikeQuantity } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { pickTypedMeaning } from '@/ui/fields/askIntendedQuantity';
import { editedField, holdActionsUntilAnswered, runAfterNumberAnswer } from '@/ui/fields/editing';
import { type KeyListener, KeyStream, startOfHeldUpBarcode } from '@/ui/scanner/keyStream';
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
import type { NumberOwner } from './numberOwner';
import {
  type GivenNumber,
  type KnownOwner,
  type TypedNumberOptions,
  TypedNumbers,
  type TypedText,
} from './typedNumbers';
import { noteWaitingInput } from './waitingInput';

/** What typed and scanned texts mean to the owner of a code field. */
interface CodeInputOptions extends TypedNumberOptions {
  numberLabel?: CodeKindInfo['numberLabel'];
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

/** A reading whose code can begin with numbers that only a pause has ended. */
interface TypedReading extends Reading {
  /** These numbers, the newest first. They no longer count for their codes if this reading is taken. */
  firstDigits?: readonly GivenNumber[];
}

/** After so long without a key a typed number is complete. */
const NUMBER_END_MS = 2000;

/**
 * The digits that stood in a code field when another one took its place, such as when a slip has been opened. The user
 * doesn't notice that, so his next digits belong to the same number.
 */
let cutNumber: { screen: string | undefined; text: string; cutAt: number } | undefined;

/**
 * Decides what is typed and scanned into a code field: a code, or a number, which `TypedNumbers` gives to its code. A scan is
 * always a code. Of typed digits only the server says whether they are one; where it can't, the user is asked. All input has
 * its turn in the order in which it came: what follows a question waits for the answer. Functions that may ask return a
 * promise, of false if the user closes the question; buttons that he has pressed meanwhile then do nothing.
 */
export class CodeInput implements KeyListener {
  /** What the code field shows. */
  readonly fieldText = new Observable('');
  /** Whose the number is that stands in the field. Undefined: the text is none. */
  readonly numberOwner = new Observable<NumberOwner | 'ask' | undefined>(undefined);
  /** What the server or the user is being asked about; "" if nothing is. */
  readonly unclearText = new Observable('');
  readonly keys = new KeyStream(this);
  readonly numbers = new TypedNumbers(() => this.options);
  private endTimer?: ReturnType<typeof setTimeout>;
  /** Digits of which the user hasn't said what they are, as he has closed the question. */
  private openDigits?: TypedText;

  constructor(public options: CodeInputOptions) {}

  private get codeKind(): CodeKindInfo {
    const { last, numberLabel = last?.numberLabel } = this.options;
    return { describeCode: last?.describeCode, numberLabel };
  }

  /**
   * Deals with an input when all earlier ones are dealt with, at once if they are. Buttons that are pressed meanwhile wait for
   * it, too. `deal` returns undefined if it has asked nothing. `text`: what the user is told to enter again, at the next
   * start, if the app is closed before that. `known`: whose the number in it is, if the field knew that.
   */
  private inTurn(text: string, deal: () => Promise<boolean> | undefined, known?: KnownOwner): void {
    let forget: (() => void) | undefined;
    let isItsTurn = false;
    runAfterNumberAnswer(() => {
      isItsTurn = true;
      this.numbers.known = known;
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
    this.numberOwner.set(isNumber ? this.ownerInField(text) : undefined);
  }

  private ownerInField = (text: string) => this.numbers.ownerOf(text, { isInField: true });

  /** Puts a text back into the field, so that nobody has to type it again. */
  private putBack(text: string): void {
    this.keys.putBack(text);
    this.showText(text);
  }

  /**
   * Returns a number with the digits before it, if these were typed less than two seconds ago, into a field that this one has
   * replaced.
   */
  private joinCutNumber(text: string): string {
    const cut = cutNumber;
    const isRecent = cut && performance.now() - cut.cutAt < NUMBER_END_MS;
    if (!isRecent || cut.screen !== this.options.screen) return text;
    cutNumber = undefined;
    this.keys.putBack(cut.text + text);
    return cut.text + text;
  }

  /**
   * Shows the typed text. Ends a number after a pause, or at once if the user goes on elsewhere (`isLeaving`).
   */
  onTyping(text: string, isByHand: boolean, isLeaving = false): void {
    clearTimeout(this.endTimer);
    editedField.noteFinished();
    const { numbers } = this;
    const { isKeyboardOpen } = this.options;
    const { text: newestText = '', hasReturnKey } = numbers.openNumber ?? {};
    // Behind a number that only a pause has ended, a decimal mark goes on with it.
    if (isByHand && !isKeyboardOpen && !hasReturnKey && /^[.,]\d*$/.test(text) && /^\d+$/.test(newestText)) {
      this.reopenNumber(newestText + text);
      return;
    }
    if (isByHand && this.ownerInField(text)) text = this.joinCutNumber(text);
    this.showText(text, isByHand);
    if (!text) numbers.noteFieldEmptied();
    if (isKeyboardOpen || !this.ownerInField(text)) return;
    // A question that opens now would cut the number in two.
    if (isByHand) editedField.noteKey();
    if (isLeaving) this.keys.finishInput();
    // "0" is mostly the beginning or the end of a longer number, and "1," always the beginning.
    else if (/[1-9]/.test(text) && !/[.,]$/.test(text))
      this.endTimer = setTimeout(() => this.keys.finishInput(), NUMBER_END_MS);
  }

  /** Shows the newest number once more, without its last digit, as if it hadn't ended. */
  onBackspaceWhenEmpty(): void {
    const { openNumber } = this.numbers;
    if (openNumber) this.reopenNumber(openNumber.text.slice(0, -1));
  }

  /** Puts the newest number into the field again, with this text, so that the user can go on typing it. */
  private reopenNumber(text: string): void {
    this.numbers.reopenNewest();
    this.keys.putBack(text);
    this.onTyping(text, true);
  }

  /**
   * Lets the number in the field count for the other code. If it had been given to one, it no longer counts there. See
   * `chooseOwner`.
   */
  switchOwner(): void {
    this.numbers.chooseOwner(this.numberOwner.get() === 'last' ? 'next' : 'last');
    this.onTyping(this.keys.text, true);
  }

  /** Takes a text that was typed by hand, after all earlier input. See `KeyListener`. */
  onTyped(text: string, hasReturnKey: boolean, numberEnds: readonly number[] = [], shortScan = ''): void {
    clearTimeout(this.endTimer);
    editedField.noteFinished();
    this.showText('');
    const { numbers } = this;
    const typed: TypedText = { text, hasReturnKey, numberEnds };
    if (text) numbers.noteTyped(typed);
    const deal = () => {
      if (text && this.openDigits && !this.openDigits.hasReturnKey) {
        const digits = this.takeOpenDigits();
        typed.numberEnds = [digits.length];
        typed.text = digits + text;
      }
      const answer = shortScan ? this.takeShortScan(typed, shortScan) : this.takeTyped(typed);
      if (!answer) numbers.endPending(typed);
      return answer?.finally(() => numbers.endPending(typed));
    };
    this.inTurn(text, deal, typed.known);
  }

  /**
   * Takes a scanned code, and before it what was typed, after all earlier input. If the page can't take the code then, it is
   * dropped. See `KeyListener`.
   */
  onScanned(code: string, typedBefore: string, unclearDigits = 0): void {
    clearTimeout(this.endTimer);
    editedField.noteFinished();
    this.numbers.closeNewest();
    this.showText('');
    const known = this.numbers.takeOwnerFromField();
    if (unclearDigits || startOfHeldUpBarcode(typedBefore, code) !== undefined)
      this.inTurn(typedBefore + code, () => this.takeUnclearScan(code, typedBefore, unclearDigits), known);
    else {
      const typed: TypedText = { text: typedBefore, isFollowed: true };
      if (typedBefore) this.inTurn(typedBefore, () => this.takeTyped(typed), known);
      this.inTurn(code, () => this.takeCode(code, true));
    }
  }

  /** Takes what still stands in the field, because that is gone. */
  close(): void {
    const { text } = this.keys;
    this.keys.finishInput();
    if (looksLikeQuantity(text)) cutNumber = { screen: this.options.screen, text, cutAt: performance.now() };
  }

  /**
   * Gives a quantity that was entered in the field "Miktar", beside the code, to the last code if a typed number would be
   * its own; may ask the user. Else it waits there for the next code.
   */
  takeEnteredQuantity(): void {
    const { next, keepsQuantity } = this.options;
    if (!keepsQuantity) this.inTurn(next!.value.get(), () => this.numbers.giveEnteredQuantity());
  }

  /** Takes a typed text as a number or a code. An empty one with the return key belongs to the number before it. */
  private takeTyped(typed: TypedText): Promise<boolean> | undefined {
    const { text, hasReturnKey, isWithdrawn } = typed;
    if (isWithdrawn) return undefined;
    if (!text.trim()) return hasReturnKey ? this.takeReturnKey() : undefined;
    if ((this.options.isKeyboardOpen && hasReturnKey) || !this.numbers.ownerOf(text))
      return this.takeTypedCode(typed);
    return hasReturnKey ? this.takeNumberOrCode(typed) : this.giveNumber(typed);
  }

  /**
   * Gives a number to its code, as `give` does. If the user closes the question, it can be the beginning of a code that he is
   * still typing, unless he has pressed the return key: it is joined with what he has typed meanwhile, or stands in the field
   * again.
   */
  private giveNumber(typed: TypedText): Promise<boolean> | undefined {
    return this.numbers.give(typed)?.then(isAnswered => {
      if (isAnswered) return true;
      this.openDigits = typed;
      // After all that waits for its turn.
      runAfterNumberAnswer(() => {
        const { text } = this.keys;
        if (this.openDigits && !(this.openDigits.hasReturnKey && text))
          this.putBack(this.takeOpenDigits() + text);
      }, true);
      return false;
    });
  }

  private takeOpenDigits(): string {
    const { text = '' } = this.openDigits ?? {};
    this.openDigits = undefined;
    return text;
  }

  /** What `readingsWithNumber` has to know of this field. */
  private kindsOfText = {
    isNumber: (text: string) => !/^0*$/.test(text) && !!this.numbers.ownerOf(text),
    isCode: (text: string) => this.numbers.canBeCode(text),
  };

  /**
   * Returns the codes that this text can be the end of: the numbers before it were ended by a pause, and can be their first
   * digits, or a number with the first digits behind it.
   */
  private readingsWithFirstDigits(text: string): TypedReading[] {
    const readings: TypedReading[] = [];
    let earlier = this.numbers.given;
    let [end, firstDigits]: [string, GivenNumber[]] = [text, []];
    while (earlier && !earlier.hasReturnKey && /^[\d.,]+$/.test(earlier.text)) {
      const { text: digits, numberEnds = [] } = earlier;
      firstDigits = [...firstDigits, earlier];
      for (const at of [...numberEnds.toReversed(), 0])
        readings.push({ number: digits.slice(0, at), code: digits.slice(at) + end, firstDigits });
      end = digits + end;
      earlier = earlier.previous;
    }
    return readings.filter(({ code }) => this.numbers.canBeCode(code));
  }

  /**
   * Takes a return key in the empty field: it belongs to the number before it, which a pause has ended and given to its code.
   * If the server knows the digits as a code, too, asks the user which they are; a code takes that quantity back. Returns
   * undefined if they can only be a number.
   */
  private takeReturnKey(): Promise<boolean> | undefined {
    const number = this.numbers.given;
    const readings = this.readingsWithFirstDigits('');
    if (number) number.hasReturnKey = true;
    if (!readings.length) return undefined;
    return this.askForReadingOf(number!, readings).then(reading =>
      reading?.code ? this.takeReading(reading) : !!reading,
    );
  }

  /** Takes digits with the return key. If he closes the question what they are, they are dropped. */
  private takeNumberOrCode(typed: TypedText): Promise<boolean> | undefined {
    const { text: digits, numberEnds = [] } = typed;
    const readings = [
      ...(this.numbers.canBeCode(digits) ? [{ number: '', code: digits }] : []),
      ...readingsWithNumber(digits, numberEnds, this.kindsOfText),
      ...this.readingsWithFirstDigits(digits),
    ];
    if (!readings.length) return this.giveNumber(typed);
    return this.askForReadingOf(typed, readings).then(async reading => {
      if (typed.isWithdrawn) return true;
      if (reading?.code) return this.takeReading(reading);
      return !!reading && (await this.giveNumber(typed)) !== false;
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
   * Returns what the user means by digits: one of the `readings` or, without a code, a number, which the caller has to give to
   * its code. Asks him where serials or lots are read, or if the server knows such a code or doesn't answer. Undefined if he
   * closes the question.
   */
  private async askForReadingOf(
    typed: TypedText,
    readings: readonly TypedReading[],
  ): Promise<TypedReading | undefined> {
    const { text: digits } = typed;
    const { describeCode, numberLabel } = this.codeKind;
    const labelOf = async ({ code }: Reading, at: number) => {
      // A new serial or lot needn't be known.
      if (numberLabel && !at) return (await describeCode?.(code)) || numberLabel;
      const label = await fetchCodeLabel(code, this.codeKind);
      if (code !== digits) return label === '' ? '' : translate._('Kod');
      // Without an answer the user has to say it, but where no shelf is due, numbers of one or two digits are quantities.
      return label ?? (digits.length > 2 || this.options.last?.isShortCodeDue ? translate._('Kod') : '');
    };
    const labels = await Promise.all(readings.map(labelOf));
    const codes = readings.filter((_, at) => labels[at]);
    const number = { number: digits, code: '' };
    if (!codes.length || typed.isWithdrawn) return number;
    this.numbers.endPending();
    const chosen = await pickTypedMeaning([
      [digits, translate._('Miktar')],
      ...codes.map(reading => textsOfReading(reading, labels[readings.indexOf(reading)]!)),
    ]);
    if (chosen === 0) rememberAsConfirmed(digits);
    const reading = [number, ...codes][chosen ?? -1];
    const isSerialOrLot = !numberLabel && labels[readings.indexOf(reading!)] === serialOrLotLabel();
    return isSerialOrLot ? { ...reading!, serialOrLot: await fetchSerialOrLot(reading!.code) } : reading;
  }

  /** Takes a typed text as a code, perhaps with a number before it ("3 8690…"). */
  private takeTypedCode({ text, numberEnds = [] }: TypedText): Promise<boolean> | undefined {
    const [, number = '', code = ''] = /^(\S+\s+)(\S.*)$/s.exec(text) ?? [];
    if (this.numbers.ownerOf(number)) return this.takeReading({ number, code });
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
   * can be new. If he closes the question, the text goes back into the field.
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

  /**
   * Gives the number of a reading to its code, which may ask the user, and then takes the reading's code, in any case.
   * Numbers that have turned out to be the first digits of that code no longer count. `isScanned`: see `takeCode`.
   */
  private async takeReading(
    { number, code, serialOrLot, firstDigits = [] }: TypedReading,
    isScanned = false,
  ): Promise<boolean> {
    for (const { takeBack } of firstDigits) takeBack();
    const isAnswered = !number || (await this.takeTyped({ text: number })) !== false;
    await this.takeCode(code, isScanned, serialOrLot);
    return isAnswered;
  }

  /**
   * Takes a code that was typed after a number which only a pause has ended. If the server doesn't know the code, it can be
   * the end of a longer one.
   */
  private async takeCodeOrItsEnd(whole: Reading, longerReadings: readonly TypedReading[]): Promise<boolean> {
    if ((await fetchCodeLabel(whole.code, this.codeKind)) === '')
      return this.takeMeantReading([whole, ...longerReadings]);
    await this.takeCode(whole.code, false);
    return true;
  }

  /**
   * Takes a scan to which up to `unclearDigits` digits typed before it can belong, as the scanner was held up. If the server
   * can't tell, the user is asked; if he closes the question, all of it goes back into the field. Where codes have no
   * quantity, all these digits belong to the code.
   */
  private async takeUnclearScan(code: string, typedBefore: string, unclearDigits: number): Promise<boolean> {
    const clearLength = typedBefore.length - unclearDigits;
    const starts = Array.from({ length: unclearDigits + 1 }, (_, at) => clearLength + at);
    const barcodeStart = startOfHeldUpBarcode(typedBefore, code) ?? clearLength;
    if (barcodeStart < clearLength) starts.unshift(barcodeStart);
    const readings = starts.map(
      (start): Reading => ({ number: typedBefore.slice(0, start), code: typedBefore.slice(start) + code }),
    );
    const isCode = ![typedBefore, typedBefore.slice(starts[0])].some(text => this.numbers.ownerOf(text));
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
   * nothing itself. Undefined if that is done; a promise of true if the user is asked about a number before the code first.
   */
  private takeCode(code: string, isScanned: boolean, serialOrLot?: string): Promise<boolean> | undefined {
    // Digits before a code can't be the beginning of later ones: whoever has closed the question about them is asked once more.
    const answer = this.openDigits
      ? this.numbers.give({ text: this.takeOpenDigits() })
      : this.numbers.askAboutFirstOfTwo();
    if (answer) return answer.then(() => this.takeCode(code, isScanned, serialOrLot) ?? true);
    const isTaken = this.numbers.giveToNextCode(quantity =>
      this.options.takeCode(code, quantity, serialOrLot),
    );
    if (!isTaken && !isScanned) this.putBack(code);
    return undefined;
  }
}
