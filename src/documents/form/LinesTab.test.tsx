/*
 * Checks that pressing "(0)", the sign for serials still to be entered, calls the list of serials.
 */
import { render, screen, userEvent, waitFor } from '@testing-library/react-native';
import { LinesTab } from './LinesTab';
import { openTracked } from './testing';

// The real one draws no rows without a layout.
jest.mock('@/ui/page/VirtualList', () => ({
  // Draws the first row alone, so the document must have at least one line.
  VirtualList: ({ data, renderItem }: any) => renderItem(data[0], 0),
}));

test('a touch on the sign that a line’s serials are missing leads to them, as one on the line does', async () => {
  const { document, list } = await openTracked();
  await render(<LinesTab document={document} />);
  await userEvent.press(screen.getByText('(0)'));
  await waitFor(() => expect(list).toHaveBeenCalled());
});
