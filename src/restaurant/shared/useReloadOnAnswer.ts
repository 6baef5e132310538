import { useEffect, useEffectEvent, useRef } from 'react';
import { navigation } from '@/core/navigation';

/**
 * Calls `reload` when an order or payment that waited for the server's answer has got it, if this screen is in front.
 * `unanswered`: names all that are waiting, such as "12,15"; "" for none. Nothing happens when the first one begins to
 * wait.
 */
export function useReloadOnAnswer(componentId: string, unanswered: string, reload: () => unknown): void {
  const before = useRef('');
  const onChange = useEffectEvent(() => {
    if (before.current && navigation.currentComponentId() === componentId) void reload();
    before.current = unanswered;
  });
  useEffect(() => onChange(), [unanswered]);
}
