import { translate } from '@/core/translate';
import type { Io } from '../io';
import { type Fact, factsIn, linesOf, type Said, unusual } from './rules';

export type Question = readonly [title: string, text: string, yes?: string, no?: string];

/** What is asked unless the opener says otherwise. */
export const APPROVE = { title: 'Kaydet', subject: 'Kaydetme işlemini onaylıyor musunuz?' };

/** Takes away what it names. */
export const REMOVE: Question = ['Sil', 'Silmek istediğinize emin misiniz?', 'Sil', 'Vazgeç'];

/**
 * One question by itself, such as whether a guest checks in. What is read for it is read again behind the answer: what has changed
 * while the question stood is asked about, too.
 */
export async function agrees(
  io: Pick<Io, 'ask'>,
  question: Question,
  said: Said | (() => Promise<Said>),
): Promise<boolean> {
  const consent = new Consent(
    () => io,
    async () => ({ facts: factsIn(typeof said === 'function' ? await said() : said) }),
    () => undefined,
  );
  for (;;) {
    const { given } = consent;
    if (!(await consent.isGiven(question))) return false;
    if (given === consent.given) return true;
  }
}

/** A record as its user reads it. */
export interface Reading {
  facts: readonly Fact[];
}

const OTHER = 'Az önce okuduğunuzdan farklı.';

/**
 * What is stored is what its user has read. He is asked before a save, and again with what is new if the record has become another
 * one on its way.
 */
export class Consent<Now extends Reading> {
  /** What he has last read of it in this save, and said yes to: another object once that is another record. */
  given?: Now;

  /** @param newsSince what else is new since he has read it, in words if the rules don't name it; undefined if nothing is */
  constructor(
    private readonly io: () => Pick<Io, 'ask'>,
    readonly look: () => Promise<Now>,
    private readonly newsSince: (read: Now, now: Now) => readonly string[] | undefined,
  ) {}

  /**
   * Asks whether to store it as it is now. Who has read that already isn't asked again. False also where there is nothing to say.
   * @param onlyUnusual nobody is asked where all is as usual
   */
  async isGiven(
    [title, text, yes = 'Tamam', no = 'Vazgeç']: Question,
    onlyUnusual = false,
  ): Promise<boolean> {
    let done: string[] = [];
    for (let isAsked = !onlyUnusual; ; isAsked = true) {
      const { given } = this;
      const now = await this.look();
      if (!isAsked && !now.facts.some(({ is }) => is === 'unusual')) return true;
      if (!now.facts.length) return false;
      const news = given && this.newsSince(given, now);
      const read = given && linesOf(given.facts);
      if (read && !news && !done.length && linesOf(now.facts).every(line => read.includes(line))) return true;
      const asked = [given && OTHER, text].flatMap(one => (one ? translate._(one) : []));
      const question: Fact = { text: asked.join(' '), is: 'question' };
      const facts = factsIn([question, now.facts, [...(news ?? []), ...done].map(one => unusual(one))]);
      const type = given ? 'Warning' : 'Info';
      const answer = await this.io().ask(title, linesOf(facts).join('\n'), [yes, no], type, facts);
      const others = now.facts.flatMap(({ other }) => (other && other.text === answer ? other : []));
      if (answer === yes) this.given = now;
      if (!others.length) return answer === yes;
      done = [];
      for (const other of others) {
        const said = await other.run();
        if (said) done.push(said);
      }
    }
  }
}
