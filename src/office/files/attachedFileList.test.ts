/*
 * Calls the `baseRequest` of `AttachedFileList` with a bare screen context and compares the
 * request part it returns.
 */
import type { ListContext, RequestPart } from '@/framework/list/types';
import { AttachedFileList } from './attachedFileList';

// A key of 0 in the opener's filter doesn't count as a restriction, so the last row still expects
// `matchesNothing`.
test.each<[string, object, RequestPart['filters'], RequestPart]>([
  ['the menu', {}, [], {}],
  ['a record', { _key_list: 5n }, [], { filters: [['_key_list', '=', 5n]] }],
  ['a record, by a list that restricts it itself', { _key_list: 5n }, [['_key_list', '=', 5n]], {}],
  ['a record without a key', { _key_list: 0 }, [['_key_list', '=', 0]], { matchesNothing: true }],
])('opened from %s the list holds no other record’s files', (_, parameters, filters, part) => {
  const base = AttachedFileList.def.baseRequest as (list: ListContext) => RequestPart;
  expect(base({ screenParams: { parameters, requestPart: { filters } } } as unknown as ListContext)).toEqual(
    part,
  );
});
