import { act, fireEvent, screen } from '@testing-library/react-native';
import type { Observable } from '@/core/observable';
import { CodeInput } from '@/framework/barcode/codeInput';
import { createScanEntry, type ScanMode } from '@/framework/barcode/scanModes';
import { layers } from '@/ui/dialogs/layers';
import { finishEditing, runAfterNumberAnswer, waitForNumberAnswer } from '@/ui/fields/editing';
import {
  BAG,
  CHEESE,
  demo,
  die,
  type Goods,
  LOT,
  LOTS,
  namesOf,
  type Place,
  places,
  SHELVED,
  settled,
  UNKNOWN,
} from './pickerPlaces';

/** The person of `picker.test.tsx`: his habits, eyes, hands and mishaps. */

/** How somebody works. */
export interface Habits {
  /** He types each number before its code. */
  typesFirst: boolean;
  /** How many of his numbers he ends with the return key, from 0 to 1. */
  endsNumbers: number;
  /** How many codes he types by hand, as their label can't be read, from 0 to 1. */
  typesCodes: number;
  /** His scanner is so slow that its keys look like those of a hand. */
  hasSlowScanner: boolean;
  /** He chooses other kinds of codes in between. */
  changesModes: boolean;
  /** He types the next number before the goods in hand are on their shelf, from 0 to 1. */
  typesAhead: number;
  /** He also has goods that are counted by lots. */
  hasLots: boolean;
  /** How often something out of the ordinary happens with his goods, from 0 to 1: see `Incident`. */
  incidents: number;
}
/** Lets time pass, and then does something. */
export const pass = (ms: number, doNext = () => {}) =>
  act(async () => {
    await jest.advanceTimersByTimeAsync(ms);
    doNext();
  });

/** What happens now and then, where it can. */
type Incident =
  /** Before these goods he reads a code that nobody knows. */
  | 'unknownCode'
  /** He picks them from a list, as they have no label. */
  | 'picked'
  /**
   * He presses the button that finishes them, before or after he has typed how many there are. Then he can also count those that
   * wait below them.
   */
  | 'confirmed'
  /** He types how many there are only when they are on their shelf. */
  | 'typedLate'
  /** He presses a wrong key behind all that he does with them: Backspace once too often, or a decimal mark. */
  | 'wrongKeys'
  /** He types another number for them, thinks better of it, and deletes that again. */
  | 'takenBack'
  /**
   * He types their number on the other side of the code than usual: before it, or behind it, to correct the one that he has
   * typed before.
   */
  | 'otherSide'
  /** He sees that they are the wrong ones, and types 0 behind their number. */
  | 'wrongGoods'
  /** He scans the next ones, and closes the question whose this number is: it is nobody's then. */
  | 'unanswered'
  /** He collects serials on another page between their number and their code. */
  | 'serials';

/** Goods that he deals with, and how. */
interface Task {
  goods: Goods;
  /** How many there are, as he types it. "" if he doesn't. */
  digits: string;
  /** At which of the codes he types it. */
  typedAt: number;
  incident?: Incident;
}

/** A number that he has typed. */
interface TypedNumber {
  /** For the goods with this code, the last or the next one. */
  code: string;
  owner: 'last' | 'next';
  /** The code that he had scanned last, such as that of their shelf. */
  behind: string;
  /** He has typed it again since, or another one. */
  isReplaced?: boolean;
  /** He doesn't say whose it is once he has scanned the next goods. Called when he closes the question. */
  giveUp?: () => void;
  /** He has closed the question, and does so each time. */
  isGivenUp?: boolean;
}

/** Somebody who works with one login, at one place after the other. */
export class Picker {
  /** What a number at the label of a bag means to him. */
  private readonly countsBags = die.chance(0.5);
  /** What he has done at this place, and what he has answered before. */
  private story: string[] = [];
  private place?: Place;
  private input!: CodeInput;
  /** The mode that he has chosen in place of the usual one. */
  private chosenMode?: ScanMode;
  private isQuantityFirst = false;
  /** Until it is called, the place is still being opened. */
  private finishOpening?: () => Promise<void>;
  private goods: readonly Goods[] = [];
  /** Those of them that he can still deal with. */
  private remainingGoods: readonly Goods[] = [];
  /** He reads beside each number for which code it is, as he has typed one on the other side here. */
  private isCareful = false;
  /** He has said that he always types his numbers behind his scans. */
  private hasSaidAlways = false;
  /** The code that he has scanned last, or is scanning. */
  private lastScanned = '';
  /** The codes and numbers that he has typed at this place. */
  private readonly typed = new Map<string, 'code' | TypedNumber>();

