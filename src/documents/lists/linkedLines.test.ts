/*
 * Checks which request part restricts a list of lines when it is opened from another document. The
 * first tests feed a canned server reply and compare the filter itself, including the cases that
 * need no reply. The last one runs the filter against the demo company and compares document
 * numbers, so it also covers the way from order to invoice through dispatch notes, which takes a
 * second query.
 */
import { documentKinds, type SifType } from '@/core/documentKinds';
import { mergeParts } from '@/framework/list/listRequest';
import { type ListContext, ListNotLoaded, type Row } from '@/framework/list/types';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { fetchLinkedLinesFilter } from './linkedLines';

/**
 * Beyond 2^53, so as a plain number this key and its neighbours would round to the same value. The
 * exact digits expected below show that keys stay bigints up to the filter text.
 */
const KEY = 9223365439785137001n;
const opened = (sifType?: string, defaultParam: unknown = 5n) =>
  ({
    screenParams: { props: { defaultParam, parameters: { sifType, sifTur: '2' } } },
  }) as unknown as ListContext;
/**
 * Two lines share the source 7n and the third has 0, which counts as no key. Hence '7,7' below:
 * duplicates stay, the empty link is dropped.
 */
const lines: Row[] = [
  { _key: KEY, _key_scf_teklif_kalemi: { _key: 7n, _key_scf_teklif: 3n } },
  { _key: KEY + 1n, _key_scf_teklif_kalemi: { _key: 7n } },
  { _key: KEY + 2n, _key_scf_teklif_kalemi: 0 },
];
const answer = async () => ({ state: 'done', reply: { result: { m_kalemler: lines } } }) as never;

test.each<[string, SifType, ListContext, condition: unknown]>([
  [
    'order lines made from an offer',
    'SIP',
    opened('TEK'),
    ['_key_scf_teklif_kalemi', 'IN', `${KEY},${KEY + 1n},${KEY + 2n}`],
  ],
  ['offer lines that an order came from', 'TEK', opened('SIP'), ['_key', 'IN', '7,7']],
  ['notes behind an invoice that has none', 'IRS', opened('FAT'), ['_key', '=', '0']],
  ['offer lines of a request', 'TEK', opened('TLP'), ['_key_scf_talep', '=', 5n]],
  ['opened from the menu', 'SIP', opened(undefined, undefined), undefined],
  ['opened to pick returned lines', 'FAT', opened('IRS', { __tumdonemler: true }), undefined],
])('%s', async (_, own, list, condition) => {
  expect(await fetchLinkedLinesFilter(own, list, answer)).toEqual(condition ? { filters: [condition] } : {});
});

test('a document that can’t be opened has no lines; without an answer the user can try again', async () => {
  const refused = async () => ({ state: 'refused', reply: { code: 400 }, reasons: [] }) as never;
  // A refusal yields no lines, and that must become a filter without matches, since {} would list
  // everything.
  expect(await fetchLinkedLinesFilter('TEK', opened('SIP'), refused)).toEqual({
    filters: [['_key', '=', '0']],
  });
  await expect(
    fetchLinkedLinesFilter('TEK', opened('SIP'), async () => ({ state: 'unknown' })),
  ).rejects.toThrow(ListNotLoaded);
});

test.each<[string, from: SifType, fisno: string, own: SifType, linked: string]>([
  ['an order that was shipped, then invoiced', 'SIP', 'SP000001', 'FAT', 'FT000060'],
  ['its invoice', 'FAT', 'FT000060', 'SIP', 'SP000001'],
  ['its dispatch note', 'IRS', 'IR000023', 'SIP', 'SP000001'],
])('%s leads to the lines of the other', async (_, from, fisno, own, linked) => {
  const demo = createDemoCompany();
  const { table } = documentKinds[from];
  const { _key, turu: sifTur } = demo.findRow(table, 'fisno', fisno);
  const c = { screenParams: { props: { defaultParam: _key, parameters: { sifType: from, sifTur } } } };
  const part = await fetchLinkedLinesFilter(own, c as unknown as ListContext, async (method, args) =>
    demo.callServer(method, args),
  );
  const rows: Row[] = demo.fetchResult(
    `${documentKinds[own].table}_listele_ayrintili`,
    mergeParts([part], 'class'),
  );
  // One document can have several matching lines, so numbers are compared once each. An empty
  // result fails too.
  expect([...new Set(rows.map(row => row.fisno))]).toEqual([linked]);
});
