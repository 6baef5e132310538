import { hiddenAmounts } from '@/framework/records/amounts';
import { fieldsOf } from '@/framework/rows/design';
import * as lines from './lines';
import * as variants from './variants';

const lists = Object.entries({ ...lines, ...variants }).flatMap(([code, list]) => [
  [code, list.def] as const,
  ...('functional' in list ? [[`${code}Functional`, list.functional.def] as const] : []),
]);

test.each(lists)('%s shows no amount without the right to see it', (_, { method, row }) => {
  const isHidden = hiddenAmounts(method, () => false)!;
  const amounts = fieldsOf(row.design).filter(field => /fiyat|tutar|toplam/.test(field));
  expect(amounts.filter(field => !isHidden(field))).toEqual([]);
});