  constructor(
    private readonly title: string,
    private readonly habits: Habits,
  ) {}

  private get typesFirst(): boolean {
    return this.habits.typesFirst || this.isQuantityFirst;
  }

  // ---- his eyes

  private isCode = (text: string) => UNKNOWN.includes(text) || this.goods.some(codes => codes.includes(text));

  /** Divides an answer such as "1 250 Sonraki kod" into what he has typed and what that can be. */
  private readAnswer(answer: string) {
    const [, digits = '', label = ''] = /^(\d+(?:\s\d{3})+|\S+) (.+)$/.exec(answer) ?? [];
    const typed = this.typed.get(digits.replace(/[.\s]/g, ''));
    return { label, typed, number: typeof typed === 'object' ? typed : undefined };
  }

  /** Returns whether an answer says what he has typed and scanned. */
  private isMeant = (answer: string): boolean => {
    const codeAnswer = /^(?:(\S+) \+ )?(\S+) (?:Miktar \+ )?(?:Kod|Seri-Lot|(?:Lot|Seri) Numarası)$/;
    const [, before, code = ''] = codeAnswer.exec(answer) ?? [];
    if (code) return this.isCode(code) && before !== '';
    const { label, typed, number } = this.readAnswer(answer);
    if (/^(Miktar$|Kod: |Raf Yeri: )/.test(label))
      return !!typed && (typed === 'code') === (label !== 'Miktar');
    if (label === 'Sonraki kod') return number?.owner === 'next';
    if (label === 'Yok say') return !typed || !!number?.isReplaced;
    const [isLast, lastName] = /^Son okutulan(?:: (.+))?$/.exec(label) ?? [];
    if (isLast && number?.owner === 'last') {
      const { code, behind } = number;
      return !lastName || [code, behind, ...namesOf(LOTS.includes(code) ? CHEESE : code)].includes(lastName);
    }
    return (this.countsBags ? / × / : /^[^×]+ Kilogram$/).test(answer);
  };

  /** Returns whether an answer is the name of the goods for which he has typed this number. */
  private namesGoods = (answer: string): boolean => {
    const { label, number } = this.readAnswer(answer);
    return number?.owner === 'last' && [number.code, ...namesOf(number.code)].includes(label);
  };

  private findAnswers = (): string[] =>
    screen.queryAllByRole('button').map(button => button.props.accessibilityLabel ?? '');

  /**
   * Returns whether an answer is about the beginning of what he is typing, perhaps behind a number, so that none is right.
   */
  private isOfUnfinishedText = (answer: string): boolean => {
    const [digits = ''] = answer.split(' ');
    if (!/^\d+ S/.test(answer) || this.typed.has(digits)) return false;
    const texts = [...this.typed.keys()];
    const beginnings = ['', ...texts.filter(text => digits.startsWith(text))].map(before =>
      digits.slice(before.length),
    );
    return texts.some(text => beginnings.some(beginning => text.startsWith(beginning)));
  };

  /**
   * Answers the question that he sees as he means it, or closes it if no answer is right. Does nothing without one, but agrees to
   * an unusual quantity. `isPressing`: he has pressed a button, which does nothing if he closes a question now, so he gives up no
   * number.
   */
  private async answerQuestions({ isPressing = false } = {}): Promise<void> {
    const answers = this.findAnswers();
    const asked = `  asked ${answers.join(' | ')}`;
    if (answers.length && !this.story.slice(-2).includes(asked)) this.story.push(asked);
    const named = answers.filter(this.namesGoods);
    const meant = named.length ? named : answers.filter(this.isMeant);
    const isOffered = (label: string) => answers.some(answer => answer.endsWith(` ${label}`));
    // It is about an earlier number than the one that he is typing.
    const isAboutEarlier = isOffered('Yok say') && !isOffered('Sonraki kod');
    const { number } = this.readAnswer(answers[0] ?? '');
    const hasScannedNext = this.lastScanned !== number?.code && !this.input?.keys.text;
    if (!isPressing && number?.giveUp && hasScannedNext) {
      number.isGivenUp = true;
      number.giveUp();
    }
    if (number?.isGivenUp || (isAboutEarlier ? !meant.length : answers.some(this.isOfUnfinishedText))) {
      this.story.push('  closes the question');
      await act(async () => void layers.leaveTop());
      return;
    }
    let answer = meant.length > 1 ? die.pick(meant) : meant[0];
    const always = answers.find(one => one.endsWith(' Hep son okutulan'));
    const isUsual = answer?.includes(' Son okutulan') && !this.habits.typesFirst && !this.isCareful;
    // It spares him the question until the next login.
    if (always && isUsual && die.chance(0.3)) {
      answer = always;
      // A page for many codes has a habit of its own.
      this.hasSaidAlways ||= !this.place!.next;
    }
    if (answer) this.story.push(`  says ${answer}`);
    if (answer) await fireEvent.press(screen.getByRole('button', { name: answer }));
    this.place?.agree?.();
  }

