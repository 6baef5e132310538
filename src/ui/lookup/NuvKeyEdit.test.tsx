import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { useState } from 'react';
import type { ListFilterEntry } from '@/core/data';
import { webservice } from '@/core/webservice';
import { NuvKeyEdit } from './NuvKeyEdit';

let serial = 0;
const call = jest.spyOn(webservice, 'call').mockImplementation(async () => ({
  state: 'done',
  reply: { code: 200, result: { kod: `F${++serial}` } as any },
}));
const prefixes = () => call.mock.calls.map(([, args]) => args!.on_eki);

const branch = (value: number): ListFilterEntry[] => [{ field: '_key_sis_sube', operator: '=', value }];
let value: unknown;
function Host(p: {
  start?: string;
  filters?: ListFilterEntry[];
  getDataOnStart?: boolean;
  readonly?: boolean;
}) {
  const [now, setNow] = useState<string | null | undefined>(p.start);
  value = now;
  const series = { table_name: 'scf_fatura', column_name: 'fisno', oneki: 'A', filters: p.filters };
  return (
    <NuvKeyEdit
      label="Fiş No"
      series={series}
      value={now}
      onChange={setNow}
      getDataOnStart={p.getDataOnStart}
      readonly={p.readonly}
    />
  );
}

beforeEach(() => {
  serial = 0;
  call.mockClear();
});

test.each<[string, Parameters<typeof Host>[0], unknown, string]>([
  ['an empty field fetches a number', {}, 'F1', 'F1'],
  ['a read-only one, too', { readonly: true }, 'F1', 'F1'],
  ['unless the form says otherwise', { getDataOnStart: false }, undefined, ''],
  ['a stored number stays', { start: 'X7' }, 'X7', 'X7'],
  ['"-" is shown as no number', { start: '-' }, '-', ''],
  ['one without letters can come as a number', { start: 42 as never }, 42, '42'],
])('%s', async (_, props, kept, shown) => {
  await render(<Host {...props} />);
  await act(async () => {});
  expect(value).toBe(kept);
  expect(screen.getByLabelText('Fiş No').props.value).toBe(shown);
});

test('a number is fetched again if there was no answer', async () => {
  call.mockImplementationOnce(async () => ({ state: 'unknown' }));
  await render(<Host />);
  await act(async () => {});
  expect(value).toBe('F1');
});

test('the button fetches a number with the typed prefix; another series fetches a new number, the same one doesn’t', async () => {
  await render(<Host filters={branch(1)} />);
  await fireEvent.changeText(screen.getByLabelText('Fiş No'), 'B');
  await fireEvent.press(screen.getByRole('button', { name: /Numara Al/ }));
  expect(value).toBe('F2');
  await screen.rerender(<Host filters={branch(1)} />);
  expect(value).toBe('F2');
  await screen.rerender(<Host filters={branch(2)} />);
  expect(value).toBe('F3');
  expect(prefixes()).toEqual(['A', 'B', 'A']);
});
