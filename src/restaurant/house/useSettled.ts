import { useEffect, useEffectEvent, useRef } from 'react';
import { navigation } from '@/core/navigation';

/** `out` names what went out from here. Once something of it is clear, the screen in front reads its data again. */
export function useSettled(componentId: string, out: string, read: () => unknown): void {
  const before = useRef('');
  const onChange = useEffectEvent(() => {
    if (before.current && navigation.currentComponentId() === componentId) void read();
    before.current = out;
  });
  useEffect(() => onChange(), [out]);
}
