/*
 * Wraps text and images in the app's default styles. An image path is sorted into a named icon or
 * a picture source, and each is drawn by its own component.
 */
import {
  Image,
  type ImageSourcePropType,
  type StyleProp,
  StyleSheet,
  Text,
  type TextStyle,
  View,
  type ViewStyle,
} from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { Icon } from './Icon';

/** Shown as given: callers translate it. */
export function NuvText({ text, style }: { text?: string; style?: StyleProp<TextStyle> }) {
  // The caller's style comes last and so wins over the defaults.
  return <Text style={[styles.text, style]}>{text}</Text>;
}

export type ImagePath = ImageSourcePropType | { uri: string } | string;

/** The app's own pictures ("ico_back_light") and addresses alike. */
export function NuvImage({
  path,
  label,
  size = 24,
  color,
  style,
}: {
  path: ImagePath;
  /** Without it the image is decoration and says nothing. */
  label?: string;
  /**
   * Applies to icons only; a picture fills the surrounding view, which needs its size from
   * `style`.
   */
  size?: number;
  color?: string;
  style?: StyleProp<ViewStyle>;
}) {
  // Stays undefined for a bundled image, which is then passed on as it is.
  const uri =
    typeof path === 'string' ? path : typeof path === 'object' && 'uri' in path ? path.uri : undefined;
  // A name with neither a scheme nor a slash is an icon: 'ico_back_light' passes, 'img/a.png' does
  // not.
  const own = uri !== undefined && !/^[a-z]+:|\//i.test(uri);
  return (
    <View role={label ? 'img' : undefined} accessibilityLabel={label} style={[styles.image, style]}>
      {own ? (
        <Icon name={uri} size={size} color={color} />
      ) : (
        <Image
          source={typeof path === 'string' ? { uri: path } : (path as ImageSourcePropType)}
          resizeMode="contain"
          accessible={false}
          style={styles.picture}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  image: { alignItems: 'center', justifyContent: 'center' },
  picture: { width: '100%', height: '100%' },
});
