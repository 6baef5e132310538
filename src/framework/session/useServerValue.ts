import { useState } from 'react';

/**
 * For a field whose value the server keeps: shows what is typed, then what was sent until its answer is there, then,
 * whatever came of it, what the server says. An empty field sends nothing.
 */
export function useServerValue(stored: unknown, send: (value: string) => Promise<unknown>) {
  const [draft, setDraft] = useState<string | null>();
  const [sent, setSent] = useState<{ value: string }>();
  const value = sent?.value ?? String(stored ?? '');
  async function sendValue(next: string) {
    const mine = { value: next };
    setSent(mine);
    await send(next);
    setSent(now => (now === mine ? undefined : now));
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
