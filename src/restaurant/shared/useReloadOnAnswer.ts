import { useEffect, useEffectEvent, useRef } from 'react';
import { navigation } from '@/core/navigation';

/**
 * Reloads the screen in front when an order or payment that waited for its answer has got it. `unanswered`: names those
 * that wait, "" for none.
 */
export function useReloadOnAnswer(componentId: string, unanswered: string, reload: () => unknown): void {
  const before = useRef('');
  const onChange = useEffectEvent(() => {
    if (before.current && navigation.currentComponentId() === componentId) void reload();
    before.current = unanswered;
  });
  useEffect(() => onChange(), [unanswered]);
}
