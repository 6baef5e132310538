/*
 * Shows an attachment that is already in memory, so nothing is downloaded for display. The
 * measured size of the area below the bar and the current rotation together give the image its
 * style, inside a frame that handles zooming.
 */
import { useState } from 'react';
import { Image, StyleSheet, View } from 'react-native';
import { navigation } from '@/core/navigation';
import { type Attachment, attachments } from '@/ui/files/attachments';
import { NuvNavbar } from '../page/NuvNavbar';
import { rotatedStyle } from './rotatedStyle';
import { Zoomable } from './Zoomable';

interface Props {
  componentId: string;
  title: string;
  file: Attachment;
}

/** Shows one picture over the whole screen, with buttons to save and turn it. */
export function NuvImagePreview({ componentId, title, file }: Props) {
  // Zero until the first `onLayout`; a later layout, such as after turning the device, measures it
  // anew.
  const [{ width, height }, setSize] = useState({ width: 0, height: 0 });
  // In degrees, in quarter turns from 0 to 270: at 270 the next press gives 360 % 360 = 0.
  const [rotation, setRotation] = useState(0);
  return (
    <View style={styles.screen}>
      <NuvNavbar
        title={title}
        onBack={() => navigation.pop(componentId)}
        actions={[
          { icon: 'download', label: 'İndir', onPress: () => void attachments.saveToDownloads(file) },
          { icon: 'rotate-left', label: 'Döndür', onPress: () => setRotation((rotation + 90) % 360) },
        ]}
      />
      <View style={styles.screen} onLayout={event => setSize(event.nativeEvent.layout)}>
        <Zoomable style={{ width, height }}>
          <Image
            source={{ uri: `data:${file.type};base64,${file.content}` }}
            resizeMode="contain"
            accessibilityLabel={title}
            style={rotatedStyle(rotation, width, height)}
          />
        </Zoomable>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1, backgroundColor: '#000000' } });
