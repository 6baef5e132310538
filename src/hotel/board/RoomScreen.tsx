/*
 * Shows one room and lets a user with the right for it set the room's state. The row handed over
 * by the caller is shown at once and replaced by a fresh one on opening and on each return to the
 * screen. A tap on a state takes the lock `isSending`, compares the shown state with the server's,
 * asks if they conflict, and then sends the new one. The shown room takes on the new state only
 * after the server has confirmed it, and lists elsewhere are told to reload.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { navigation, useOnReappear } from '@/core/navigation';
import type { HousekeepingRoomRow } from '@/core/records/hotel';
import { hasRight } from '@/core/rights';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { Icon } from '@/ui/buttons/Icon';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';
import { fetchRoom } from './fetchRooms';
import { findRoomState, OCCUPIED, type RoomStateCode, roomStates } from './roomStates';

/** The user stands before the room and waits. Setting the same state twice does no harm. */
const TIMEOUT_MS = 15_000;

/** Shows one room. A tap on a state, such as "Temiz" (clean), stores it at once. */
export function RoomScreen({ componentId, item }: { componentId: string; item: HousekeepingRoomRow }) {
  const [room, setRoom] = useState(item);
  const { _key, odano } = room;
  // Shared by the fault form opened from here and by the list of faults, which gets them as
  // `newParameters`.
  const formParameters = { odaKey: _key, odaNo: odano };
  const stateCode = room.odadurum;
  // Highlights the state line after a change made here has been stored. It stays set until the
  // screen is closed.
  const [isChanged, setIsChanged] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  // A ref, not state, because it must take effect at once: a second tap can come before the next
  // render, and a running `refresh` has to see the present value after its wait.
  const isSending = useRef(false);
  const mayChangeState = hasRight('ote.ote9000.03');

  /** Fetches the room again and shows it, unless a new state is being sent. Without an answer nothing changes. */
  async function refresh() {
    const now = await fetchRoom(item);
    // The lock is read after the wait, so an answer that arrives in the middle of a change is
    // dropped, even if it was requested before the tap.
    if (now && !isSending.current) setRoom(now);
  }
  const onOpen = useEffectEvent(refresh);
  useEffect(() => void onOpen(), []);
  useOnReappear(componentId, () => void refresh());

  /**
   * Fetches the room's state. If a colleague has set another one meanwhile, shows it and asks whether to replace it.
   * Returns true without an answer of the server.
   */
  async function confirmIfChangedMeanwhile(odadurum: RoomStateCode): Promise<boolean> {
    const now = await fetchRoom(item);
    // `stateCode` is the state the user saw when tapping. If the screen shows 'K' and the user
    // taps 'T', then 'K', 'T' or no answer from the server goes on without a question, while 'A'
    // leads to one.
    if (!now || now.odadurum === stateCode || now.odadurum === odadurum) return true;
    // The colleague's state appears behind the question and stays there if the user declines.
    setRoom(now);
    // Takes the spinner away while the question is open. The buttons are enabled again by this,
    // but `isSending` is still set, so `changeState` ignores taps.
    setIsBusy(false);
    const [is, wanted] = [now.odadurum, odadurum].map(code => translate._(findRoomState(code)?.text ?? ''));
    const text = `${odano} numaralı oda az önce "${is}" yapılmış. "${wanted}" yapılsın mı?`;
    const choices = ['Değiştir', 'Vazgeç'] as const;
    return (await askUser({ type: 'Warning', title: 'Uyarı', text, choices })) === 'Değiştir';
  }

  /**
   * Sends a new state of the room and shows the outcome. Asks first if a colleague has changed it meanwhile. For "out
   * of order" also offers the form for a fault.
   */
  async function changeState(odadurum: RoomStateCode) {
    if (isSending.current) return;
    isSending.current = true;
    setIsBusy(true);
    const isConfirmed = await confirmIfChangedMeanwhile(odadurum);
    // Brings the spinner back after a question answered with yes, and leaves it off after a no.
    setIsBusy(isConfirmed);
    if (!isConfirmed) {
      // The lock has to be released on this way out too, or this screen would ignore further taps
      // and refreshes.
      isSending.current = false;
      return;
    }
    // Not awaited, so the state is sent while the user is still reading the question about the
    // form.
    if (odadurum === 'A' && hasRight('ote.ote3200.02')) void offerFaultForm();
    const kart = { _key_ote_oda: _key, odano, odadurum };
    const answer = await webservice.call('ote_oda_durumtarihcesi_guncelle', { kart }, { ms: TIMEOUT_MS });
    isSending.current = false;
    setIsBusy(false);
    // Without an answer the list of rooms shows whether it was stored.
    if (answer.state !== 'refused') savedChanges.reloadLists();
    // With any other outcome the room keeps the state shown before.
    if (answer.state === 'done') {
      // Builds on the latest row instead of `room`, which is the one from the time of the tap:
      // `confirmIfChangedMeanwhile` may have put a newer one in its place.
      setRoom(now => ({ ...now, odadurum }));
      setIsChanged(true);
      infoPanel.updatePanel(answer.reply.msg ?? 'Oda durumu değiştirildi.', 'Success');
    }
  }

  /** Asks whether to report a fault for this room, and opens the form if so. */
  async function offerFaultForm() {
    const answer = await askUser({ text: 'Arıza-bakım formu açılsın mı ?', choices: ['Tamam', 'Vazgeç'] });
    if (answer !== 'Tamam') return;
    navigation.push('Ote3201', {
      mod: 'New',
      title: 'Arıza-Bakım Formu',
      templateType: 'ote3201',
      screenName: 'Ote3201',
      parameters: formParameters,
    });
  }

  // Label, text and whether to highlight the line. An unknown state code gives an empty text, and
  // any `bosdolu` other than `OCCUPIED` counts as free.
  const lines: [string, string, boolean?][] = [
    ['Oda Tipi', room.odatipi ?? ''],
    ['Oda Durum', translate._(findRoomState(stateCode)?.text ?? ''), isChanged],
    ['Boş/Dolu', translate._(room.bosdolu === OCCUPIED ? 'Dolu' : 'Boş')],
  ];

  return (
    <View style={styles.page}>
      <NuvNavbar title="Oda Detay" onBack={() => navigation.pop(componentId)} />
      <ScrollView contentContainerStyle={styles.content}>
        <Text style={styles.room}>{odano}</Text>
        {lines.map(([label, text, lit]) => (
          <View key={label} style={[styles.fact, lit && styles.lit]}>
            <Text style={styles.label}>{translate._(label)}</Text>
            <Text style={styles.text}>{text}</Text>
          </View>
        ))}
        {mayChangeState ? (
          <View style={styles.states}>
            {(Object.keys(roomStates) as RoomStateCode[]).map(code => {
              // The buttons come in the order of the keys in `roomStates`. The one for the present
              // state is filled with its color but can still be tapped, which sends the same state
              // again.
              const { text, icon, color } = roomStates[code];
              return (
                <Pressable
                  key={code}
                  role="button"
                  accessibilityLabel={translate._(text)}
                  aria-pressed={stateCode === code}
                  disabled={isBusy}
                  onPress={() => void changeState(code)}
                  style={({ pressed }) => [
                    styles.state,
                    { borderColor: color },
                    stateCode === code && { backgroundColor: color },
                    pressed && styles.pressed,
                  ]}
                >
                  <Icon name={icon} size={34} color={stateCode === code ? colors.TEXTLIGHT : color} />
                  <Text style={[styles.word, stateCode === code && styles.chosen]}>{translate._(text)}</Text>
                </Pressable>
              );
            })}
          </View>
        ) : null}
        <View style={styles.buttons}>
          <NuvButton
            text={translate._('Oda Arıza Kayıtları')}
            icon="tools"
            style={styles.button}
            onPress={() =>
              navigation.push('Ote3200', {
                screenName: 'Ote3200',
                filterOdaNo: odano,
                newParameters: formParameters,
              })
            }
          />
          <NuvButton
            text={translate._('Oda HK Durum Tarihçesi')}
            icon="calendar"
            style={styles.button}
            onPress={() =>
              navigation.push('Ote3010', { screenName: 'Ote3010', filterOdaNo: odano, odaKey: _key })
            }
          />
        </View>
      </ScrollView>
      <NuvSpinner visible={isBusy} />
    </View>
  );
}

