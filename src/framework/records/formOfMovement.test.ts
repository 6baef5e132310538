/*
 * Runs sample movement rows through `formOfMovement` and compares the screen, and the key of the
 * record it would open, with the expected pair.
 */
import type { Row } from '@/framework/list/types';
import { formOfMovement } from './formOfMovement';

/**
 * Above 2^53, so it has to be a bigint: a plain number would round it to a neighbouring key.
 */
const KEY = 9223365439785137001n;

// Each row's own `_key` is 5, so expecting KEY proves that a linked key was used instead.
test.each<[string, Row, [screen?: string, key?: unknown]]>([
  ['an invoice opens by its own key', { tip: 'FATURA', _key: 5, _key_scf_fatura: KEY }, ['Scf2201', KEY]],
  [
    'or by that of its line',
    { tip: 'FATURA', _key: 5, _key_scf_fatura: 0, _key_fiskalemi: KEY },
    ['Scf2201', KEY],
  ],
  [
    'cash paid with an invoice opens the invoice',
    { tip: 'KASAISLEM', _key: 5, _key_scf_fatura: KEY },
    ['Scf2201', KEY],
  ],
  ['bulk cash opens nothing', { tip: 'KASAISLEM', _key: 5, _key_scf_kasaislemleri_toplu: KEY }, []],
  ['other cash opens its slip', { tip: 'KASAISLEM', _key: 5, _key_scf_fatura: '0' }, ['Scf3101', 5]],
  [
    'an exchange has two ends',
    { tip: 'KASAISLEM', _key: 5, _key_kaynak1: KEY, _key_kaynak2: 7 },
    ['Scf3201', KEY],
  ],
  [
    'a movement is a line of its slip',
    { tip: 'CARIFIS', _key: 5, _key_carihesap_fisi: KEY },
    ['Scf1301', KEY],
  ],
  ['a cheque', { tip: 'CEK-SENET', _key: 5, turu: 'CG' }, ['Bcs2101', 5]],
  ['an unknown kind', { tip: 'DEVIR', _key: 5 }, []],
])('%s', (_, row, [screen, key]) => {
  const source = formOfMovement(row);
  expect(source?.screen).toBe(screen);
  // Without `recordOfRow` the row itself is the record, as for the cheque with 5; without a form
  // both sides are undefined.
  expect(source && (source.recordOfRow?.(row) ?? row)._key).toBe(key);
});
