import type { Row } from '@/core/keys';
import { Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { formatValue } from '@/framework/form/formConfirmation';
import type { FormModel } from '@/framework/form/formModel';
import { valueName } from '@/framework/form/template';
import { isSameValue } from '@/framework/sending/compare';
import type { EditingSession } from './editingSession';
import { lineName } from './lineInfo';

/**
 * Returns a text for each thing that has changed since the user confirmed the record: "name: old → new" for a product's
 * total quantity, "title: new value" for a header field that he has changed himself. Prices aren't compared. Undefined
 * if there is no change.
 */
export function describeChangesSince(
  confirmedDocument: Row,
  session: EditingSession,
  form: FormModel,
): string[] | undefined {
  const { editLog, protocol } = session;
  const document: Row = session.document ?? {};
  const quantities = new Map<string, [then: Big, now: Big]>();
  for (const [at, lines] of [confirmedDocument[protocol.linesField], document[protocol.linesField]].entries())
    for (const line of lines ?? []) {
      const name = lineName(line);
      const thenAndNow = quantities.get(name) ?? [new Big(0), new Big(0)];
      thenAndNow[at] = thenAndNow[at]!.plus(toBigOrZero(line.miktar));
      quantities.set(name, thenAndNow);
    }
  const entered = editLog.steps
    .filter(({ method, quiet }) => method === protocol.changeHeaderMethod && !quiet)
    .map(({ fields }) => fields.veri_key);
  const fields = form.shownFields.filter(({ fieldname }) => {
    const name = valueName(fieldname);
    return entered.includes(name) && !isSameValue(confirmedDocument[name], document[name]);
  });
  const changes = [
    ...[...quantities]
      .filter(([, [then, now]]) => !then.eq(now))
      .map(([name, [then, now]]) => `${name}: ${formatNumber(then)} → ${formatNumber(now)}`),
    ...fields.map(
      field =>
        `${translate._(field.title ?? '')}: ${formatValue(field, document[valueName(field.fieldname)]) || '-'}`,
    ),
  ];
  return changes.length ? changes : undefined;
}
