import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import {
  type ConfirmationLine,
  confirmationLines,
  confirmationTexts,
  type RuleAnswer,
  warning,
} from './confirmationRules';

export type ConfirmationQuestion = readonly [title: string, text: string, yes?: string, no?: string];

/** What is asked unless the opener says otherwise. */
export const SAVE_QUESTION = { title: 'Kaydet', subject: 'Kaydetme işlemini onaylıyor musunuz?' };

/** Takes away what it names. */
export const DELETE_QUESTION: ConfirmationQuestion = [
  'Sil',
  'Silmek istediğinize emin misiniz?',
  'Sil',
  'Vazgeç',
];

/**
 * One question by itself, such as whether a guest checks in. What is read for it is read again behind the answer: what has changed
 * while the question stood is asked about, too.
 */
export async function confirmWithLines(
  app: Pick<AppServices, 'askUser'>,
  question: ConfirmationQuestion,
  content: RuleAnswer | (() => Promise<RuleAnswer>),
): Promise<boolean> {
  const confirmation = new SaveConfirmation(
    () => app,
    async () => ({ lines: confirmationLines(typeof content === 'function' ? await content() : content) }),
    () => undefined,
  );
  for (;;) {
    const { confirmed } = confirmation;
    if (!(await confirmation.confirm(question))) return false;
    if (confirmed === confirmation.confirmed) return true;
  }
}

/** A record as its user reads it. */
export interface Confirmable {
  lines: readonly ConfirmationLine[];
}

const CHANGED_SINCE_READ = 'Az önce okuduğunuzdan farklı.';

/**
 * What is stored is what its user has read. He is asked before a save, and again with what is new if the record has become another
 * one on its way.
 */
export class SaveConfirmation<Content extends Confirmable> {
  /** What he has last read of it in this save, and said yes to: another object once that is another record. */
  confirmed?: Content;

  /** @param describeChanges what else is new since he has read it, in words if the rules don't name it; undefined if nothing is */
  constructor(
    private readonly getServices: () => Pick<AppServices, 'askUser'>,
    readonly readContent: () => Promise<Content>,
    private readonly describeChanges: (confirmed: Content, now: Content) => readonly string[] | undefined,
  ) {}

  /**
   * Asks whether to store it as it is now. Who has read that already isn't asked again. False also where there is nothing to say.
   * @param onlyUnusual nobody is asked where all is as usual
   */
  async confirm(
    [title, text, yes = 'Tamam', no = 'Vazgeç']: ConfirmationQuestion,
    onlyUnusual = false,
  ): Promise<boolean> {
    let actionTexts: string[] = [];
    for (let mustAsk = !onlyUnusual; ; mustAsk = true) {
      const { confirmed } = this;
      const content = await this.readContent();
      if (!mustAsk && !content.lines.some(({ kind }) => kind === 'warning')) return true;
      if (!content.lines.length) return false;
      const changes = confirmed && this.describeChanges(confirmed, content);
      const confirmedTexts = confirmed && confirmationTexts(confirmed.lines);
      if (
        confirmedTexts &&
        !changes &&
        !actionTexts.length &&
        confirmationTexts(content.lines).every(line => confirmedTexts.includes(line))
      )
        return true;
      const questionTexts = [confirmed && CHANGED_SINCE_READ, text].flatMap(one =>
        one ? translate._(one) : [],
      );
      const question: ConfirmationLine = { text: questionTexts.join(' '), kind: 'question' };
      const lines = confirmationLines([
        question,
        content.lines,
        [...(changes ?? []), ...actionTexts].map(one => warning(one)),
      ]);
      const type = confirmed ? 'Warning' : 'Info';
      const answer = await this.getServices().askUser(
        title,
        confirmationTexts(lines).join('\n'),
        [yes, no],
        type,
        lines,
      );
      const chosenActions = content.lines.flatMap(({ alternative }) =>
        alternative && alternative.text === answer ? alternative : [],
      );
      if (answer === yes) this.confirmed = content;
      if (!chosenActions.length) return answer === yes;
      actionTexts = [];
      for (const other of chosenActions) {
        const actionText = await other.apply();
        if (actionText) actionTexts.push(actionText);
      }
    }
  }
}