  /** Waits as somebody who sees a question and answers it before he goes on. */
  private async look(least: number, most: number): Promise<void> {
    await pass(least + die.integerBelow(most - least));
    if (this.finishOpening && die.chance(0.3)) await this.waitUntilOpen();
    await this.answerQuestions();
  }

  /** Waits until the place is open. He answers no questions meanwhile. */
  private async waitUntilOpen(): Promise<void> {
    const { finishOpening } = this;
    if (!finishOpening) return;
    this.finishOpening = undefined;
    // A scan without the return key needs a pause to end. Else it could be cut in two.
    await pass(500);
    let isOpen = false;
    void finishOpening().then(() => (isOpen = true));
    while (!isOpen) await pass(100);
    this.story.push('  sees that the place is open');
    const isBehindNumber = /\d$/.test(this.input.fieldText.get());
    this.replaceInput();
    // Digits that follow soon would belong to that number.
    if (isBehindNumber) await pass(2100);
  }

  /** Waits for what is being done, and answers all questions meanwhile. */
  private async until<T>(doing: Promise<T>): Promise<T> {
    let isDone = false;
    void doing.finally(() => (isDone = true)).catch(() => {});
    for (let turn = 0; !isDone && turn < 2000; turn++) {
      await pass(100);
      await this.answerQuestions({ isPressing: true });
    }
    if (!isDone) this.fail(...this.findRefused(), 'He waits for ever.', ...this.findAnswers());
    return doing;
  }

  private findRefused = (): string[] =>
    (this.place?.scans.failedCodes ?? []).map(({ entry, reason }) => `refused: ${entry.no} ${reason}`);

  private fail(...reasons: string[]): never {
    throw new Error([this.title, ...this.story, ...reasons].join('\n'));
  }

  // ---- his hands

  private createInput(): CodeInput {
    const { place = this.fail('no place'), chosenMode } = this;
    const getMode = () => chosenMode ?? place.mode;
    const { scans, last, next = scans.nextQuantity } = place;
    return new CodeInput({
      screen: this.title,
      last,
      get isLastInHand() {
        return place.isLastInHand;
      },
      next,
      get takesQuantity() {
        return !!getMode().quantity;
      },
      keepsQuantity: place.keepsQuantity,
      get numberLabel() {
        return getMode().turu && getMode().placeholder;
      },
      isKeyboardOpen: false,
      takeCode: (code, quantity, serialOrLot) => {
        this.story.push(`  gives ${quantity} ${code}`);
        const mode = serialOrLot === 'L' ? LOT : getMode();
        if (place.take) place.take(code, quantity);
        else scans.add(mode.codeKind, createScanEntry(mode, code, quantity)!);
        return true;
      },
    });
  }

  private async press(key: string, least: number, most = least): Promise<void> {
    await pass(least + die.integerBelow(most - least + 1), () => {
      this.story.push(`  ${Math.round(performance.now())} ${key}`);
      this.input.keys.pressKey(key, performance.now());
    });
  }

  private async typeKeys(text: string): Promise<void> {
    for (const key of text) {
      if (die.chance(0.1))
        for (const wrong of [String(die.integerBelow(10)), 'Backspace']) await this.press(wrong, 110, 250);
      await this.press(key, 110, 250);
    }
  }

  /** Replaces the code field, as a page does that he has changed or that has been opened meanwhile. */
  private replaceInput(): void {
    const before = this.input;
    this.input = this.createInput();
    before.keys.handOverUnfinishedScan(() => this.input.keys);
    before.close();
  }

