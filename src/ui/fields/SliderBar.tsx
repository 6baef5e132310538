/*
 * Maps the props shared with the browser variant onto the community slider; `value`, `step`,
 * `disabled` and `testID` pass through the spread unchanged.
 */
import Slider from '@react-native-community/slider';
import { colors } from '@/core/colors';

export interface SliderBarProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step: number;
  disabled?: boolean;
  testID?: string;
  onChange: (value: number) => void;
  /**
   * Called when the thumb is let go, whereas `onChange` already follows it during the drag.
   */
  onDone: (value: number) => void;
}

/** Draws the device's own slider. */
export const SliderBar = ({ label, min, max, onDone, onChange, ...p }: SliderBarProps) => (
  <Slider
    {...p}
    accessibilityLabel={label}
    minimumValue={min}
    maximumValue={max}
    onValueChange={onChange}
    onSlidingComplete={onDone}
    minimumTrackTintColor={colors.ACTIONBUTTONCOLOR}
    thumbTintColor={colors.ACTIONBUTTONCOLOR}
    style={{ flex: 1, height: 46, marginLeft: 4 }}
  />
);
