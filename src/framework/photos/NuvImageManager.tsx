/*
 * Draws one record's photos as a grid of square cells: first those on the server, then those still
 * in the queue, then spinners for what is loading or being prepared. The lists and the functions
 * that change them come from `usePhotos`, and the grid is drawn again from what that hook returns.
 * A tap on a server photo opens the large viewer or completes a swap. A tap on an unsent one goes
 * to `photoQueue.askWhatToDo` instead, because it has no server key to swap or delete by.
 */
import { useState } from 'react';
import {
  ActivityIndicator,
  Image,
  Pressable,
  ScrollView,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { keyText, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useLongWait } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { RecordHeading } from '@/ui/page/RecordHeading';
import { PhotoViewer } from '@/ui/photos/PhotoViewer';
import type { Photo, PhotoOwner } from '@/ui/photos/photos';
import { askPhotoSource, type PhotoSource, photoSources, pickPhotos } from '@/ui/photos/pickPhotos';
import { photoQueue, SENT_WHEN_CONNECTED, type UnsentPhoto } from './photoQueue';
import { usePhotos } from './usePhotos';

/**
 * The record's fields arrive as plain props, and the component gathers them into `owner` with a
 * rest pattern. A new prop of the screen itself must therefore be named in that pattern, or it
 * ends up in the owner.
 */
interface Props extends PhotoOwner {
  componentId: string;
  /** Opens at the large photo, and closes with it. */
  isVisibleImageModal?: boolean;
}

/** Returns what is shown on a photo that isn't on the server yet. */
const stateText = ({ state, photo }: UnsentPhoto) =>
  photo.reason ? 'Fotoğraf Eklenemedi' : state === 'waiting' ? SENT_WHEN_CONNECTED : 'Gönderiliyor';

/** Shows the photos of one record, and lets the user add, delete and reorder them. */
export function NuvImageManager({ componentId, isVisibleImageModal = false, ...owner }: Props) {
  // `adding` is a number and becomes that many spinner cells; `busy` holds key texts, and a photo
  // listed there shows a spinner in place of its image. What remains in `change` are the functions
  // for the list.
  const { photos, unsent, failed, adding: preparingCount, busy: busyKeys, ...change } = usePhotos(owner);
  // A position in `photos`, not a key; undefined means that the viewer is closed. A start value of
  // 0 has no effect until the list has arrived, because the viewer also needs `photos`.
  const [openIndex, setOpenIndex] = useState<number | undefined>(isVisibleImageModal ? 0 : undefined);
  /** Held down to change places with the photo tapped next. */
  const [photoToMove, setPhotoToMove] = useState<Photo>();
  const isLong = useLongWait(!photos);
  const { width, height } = useWindowDimensions();
  // Four cells fit in a row in landscape, three in portrait. Rounding down keeps the row within
  // the width: 400 / 3 gives 133, and three cells take 399, while 134 would need 402 and wrap the
  // third.
  const side = Math.floor(width / (width > height ? 4 : 3));

  async function add(source: PhotoSource) {
    // Each photo is awaited before the next, so they are added in the order in which they were
    // picked. If nothing was picked, the loop doesn't run.
    for (const { uri } of await pickPhotos(source)) await change.add(uri);
  }

  function openOrSwap(photo: Photo, at: number) {
    setPhotoToMove(undefined);
    // `photoToMove` still has the value of this render, although the state was cleared just above.
    // With A held, a tap on C swaps the two, while a tap on A itself opens it large; either way
    // the hold is over.
    if (photoToMove && !sameKey(photoToMove._key, photo._key)) void change.swap(photoToMove, photo);
    else setOpenIndex(at);
  }

  // Without a list there is one spinner, or none after a failure; with a list there are
  // `preparingCount` of them. During a long wait the spinner and the retry button show together.
  // The text for an empty record needs a loaded list and nothing unsent or in preparation, so it
  // can't appear during loading.
  return (
    <View style={styles.screen}>
      <NuvNavbar title="Fotoğraf Listeleme" onBack={() => navigation.pop(componentId)} />
      <RecordHeading title={owner.name} code={owner.extraInfo} />
      {(failed || isLong) && !photos ? (
        <NuvButton
          text={translate._('Tekrar Dene')}
          onPress={() => void change.refresh()}
          style={styles.again}
        />
      ) : null}
      <ScrollView contentContainerStyle={styles.grid}>
        {photos?.map((photo, at) => {
          // Compared by key, so the mark stays on the photo when a refreshed list brings new
          // objects.
          const isPicked = !!photoToMove && sameKey(photoToMove._key, photo._key);
          // Holding the picked photo again releases it, and holding another moves the pick there
          // without swapping. React Native doesn't call `onPress` after a long press that has its
          // own handler, so the hold itself opens nothing.
          return (
            <Pressable
              key={keyText(photo._key)}
              role="button"
              accessibilityLabel={`${translate._('Fotoğraf')} ${at + 1}`}
              aria-selected={isPicked}
              onPress={() => openOrSwap(photo, at)}
              onLongPress={() => setPhotoToMove(isPicked ? undefined : photo)}
              style={[styles.cell, { width: side, height: side }, isPicked && styles.picked]}
            >
              {busyKeys.includes(keyText(photo._key)) ? (
                <ActivityIndicator color={colors.BUTTONDARK} />
              ) : (
                <Image source={{ uri: photo.aws_url_full }} resizeMode="contain" style={styles.image} />
              )}
            </Pressable>
          );
        })}
        {unsent.map((one, at) => (
          <Pressable
            key={`left ${at}`}
            role="button"
            accessibilityLabel={translate._(stateText(one))}
            onPress={() => void photoQueue.askWhatToDo(one)}
            style={[styles.cell, { width: side, height: side }]}
          >
            <Image
              source={{ uri: `data:image/jpeg;base64,${one.photo.content}` }}
              resizeMode="contain"
              style={[styles.image, styles.left]}
            />
            <View style={styles.state}>
              {one.state === 'waiting' ? null : <ActivityIndicator color={colors.BUTTONDARK} />}
              <Text style={[styles.why, !!one.photo.reason && styles.refused]}>
                {translate._(stateText(one))}
              </Text>
            </View>
          </Pressable>
        ))}
        {Array.from({ length: photos ? preparingCount : failed ? 0 : 1 }, (_, at) => (
          <View key={at} style={[styles.cell, { width: side, height: side }]}>
            <ActivityIndicator color={colors.BUTTONDARK} accessibilityLabel={translate._('Yükleniyor')} />
          </View>
        ))}
        {photos?.length === 0 && !preparingCount && !unsent.length ? (
          <Text style={styles.none}>{translate._('Henüz fotoğraf yok.')}</Text>
        ) : null}
      </ScrollView>
      <BottomBarButton>
        <NuvActionButton
          isInBottomBar
          label="Fotoğraf Ekle"
          items={photoSources.map(([key, value, icon]) => ({
            key,
            value,
            icon,
            onPress: () => void add(key),
          }))}
        />
      </BottomBarButton>
      {openIndex !== undefined && photos ? (
        <PhotoViewer
          photos={photos}
          startIndex={openIndex}
          showsStrip={isVisibleImageModal}
          onClose={() => (isVisibleImageModal ? navigation.pop(componentId) : setOpenIndex(undefined))}
          onDelete={photo => {
            // Closed before the removal, because the index would stand for another photo, or none,
            // once the list is shorter. A viewer that is the whole screen stays open.
            if (!isVisibleImageModal) setOpenIndex(undefined);
            void change.remove(photo);
          }}
          onAdd={
            isVisibleImageModal
              ? async () => {
                  const source = await askPhotoSource();
                  // If the user leaves the question without choosing a source, nothing is added.
                  if (source) await add(source);
                }
              : undefined
          }
        />
      ) : null}
    </View>
  );
}

/**
 * React Native draws borders inside a cell's width and height, so the thicker border of `picked`
 * doesn't push its neighbours into another row. `picked` and `refused` must come after the base
 * style in their arrays, since later entries win.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  grid: { flexDirection: 'row', flexWrap: 'wrap', paddingTop: 8, paddingBottom: 88 },
  cell: { borderWidth: 0.5, borderColor: colors.BORDERCOLOR, alignItems: 'center', justifyContent: 'center' },
  picked: { borderWidth: 3, borderColor: colors.TEXTERROR },
  image: { width: '100%', height: '100%' },
  left: { opacity: 0.5 },
  state: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    padding: 4,
    backgroundColor: colors.TEXTLIGHT,
  },
  why: { fontSize: 12, textAlign: 'center', color: colors.TEXTDARK },
  refused: { color: colors.TEXTERROR },
  again: { margin: 24 },
  none: {
    flex: 1,
    padding: 32,
    textAlign: 'center',
    fontSize: fonts.FONTSIZETEXT,
    color: colors.LISTGRAYDARK,
  },
});
