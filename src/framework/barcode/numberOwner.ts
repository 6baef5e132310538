import { data } from '@/core/data';
import { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { storage } from '@/platform/storage';
import { pickTypedMeaning } from '@/ui/fields/askIntendedQuantity';

/** The code that a typed number belongs to: the one that was read last, or the next one. */
export type NumberOwner = 'last' | 'next';

/** All that decides whose a typed number is. */
export interface NumberSituation {
  /**
   * Whether the code that was read last can have the number. `none`: no code was read yet. `done`: it can't, such as a
   * serial, or a product that is on its shelf. `open`: it can. `inHand`: it can, and first something else is due for it,
   * such as its shelf or lot.
   */
  lastCode: 'none' | 'done' | 'open' | 'inHand';
  /** Whether the codes that are read now can have a quantity. */
  nextCode: 'takesQuantity' | 'countsOnce';
  /** When the open record got its first number. */
  firstNumber: 'beforeFirstCode' | 'later';
  /** Whose numbers this user has said that he types. */
  habit: NumberOwner | 'unknown';
}

/** The first line that fits decides. What a line doesn't name can be anything. `nobody`: the digits are a code. */
const NUMBER_OWNERS: readonly [
  situation: { [F in keyof NumberSituation]?: NumberSituation[F][] },
  owner: NumberOwner | 'ask' | 'nobody',
][] = [
  [{ lastCode: ['inHand'] }, 'last'],
  [{ nextCode: ['countsOnce'] }, 'nobody'],
  [{ lastCode: ['none', 'done'] }, 'next'],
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

/** Asks the user whose a typed number is, and stores nothing. Undefined if he closes the question. */
export async function askForNumberOwner(text: string): Promise<NumberOwner | undefined> {
  const owners = ['last', 'next'] as const;
  const at = await pickTypedMeaning(
    [
      [text, translate._('Son okutulan')],
      [text, translate._('Sonraki kod')],
    ],
    { question: `${text}: ${translate._('son okutulan için mi, sonraki kod için mi?')}` },
  );
  return owners[at ?? -1];
}

/** Name under which the device stores the habit of the present user. */
const storageName = () => `@erp:numberOwner/${data.uye_kodu}/${data.user_name}`;
/** The habits read so far, by `storageName`. */
const habits = new Observable<Readonly<Record<string, NumberSituation['habit']>>>({});

/** The code that this user types his numbers for: the last or the next one. It is asked for once, and kept on the device. */
export const numberHabit = {
  /** Undefined before `load`. */
  get: (): NumberSituation['habit'] | undefined => habits.get()[storageName()],
  async load(): Promise<void> {
    const name = storageName();
    if (habits.get()[name]) return;
    const stored = await storage.get(name);
    const habit = stored === 'last' || stored === 'next' ? stored : 'unknown';
    // The user can have answered meanwhile.
    habits.set({ [name]: habit, ...habits.get() });
  },
  set(owner: NumberOwner): void {
    const name = storageName();
    habits.set({ ...habits.get(), [name]: owner });
    storage.set(name, owner).catch(() => {});
  },
};
