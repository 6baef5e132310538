import { useState } from 'react';

/**
 * React hook for an input whose value the server holds. `field`: props for the input, which sends what was typed when
 * the user leaves it; emptied, it sends nothing and shows the old value again. `change` sends a value at once. What was
 * sent is shown until `send` has ended, then `stored` again. `send` shows failures itself.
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
