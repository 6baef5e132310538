/*
 * Renders one row at two window widths and reads from `numberOfLines` whether its numbers stay on
 * one line or may wrap.
 */
import { render, screen } from '@testing-library/react-native';
import { Dimensions } from 'react-native';
import { DesignedRow } from './DesignedRow';
import { rowDesign } from './rowDesign';

const numbers = rowDesign(['"Fiş:"+fisno 12 left 1', '"Ft.:"+belgeno 14 center 1', 'tarih 14 right 1']);
/**
 * Without `aws_url` no picture takes width from the text.
 */
const row = { fisno: 'FT000060', belgeno: 'YLD2026000000050', tarih: '2026-12-25' };

test.each([
  ['an upright tablet', 768, 1],
  ['a small phone, which would need tiny letters for it', 364, 3],
])('an invoice’s numbers on %s', async (_, width, lines) => {
  const window = { width, height: 1024, scale: 1, fontScale: 1 };
  // Must come before rendering, as the row works out its width from the window.
  Dimensions.set({ window, screen: window });
  await render(<DesignedRow design={numbers} row={row} widthTaken={44} />);
  expect(screen.getByText(/FT000060/)).toHaveProp('numberOfLines', lines);
  expect(screen.getByText(/YLD2026000000050/)).toHaveProp('numberOfLines', lines);
});
