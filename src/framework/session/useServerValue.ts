import { useState } from 'react';

/**
 * For a value that the server holds. Returns `field`, the props of an input that sends what was typed when the user
 * leaves it; the shown `value`; and `change`, which sends another one. What was sent is shown until its answer, then
 * `stored` again. An emptied input sends nothing and shows the old value again.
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
