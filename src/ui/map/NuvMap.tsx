/*
 * Holds the whole screen in one state object, which changes only through setState with the
 * functions of mapState or with a region reported by the map. Points arrive from a press on the
 * map, a dropped marker, the locate button or a suggestion, and all of these pass through one
 * `takeLatest`. The state's region and marker go down to MapArea, and its position is the answer
 * when the user saves.
 */
import { useEffect, useRef, useState } from 'react';
import { Keyboard, Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation } from '@/core/navigation';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { locateDevice, type Point } from '@/platform/location';
import type { PlaceSuggestion } from '@/platform/placeSearch';
import { limitBrowserGestures } from '@/ui/photos/touches';
import { NuvButton } from '../buttons/NuvButton';
import { askUser } from '../dialogs/dialogs';
import { NuvTextInput } from '../fields/NuvTextInput';
import { NuvNavbar } from '../page/NuvNavbar';
import { MapArea } from './MapArea';
import {
  createMapState,
  formatPosition,
  withChosenPoint,
  withDevicePosition,
  withMarkerAtDevice,
  withSearchResult,
} from './mapState';
import { fetchSuggestions } from './placeSuggestions';

/**
 * How long typing must pause before a search starts.
 */
const TYPING_MS = 200;

interface Props {
  componentId: string;
  title?: string;
  /**
   * Degrees may be numbers or text. If either has 0 as its whole degrees, such as 0.5, the map
   * opens with nothing chosen.
   */
  coords?: Parameters<typeof createMapState>[0];
  doNotShowOkIcon?: boolean;
}

/**
 * Lets the user choose a point on a map, and answers with it and with the zoom. With `doNotShowOkIcon` it only shows
 * the point.
 */
export function NuvMap({ componentId, title = '', coords, doNotShowOkIcon }: Props) {
  // Built on the first render only, so later changes of `coords` don't reset what the user has
  // done.
  const [state, setState] = useState(() => createMapState(coords));
  /** Ignores a position that is found only after the user has chosen another point. */
  const takeLatest = useTakeLatest();

  // Looks for the device only if the map opens without a point. This lookup bypasses `takeLatest`;
  // instead withDevicePosition checks `isChosen` in the state as it is when the answer arrives. A
  // found position can be saved at once, but the text below the map still says that none is set,
  // because formatPosition shows only chosen points.
  useEffect(() => {
    if (state.isChosen) return;
    void locateDevice().then(point => point && setState(now => withDevicePosition(now, point)));
  }, []);

  /** Puts the marker where the device is. Tells the user if that can't be found out. */
  const findMyLocation = () =>
    takeLatest(locateDevice(), point => {
      if (point) setState(now => withMarkerAtDevice(now, point));
      else void askUser({ type: 'Warning', title: 'Konum Alınamadı', text: 'GPS kapalı olabilir.' });
    });

  /** Puts the marker at a suggested place and shows it. Does nothing if its position can't be had. */
  const showSuggestion = (place: PlaceSuggestion) =>
    takeLatest(place.fetchPoint(), point => {
      if (point) setState(now => withSearchResult(now, point, place.description));
    });
  // The point is already known, but goes through `takeLatest` as a resolved promise so that a
  // lookup still under way for the device or a suggestion can't replace it afterwards. The zoom
  // saved with it is that of the region at that moment.
  const choosePoint = (point: Point) =>
    takeLatest(Promise.resolve(point), () => setState(now => withChosenPoint(now, point)));

  // The foot and its row have `box-none`, so touches beside their contents reach the map beneath.
  return (
    <View style={styles.fill}>
      <NuvNavbar title={title} onBack={() => navigation.pop(componentId)} />
      <View style={[styles.fill, limitBrowserGestures('none')]}>
        <MapArea
          region={state.region}
          marker={state.marker}
          onRegion={region => setState(now => ({ ...now, region }))}
          onPoint={point => void choosePoint(point)}
          onTouch={Keyboard.dismiss}
        />
        <PlaceSearch onChoose={place => void showSuggestion(place)} />
        <View style={styles.foot} pointerEvents="box-none">
          <View style={styles.row} pointerEvents="box-none">
            <Text style={styles.position} role="status">
              {formatPosition(state) ?? translate._('Lokasyon Belirlenmemiş')}
            </Text>
            <NuvButton
              icon="locate"
              label={translate._('Konumum')}
              color={colors.BUTTONLIGHT}
              textColor={colors.BUTTONDARK}
              onPress={() => void findMyLocation()}
              style={styles.locate}
            />
          </View>
          {doNotShowOkIcon ? null : (
            <NuvButton
              text={translate._('Kaydet')}
              color={colors.ACTIONPOSITIVE}
              disabled={!state.position}
              onPress={() => navigation.closeWithAnswer(componentId, state.position)}
            />
          )}
        </View>
      </View>
    </View>
  );
}

/** Shows a search field with suggestions below it. Calls `onChoose` with the chosen one. */
function PlaceSearch({ onChoose }: { onChoose: (place: PlaceSuggestion) => void }) {
  const [text, setText] = useState('');
  const [places, setPlaces] = useState<PlaceSuggestion[]>([]);
  // Number of the newest search. A ref, because a running search must read the present value and a
  // change needs no new render.
  const lastSearch = useRef(0);

  // The number rises before the length check, so even clearing the field makes a running search
  // outdated. If "is" was search 3 and the user types "ist" while it is under way, 4 is now the
  // newest and the answer to 3 is dropped.
  useEffect(() => {
    const searchNumber = ++lastSearch.current;
    // Spaces around the text don't count: "a " is still too short and empties the list.
    if (text.trim().length < 2) return setPlaces([]);
    const timer = setTimeout(async () => {
      const found = await fetchSuggestions(text);
      if (searchNumber === lastSearch.current) setPlaces(found);
    }, TYPING_MS);
    // Cancels only a search whose pause hasn't ended yet. One that has already started is stopped
    // by the comparison of numbers above.
    return () => clearTimeout(timer);
  }, [text]);

  return (
    <View style={styles.search}>
      <NuvTextInput
        label="Konum ara"
        placeholder="Konum ara"
        hideLabel
        upper={false}
        value={text}
        onChange={typed => setText(typed ?? '')}
        style={styles.searchBox}
      />
      {places.map(place => (
        <Pressable
          key={place.description}
          role="button"
          style={({ pressed }) => [styles.place, pressed && styles.pressed]}
          onPress={() => {
            // Emptying the text also closes the list, since the effect above then sets no places.
            setText('');
            Keyboard.dismiss();
            onChoose(place);
          }}
        >
          <Text style={styles.placeText}>{place.description}</Text>
        </Pressable>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  search: { margin: 12 },
  searchBox: { marginBottom: 0 },
  place: {
    minHeight: 48,
    justifyContent: 'center',
    paddingHorizontal: 12,
    backgroundColor: colors.PICKERBACKGROUND,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  placeText: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  foot: { position: 'absolute', left: 12, right: 12, bottom: 12, gap: 8 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  position: {
    flex: 1,
    padding: 14,
    borderRadius: 24,
    overflow: 'hidden',
    textAlign: 'center',
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTDARK,
    backgroundColor: 'rgba(255, 255, 255, 0.85)',
  },
  locate: { borderWidth: 1, borderColor: colors.BORDERCOLOR },
});
