import { useState } from 'react';

/**
 * Returns the props of an input whose value the server holds (`field`), the shown value, and a function that sends
 * another one. The input shows what was sent until its answer, then `stored` again. Emptying it sends nothing.
 */
export function useServerValue(stored: unknown, send: (value: string) => Promise<unknown>) {
  const [draft, setDraft] = useState<string | null>();
  const [sent, setSent] = useState<{ value: string }>();
  const value = sent?.value ?? String(stored ?? '');
  /** Shows the value until the server has answered. */
  async function sendValue(next: string) {
    const ownValue = { value: next };
    setSent(ownValue);
    await send(next);
    setSent(now => (now === ownValue ? undefined : now));
  }
  const field = {
    value: draft === undefined ? value : draft,
    onChange: setDraft,
    onDone(typed: string | null) {
      setDraft(undefined);
      if (typed) void sendValue(typed);
    },
  };
  return { value, change: sendValue, field };
}
