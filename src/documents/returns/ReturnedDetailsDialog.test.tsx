/*
 * Drives the real dialog through `DialogHost` and a scan queue, with three serials sold and two
 * allowed back. Scans and presses change the same choice.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { Big } from '@/core/numbers';
import { ScanQueue } from '@/framework/barcode/scanQueue';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { askForReturnedDetails } from './ReturnedDetailsDialog';
import type { SoldDetail } from './returnLines';

test('of several sold devices the scanned one goes back; the user can still choose another', async () => {
  // This promise never settles, so the callback yields nothing while the dialog reads
  // `queue.codes`.
  const queue = new ScanQueue(async () => new Promise(() => {}));
  const sold = ['UP7A001', 'UP7A002', 'UP7A003'].map(
    numarasi => ({ numarasi, turu: 'S', miktar: '1' }) as SoldDetail,
  );
  await render(<DialogHost />);
  let answer: Promise<SoldDetail[] | undefined>;
  await act(async () => {
    answer = askForReturnedDetails(queue.codes, 'Tansiyon Aleti', sold, new Big(2));
  });
  await act(async () => queue.add('multi_barcode', { no: 'UP7A003' }));
  await act(async () => queue.add('multi_barcode', { no: 'UP7A001' }));
  await fireEvent.press(screen.getByLabelText('UP7A001'));
  // The scans made it 2 of 2. Unticking UP7A001 outweighs its scan, which frees the place for
  // UP7A002.
  await fireEvent.press(screen.getByLabelText('UP7A002'));
  await fireEvent.press(screen.getByText('Tamam'));
  expect((await answer!)?.map(({ numarasi }) => numarasi)).toEqual(['UP7A002', 'UP7A003']);
});
