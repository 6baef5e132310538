/*
 * Renders the table info screen with one right granted at a time and checks that the card search
 * button appears for the first right and not for the second.
 */
import { render, screen } from '@testing-library/react-native';
import { zxcommon } from '@/core/zxcommon';
import { testHouse } from '../house/testing';
import type { TableInfo } from '../house/types';
import { Rst1000MasaBilgi } from './Rst1000MasaBilgi';

test.each([
  ['may list accounts', 'scf.scf1100.00', true],
  ['may list none', 'rst.rst1000.19', false],
])('a waiter who %s charges a table to one: %s', async (_, right, may) => {
  // Grants exactly one key, so a screen that asked for another right would fail the first case.
  jest.spyOn(zxcommon, 'getAuth').mockImplementation(key => key === right);
  const info = { kisisayisi: 1 } as TableInfo;
  await render(<Rst1000MasaBilgi componentId="1" title="Masa Bilgisi" house={testHouse()} info={info} />);
  expect(Boolean(screen.queryByLabelText('Kart No: Ara'))).toBe(may);
});
