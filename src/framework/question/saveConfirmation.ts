import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import {
  type ConfirmationLine,
  confirmationLines,
  confirmationTexts,
  type RuleAnswer,
  warning,
} from './confirmationRules';

/** Title, text and buttons; 'Tamam' and 'Vazgeç' if not given. */
export type ConfirmationQuestion = readonly [title: string, text: string, yes?: string, no?: string];

/** The question before a save, unless the screen has another one. */
export const SAVE_QUESTION: ConfirmationQuestion = ['Kaydet', 'Kaydetme işlemini onaylıyor musunuz?'];

/** The question before something is deleted. */
export const DELETE_QUESTION: ConfirmationQuestion = [
  'Sil',
  'Silmek istediğinize emin misiniz?',
  'Sil',
  'Vazgeç',
];

/**
 * Asks the user a question with these lines below it, and returns whether he agrees; false if he leaves it. If
 * `content` is a function, it is called again after a yes, and he is asked again if the lines have changed. Without any
 * lines returns false and asks nothing.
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

/** A record with the lines that the question before its save shows. */
export interface Confirmable {
  lines: readonly ConfirmationLine[];
}

const CHANGED_SINCE_READ = 'Az önce okuduğunuzdan farklı.';

/** Asks the user before a save, and again with what is new if the record has changed since he agreed. */
export class SaveConfirmation<Content extends Confirmable> {
  /** The content that the user has last agreed to. A new object if he was asked again. */
  confirmed?: Content;

  /** @param describeChanges what else is new since he has read it, in words if the rules don't name it; undefined if nothing is */
  constructor(
    private readonly getServices: () => Pick<AppServices, 'askUser'>,
    readonly readContent: () => Promise<Content>,
    private readonly describeChanges: (confirmed: Content, now: Content) => readonly string[] | undefined,
  ) {}

  /**
   * Asks the user whether to save the record as it is now, and returns whether he agrees; false if he leaves the
   * question. Saves nothing, but a warning can have a button that changes the record: then he is asked again. True
   * without asking if he has agreed to the same already, or, with `onlyWithWarnings`, if no line is a warning.
   * Otherwise false without asking if there are no lines at all.
   */
  async confirm(
    [title, text, yes = 'Tamam', no = 'Vazgeç']: ConfirmationQuestion,
    { onlyWithWarnings = false } = {},
  ): Promise<boolean> {
    let actionTexts: string[] = [];
    for (let mustAsk = !onlyWithWarnings; ; mustAsk = true) {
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
      for (const action of chosenActions) {
        const actionText = await action.apply();
        if (actionText) actionTexts.push(actionText);
      }
    }
  }
}