  /** Presses a button, which waits for open questions, and goes on when it has done its work. */
  private async pressButton(name: string, act: () => unknown): Promise<void> {
    await this.waitUntilOpen();
    await pass(300 + die.integerBelow(500), () => {
      this.story.push(`  presses ${name}`);
      this.input.keys.leaveField();
    });
    await this.until(new Promise<void>(resolve => finishEditing(async () => resolve(void (await act())))));
  }

  private async chooseMode(mode: ScanMode | undefined): Promise<void> {
    await this.waitUntilOpen();
    await pass(300 + die.integerBelow(500), () => {
      this.story.push(`  chooses ${(mode ?? this.place!.mode).label}`);
      this.input.keys.leaveField();
      this.chosenMode = mode;
      this.replaceInput();
    });
  }

  private noteReplaced(digits: string): void {
    const number = this.typed.get(digits);
    if (typeof number === 'object') number.isReplaced = true;
  }

  /**
   * Types how many there are of the goods with this code, which is the last or the next one. Returns the field "Miktar" if he has
   * entered it there.
   */
  private async type(
    digits: string,
    code: string,
    owner: 'last' | 'next',
  ): Promise<Observable<string> | undefined> {
    // Whoever types how many goods there are has counted them.
    await this.look(400, die.chance(0.3) ? 4000 : 800);
    // What he types behind another number belongs to that until a pause has ended it.
    if (/\d$/.test(this.input.fieldText.get())) await this.look(2100, 2500);
    this.typed.set(digits, { code, owner, behind: this.lastScanned });
    const field = owner === 'next' && die.chance(0.5) && (await this.fillQuantityField(digits));
    if (field) return field;
    await this.typeKeys(digits);
    if (this.isCareful) await this.chooseOwner(owner);
    if (die.chance(this.habits.endsNumbers)) await this.press('Enter', 110, 400);
    return undefined;
  }

  /** Reads beside a number for which code it is, and touches that if it is the wrong one. */
  private async chooseOwner(owner: 'last' | 'next'): Promise<void> {
    await pass(300 + die.integerBelow(700));
    const { input, place, chosenMode } = this;
    const canSwitch = () => place!.last.lastCodeState === 'open' && (chosenMode ?? place!.mode).quantity;
    for (let touches = 0; touches < 2 && canSwitch(); touches++) {
      const shown = input.numberOwner.get();
      // He can also wait for the question, unless what he says of an earlier number would answer it.
      const waits = shown === 'ask' && !input.unclearText.get() && die.chance(0.5);
      if (!shown || shown === owner || waits) return;
      this.story.push(`  sees "${shown}" and touches it`);
      await pass(200, () => input.switchOwner());
    }
  }

  /**
   * Enters a quantity in the field "Miktar", which stands before the code, and goes on to the code. Returns that field,
   * undefined if there is none or it has another number.
   */
  private async fillQuantityField(digits: string): Promise<Observable<string> | undefined> {
    const { quantity } = this.chosenMode ?? this.place!.mode;
    if (quantity !== 'field' && quantity !== 'rest') return undefined;
    // A question would stand before it.
    await this.until(waitForNumberAnswer());
    const { value } = this.input.options.next!;
    const isNew = !value.get();
    if (!isNew && !this.isQuantityFirst) return undefined;
    this.story.push(`  enters ${digits} as Miktar`);
    value.set(digits.replace(',', '.'));
    await pass(500, () => isNew && this.input.takeEnteredQuantity());
    return value;
  }

  /** Presses the button that adds the goods in hand. Before that he is asked about a number that waits for its code. */
  private async addByButton(): Promise<void> {
    await this.waitUntilOpen();
    await pass(300 + die.integerBelow(500), () => {
      this.story.push('  presses İşleme Ekle');
      const { keys, numbers } = this.input;
      keys.finishInput();
      runAfterNumberAnswer(() => numbers.askAboutNextQuantity(true), true);
    });
    if (await this.until(waitForNumberAnswer())) this.place!.addByButton!();
    else await this.addByButton();
  }

