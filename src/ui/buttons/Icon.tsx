/*
 * Draws a named icon as stacked svg paths inside a box of fixed size that ignores touches and is
 * hidden from screen readers.
 */
import { View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { colors } from '@/core/colors';
import { type IconName, layersOf } from '@/utils/images/icons';

export interface IconProps {
  name: IconName;
  size?: number;
  color?: string;
}

/** Shows an icon. Screen readers skip it: the text or button beside it has the name. */
export function Icon({ name, size = 24, color = colors.TEXTDARK }: IconProps) {
  // A solid layer is filled and has no outline; the others are only outlined. A layer's own colour
  // wins over `color`. Line widths are in units of the 24-unit view box, so the default 2 becomes
  // 4 at size 48.
  return (
    <View
      accessible={false}
      accessibilityElementsHidden
      importantForAccessibility="no-hide-descendants"
      pointerEvents="none"
      style={{ width: size, height: size }}
    >
      <Svg
        width={size}
        height={size}
        viewBox="0 0 24 24"
        fill="none"
        strokeLinecap="round"
        strokeLinejoin="round"
      >
        {layersOf(name).map((layer, at) => (
          <Path
            key={at}
            d={layer.d}
            fill={layer.solid ? (layer.color ?? color) : 'none'}
            stroke={layer.solid ? 'none' : (layer.color ?? color)}
            strokeWidth={layer.width ?? 2}
          />
        ))}
      </Svg>
    </View>
  );
}
