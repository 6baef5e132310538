import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { createElement } from 'react';
import { DialogHost } from '@/ui/dialogs/DialogHost';

/** Returns the entry of a scan, with a quantity if one stands before its code: "5 8690123456789". */
export function scanOf(text: string): { no: string; miktar?: string } {
  const [no = '', miktar] = text.split(' ').reverse();
  return miktar === undefined ? { no } : { no, miktar };
}

/** Lets everything else go on, also with fake timers. */
const nextTurn = (): Promise<void> =>
  new Promise(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(0);
  });

/**
 * Waits for what is being done, and meanwhile gives this answer to each question what a typed number means: / × / for a
 * number of labels, /^[^×]+$/ for the whole quantity.
 */
export async function answeringNumbers<Result>(answer: RegExp, doing: Promise<Result>): Promise<Result> {
  let isDone = false;
  void doing.finally(() => (isDone = true));
  await render(createElement(DialogHost, null));
  while (!isDone) {
    await act(nextTurn);
    const button = screen.queryByRole('button', { name: answer });
    if (button) await fireEvent.press(button);
  }
  return doing;
}