  private async scan(code: string, isByHand = false): Promise<void> {
    this.lastScanned = code;
    const { habits } = this;
    const { keys, fieldText } = this.input;
    // Sometimes his other hand has just typed the last digit. Before he types a code, he has to read it.
    if (isByHand) await this.look(600, 4000);
    else {
      // Two digits so soon behind others belong to them.
      const isBehindNumber = /^\d{1,4}$/.test(keys.text) && !keys.isScanned && code.length > 2;
      await pass((isBehindNumber ? 200 : 320) + die.integerBelow(500));
    }
    if (isByHand || habits.hasSlowScanner) {
      this.typed.set(code, 'code');
      // Whoever reads a long code from a bad label looks up in between.
      const pauseAt = die.chance(0.3) ? 1 + die.integerBelow(code.length - 1) : code.length;
      // If he has typed a part of it as a number, he couldn't say above which of them he is asked about.
      const isUnclear = [code.slice(0, pauseAt), code.slice(pauseAt)].some(part => this.typed.has(part));
      const readsUpTo = isUnclear ? code.length : pauseAt;
      if (isByHand) await this.typeKeys(code.slice(0, readsUpTo));
      if (isByHand && readsUpTo < code.length) {
        await this.look(500, 3500);
        await this.typeKeys(code.slice(readsUpTo));
      }
      if (!isByHand) for (const key of code) await this.press(key, 55, 80);
      await this.press('Enter', 55, 80);
      if (isByHand) await this.look(300, 2000);
      return;
    }
    const isWhole = die.chance(0.3);
    // A shorter code with a pause looks as if a hand had typed it.
    const pauseAt = code.length > 4 && die.chance(0.3) ? 1 + die.integerBelow(code.length - 1) : 0;
    if (isWhole)
      await pass(0, () => {
        this.story.push(`  ${Math.round(performance.now())} inserts ${code} over ${fieldText.get()}`);
        keys.applyFieldText(fieldText.get(), fieldText.get() + code, performance.now());
      });
    else
      for (const [at, key] of [...code].entries())
        await (at && at === pauseAt ? this.press(key, 110, 290) : this.press(key, 5, 30));
    // Without it, two characters are no code.
    if (code.length < 3 || die.chance(0.8)) await this.press('Enter', 5, 30);
  }

  // ---- his work

  private createTask = (isUsed: (digits: string) => boolean): Task => {
    const { habits, place, typesFirst } = this;
    const goods = die.pick(this.remainingGoods);
    const [code, ...others] = goods;
    const isSaid = die.chance(0.5);
    // Goods with more than 1000 wait for his confirmation, and would miss their shelf. A bag counts as several.
    const shelvedSizes = code === BAG ? [9, 99] : [9, 99, 999];
    const sizes = others.length ? shelvedSizes : [9, 99, 999, 9999];
    const isDecimal = code === BAG && die.chance(0.3);
    const digits = `${1 + die.integerBelow(die.pick(sizes))}${isDecimal ? ',5' : ''}`;
    const isOfLot = code === CHEESE;
    const isShelved = place!.mode === SHELVED;
    const canBePicked = place!.pick && (isShelved || !others.length) && code !== BAG;
    const incidents: Incident[] = [
      ...(place!.take ? [] : ['unknownCode' as const]),
      ...(canBePicked ? ['picked' as const] : []),
      ...(place!.confirm && !isOfLot ? ['confirmed' as const] : []),
      ...(isShelved && !isOfLot && !typesFirst ? ['typedLate' as const] : []),
      ...(this.isQuantityFirst ? [] : ['otherSide' as const]),
      ...(place!.canBeNone && !others.length && !typesFirst ? ['wrongGoods' as const] : []),
      // The number of a shelf would be joined with it.
      ...(isOfLot || typesFirst || others.some(one => /^\d+$/.test(one)) ? [] : ['unanswered' as const]),
      ...(place!.collectSerials && typesFirst ? ['serials' as const] : []),
      'wrongKeys',
      'takenBack',
    ];
    const incident = habits.incidents && die.chance(habits.incidents) ? die.pick(incidents) : undefined;
    // In documents a number before the lot is added to what its product has counted, and one behind it leaves the rest of
    // that for other lots.
    const isOnlyBehind = !typesFirst && incident !== 'otherSide';
    const isForLot = isOfLot && die.chance(0.5) && (isOnlyBehind || !place!.lotMode);
    if (place!.takesAll) this.remainingGoods = this.remainingGoods.filter(one => one[0] !== code);
    return {
      goods,
      // Of a number that is also a code, or that he has typed before, he couldn't say below which he means.
      digits: isSaid && !this.isCode(digits) && !isUsed(digits) ? digits : '',
      typedAt: incident === 'typedLate' ? others.length : isForLot ? 1 : 0,
      incident,
    };
  };

