import { fireEvent, render, screen } from '@testing-library/react-native';
import { shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import { createLineOrder } from './lineOrder';
import { MovementRecorder } from './movementRecorder';
import { ScanTab } from './ScanTab';

test('the camera closes when another tab is shown', async () => {
  const slip = { _key: 7n, turu: shelfSlipKinds.entry, belgeturu: shelfSlipSources.none };
  const server = {
    send: async () => ({ state: 'done', reply: { code: 200, result: [] } }) as const,
    waitBeforeRetry: async () => {},
  };
  const recorder = new MovementRecorder(slip as any, [], { decimals: 2, proposesLotQuantity: true }, server);
  const levels = createLineOrder();
  const lines = (isHidden: boolean) => (
    <ScanTab recorder={recorder} lineOrder={levels} isHidden={isHidden} onScan={() => {}} />
  );
  await render(lines(false));
  await fireEvent.press(screen.getByLabelText('Kamerayla oku'));
  expect(screen.getByLabelText('Kamerayı kapat')).toBeTruthy();
  await screen.rerender(lines(true));
  expect(screen.queryByLabelText('Kamerayı kapat')).toBeNull();
});
