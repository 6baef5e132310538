import type { Row } from '@/core/keys';
import { Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { formatValue } from '@/framework/form/formConfirmation';
import type { FormModel } from '@/framework/form/formModel';
import { valueName } from '@/framework/form/template';
import { isSameValue } from '@/framework/sending/compare';
import type { EditingSession } from './editingSession';
import { lineName } from './lineInfo';

/** What is new in a record since its user has read it: how much of which goods, and what he has entered above them. */
export function describeChangesSince(
  confirmedDocument: Row,
  session: EditingSession,
  form: FormModel,
): string[] | undefined {
  const { editLog, protocol } = session;
  const document: Row = session.document ?? {};
  const goods = new Map<string, [then: Big, now: Big]>();
  for (const [at, lines] of [confirmedDocument[protocol.linesField], document[protocol.linesField]].entries())
    for (const line of lines ?? []) {
      const name = lineName(line);
      const many = goods.get(name) ?? [new Big(0), new Big(0)];
      many[at] = many[at]!.plus(toBigOrZero(line.miktar));
      goods.set(name, many);
    }
  const entered = editLog.steps
    .filter(({ method, quiet }) => method === protocol.changeHeaderMethod && !quiet)
    .map(({ fields }) => fields.veri_key);
  const fields = form.shownFields.filter(({ fieldname }) => {
    const name = valueName(fieldname);
    return entered.includes(name) && !isSameValue(confirmedDocument[name], document[name]);
  });
  const news = [
    ...[...goods]
      .filter(([, [then, now]]) => !then.eq(now))
      .map(([name, [then, now]]) => `${name}: ${formatNumber(then)} → ${formatNumber(now)}`),
    ...fields.map(
      field =>
        `${translate._(field.title ?? '')}: ${formatValue(field, document[valueName(field.fieldname)]) || '-'}`,
    ),
  ];
  return news.length ? news : undefined;
}