  /** Reads a code that nobody knows, with a number or without. Then he removes it, or goes on. */
  private async readUnknownCode(): Promise<void> {
    const { typesFirst } = this;
    const code = die.pick(UNKNOWN);
    const number = String(11 + die.integerBelow(900));
    const digits = die.chance(0.5) && !this.isCode(number) && !this.typed.has(number) ? number : '';
    this.story.push(
      typesFirst ? `${digits} ${code}, which nobody knows` : `${code}, which nobody knows ${digits}`,
    );
    if (digits && typesFirst) await this.type(digits, code, 'next');
    await this.scan(code);
    if (digits && !typesFirst) await this.type(digits, code, 'last');
    if (die.chance(0.5)) return;
    await this.look(2500, 4000);
    const { scans } = this.place!;
    const refused = scans.failedCodes.find(({ entry }) => entry.no === code);
    if (refused) await this.pressButton(`Sil, ${code}`, () => scans.remove(refused.id));
  }

  /** Presses a wrong key, perhaps behind a word that he has begun, and mends what the field shows. */
  private async pressWrongKey(digits = ''): Promise<void> {
    // Backspace only deletes what was typed into the same code field.
    await this.waitUntilOpen();
    await this.look(500, 3500);
    await this.until(waitForNumberAnswer());
    const word = die.chance(0.3) ? 'KRT' : '';
    for (const key of word) await this.press(key, 110, 250);
    for (const _ of word) await this.press('Backspace', 110, 250);
    await this.press(die.pick(['Backspace', 'Backspace', ',']), 110, 250);
    const left = this.input.fieldText.get();
    this.story.push(`  sees ${left || 'nothing'}`);
    this.noteReplaced(digits);
    if (digits.startsWith(left)) return this.typeKeys(digits.slice(left.length));
    if (left === `${digits},`) return this.press('Backspace', 110, 250);
    for (const _ of left) await this.press('Backspace', 110, 250);
  }

  /** Types another number for these goods, and deletes it again, soon or when it has counted already. */
  private async takeBackNumber(code: string, owner: 'last' | 'next'): Promise<void> {
    await this.waitUntilOpen();
    // So soon behind another number it would be the end of that.
    await this.look(2100, 4000);
    const digits = String(1 + die.integerBelow(99));
    if (this.typed.has(digits) || this.isCode(digits)) return;
    const field = await this.type(digits, code, owner);
    await (die.chance(0.5) ? this.look(100, 600) : this.look(2600, 5000));
    await this.until(waitForNumberAnswer());
    if (field) field.set('');
    else for (const _ of digits) await this.press('Backspace', 110, 250);
    this.noteReplaced(digits);
  }

  /**
   * Returns whether he will be asked about a number that he types on the other side than usual. Else he has to see to it that it
   * counts for its goods.
   */
  private isAskedAboutOtherSide(typesFirst: boolean, nextTask: Task | undefined): boolean {
    // As he has said that he doesn't type before his scans.
    if (typesFirst)
      return this.hasSaidAlways && !this.place!.next && this.place!.last.lastCodeState === 'none';
    // As the next goods can't have two numbers.
    return !!nextTask?.digits && !nextTask.typedAt && !nextTask.incident;
  }

  /** Types the number of goods that he has only scanned before, and that are on top now. */
  private async countGoodsBelow(task: Task | undefined): Promise<void> {
    const digits = String(1 + die.integerBelow(999));
    const isLeft = task && !task.digits && !task.incident && task.goods.length === 1 && task.goods[0] !== BAG;
    if (!isLeft || this.typesFirst || this.typed.has(digits) || this.isCode(digits)) return;
    this.story.push(`${task.goods[0]} ${digits}`);
    task.digits = digits;
    await this.type(digits, task.goods[0], 'last');
  }

