/*
 * Collects slip numbers from camera and keyboard, and assigns their orders to the courier in one
 * go. Both ways in lead through CodeEntry to `onCode`, which puts the number into `list`; the
 * screen draws itself from that list. Saving first takes in what is still typed, then passes the
 * whole list to `takeOverAll`, and closes the screen only if that returns true. After a failure
 * the numbers stay, to be corrected or sent again.
 */
import { useRef, useState } from 'react';
import { FlatList, Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { CodeEntry, type CodeEntryHandle } from '@/framework/barcode/CodeEntry';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { pickOption } from '@/ui/dialogs/dialogs';
import { useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvBarkod } from '@/ui/scanner/NuvBarkod';
import type { Deliveries } from './deliveries';
import { addSlipNumber } from './deliveryOrder';

interface Props {
  componentId: string;
  title: string;
  deliveries: Deliveries;
}

/** Couriers scan slips here, and take over all of their orders at once. The list stays until that is done. */
export function TakeOverScreen({ componentId, title, deliveries }: Props) {
  // Created once by the initialiser and kept while the screen is mounted. An Observable and not
  // plain state, because `remove` and `save` need the newest list through `get()`, where `numbers`
  // would still be that of the render they were created in.
  const [list] = useState(() => new Observable<readonly string[]>([]));
  const numbers = useObservable(list);
  const [hasCamera, setCamera] = useState(false);
  // Gives access to CodeEntry's own methods: the camera passes its codes to `takeScanned`, and
  // `save` calls `takeTyped`.
  const entry = useRef<CodeEntryHandle>(null);
  const isBusy = useObservable(deliveries.isBusy);
  // The question before leaving is only needed while there are numbers to lose; an empty list can
  // be left at once.
  const leave = useLeaveWithConfirmation(componentId, () => numbers.length > 0);

  async function remove(number: string) {
    const answer = await pickOption({ title: 'İşlem Seçiniz', options: [['delete', 'Sil']] });
    // The list is read after the dialog has closed, so numbers that were added while it was open
    // aren't lost. There is just one option, so an answer of any kind means deletion, and
    // dismissing the dialog changes nothing.
    if (answer) list.set(list.get().filter(one => one !== number));
  }
  async function save() {
    // Must come before the list is read, or a number that was typed but not confirmed would be
    // missing from the request.
    entry.current?.takeTyped();
    const all = list.get();
    // An empty list sends nothing and leaves the screen open. `takeOverAll` tells the courier
    // about unknown numbers and orders that are already taken, so nothing more is shown here when
    // it returns false.
    if (all.length && (await deliveries.takeOverAll(all))) navigation.pop(componentId);
  }

  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      {hasCamera ? (
        <NuvBarkod
          cameraOpen
          timeoutPeriod={1500}
          finderWidth={160}
          finderHeight={90}
          barcodeReceived={({ data }) => entry.current?.takeScanned(data)}
          style={styles.camera}
        />
      ) : null}
      <View style={styles.entry}>
        <CodeEntry
          ref={entry}
          label="Fiş No"
          testID="toplu-kurye-fisno"
          onCode={code => {
            // `addSlipNumber` returns the list to be stored, sorted and without duplicates: "1"
            // added to ["3"] gives ["1", "3"], and " 3x" after that changes nothing. As the
            // numbers stay unique, they can serve as keys of the FlatList and `remove` can filter
            // by value.
            list.set(addSlipNumber(list.get(), code));
            return true;
          }}
          style={styles.code}
        />
        <NuvButton
          icon="barcode-scan"
          word={hasCamera ? 'Kamerayı kapat' : 'Kamerayla oku'}
          onPress={() => setCamera(!hasCamera)}
        />
      </View>
      <Text style={styles.heading}>{`${translate._('Fiş No')} (${numbers.length})`}</Text>
      <FlatList
        data={numbers}
        keyExtractor={number => number}
        keyboardShouldPersistTaps="handled"
        renderItem={({ item }) => (
          <Pressable role="button" onPress={() => void remove(item)} style={styles.row}>
            <Text style={styles.number}>{item}</Text>
          </Pressable>
        )}
      />
      <NuvButton
        text={translate._(isBusy ? 'Kaydediliyor ...' : 'Kaydet')}
        icon={isBusy ? undefined : 'checkmark'}
        color={colors.ACTIONPOSITIVE}
        disabled={isBusy}
        style={styles.save}
        onPress={() => void save()}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  camera: { width: 200, height: 200, alignSelf: 'center', marginTop: 8 },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 6, padding: 8 },
  code: { flex: 1 },
  heading: {
    padding: 10,
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTLIGHT,
    backgroundColor: colors.BUTTONDARK,
  },
  row: {
    minHeight: 52,
    justifyContent: 'center',
    padding: 12,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  number: { fontSize: 18, color: colors.TEXTDARK },
  save: { minHeight: 52, margin: 8 },
});
