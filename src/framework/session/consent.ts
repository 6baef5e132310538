import type { Row } from '@/core/keys';
import { amount, Big, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { same } from '../delivery/same';
import type { FormModel } from '../form/model';
import { said } from '../form/said';
import { valueName } from '../form/template';
import type { EditingSession } from './editingSession';
import { cardName } from './lineCard';
import { confirm, type OpenRecord } from './road';

const APPROVE: Question = { title: 'Kaydet', subject: 'Kaydetme işlemini onaylıyor musunuz?' };
const OTHER = 'Bu kayıt az önce okuduğunuzdan farklı. Böyle kaydedilsin mi?';

export interface Question {
  title: string;
  subject: string;
  shouldPopUp?: boolean;
}

/** What the question before a save has named, and the record as it stood then. */
interface Agreed {
  facts: readonly string[];
  document: Row;
  version: string;
}

/** What is new in a record since its user has read it: how much of which goods, and what he has entered above them. */
function newsSince(read: Row, session: EditingSession, form: FormModel): string[] {
  const { journal, names } = session;
  const document: Row = session.document ?? {};
  const goods = new Map<string, [then: Big, now: Big]>();
  for (const [at, lines] of [read[names.lines], document[names.lines]].entries())
    for (const line of lines ?? []) {
      const name = cardName(line);
      const many = goods.get(name) ?? [new Big(0), new Big(0)];
      many[at] = many[at]!.plus(amount(line.miktar));
      goods.set(name, many);
    }
  const entered = journal.steps
    .filter(({ method, quiet }) => method === names.change && !quiet)
    .map(({ fields }) => fields.veri_key);
  const fields = form.shownFields.filter(({ fieldname }) => {
    const name = valueName(fieldname);
    return entered.includes(name) && !same(read[name], document[name]);
  });
  return [
    ...[...goods]
      .filter(([, [then, now]]) => !then.eq(now))
      .map(([name, [then, now]]) => `${name}: ${showNumber(then)} → ${showNumber(now)}`),
    ...fields.map(
      field =>
        `${translate._(field.title ?? '')}: ${said(field, document[valueName(field.fieldname)]) || '-'}`,
    ),
  ];
}

/**
 * What is stored is what its user has read. He is asked before a save, and again with what is new if the record has become another
 * one on its way.
 */
export class Consent {
  /** What he has last read of it in this save, and said yes to: another object once that is another record. */
  agreed?: Agreed;

  constructor(
    private readonly record: OpenRecord & {
      form: FormModel | undefined;
      props: { alertParams?: { alertApproveParams?: Partial<Question> } };
      facts(): Promise<string[]>;
    },
  ) {}

  /** Asks whether to store it as it is now. Who has read that already isn't asked again. */
  async isGiven(): Promise<boolean> {
    const { record } = this;
    const { session, props } = record;
    const { version, document = {} } = session;
    if (this.agreed?.version === version) return true;
    const { shouldPopUp, title, subject } = { ...APPROVE, ...props.alertParams?.alertApproveParams };
    const now = await this.look();
    // Who isn't asked has read what stands on the screen.
    if (shouldPopUp === false) this.agreed ??= { ...now, version, document };
    const { agreed } = this;
    const news = agreed ? newsSince(agreed.document, session, record.form!) : [];
    if (agreed && !news.length && now.facts.every(fact => agreed.facts.includes(fact))) return true;
    const text = [translate._(agreed ? OTHER : subject), ...news, ...now.facts].join('\n');
    if (!(await confirm(record.road.io, title, text, agreed ? 'Warning' : 'Info'))) return false;
    this.agreed = now;
    return true;
  }

  /** The record as it is now. */
  async look(): Promise<Agreed> {
    const facts = await this.record.facts();
    const { version, document = {} } = this.record.session;
    return { facts, version, document };
  }

  /** Whoever has said whose values count knows them: they are no news. */
  knowsFields(): void {
    const { agreed } = this;
    const { document, names } = this.record.session;
    if (agreed) agreed.document = { ...document, [names.lines]: agreed.document[names.lines] };
  }
}
