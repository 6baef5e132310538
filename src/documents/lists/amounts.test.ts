import { documentKinds } from '@/core/documentKinds';
import { registerScreens } from '@/core/screenRegistry';
import { allowedActions } from '@/framework/list/standardActions';
import type { ListContext, ListDefinition } from '@/framework/list/types';
import { createHiddenColumnsTest } from '@/framework/records/amountRights';
import { cellsByLine, fieldsInDesign, SLOTS } from '@/framework/rows/rowDesign';
import { DispatchNoteList } from './dispatchNoteList';
import { InvoiceList } from './invoiceList';
import * as lines from './lineLists';
import * as variants from './variantLists';

const lists = Object.entries({ ...lines, ...variants }).flatMap(([code, list]) => [
  [code, list.def] as const,
  ...('functional' in list ? [[`${code}Functional`, list.functional.def] as const] : []),
]);

test.each(lists)('%s shows no amount without the right to see it', (_, { method, row }) => {
  const isHidden = createHiddenColumnsTest(method, () => false)!;
  const amounts = fieldsInDesign(row.design).filter(field => /fiyat|tutar|toplam/.test(field));
  expect(amounts.filter(field => !isHidden(field))).toEqual([]);
});

// Two boxes aren't two pieces.
test.each(lists)('%s names the unit of each quantity', (_, { row }) => {
  const cells = cellsByLine(row.design).flatMap(line =>
    line.map(cell => SLOTS.map(n => cell.field[`label${n}`])),
  );
  const bare = cells.filter(
    fields => fields.includes('miktar') && !fields.some(field => field.includes('birim')),
  );
  expect(bare).toEqual([]);
});

test.each<[string, ListDefinition, printed: number]>([
  ['invoices', InvoiceList.def, 0],
  ['lines of invoices', lines.InvoiceLineList.def, 0],
  ['variants on invoices', variants.InvoiceVariantList.def, 0],
  ['dispatch notes, which go with their goods', DispatchNoteList.def, 1],
])('whoever sees no amounts prints none: %s', (_, { reports }, printed) => {
  registerScreens({ Rpr2101: async () => () => null });
  const { viewAmountsRight } = documentKinds.FAT;
  const seen = (hasRight: ListContext['hasRight']) =>
    allowedActions(reports, { _key: 1 }, { hasRight, rights: {} } as ListContext).filter(
      ({ reportCode = '' }) => reportCode !== 'scf4301a',
    );
  expect(seen(right => right !== viewAmountsRight)).toHaveLength(printed);
  expect(seen(() => true).length).toBeGreaterThan(0);
});
