import { fieldsOf } from '@/framework/rows/design';
import * as lines from './lines';
import * as variants from './variants';

const lists = Object.entries({ ...lines, ...variants }).flatMap(([code, list]) => [
  [code, list.def.row] as const,
  ...('functional' in list ? [[`${code}Functional`, list.functional.def.row] as const] : []),
]);

test.each(lists)('%s shows no amount without the right to see it', (_, { design, hidden = {} }) => {
  const amounts = fieldsOf(design).filter(field => /fiyat|tutar|toplam/.test(field));
  expect(Object.values(hidden).flat()).toEqual(expect.arrayContaining(amounts));
});
