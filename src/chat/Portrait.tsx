/*
 * Draws a picture cut to a circle, or an icon on a circle of the same size if the address is
 * missing or empty.
 */
import { Image, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { Icon } from '@/ui/buttons/Icon';

interface Props {
  address?: string;
  isGroup?: boolean;
  /**
   * Diameter of the circle. With 32 the radius is 16 and the icon 19.2.
   */
  size: number;
}

/** A round picture of a person or group; an icon if there is none. */
export const Portrait = ({ address, isGroup = false, size }: Props) => (
  <View style={[styles.round, { width: size, height: size, borderRadius: size / 2 }]}>
    {address ? (
      <Image source={{ uri: address }} style={{ width: size, height: size }} />
    ) : (
      <Icon name={isGroup ? 'people' : 'person'} size={size * 0.6} color={colors.LISTGRAYDARK} />
    )}
  </View>
);

/**
 * Without overflow 'hidden' the corners of the square picture would stick out of the circle.
 */
const styles = StyleSheet.create({
  round: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    backgroundColor: colors.DISABLEDBACKGROUND,
  },
});
