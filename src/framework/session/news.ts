import type { Row } from '@/core/keys';
import { amount, Big, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { same } from '../delivery/same';
import type { FormModel } from '../form/model';
import { said } from '../form/said';
import { valueName } from '../form/template';
import type { EditingSession } from './editingSession';
import { cardName } from './lineCard';

/** What is new in a record since its user has read it: how much of which goods, and what he has entered above them. */
export function newsSince(read: Row, session: EditingSession, form: FormModel): string[] | undefined {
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
  const news = [
    ...[...goods]
      .filter(([, [then, now]]) => !then.eq(now))
      .map(([name, [then, now]]) => `${name}: ${showNumber(then)} → ${showNumber(now)}`),
    ...fields.map(
      field =>
        `${translate._(field.title ?? '')}: ${said(field, document[valueName(field.fieldname)]) || '-'}`,
    ),
  ];
  return news.length ? news : undefined;
}
