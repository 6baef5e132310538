import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import {
  type ConfirmationLine,
  confirmationLines,
  confirmationTexts,
  type RuleAnswer,
  warning,
} from './rules';

export type Question = readonly [title: string, text: string, yes?: string, no?: string];

/** What is asked unless the opener says otherwise. */
export const SAVE_QUESTION = { title: 'Kaydet', subject: 'Kaydetme işlemini onaylıyor musunuz?' };

/** Takes away what it names. */
export const REMOVE: Question = ['Sil', 'Silmek istediğinize emin misiniz?', 'Sil', 'Vazgeç'];

/**
 * One question by itself, such as whether a guest checks in. What is read for it is read again behind the answer: what has changed
 * while the question stood is asked about, too.
 */
export async function confirmWithLines(
  io: Pick<AppServices, 'askUser'>,
  question: Question,
  said: RuleAnswer | (() => Promise<RuleAnswer>),
): Promise<boolean> {
  const consent = new SaveConfirmation(
    () => io,
    async () => ({ lines: confirmationLines(typeof said === 'function' ? await said() : said) }),
    () => undefined,
  );
  for (;;) {
    const { confirmed } = consent;
    if (!(await consent.confirm(question))) return false;
    if (confirmed === consent.confirmed) return true;
  }
}

/** A record as its user reads it. */
export interface Confirmable {
  lines: readonly ConfirmationLine[];
}

const OTHER = 'Az önce okuduğunuzdan farklı.';

/**
 * What is stored is what its user has read. He is asked before a save, and again with what is new if the record has become another
 * one on its way.
 */
export class SaveConfirmation<Now extends Confirmable> {
  /** What he has last read of it in this save, and said yes to: another object once that is another record. */
  confirmed?: Now;

  /** @param describeNews what else is new since he has read it, in words if the rules don't name it; undefined if nothing is */
  constructor(
    private readonly io: () => Pick<AppServices, 'askUser'>,
    readonly readNow: () => Promise<Now>,
    private readonly describeNews: (read: Now, now: Now) => readonly string[] | undefined,
  ) {}

  /**
   * Asks whether to store it as it is now. Who has read that already isn't asked again. False also where there is nothing to say.
   * @param onlyUnusual nobody is asked where all is as usual
   */
  async confirm(
    [title, text, yes = 'Tamam', no = 'Vazgeç']: Question,
    onlyUnusual = false,
  ): Promise<boolean> {
    let done: string[] = [];
    for (let isAsked = !onlyUnusual; ; isAsked = true) {
      const { confirmed } = this;
      const now = await this.readNow();
      if (!isAsked && !now.lines.some(({ kind }) => kind === 'warning')) return true;
      if (!now.lines.length) return false;
      const news = confirmed && this.describeNews(confirmed, now);
      const read = confirmed && confirmationTexts(confirmed.lines);
      if (read && !news && !done.length && confirmationTexts(now.lines).every(line => read.includes(line)))
        return true;
      const asked = [confirmed && OTHER, text].flatMap(one => (one ? translate._(one) : []));
      const question: ConfirmationLine = { text: asked.join(' '), kind: 'question' };
      const facts = confirmationLines([
        question,
        now.lines,
        [...(news ?? []), ...done].map(one => warning(one)),
      ]);
      const type = confirmed ? 'Warning' : 'Info';
      const answer = await this.io().askUser(
        title,
        confirmationTexts(facts).join('\n'),
        [yes, no],
        type,
        facts,
      );
      const others = now.lines.flatMap(({ alternative }) =>
        alternative && alternative.text === answer ? alternative : [],
      );
      if (answer === yes) this.confirmed = now;
      if (!others.length) return answer === yes;
      done = [];
      for (const other of others) {
        const said = await other.apply();
        if (said) done.push(said);
      }
    }
  }
}
