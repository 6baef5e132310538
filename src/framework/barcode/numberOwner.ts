import { data } from '@/core/data';
import { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { storage } from '@/platform/storage';
import { pickTypedMeaning } from '@/ui/fields/askIntendedQuantity';
import type { CodeKindInfo } from './codeReadings';

/** The code that a typed number belongs to: the one that was read last, or the next one. */
export type NumberOwner = 'last' | 'next';

/** All that decides whose a typed number is. */
export interface NumberSituation {
  /**
   * Whether the code that was read last can have the number. `none`: no code was read yet. `unseen`: none since the record
   * was opened again, and the screen doesn't show what was read before. `done`: it can't, such as a
   * serial, or a product that is on its shelf. `open`: it can. `inHand`: it can, and first something else is due for it,
   * such as its shelf or lot. `removed`: the user has removed it, and the one before it, which the screen shows, can.
   */
  lastCode: 'none' | 'unseen' | 'done' | 'open' | 'inHand' | 'removed';
  /** Whether the codes that are read now can have a quantity. */
  nextCode: 'takesQuantity' | 'countsOnce';
  /** When the open record got its first number. */
  firstNumber: 'beforeFirstCode' | 'later';
  /** Whose numbers this user has said that he types. */
  habit: NumberOwner | 'unknown';
}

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

  /** Sets the quantity. Returns a function that takes this back. */
  replace(quantity: string): () => void {
    const before = this.value.get();
    this.value.set(quantity);
    return () => this.value.set(before);
  }

  /** Sets the quantity, unless the user has typed another one already. */
  setIfEmpty(quantity = ''): void {
    if (!this.value.get()) this.value.set(quantity);
  }
}

/** Returns whether no code was read yet since the record was opened. */
export const isBeforeFirstCode = (lastCode: NumberSituation['lastCode'] | undefined): boolean =>
  lastCode === 'none' || lastCode === 'unseen';

/** The first line that fits decides. What a line doesn't name can be anything. `nobody`: the digits are a code. */
const NUMBER_OWNERS: readonly [
  situation: { [F in keyof NumberSituation]?: NumberSituation[F][] },
  owner: NumberOwner | 'ask' | 'nobody',
][] = [
  [{ lastCode: ['inHand'] }, 'last'],
  [{ nextCode: ['countsOnce'] }, 'nobody'],
  [{ lastCode: ['unseen'], habit: ['last'] }, 'ask'],
  [{ lastCode: ['none', 'unseen', 'done'] }, 'next'],
  [{ lastCode: ['removed'], habit: ['last'] }, 'ask'],
  // Somebody else can work with this login.
  [{ habit: ['last'], firstNumber: ['beforeFirstCode'] }, 'ask'],
  [{ habit: ['last'] }, 'last'],
  [{ habit: ['next'] }, 'next'],
  [{ firstNumber: ['beforeFirstCode'] }, 'next'],
  [{}, 'ask'],
];

/** Returns whose a typed number is. `ask`: only the user knows. `nobody`: it can't be a quantity, so it is a code. */
export const ownerOfNumber = (situation: NumberSituation): NumberOwner | 'ask' | 'nobody' =>
  NUMBER_OWNERS.find(([row]) =>
    Object.entries(row).every(([name, values]) =>
      (values as string[]).includes(situation[name as keyof NumberSituation]),
    ),
  )![1];

/**
 * Asks the user whose a typed number is, and stores nothing. Undefined if he closes the question. `lastName`: what the last
 * code is called in it.
 */
export async function askForNumberOwner(
  text: string,
  lastName = translate._('Son okutulan'),
): Promise<NumberOwner | undefined> {
  const owners = ['last', 'next'] as const;
  const at = await pickTypedMeaning(
    [
      [text, lastName],
      [text, translate._('Sonraki kod')],
    ],
    { question: `${text}: ${translate._('son okutulan için mi, sonraki kod için mi?')}` },
  );
  return owners[at ?? -1];
}

/** The habits read so far, by the name under which the device stores them. */
const habits = new Observable<Readonly<Record<string, NumberSituation['habit']>>>({});

/** Whose numbers a user types. It is asked for once, and kept on the device. */
export class NumberHabit {
  constructor(private readonly name: string) {}

  private get storageName(): string {
    return `@erp:${this.name}/${data.uye_kodu}/${data.user_name}`;
  }

  /** Undefined before `load`. */
  get = (): NumberSituation['habit'] | undefined => habits.get()[this.storageName];

  async load(): Promise<void> {
    const { storageName } = this;
    if (habits.get()[storageName]) return;
    const stored = await storage.get(storageName);
    const habit = stored === 'last' || stored === 'next' ? stored : 'unknown';
    // The user can have answered meanwhile.
    habits.set({ [storageName]: habit, ...habits.get() });
  }

  set(owner: NumberOwner): void {
    habits.set({ ...habits.get(), [this.storageName]: owner });
    storage.set(this.storageName, owner).catch(() => {});
  }
}
/** The habit of the present user for the digits that he types around a scan. */
export const numberHabit = new NumberHabit('numberOwner');
/** The same for the field "Miktar", which stands before the code: people use it in another way. */
export const quantityFieldHabit = new NumberHabit('quantityFieldOwner');
