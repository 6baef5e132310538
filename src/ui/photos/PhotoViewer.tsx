import { useRef, useState } from 'react';
import { FlatList, Image, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { FileHelper } from '@/core/files';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { keyText, sameKey } from '@/core/keys';
import { useBackHandler } from '@/core/navigation';
import { translate } from '@/core/translate';
import { files } from '@/platform/files';
import type { IconName } from '@/utils/images/icons';
import { NuvButton } from '../buttons/NuvButton';
import { ConfirmBar } from './ConfirmBar';
import type { Photo } from './photos';
import { rotatedStyle } from './rotatedStyle';
import { Zoomable } from './Zoomable';

interface Props {
  photos: readonly Photo[];
  startIndex: number;
  onClose: () => void;
  /** Called after the user has confirmed the deletion. */
  onDelete: (photo: Photo) => void;
  /** Called by the add button. Without it there is none. */
  onAdd?: () => void;
  /** Shows small pictures of all photos below the large one. */
  showsStrip?: boolean;
}

/**
 * Downloads a photo in full size and opens the share dialog for it, then deletes the downloaded file. Tells the user if
 * that fails.
 */
async function sharePhoto(photo: Photo): Promise<void> {
  try {
    const path = await FileHelper.dlFile(`foto-${keyText(photo._key)}.jpg`, photo.aws_url_full);
    await files.share(path, 'image/jpeg');
    await FileHelper.deleteFile(path);
  } catch {
    infoPanel.updatePanel('Fotoğraf paylaşılamadı.', 'Error');
  }
}

/** Shows photos at full size. The user swipes from one to the next, and can share, turn and delete them. */
export function PhotoViewer({ photos, startIndex, onClose, onDelete, onAdd, showsStrip }: Props) {
  const [{ width, height }, setSize] = useState({ width: 0, height: 0 });
  const [index, setIndex] = useState(startIndex);
  const [rotation, setRotation] = useState(0);
  /** The photo whose deletion the user is asked to confirm. */
  const [photoToDelete, setPhotoToDelete] = useState<Photo>();
  const [zoomed, setZoomed] = useState(false);
  const pages = useRef<FlatList<Photo>>(null);
  const at = Math.min(index, photos.length - 1);
  const photo = photos[at];
  // Another photo may now be in its place, because an earlier one was deleted in the meantime.
  const isConfirming = !!photoToDelete && !!photo && sameKey(photoToDelete._key, photo._key);

  useBackHandler(() => {
    if (isConfirming) setPhotoToDelete(undefined);
    else onClose();
    return true;
  });

  /** Makes the photo at this index the current one, and resets zoom and rotation. */
  function selectPhoto(next: number) {
    setIndex(next);
    setRotation(0);
    setZoomed(false);
    setPhotoToDelete(undefined);
  }
  const scrollToPhoto = (next: number) => {
    pages.current?.scrollToOffset({ offset: next * width, animated: true });
    selectPhoto(next);
  };
  /** Returns a button of the bar. Unless `disabled` says otherwise, it works whenever there is a photo. */
  const toolButton = (icon: IconName, label: string, onPress: () => void, disabled = !photo) => (
    <NuvButton
      key={icon}
      icon={icon}
      label={translate._(label)}
      color="#000000"
      disabled={disabled}
      onPress={onPress}
      style={disabled && styles.off}
    />
  );

  return (
    <View style={styles.screen}>
      <View style={styles.bar}>
        {toolButton('arrow-back', 'Geri', onClose, false)}
        <Text style={styles.count}>{photo ? `${at + 1} / ${photos.length}` : ''}</Text>
        {onAdd ? toolButton('camera-plus', 'Fotoğraf Ekle', onAdd, false) : null}
        {toolButton('share', 'Paylaş', () => void sharePhoto(photo!))}
        {toolButton('rotate-left', 'Döndür', () => setRotation((rotation + 90) % 360))}
        {toolButton('trash', 'Fotoğrafı Sil', () => setPhotoToDelete(photo))}
      </View>
      <View style={styles.pages} onLayout={event => setSize(event.nativeEvent.layout)}>
        {width ? (
          <FlatList
            ref={pages}
            key={width}
            data={photos}
            horizontal
            pagingEnabled
            scrollEnabled={!zoomed}
            showsHorizontalScrollIndicator={false}
            initialScrollIndex={photos.length ? at : undefined}
            getItemLayout={(_, item) => ({ length: width, offset: width * item, index: item })}
            keyExtractor={item => keyText(item._key)}
            scrollEventThrottle={32}
            onScroll={({ nativeEvent }) => {
              const next = Math.round(nativeEvent.contentOffset.x / width);
              if (next !== at && photos[next]) selectPhoto(next);
            }}
            renderItem={({ item, index: place }) => (
              <Zoomable key={`${place === at}`} onZoomChange={setZoomed} style={{ width, height }}>
                <Image
                  source={{ uri: item.aws_url_full }}
                  resizeMode="contain"
                  accessibilityLabel={`${translate._('Fotoğraf')} ${place + 1}`}
                  style={place === at ? rotatedStyle(rotation, width, height) : { width, height }}
                />
              </Zoomable>
            )}
          />
        ) : null}
      </View>
      {photos.length > 1 && !isConfirming ? (
        <View style={styles.bar}>
          {toolButton('chevron-back', 'Önceki', () => scrollToPhoto(at - 1), at === 0)}
          <View style={styles.count} />
          {toolButton('chevron-forward', 'Sonraki', () => scrollToPhoto(at + 1), at === photos.length - 1)}
        </View>
      ) : null}
      {isConfirming ? (
        <ConfirmBar
          text="Fotoğrafı Sil"
          onNo={() => setPhotoToDelete(undefined)}
          onYes={() => {
            setPhotoToDelete(undefined);
            onDelete(photo);
          }}
        />
      ) : null}
      {showsStrip ? (
        <FlatList
          data={photos}
          horizontal
          keyExtractor={item => keyText(item._key)}
          style={styles.strip}
          renderItem={({ item, index: place }) => (
            <NuvButton
              label={`${translate._('Fotoğraf')} ${place + 1}`}
              color="#000000"
              onPress={() => scrollToPhoto(place)}
              style={[styles.thumb, place === at && styles.current]}
            >
              <Image source={{ uri: item.aws_url_full }} resizeMode="cover" style={styles.thumbImage} />
            </NuvButton>
          )}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { ...StyleSheet.absoluteFill, backgroundColor: '#000000' },
  bar: { flexDirection: 'row', alignItems: 'center', padding: 4 },
  off: { opacity: 0.4, backgroundColor: '#000000' },
  count: { flex: 1, color: colors.TEXTLIGHT, fontSize: fonts.FONTSIZETEXT, paddingHorizontal: 8 },
  pages: { flex: 1 },
  strip: { flexGrow: 0, height: 84 },
  thumb: {
    width: 76,
    height: 76,
    margin: 4,
    padding: 0,
    paddingHorizontal: 0,
    paddingVertical: 0,
    borderRadius: 4,
  },
  current: { borderWidth: 2, borderColor: colors.TEXTLIGHT },
  thumbImage: { width: '100%', height: '100%' },
});
