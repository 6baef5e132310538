import type { Row } from '@/framework/list/types';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { CashMovementList } from './cashMovementList';

test('both movements of a currency exchange open the exchange', () => {
  const { fetchResult, findRow } = createDemoCompany();
  const { _key } = findRow('scf_kasakart', 'kasakartkodu', 'K03');
  const rows: Row[] = fetchResult('scf_kasakart_hareket_listele', { params: { _key } });
  const ends = rows.filter(row => row.fisno === 'DV000001');
  expect(ends.length).toBeGreaterThan(0);
  for (const row of ends) {
    const record = (CashMovementList.def.record as (row: Row) => any)(row);
    expect(record.screen).toBe('Scf3201');
    expect(fetchResult('scf_doviz_islem_getir', { key: record.recordOfRow(row)._key }).fisno).toBe(
      'DV000001',
    );
  }
});
