/*
 * Shows a live camera with a shutter button, then the picture taken, with a bar to keep or drop
 * it. Keeping it closes the screen with the picture's address as the answer, which `takePhotos`
 * awaits from `openScreen`; going back pops the screen without one. Two states decide what is
 * drawn: the address of the picture and the reason why there is no camera.
 */
import { useRef, useState } from 'react';
import { Image, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { Camera, type CameraHandle } from '@/platform/camera';
import { NuvButton } from '../buttons/NuvButton';
import { NuvNavbar } from '../page/NuvNavbar';
import { ConfirmBar } from './ConfirmBar';

/** Lets the user take one picture, and answers with its address. */
export function NuvCamera({ componentId }: { componentId: string }) {
  const camera = useRef<CameraHandle>(null);
  // While this is undefined, the shutter is shown. "No" sets it back to undefined, and the camera,
  // which stayed mounted under the picture, is at once ready for another try.
  const [taken, setTaken] = useState<string>();
  // Set by the camera itself. The text then replaces the camera, and the shutter goes too, so only
  // the way back is left.
  const [unavailableReason, setUnavailableReason] = useState<string>();

  return (
    <View style={styles.screen}>
      <NuvNavbar title="Fotoğraf Çek" onBack={() => navigation.pop(componentId)} />
      <View style={styles.view}>
        {unavailableReason ? (
          <Text style={styles.missing}>{translate._(unavailableReason)}</Text>
        ) : (
          <Camera ref={camera} style={StyleSheet.absoluteFill} onUnavailable={setUnavailableReason} />
        )}
        {taken ? <Image source={{ uri: taken }} resizeMode="contain" style={styles.taken} /> : null}
      </View>
      {taken ? (
        <ConfirmBar
          text="Fotoğrafı Ekle"
          onNo={() => setTaken(undefined)}
          onYes={() => navigation.closeWithAnswer(componentId, taken)}
        />
      ) : unavailableReason ? null : (
        <NuvButton
          icon="camera-plus"
          label={translate._('Fotoğraf Çek')}
          color="rgba(255, 255, 255, 0.5)"
          onPress={async () => setTaken(await camera.current?.takePicture())}
          style={styles.shutter}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#000000' },
  view: { flex: 1, justifyContent: 'center' },
  taken: { ...StyleSheet.absoluteFill, backgroundColor: '#000000' },
  missing: { padding: 24, textAlign: 'center', color: colors.TEXTLIGHT, fontSize: fonts.FONTSIZETEXT },
  shutter: { position: 'absolute', bottom: 32, alignSelf: 'center', width: 78, height: 78, borderRadius: 39 },
});
