/*
 * Renders the control that `controlOf` picks for a field definition, types into it where the case
 * needs it, and checks what it shows or hands to its callbacks. The forms are bare objects with
 * just the members that the control reads, so a control that begins to read another one needs it
 * added here.
 */
import { fireEvent, render, screen } from '@testing-library/react-native';
import { useState } from 'react';
import { data } from '@/core/data';
import { controlOf } from './controls';
import type { FormModel } from './formModel';
import { field } from './template';

test.each([
  ['earsivgonderimeposta', 'none'],
  ['aciklama', 'characters'],
])('where the company writes in capitals, only addresses keep small letters: %s', async (name, capitals) => {
  data.parameters = { '32767.sis.sistem.herzamanbuyukharf': 'E' };
  // Nothing in the definition marks the first field as an e-mail field: `textKindOf` tells it by
  // the `eposta` at the end of its name.
  const own = field(`scf_fatura.${name}`, name);
  const Control = controlOf(own);
  await render(<Control field={own} label={name} value="" onChange={() => {}} {...({} as any)} />);
  expect(screen.getByLabelText(name).props.autoCapitalize).toBe(capitals);
});

test('"5+3" is a discount of five percent and then one of three', async () => {
  const fields = [1, 2, 3].map(n =>
    field(`scf_fatura_kalemi.indirim${n}`, `İndirim ${n}`, 'numeric', { precision: 2 }),
  );
  const typed = jest.fn();
  // The setters for later discounts find their fields in `shownFields` and call `leaveField` after
  // each value, so it has to exist even though it does nothing.
  const form = {
    values: {},
    shownFields: fields,
    setWhileTyping: typed,
    leaveField: () => {},
  } as unknown as FormModel;
  // What is typed has to come back as `value`, as it does from a form, for the box to show it
  // after the blur.
  function Owner() {
    const [value, setValue] = useState('0');
    const Control = controlOf(fields[0]!);
    return (
      <Control
        {...{ form, order: 0, label: 'İndirim', testID: 'alan', value, onChange: setValue }}
        field={fields[0]!}
        onDone={now => typed('indirim1', now)}
      />
    );
  }
  await render(<Owner />);
  const box = () => screen.getByTestId('alan');
  await fireEvent(box(), 'focus');
  for (const text of ['5', '5+', '5+3']) await fireEvent.changeText(box(), text);
  await fireEvent(box(), 'blur');
  // The first call comes from `onDone`, the second from the setter of the next discount, which
  // uses the full field name. Only two numbers were typed, so the third discount gets none.
  expect(typed.mock.calls).toEqual([
    ['indirim1', '5'],
    ['scf_fatura_kalemi.indirim2', '3'],
  ]);
  expect(box().props.value).toBe('5,00');
});

// The field decides what the dot means. In an amount it parts thousands, even where three decimals
// would fit; in the others it starts the decimals.
test.each([
  ['scf_fatura_kalemi.birimfiyati', 4, '1500'],
  ['scf_kasaislemleri.borc', 3, '1500'],
  ['scf_kasaislemleri.borc', 2, '1500'],
  ['scf_fatura_kalemi.miktar', 3, '1.500'],
  ['scf_fatura_kalemi.dovizkuru', 4, '1.500'],
  ['scf_fiyatkarti.fiyatyuzde', 3, '1.500'],
])('"1.500" typed into %s with %i decimals is %s', async (name, precision, value) => {
  const one = field(name, 'Alan', 'numeric', { precision });
  const Control = controlOf(one);
  const onChange = jest.fn();
  // `shownFields` can be left out, as none of these names ends in `indirim` and a digit.
  const form = { values: {} } as FormModel;
  await render(
    <Control
      field={one}
      form={form}
      order={0}
      label="Alan"
      testID="alan"
      onChange={onChange}
      onDone={() => {}}
      value=""
    />,
  );
  await fireEvent(screen.getByTestId('alan'), 'focus');
  await fireEvent.changeText(screen.getByTestId('alan'), '1.500');
  expect(onChange).toHaveBeenLastCalledWith(value);
});

test('a number shows as many decimals as its field wants at least, not all that it takes', async () => {
  // 34.5 is filled up to the two decimals of `leastprecision`; with all six of `precision` it
  // would read 34,500000.
  const rate = field('scf_fatura.dovizkuru', 'Kur', 'numeric', { precision: 6, leastprecision: 2 });
  const Control = controlOf(rate);
  const props = { form: { values: {}, shownFields: [] }, testID: 'kur', onChange: () => {} } as any;
  await render(<Control {...props} field={rate} label="Kur" value="34.5" />);
  expect(screen.getByTestId('kur').props.value).toBe('34,50');
});
