import { useEffect, useEffectEvent, useRef } from 'react';
import { navigation } from '@/core/navigation';

/**
 * `out` names the orders and payments of this device that wait for an answer. When it changes, the screen in front
 * reads its data again.
 */
export function useReloadOnAnswer(componentId: string, unanswered: string, reload: () => unknown): void {
  const before = useRef('');
  const onChange = useEffectEvent(() => {
    if (before.current && navigation.currentComponentId() === componentId) void reload();
    before.current = unanswered;
  });
  useEffect(() => onChange(), [unanswered]);
}