/**
 * The state buttons wrap by `flexBasis`: a 360 wide screen leaves 328 inside the padding, so three
 * of them fit (3 × 100 + 2 × 8 = 316) and a fourth starts a new row. `lit` overrides the
 * background of `fact` because it comes later in the style list.
 */
const styles = StyleSheet.create({
  page: { flex: 1 },
  content: { padding: 16, gap: 8, width: '100%', maxWidth: 560, alignSelf: 'center' },
  room: { fontSize: 40, fontWeight: 'bold', textAlign: 'center', color: colors.TEXTDARK },
  fact: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    gap: 12,
    padding: 12,
    borderRadius: 8,
    backgroundColor: colors.PAGEBACKGROUNDLIGHTCOLOR,
  },
  lit: { backgroundColor: '#FFE3C7' },
  label: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  text: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK, flexShrink: 1 },
  states: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginVertical: 8 },
  state: {
    flexGrow: 1,
    flexBasis: 100,
    minHeight: 88,
    borderWidth: 2,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 6,
    gap: 4,
  },
  pressed: { opacity: 0.7 },
  word: { fontSize: 13, fontWeight: 'bold', textAlign: 'center', color: colors.TEXTDARK },
  chosen: { color: colors.TEXTLIGHT },
  buttons: { flexDirection: 'row', gap: 8 },
  button: { flex: 1 },
});
