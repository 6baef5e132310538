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
 * Returns a text such as "Elma: 2 → 5" for each product whose total quantity in the lines has changed, 0 for a product
 * that wasn't there or is gone. [] if none has changed.
 */
export function describeQuantityChanges(before: readonly Row[] = [], now: readonly Row[] = []): string[] {
  const quantities = new Map<string, [before: Big, now: Big]>();
  for (const [at, lines] of [before, now].entries())
    for (const line of lines) {
      const name = lineName(line);
      const both = quantities.get(name) ?? [new Big(0), new Big(0)];
      both[at] = both[at]!.plus(toBigOrZero(line.miktar));
      quantities.set(name, both);
    }
  return [...quantities]
    .filter(([, both]) => !both[0].eq(both[1]))
    .map(([name, both]) => `${name}: ${both.map(one => formatNumber(one)).join(' → ')}`);
}

/**
 * Returns a text for each thing that has changed since the user confirmed the record: "Elma: 2 → 5" for a product's
 * total quantity, "Açıklama: Acil" for a header field that he has changed himself. Prices aren't compared. Undefined if
 * nothing has changed. Asks nothing.
 */
export function describeChangesSince(
  confirmedDocument: Row,
  session: EditingSession,
  form: FormModel,
): string[] | undefined {
  const { editLog, protocol } = session;
  const document: Row = session.document ?? {};
  const entered = editLog.steps
    .filter(({ method, quiet }) => method === protocol.changeHeaderMethod && !quiet)
    .map(({ fields }) => fields.veri_key);
  const fields = form.shownFields.filter(({ fieldname }) => {
    const name = valueName(fieldname);
    return entered.includes(name) && !isSameValue(confirmedDocument[name], document[name]);
  });
  const changes = [
    ...describeQuantityChanges(confirmedDocument[protocol.linesField], document[protocol.linesField]),
    ...fields.map(
      field =>
        `${translate._(field.title ?? '')}: ${formatValue(field, document[valueName(field.fieldname)]) || '-'}`,
    ),
  ];
  return changes.length ? changes : undefined;
}
