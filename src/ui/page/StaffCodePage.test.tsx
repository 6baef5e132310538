/*
 * Drives the page through its key pad while the test holds each answer of `onEnter` back, so that
 * typing and checking overlap in a fixed order.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { StaffCodePage } from './StaffCodePage';

test('a code typed while another is being checked keeps all its digits and is checked next', async () => {
  const asked: [code: string, answer: (left?: string) => void][] = [];
  await render(
    <StaffCodePage
      title="OPERATÖR KODU"
      onEnter={code => new Promise(resolve => asked.push([code, resolve as () => void]))}
    />,
  );
  const type = async (code: string) => {
    for (const key of code) await fireEvent.press(screen.getByRole('button', { name: key }));
  };
  const enter = () => fireEvent.press(screen.getByTestId('GİRİŞ'));
  await type('109');
  await enter();
  await type('10');
  // The refusal of 109 arrives when the field already holds "10"; it must not overwrite that, or
  // the 2 would not complete 102.
  await act(async () => asked[0]![1]('109'));
  await type('2');
  await enter();
  await type('103');
  await enter();
  expect(asked.map(([code]) => code)).toEqual(['109', '102']);
  // An empty string still means refused, as only undefined lets in, so the waiting 103 is checked
  // now.
  await act(async () => asked[1]![1](''));
  expect(asked.map(([code]) => code)).toEqual(['109', '102', '103']);
});
