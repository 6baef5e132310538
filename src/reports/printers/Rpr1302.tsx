/*
 * Lets the user choose a paired Bluetooth printer and its settings, and sends it a report in
 * packets while showing the progress. Opening loads the stored settings and the printer that is
 * still connected; until then neither the form nor the print button can be used. Printing goes
 * through the permission check, the choice of pages, the conversion to bytes and the split into
 * packets, and then hands these to the shared connection. The connection's callbacks drive the
 * progress line and note that a print has begun, which is the answer the screen closes with.
 */
import { type ComponentRef, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { Linking, ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { navigation, useBackHandler } from '@/core/navigation';
import { translate } from '@/core/translate';
import { bluetoothPrinter, type PrinterDevice } from '@/platform/printers';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvNumberInput } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { printerConnection } from './connection';
import { Preview } from './Preview';
import { cutPages, reportText } from './pages';
import { WAITS } from './send';
import { type PrinterSettings, packetSizes, pauses, printerSettings } from './settings';
import { packetsOf, printerBytes, printerKinds } from './streams';

export interface PrinterProps {
  componentId: string;
  /** Base64 of code page 857. */
  text?: string;
  /** The same from a viewer, which then wins. */
  encodedResponse?: string;
  isCharPreview?: boolean;
}

/**
 * Falls back to `text` if the viewer's report is undefined, but not if it is an empty string,
 * since ?? passes over only null and undefined.
 */
export const contentOf = (p: PrinterProps): string =>
  reportText((p.isCharPreview ? p.encodedResponse : undefined) ?? p.text ?? '');

interface Props extends PrinterProps {
  /** The printer that an earlier print left connected. */
  tempConnectedDevice?: PrinterDevice;
}

const ALLOW =
  "Bluetooth cihaz kullanmak için bluetooth NUV Mobile'ın bluetooth'a erişmesine izin vermeniz gerekmektedir.";
const SETTINGS = 'Ayarlar';

/** Who has refused twice isn't asked any more: only the device's settings let him print again. */
async function allowed(): Promise<boolean> {
  if (await bluetoothPrinter.requestPermissions('İzinler', ALLOW, ['Tamam', 'Vazgeç', 'Daha sonra sor']))
    return true;
  const choices = [SETTINGS, 'Kapat'];
  if ((await askUser({ type: 'Warning', title: 'Yazdır', text: ALLOW, choices })) === SETTINGS)
    await Linking.openSettings().catch(() => {});
  // False even after the settings were opened: the call returns without waiting for what the user
  // changes there, so he has to press the button again.
  return false;
}

const warn = (text: string) => askUser({ type: 'Warning', title: 'Yazdır', text });

/** Prints a character report on a printer that is paired with the phone. */
export function Rpr1302(p: Props) {
  // Decoded once, at the first render. Later changes of the props don't reach the text.
  const text = useMemo(() => contentOf(p), []);
  // Undefined until open() has read the stored settings. The form isn't rendered before that,
  // which is what makes the `settings!` below valid.
  const [settings, setSettings] = useState<PrinterSettings>();
  const [devices, setDevices] = useState<readonly PrinterDevice[]>([]);
  const [searching, setSearching] = useState(false);
  /** Packets on paper, and how many there are. */
  const [progress, setProgress] = useState<[sent: number, all: number] | 'waits'>();
  const [range, setRange] = useState({ on: false, first: '', last: '' });
  // A ref, as no part of the display depends on it and leave() must read its latest value.
  const printed = useRef(false);
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null);
  const { width, height } = useWindowDimensions();

  const open = useEffectEvent(async () => {
    // Has to come before current() is asked, so that the printer handed over can already be taken
    // into account there.
    printerConnection.adopt(p.tempConnectedDevice);
    const [stored, connected] = await Promise.all([printerSettings.read(), printerConnection.current()]);
    // A printer that is connected wins over the stored one. This changes only the state; nothing
    // is written to the device here.
    const device = connected ?? stored.device;
    setSettings({ ...stored, device });
    // The list starts with just this printer, so that the combo can show its name before any
    // search.
    if (device) setDevices([device]);
  });
  useEffect(() => {
    void open();
  }, []);

  const leave = () => navigation.closeWithAnswer(p.componentId, printed.current);
  useBackHandler(() => {
    leave();
    // Marks the press as handled, so that the screen closes only through leave() and its answer
    // isn't lost.
    return true;
  });

  function change(part: Partial<PrinterSettings>) {
    // Merges into the settings of the current render, so two changes belong in one call: a second
    // call in the same handler would start from the old settings and undo the first.
    const next = { ...settings!, ...part };
    setSettings(next);
    void printerSettings.write(next);
  }

  async function find() {
    if (searching || !(await allowed())) return;
    setSearching(true);
    // A failed query counts as no paired printers. Those already in the list stay.
    const paired = await bluetoothPrinter.fetchPairedDevices().catch(() => []);
    // Known printers keep their place and aren't listed twice: with A known and A and B paired,
    // the list becomes A, B.
    const all = [...devices, ...paired.filter(one => !devices.some(known => known.id === one.id))];
    setDevices(all);
    setSearching(false);
    // Keeps a printer that is already chosen. The new choice isn't stored here, but when print()
    // has connected or another setting is changed. The warning appears only if the whole list is
    // empty, not whenever the search brings nothing new.
    if (all[0]) setSettings(now => now && { ...now, device: now.device ?? all[0] });
    else await warn('Hiçbir yazıcı bulunamadı, Cihazınızı bir yazıcı ile eşleştirip tekrar deneyin');
  }

  async function print() {
    if (!(await allowed())) return;
    const { device, kind, packet, pause } = settings!;
    if (!device) return warn('Cihaz Seçiniz');
    // An empty field counts as 0, so "" and "3" ask for pages 0 to 3. It is cutPages that decides
    // whether a range is valid, and undefined means that it isn't.
    const pages = range.on ? cutPages(text, Number(range.first || 0), Number(range.last || 0)) : text;
    if (pages === undefined) return warn('Lütfen Geçerli Bir Sayfa Aralığı Giriniz.');
    // Only the chosen pages are converted, and the packet size applies to the finished bytes,
    // control codes included.
    const packets = packetsOf(printerBytes(kind, pages), packet);
    try {
      // Two ways to fail: a false result leads to the warning about a failed print, a rejection to
      // the one about the connection.
      const done = await printerConnection.print(device, packets, pause, {
        onWait: () => setProgress('waits'),
        // With 12 packets, the third report of progress shows "3 / 12".
        onSent: sent => setProgress([sent, packets.length]),
        onConnected: isNew => {
          if (isNew) infoPanel.updatePanel(`${device.name} ${translate._('Cihaza Bağlanıldı')}`, 'Success');
          // Set on a connection that was already open too, whereas the message above is for new
          // ones. From here on the screen closes with true, even if the print fails later.
          printed.current = true;
          // Stores the settings that this print uses, including a printer that find() has chosen
          // by itself.
          void printerSettings.write(settings!);
        },
      });
      if (!done) await warn('işlem başarısız, attempt değerini arttırıp tekrar deneyin');
    } catch (error) {
      // Whatever was thrown that isn't an Error leaves the reason empty, and trim() then removes
      // the leading space.
      const reason = error instanceof Error ? error.message : '';
      await warn(`${reason} ${translate._('Cihaza Bağlanılamıyor')}`.trim());
    } finally {
      // Runs after the warnings above have been closed, as they are awaited. Until then a progress
      // that was shown stays, and the print button with it stays disabled.
      setProgress(undefined);
    }
  }

  // Both fields keep their input as text, with "" for a cleared one. print() turns it into
  // numbers.
  const pageField = (name: 'first' | 'last', label: string) => (
    <NuvNumberInput
      label={label}
      decimals={0}
      value={range[name]}
      onChange={value => setRange(now => ({ ...now, [name]: value ?? '' }))}
      style={styles.half}
    />
  );

  return (
    <View style={styles.page}>
      <NuvNavbar title="Yazdır" onBack={leave} />
      <View style={[styles.parts, width > height && styles.beside]}>
        <View style={styles.settings}>
          {settings ? (
            <ScrollView
              ref={scroll}
              keyboardShouldPersistTaps="handled"
              contentContainerStyle={styles.body}
              // The fields of a page range appear at the end.
              onContentSizeChange={() => range.on && scroll.current?.scrollToEnd()}
            >
              <View style={styles.row}>
                <NuvCombo
                  label="Cihaz"
                  placeholder="Cihazlar"
                  options={devices.map(({ id, name }) => [id, name] as const)}
                  value={settings.device?.id ?? null}
                  onChange={id => {
                    change({ device: devices.find(one => one.id === id) });
                    // Otherwise the former printer could still be connected at the next opening
                    // and be chosen there before the one just stored.
                    void printerConnection.close();
                  }}
                  style={styles.half}
                />
                <NuvButton
                  text={translate._('Cihaz Bul')}
                  disabled={searching}
                  onPress={() => void find()}
                  style={styles.find}
                />
              </View>
              <NuvCombo
                label="Marka"
                options={printerKinds}
                value={settings.kind}
                onChange={kind => change({ kind: kind as PrinterSettings['kind'] })}
              />
              <View style={styles.row}>
                <NuvCombo
                  label="Ön Bellek Boyutu, (Byte)"
                  options={packetSizes}
                  value={settings.packet}
                  onChange={packet => change({ packet: Number(packet) })}
                  style={styles.half}
                />
                <NuvCombo
                  label="Gecikme Süresi, (sn)"
                  options={pauses}
                  value={settings.pause}
                  onChange={pause => change({ pause: Number(pause) })}
                  style={styles.half}
                />
              </View>
              <NuvSwitch
                label="Sayfa Aralığı Seçimi"
                value={range.on}
                onChange={on => setRange(now => ({ ...now, on: !!on }))}
              />
              {range.on ? (
                <View style={styles.row}>
                  {pageField('first', 'İlk Sayfa')}
                  {pageField('last', 'Son Sayfa')}
                </View>
              ) : null}
            </ScrollView>
          ) : null}
          <View style={styles.foot}>
            {progress ? (
              <View style={styles.running}>
                <Text role="status" style={styles.status}>
                  {progress === 'waits'
                    ? translate._(WAITS)
                    : `${translate._('Yazdırılıyor')}: ${progress[0]} / ${progress[1]}`}
                </Text>
                <NuvButton
                  text={translate._(progress === 'waits' ? 'Öncekini Durdur' : 'Durdur')}
                  color={colors.ACTIONNEGATIVE}
                  onPress={() => void printerConnection.stop()}
                />
              </View>
            ) : null}
            <NuvButton
              text={translate._('Yazdır')}
              icon="print"
              color={colors.ACTIONPOSITIVE}
              disabled={!settings || !!progress}
              onPress={() => void print()}
            />
          </View>
        </View>
        <View style={styles.preview}>
          <Preview text={text} />
        </View>
      </View>
    </View>
  );
}

/**
 * In landscape `beside` puts the two parts in a row, where the flex values 2 and 1 share the
 * width: of 900 points, the settings get 600 and the preview 300. In portrait they share the
 * height in the same way.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  parts: { flex: 1 },
  beside: { flexDirection: 'row' },
  settings: { flex: 2 },
  preview: { flex: 1, borderWidth: 1, borderColor: colors.BORDERCOLOR },
  body: { padding: 12 },
  row: { flexDirection: 'row', gap: 8, alignItems: 'flex-end' },
  half: { flex: 1 },
  find: { marginBottom: 12 },
  foot: { padding: 12, gap: 8 },
  running: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  status: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