  /**
   * Deals with the goods of this task. The next ones he can already have in mind: returns whether he has typed their number.
   */
  private async deal(tasks: readonly Task[], taskAt: number, isTypedAhead: boolean): Promise<boolean> {
    const task = tasks[taskAt]!;
    const nextTask = tasks[taskAt + 1];
    const { goods, digits, typedAt, incident } = task;
    const { habits } = this;
    const place = this.place!;
    const others = goods.slice(1);
    if (incident === 'unknownCode' && !isTypedAhead) await this.readUnknownCode();
    const isOtherSide = incident === 'otherSide' && !!digits && !isTypedAhead;
    const typesFirst = this.typesFirst !== isOtherSide;
    this.story.push([...(typesFirst ? [digits, ...goods] : [...goods, digits]), incident].join(' '));
    const changesMode = habits.changesModes && die.chance(0.5);
    const isOfLot = goods[0] === CHEESE;
    const laterMode = (isOfLot && place.lotMode) || (changesMode ? place.shelfMode : undefined);
    let hasTypedNext = false;
    const hasWrongKeys = incident === 'wrongKeys';
    // A lot takes all that its product has counted.
    const takenBackAt = isOfLot ? 1 : typedAt;
    const typeNumber = async (code: string, owner: 'last' | 'next') => {
      if (incident === 'takenBack' && owner === 'next') await this.takeBackNumber(code, owner);
      await this.type(digits, code, owner);
      if (hasWrongKeys) await this.pressWrongKey(digits);
      if (incident === 'serials') await this.pressButton('Toplu Seri', place.collectSerials!);
      if (incident === 'wrongGoods') {
        await this.type('0', code, owner);
        task.digits = '0';
      }
      const number = this.typed.get(digits);
      if (incident === 'unanswered' && typeof number === 'object') number.giveUp = () => (task.digits = '');
    };
    if (isOtherSide && !this.isAskedAboutOtherSide(typesFirst, nextTask)) this.isCareful = true;
    if (isOtherSide && typesFirst) this.hasSaidAlways = false;
    if (isOtherSide && !typesFirst) {
      const isUsed = (text: string) => this.typed.has(text) || tasks.some(one => one.digits === text);
      // Goods with more than 1000 would wait for his confirmation, and miss their shelf.
      let wrongDigits = '900';
      while (isUsed(wrongDigits)) wrongDigits = String(900 + die.integerBelow(100));
      await this.type(wrongDigits, goods[0], 'next');
    }
    for (const [at, code] of goods.entries()) {
      if (digits && typesFirst && at === typedAt && !isTypedAhead) await typeNumber(code, 'next');
      const isLastCode = at > 0 && at === others.length;
      // Before that a number would be that of the goods in hand.
      const canBeNext = isLastCode || (!!digits && at > (isOfLot ? 2 : 1));
      if (canBeNext && !hasTypedNext && nextTask?.digits && die.chance(habits.typesAhead)) {
        await this.type(nextTask.digits, nextTask.goods[0]!, 'next');
        hasTypedNext = true;
      }
      if (changesMode && place.otherMode)
        for (const mode of [place.otherMode, undefined]) await this.chooseMode(mode);
      if (laterMode && at === (isOfLot && !place.lotMode ? 2 : 1)) await this.chooseMode(laterMode);
      if (incident === 'picked' && !at) {
        // The goods before them are on their shelf by then.
        if (others.length) await this.seeGoods();
        await this.pressButton('Stok Listesi', () =>
          place.pick!(code, this.input.options.next!.value.get() || '1'),
        );
        if (die.chance(0.3)) await this.pressWrongKey();
      } else if (isLastCode && place.addByButton && !laterMode && die.chance(0.2)) await this.addByButton();
      else {
        const isByHand = die.chance(habits.typesCodes * (LOTS.includes(code) ? 5 : 1));
        await this.scan(code, isByHand && !this.finishOpening);
      }
      if (incident === 'confirmed') await this.seeGoods();
      // With others below them the number would be theirs.
      const isConfirmedFirst = incident === 'confirmed' && place.countWaitingGoods!() < 2 && die.chance(0.5);
      if (isConfirmedFirst) await this.confirmGoods();
      // A mode for shelves takes no numbers.
      if (incident === 'typedLate' && at === typedAt && laterMode) await this.chooseMode(undefined);
      if (digits && !typesFirst && at === typedAt)
        await typeNumber(incident === 'typedLate' ? goods[0] : code, 'last');
      if (!digits && hasWrongKeys && at === typedAt) await this.pressWrongKey();
      if (incident === 'takenBack' && !typesFirst && at === takenBackAt)
        await this.takeBackNumber(code, 'last');
      if (incident === 'confirmed' && !isConfirmedFirst) await this.confirmGoods();
      if (incident === 'confirmed') await this.countGoodsBelow(tasks[taskAt - 1]);
    }
    if (others.length && laterMode) await this.chooseMode(undefined);
    return hasTypedNext;
  }

