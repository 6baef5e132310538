import { colors } from '@/core/colors';
import type { SliderBarProps } from './SliderBar';

/** Draws the browser's own slider. */
export const SliderBar = ({ label, testID, onChange, onDone, ...p }: SliderBarProps) => (
  <input
    {...p}
    type="range"
    aria-label={label}
    data-testid={testID}
    onChange={event => onChange(Number(event.currentTarget.value))}
    onPointerUp={event => onDone(Number(event.currentTarget.value))}
    onKeyUp={event => onDone(Number(event.currentTarget.value))}
    style={{ flex: 1, minWidth: 0, height: 46, margin: '0 0 0 12px', accentColor: colors.ACTIONBUTTONCOLOR }}
  />
);
