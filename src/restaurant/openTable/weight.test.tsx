/*
 * Runs a weighed line (1.254) and a counted one (3) through returning and moving, and checks the
 * amounts sent to the server. Each case opens a table against a stubbed server, answers the
 * dialogs by their texts and reads the outcome from the recorded calls. A return proposes the
 * whole weight but one piece of the counted line, while a move takes the full amount of both.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import type { CallOutcome } from '@/core/webservice';
import { createTestServices } from '@/framework/form/testing';
import { tableLine, testHall, testRestaurantData, testTable } from '@/restaurant/shared/testing';
import type { Hall, Row } from '@/restaurant/shared/types';
import { DialogHost } from '@/ui/dialogs/dialogs';
import { OpenTable } from './openTable';
import { askAndReturnLine, movePickedToTable } from './tableActions';

/** Does a step, and answers its questions by pressing these one after the other. */
async function answered(step: () => Promise<void>, ...names: string[]): Promise<void> {
  // The step settles only after its questions are answered, so its promise is kept here and
  // awaited last; awaiting it inside the first `act` would hang.
  let done!: Promise<void>;
  await act(async () => {
    done = step();
  });
  for (const name of names)
    await fireEvent.press(screen.queryByRole('combobox', { name }) ?? screen.getAllByText(name).at(-1)!);
  await act(() => done);
}

test.each([
  ['1.2540000000', 1.254, 1.254],
  ['3.0000000000', 1, 3],
])('of %s on a table %d is proposed to go back, and %s moves', async (miktar, back, moved) => {
  const meat = tableLine('Antrikot', 2119.26, { miktar });
  const done = (result: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });
  const app = createTestServices({
    server: method =>
      done(method === 'rst_menu_getir' ? { __siparisler: [{ _key: 77, _key_rst_masa: 21 }] } : [meat]),
  });
  const hall: Hall = { ...testHall, __masalar: [{ ...testTable(), _key: 22, masano: '6' }] };
  const open = new OpenTable(
    { restaurantData: testRestaurantData(), hall, table: testTable(), title: '', halls: [hall] },
    app,
    jest.fn(),
  );
  await open.reload();
  await render(<DialogHost>{null}</DialogHost>);
  // Skips calls that carry neither parameter and takes the latest of the rest.
  const sent = (): Row =>
    app.calls.filter(({ args }) => args.params._key || args.params.sipariskalemitasi).at(-1)!.args.params;

  await answered(() => askAndReturnLine(open, meat), 'Tamam');
  expect(sent().iptalmiktari).toBe(back);

  open.togglePicked(meat);
  await answered(() => movePickedToTable(open), 'Masa', '6', 'Tamam');
  expect(Number(sent().aktarilacakkalemler[0].aktarilanmiktar)).toBe(moved);
});
