/*
 * Shows a PDF under a navigation bar, with a round button over its lower right corner. The same
 * data URI goes to the viewer and, on a press, to `downloadFunc`, which comes from whoever opens
 * the screen.
 */
import { Pressable, StyleSheet, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { PdfView } from './PdfView';

interface Props {
  componentId: string;
  title: string;
  /** The PDF as a data URI. */
  data: string;
  filename: string;
  /** Saves the file and tells the user. */
  downloadFunc: (data: string, filename: string) => void;
}

/** Shows a PDF attachment, with a button to save it. */
export function PdfAttachment({ componentId, title, data, filename, downloadFunc }: Props) {
  // Comes from a hook, so turning the device draws the button anew in its other size.
  const { width, height } = useWindowDimensions();
  const isPortrait = height >= width;
  // A window of 400 by 900 gives a button of 100, and one of 900 by 400 gives 80.
  const size = height / (isPortrait ? 9 : 5);
  // The same two windows leave 20 and 30 to the right and below.
  const edge = width / (isPortrait ? 20 : 30);
  return (
    <View style={styles.page}>
      <NuvNavbar title={title} onBack={() => navigation.pop(componentId)} />
      <PdfView dataUri={data} name={filename} />
      <Pressable
        role="button"
        accessibilityLabel={translate._('İndir')}
        onPress={() => downloadFunc(data, filename)}
        style={({ pressed }) => [
          styles.button,
          { width: size, height: size, borderRadius: size / 2, right: edge, bottom: edge },
          pressed && styles.pressed,
        ]}
      >
        <Icon name="download" size={size / 2} color={colors.BUTTONDARK} />
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  button: {
    position: 'absolute',
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(192, 194, 191, 0.36)',
  },
  pressed: { opacity: 0.6 },
});
