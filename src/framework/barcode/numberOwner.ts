import { data } from '@/core/data';
import { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { pickTypedMeaning } from '@/ui/fields/askIntendedQuantity';
import type { CodeKindInfo } from './codeReadings';

/** The code that a typed number belongs to: the one that was read last, or the next one. */
export type NumberOwner = 'last' | 'next';

/** All that decides whose a typed number is. */
export interface NumberSituation {
  /**
   * Whether the code that was read last can have the number. `none`: no code was read yet. `unseen`: none since the record
   * was opened again, and the screen doesn't show what was read before. `done`: it can't, such as a
   * serial. `open`: it can, also if it is stored already. `inHand`: it can, and first something else is due for it,
   * such as its shelf or lot. `removed`: the user has removed it, and the one before it, which the screen shows, can.
   */
  lastCode: 'none' | 'unseen' | 'done' | 'open' | 'inHand' | 'removed';
  /** Whether the codes that are read now can have a quantity. */
  nextCode: 'takesQuantity' | 'countsOnce';
  /**
   * Where the user types his numbers. `beforeCodes`: he has begun the open record like that, or has said it of a number in
   * it. `behindCodes`: he has said that he always does.
   */
  habit: 'beforeCodes' | 'behindCodes' | 'unknown';
}

/** The first line that fits decides. What a line doesn't name can be anything. `nobody`: the digits are a code. */
const NUMBER_OWNERS: readonly [
  situation: { [F in keyof NumberSituation]?: NumberSituation[F][] },
  owner: NumberOwner | 'ask' | 'nobody',
][] = [
  [{ lastCode: ['inHand'] }, 'last'],
  [{ nextCode: ['countsOnce'] }, 'nobody'],
  [{ habit: ['beforeCodes'] }, 'next'],
  [{ lastCode: ['none'] }, 'next'],
  [{ lastCode: ['unseen'], habit: ['unknown'] }, 'next'],
  [{ lastCode: ['open'], habit: ['behindCodes'] }, 'last'],
  [{}, 'ask'],
];

/** Returns whose a typed number is. `ask`: only the user knows. `nobody`: it can't be a quantity, so it is a code. */
export const ownerOfNumber = (situation: NumberSituation): NumberOwner | 'ask' | 'nobody' =>
  NUMBER_OWNERS.find(([row]) =>
    Object.entries(row).every(([name, values]) =>
      (values as string[]).includes(situation[name as keyof NumberSituation]),
    ),
  )![1];

/** Remembers until the next login that somebody always types his numbers behind their codes. */
export class BehindCodesHabit {
  private login?: number;

  get holds(): boolean {
    return this.login === data.loginNumber;
  }
  set holds(holds: boolean) {
    this.login = holds ? data.loginNumber : undefined;
  }
}
/** The habit of the present user, on all pages but those that have one of their own. */
const usersHabit = new BehindCodesHabit();

/**
 * The quantity that was typed for the next code of an open record, and where the user types his numbers there. It belongs to
 * the record, as it waits for that code while he chooses another mode or page.
 */
export class NextQuantity {
  /** With a decimal point; "" if there is none. */
  readonly value: Observable<string>;
  /** Numbers are typed before their codes in this record. Stored with its draft. */
  isTypedFirst = false;
  /**
   * What the user enters in the field "Miktar" is the next code's: he has said so, or begun the record like that. It says
   * nothing of numbers that he types elsewhere.
   */
  isEnteredFirst = false;
  /** The number that was typed before the present one, which has taken its place. It can have been meant for the last code. */
  replaced = '';

  /** `behindCodes`: give a page its own where people type in another way than elsewhere. */
  constructor(
    private readonly behindCodes = usersHabit,
    firstQuantity = '',
  ) {
    this.value = new Observable(firstQuantity);
  }

  get habit(): NumberSituation['habit'] {
    if (this.isTypedFirst) return 'beforeCodes';
    return this.behindCodes.holds ? 'behindCodes' : 'unknown';
  }

  /**
   * Call it when the user has typed a number before its code, and means that. All later numbers of the record are like it. If he
   * has said that he types behind his codes, it was an exception: he is asked about the next one.
   */
  noteTypedFirst(): void {
    this.isTypedFirst = this.habit !== 'behindCodes';
    this.behindCodes.holds = false;
  }

  /** Call it when the user has typed one number in another way than usual: he is asked about the next one. */
  forgetHabit(): void {
    this.isTypedFirst = false;
    this.behindCodes.holds = false;
  }

  /** Call it when the user has said that he always types his numbers behind their codes. */
  noteTypedBehind(): void {
    this.isTypedFirst = false;
    this.behindCodes.holds = true;
  }

  /**
   * Sets the quantity. Returns a function that takes this back. `isCorrection`: the user has changed the number that he typed
   * last, so it isn't a second one.
   */
  replace(quantity: string, { isCorrection }: { isCorrection: boolean }): () => void {
    const { replaced } = this;
    const before = this.value.get();
    if (!isCorrection) this.replaced = before;
    this.value.set(quantity);
    return () => {
      this.replaced = replaced;
      this.value.set(before);
    };
  }

  /** Sets the quantity, unless the user has typed another one already. */
  setIfEmpty(quantity = ''): void {
    if (!this.value.get()) this.value.set(quantity);
  }
}

/** The code that an open record has read last, and its quantity. */
export interface LastCode {
  readonly lastCodeState: NumberSituation['lastCode'];
  /** Changes with each code that is read, and with goods that are picked from a list. */
  readonly lastReadingId: unknown;
  /** The product that the screen shows as the last one. */
  readonly lastScan?: { name: string };
  /** Sets its quantity. Returns a function that gives it the one back that it had before. */
  setLastQuantity: (quantity: string) => () => void;
  describeCode?: CodeKindInfo['describeCode'];
  /** Set if its serial or lot is due, and can be new. */
  numberLabel?: CodeKindInfo['numberLabel'];
  /** Whether a code of one or two digits can come next, such as a shelf. */
  readonly isShortCodeDue?: boolean;
}

/** Returns whether no code was read yet since the record was opened. */
export const isBeforeFirstCode = (lastCode: NumberSituation['lastCode'] | undefined): boolean =>
  lastCode === 'none' || lastCode === 'unseen';

/** What the user can say of a number. */
const OWNER_ANSWERS = {
  last: 'Son okutulan',
  next: 'Sonraki kod',
  'always last': 'Hep son okutulan',
  nobody: 'Yok say',
} as const;
type OwnerAnswer = keyof typeof OWNER_ANSWERS;

/** Returns "Son okutulan" with its name: whoever is asked after his next scan would take that for the last one. */
export const describeLastCode = ({ lastScan }: Pick<LastCode, 'lastScan'>): string =>
  [translate._(OWNER_ANSWERS.last), lastScan?.name].filter(Boolean).join(': ');

/**
 * Asks the user whose a typed number is, and keeps in `next`, if it is given, what that says of later ones: nothing, if the
 * last code couldn't have it anyway. Undefined if he closes the question, `nobody` if the number doesn't count. `last`: the
 * code that was read last; `lastName`: what to call it where "always" is no answer, as when others could be meant.
 */
export async function askForNumberOwner(
  text: string,
  last: Pick<LastCode, 'lastCodeState' | 'lastScan'>,
  {
    next,
    lastName = last.lastCodeState === 'removed' ? last.lastScan?.name : undefined,
  }: { next?: NextQuantity; lastName?: string },
): Promise<NumberOwner | 'nobody' | undefined> {
  const { lastCodeState } = last;
  const canBeLast = ['open', 'inHand', 'removed'].includes(lastCodeState);
  const answers: OwnerAnswer[] = !canBeLast
    ? ['next', 'nobody']
    : lastName === undefined
      ? ['last', 'next', 'always last']
      : ['last', 'next'];
  const { name } = last.lastScan ?? {};
  const labelOf = (answer: OwnerAnswer) =>
    answer === 'last' ? (lastName ?? describeLastCode(last)) : translate._(OWNER_ANSWERS[answer]);
  const question = canBeLast
    ? `${name ?? translate._('son okutulan')} ${translate._('için mi, sonraki kod için mi?')}`
    : translate._(
        lastCodeState === 'done'
          ? 'son okutulanın miktarı değiştirilemez. Hangi kod için?'
          : 'bu miktarın kodu okutulmadı. Hangi kod için?',
      );
  const at = await pickTypedMeaning(
    answers.map(answer => [text, labelOf(answer)]),
    { question: `${text}: ${question}` },
  );
  const answer = answers[at ?? -1];
  if (answer === 'next' && canBeLast) next?.noteTypedFirst();
  if (answer === 'always last') next?.noteTypedBehind();
  return answer === 'always last' ? 'last' : answer;
}
