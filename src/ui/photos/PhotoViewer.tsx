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
import { NuvButton } from '../buttons/NuvButton';
import { ConfirmBar } from './ConfirmBar';
import { lying } from './lying';
import type { Photo } from './photos';
import { Zoomable } from './Zoomable';

interface Props {
  photos: readonly Photo[];
  start: number;
  onClose: () => void;
  onDelete: (photo: Photo) => void;
  /** Without it there is no add button. */
  onAdd?: () => void;
  /** Shows all photos as a strip below the large one. */
  strip?: boolean;
}

async function share(photo: Photo) {
  try {
    const path = await FileHelper.dlFile(
      'cacheStorage',
      `foto-${keyText(photo._key)}.jpg`,
      photo.aws_url_full,
    );
    await files.share(path, 'image/jpeg');
    await FileHelper.deleteFile(path);
  } catch {
    infoPanel.updatePanel('Fotoğraf paylaşılamadı.', 'Error');
  }
}

/** Photos at full size, one beside the other. */
export function PhotoViewer({ photos, start, onClose, onDelete, onAdd, strip }: Props) {
  const [{ width, height }, setSize] = useState({ width: 0, height: 0 });
  const [index, setIndex] = useState(start);
  const [turned, setTurned] = useState(0);
  /** To be deleted, once its user has said yes. */
  const [asked, setAsked] = useState<Photo>();
  const [zoomed, setZoomed] = useState(false);
  const pages = useRef<FlatList<Photo>>(null);
  const at = Math.min(index, photos.length - 1);
  const photo = photos[at];
  // Another one can have come into its place: an earlier one was deleted meanwhile.
  const asking = !!asked && !!photo && sameKey(asked._key, photo._key);

  useBackHandler(() => {
    if (asking) setAsked(undefined);
    else onClose();
    return true;
  });

  function show(next: number) {
    setIndex(next);
    setTurned(0);
    setZoomed(false);
    setAsked(undefined);
  }
  const go = (next: number) => {
    pages.current?.scrollToOffset({ offset: next * width, animated: true });
    show(next);
  };
  const tool = (icon: string, label: string, onPress: () => void, disabled = !photo) => (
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
        {tool('ico_back_light', 'Geri', onClose, false)}
        <Text style={styles.count}>{photo ? `${at + 1} / ${photos.length}` : ''}</Text>
        {onAdd ? tool('camera-plus-outline', 'Fotoğraf Ekle', onAdd, false) : null}
        {tool('share', 'Paylaş', () => void share(photo!))}
        {tool('rotate-left', 'Döndür', () => setTurned((turned + 90) % 360))}
        {tool('trash', 'Fotoğrafı Sil', () => setAsked(photo))}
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
              if (next !== at && photos[next]) show(next);
            }}
            renderItem={({ item, index: place }) => (
              <Zoomable key={`${place === at}`} onZoom={setZoomed} style={{ width, height }}>
                <Image
                  source={{ uri: item.aws_url_full }}
                  resizeMode="contain"
                  accessibilityLabel={`${translate._('Fotoğraf')} ${place + 1}`}
                  style={place === at ? lying(turned, width, height) : { width, height }}
                />
              </Zoomable>
            )}
          />
        ) : null}
      </View>
      {photos.length > 1 && !asking ? (
        <View style={styles.bar}>
          {tool('chevron-back', 'Önceki', () => go(at - 1), at === 0)}
          <View style={styles.count} />
          {tool('chevron-forward', 'Sonraki', () => go(at + 1), at === photos.length - 1)}
        </View>
      ) : null}
      {asking ? (
        <ConfirmBar
          text="Fotoğrafı Sil"
          onNo={() => setAsked(undefined)}
          onYes={() => {
            setAsked(undefined);
            onDelete(photo);
          }}
        />
      ) : null}
      {strip ? (
        <FlatList
          data={photos}
          horizontal
          keyExtractor={item => keyText(item._key)}
          style={styles.strip}
          renderItem={({ item, index: place }) => (
            <NuvButton
              label={`${translate._('Fotoğraf')} ${place + 1}`}
              color="#000000"
              onPress={() => go(place)}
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
