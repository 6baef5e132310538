/*
 * Draws the same layers as the native icon with the same props, but as a plain svg element of the
 * page.
 */
import { colors } from '@/core/colors';
import { layersOf } from '@/utils/images/icons';
import type { IconProps } from './Icon';

/** Shows an icon, drawn by the browser without an svg library. */
export function Icon({ name, size = 24, color = colors.TEXTDARK }: IconProps) {
  // Without flexShrink 0 a long text beside the icon could squeeze it. Clicks pass through to the
  // element around it.
  return (
    <svg
      aria-hidden="true"
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      strokeLinecap="round"
      strokeLinejoin="round"
      style={{ flexShrink: 0, pointerEvents: 'none' }}
    >
      {layersOf(name).map((layer, at) => (
        <path
          key={at}
          d={layer.d}
          fill={layer.solid ? (layer.color ?? color) : 'none'}
          stroke={layer.solid ? 'none' : (layer.color ?? color)}
          strokeWidth={layer.width ?? 2}
        />
      ))}
    </svg>
  );
}
