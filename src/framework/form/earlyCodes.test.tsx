import { render } from '@testing-library/react-native';
import { layers } from '@/ui/dialogs/layers';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import { holdInputFor, takeEarlyCodes } from '@/ui/scanner/keyRouting';
import { LoadingPage } from './FormScreen';

beforeEach(() => jest.useFakeTimers());
afterEach(() => jest.useRealTimers());

const asked = () => {
  const id = layers.add({ title: 'Uyarı!', isQuestion: true, render: () => null, leave() {} });
  return () => layers.remove(id);
};
test.each<[string, () => Promise<() => void> | (() => void)]>([
  ['a question stands', asked],
  ['a document loads', async () => (await render(<LoadingPage title="Fatura" />)).unmount],
  ['another screen loads', async () => (await render(<NuvSpinnerWithoutModal />)).unmount],
])('a code that is scanned while %s waits for it, however long that takes', async (_, wait) => {
  const end = await wait();
  holdInputFor('c').onScanned('10042', '');
  jest.advanceTimersByTime(60_000);
  await end();
  expect(takeEarlyCodes('c')).toEqual(['10042']);
  holdInputFor('c').onScanned('10042', '');
  jest.advanceTimersByTime(60_000);
  expect(takeEarlyCodes('c')).toEqual([]);
});