  /** Waits until the server has answered, so that the goods are on the screen. */
  private async seeGoods(): Promise<void> {
    await this.waitUntilOpen();
    const { codes } = this.place!.scans;
    await this.look(500, 1500);
    await this.until(waitForNumberAnswer());
    await this.until(codes.until(() => codes.get().every(({ state }) => state === 'failed')));
  }

  private async confirmGoods(): Promise<void> {
    await this.pressButton('Ekle', this.place!.confirm!);
    if (die.chance(0.3)) await this.pressWrongKey();
  }

  /** Records what he has meant in another place of the same kind, where nobody types. */
  private async recordMeant(there: Place, tasks: readonly Task[]): Promise<void> {
    if (there.finishOpening) await this.until(there.finishOpening());
    const { scans, mode } = there;
    let kept = '';
    for (const { goods, digits, incident } of tasks) {
      if (incident === 'serials' && digits) await this.until(Promise.resolve(there.collectSerials!()));
      const [product, ...others] = goods;
      const number = digits || kept;
      const isDecimal = number.includes(',');
      if (there.keepsQuantity) kept = isDecimal ? '' : number;
      const miktar = number.replace(',', '.') || (there.takesAll ? undefined : '1');
      // On a shelf slip the lot's code follows that of its product.
      const isOfLot = product === CHEESE && mode !== SHELVED;
      const entry = { ...mode.entryFields, no: product };
      if (mode === LOT) there.take!(product, number);
      else if (product === BAG) {
        scans.add(mode.codeKind, entry);
        await this.until(settled(there));
        const isWeight = number && (isDecimal || !this.countsBags);
        const kilos = isWeight ? miktar! : String(2 * Number(miktar ?? 1));
        if (there.setQuantity) there.setQuantity(kilos);
        else scans.correctQuantity(scans.lastScan!, kilos);
      } else if (!isOfLot) scans.add(mode.codeKind, { ...entry, miktar });
      for (const no of others)
        scans.add(isOfLot ? LOT.codeKind : mode.codeKind, isOfLot ? { no, turu: 'L', miktar } : { no });
    }
    await this.until(settled(there));
  }

  /** Works at one place, and throws an error with his story if something else was stored than he has meant. */
  async visit(name: string): Promise<void> {
    const { goods, lots, isQuantityFirst = false, open } = places[name]!;
    this.isQuantityFirst = isQuantityFirst;
    this.goods = [...goods(), ...((this.habits.hasLots && lots?.()) || [])];
    this.remainingGoods = this.goods;
    this.typed.clear();
    this.chosenMode = undefined;
    this.isCareful = false;
    // Of earlier places only his answers matter.
    this.story = [
      ...this.story.filter(line => /^ +says .* (okutulan|Sonraki kod)|^At /.test(line)),
      `At ${name}`,
    ];
    const begin = async () => {
      demo.resetData();
      this.place = await this.until(open());
      return this.place;
    };
    const place = await begin();
    this.input = this.createInput();
    this.finishOpening = place.finishOpening;
    if (this.habits.hasSlowScanner) await this.waitUntilOpen();
    const tasks: Task[] = [];
    for (let many = 4 + die.integerBelow(5); many > 0; many--)
      tasks.push(this.createTask(digits => tasks.some(task => task.digits === digits)));
    // Whoever always types behind his scans can begin with a number all the same.
    const [first] = tasks as [Task];
    const canBeginWithNumber = this.hasSaidAlways && !place.next && !!first.digits && !first.typedAt;
    if (canBeginWithNumber && !first.incident && die.chance(0.3)) first.incident = 'otherSide';
    let isTypedAhead = false;
    for (const at of tasks.keys()) isTypedAhead = await this.deal(tasks, at, isTypedAhead);
    await this.look(100, 3000);
    await this.waitUntilOpen();
    this.input.keys.finishInput();
    // Saving a record waits for open questions about a quantity, and so does this.
    await this.until(waitForNumberAnswer());
    await this.until(settled(place));
    const found = await this.until(Promise.resolve(place.read()));
    this.story.push(...this.findRefused());

    const other = await begin();
    await this.recordMeant(other, tasks);
    const should = await this.until(Promise.resolve(other.read()));
    if (!should.size) this.fail('nothing was counted');
    const isRight = [...new Set([...found.keys(), ...should.keys()])].every(
      no => found.get(no) === should.get(no),
    );
    if (!isRight) this.fail('counted', ...[...found].map(String), 'meant', ...[...should].map(String));
  }
}
