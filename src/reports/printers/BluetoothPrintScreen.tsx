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
import { bluetoothConnection } from './bluetoothConnection';
import { Preview } from './Preview';
import { createPrinterBytes, printerKinds, splitIntoPackets } from './printerBytes';
import { type PrinterSettings, packetSizeChoices, pauseChoices, printerSettings } from './printerSettings';
import { WAITING_TEXT } from './printQueue';
import { cutPages, decodeReport } from './reportPages';

/** What the screens that print a text report are opened with. */
export interface PrinterProps {
  componentId: string;
  /** The report, as Base64 of code page 857. */
  text?: string;
  /** The same, from a viewer. It replaces `text` if `isCharPreview` is true. */
  encodedResponse?: string;
  isCharPreview?: boolean;
}

/** Returns the text of the report that the screen was opened with, control characters included. "" if there is none. */
export const reportTextOf = (p: PrinterProps): string =>
  decodeReport((p.isCharPreview ? p.encodedResponse : undefined) ?? p.text ?? '');

const PERMISSION_NEEDED =
  "Bluetooth cihaz kullanmak için bluetooth NUV Mobile'ın bluetooth'a erişmesine izin vermeniz gerekmektedir.";
const OPEN_SETTINGS = 'Ayarlar';

/**
 * Asks the user for the Bluetooth permissions if the app doesn't have them. If he refuses, tells him why they are
 * needed, offers to open the device's settings, and returns false. Also if he allows it there: then he has to try
 * again.
 */
async function ensureBluetoothPermission(): Promise<boolean> {
  if (
    await bluetoothPrinter.requestPermissions('İzinler', PERMISSION_NEEDED, [
      'Tamam',
      'Vazgeç',
      'Daha sonra sor',
    ])
  )
    return true;
  const choices = [OPEN_SETTINGS, 'Kapat'];
  if (
    (await askUser({ type: 'Warning', title: 'Yazdır', text: PERMISSION_NEEDED, choices })) === OPEN_SETTINGS
  )
    await Linking.openSettings().catch(() => {});
  return false;
}

/** Shows a warning and resolves once the user has closed it. */
const showWarning = (text: string) => askUser({ type: 'Warning', title: 'Yazdır', text });

/** Prints a text report on a printer that is paired with the phone. Closes with true if a print was begun. */
export function BluetoothPrintScreen(p: PrinterProps) {
  const text = useMemo(() => reportTextOf(p), []);
  const [settings, setSettings] = useState<PrinterSettings>();
  const [devices, setDevices] = useState<readonly PrinterDevice[]>([]);
  const [searching, setSearching] = useState(false);
  /** Packets on paper, and how many there are. */
  const [progress, setProgress] = useState<[sent: number, all: number] | 'waits'>();
  const [pageRange, setPageRange] = useState({ on: false, first: '', last: '' });
  const hasPrinted = useRef(false);
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null);
  const { width, height } = useWindowDimensions();

  /**
   * Reads the printer's settings from the device. A printer that is still connected is chosen before the stored one.
   */
  const load = useEffectEvent(async () => {
    const [stored, connected] = await Promise.all([
      printerSettings.read(),
      bluetoothConnection.connectedPrinter(),
    ]);
    const device = connected ?? stored.device;
    setSettings({ ...stored, device });
    if (device) setDevices([device]);
  });
  useEffect(() => {
    void load();
  }, []);

  const leave = () => navigation.closeWithAnswer(p.componentId, hasPrinted.current);
  useBackHandler(() => {
    leave();
    return true;
  });

  /** Changes settings of the printer and stores them on the device. */
  function changeSettings(changes: Partial<PrinterSettings>) {
    const next = { ...settings!, ...changes };
    setSettings(next);
    void printerSettings.write(next);
  }

  /**
   * Adds the printers that are paired with the phone to the choices, and chooses the first if none is chosen. Tells the
   * user if there are none.
   */
  async function findPrinters() {
    if (searching || !(await ensureBluetoothPermission())) return;
    setSearching(true);
    const paired = await bluetoothPrinter.fetchPairedDevices().catch(() => []);
    const all = [...devices, ...paired.filter(one => !devices.some(known => known.id === one.id))];
    setDevices(all);
    setSearching(false);
    if (all[0]) setSettings(now => now && { ...now, device: now.device ?? all[0] });
    else await showWarning('Hiçbir yazıcı bulunamadı, Cihazınızı bir yazıcı ile eşleştirip tekrar deneyin');
  }

  /**
   * Prints the report or the chosen pages. Tells the user if no printer is chosen, the pages don't exist, or the print
   * fails.
   */
  async function print() {
    if (!(await ensureBluetoothPermission())) return;
    const { device, kind, packet, pause } = settings!;
    if (!device) return showWarning('Cihaz Seçiniz');
    const pages = pageRange.on
      ? cutPages(text, Number(pageRange.first || 0), Number(pageRange.last || 0))
      : text;
    if (pages === undefined) return showWarning('Lütfen Geçerli Bir Sayfa Aralığı Giriniz.');
    const packets = splitIntoPackets(createPrinterBytes(kind, pages), packet);
    try {
      const done = await bluetoothConnection.print(device, packets, pause, {
        onWait: () => setProgress('waits'),
        onSent: sent => setProgress([sent, packets.length]),
        onConnected: isNew => {
          if (isNew) infoPanel.updatePanel(`${device.name} ${translate._('Cihaza Bağlanıldı')}`, 'Success');
          hasPrinted.current = true;
          void printerSettings.write(settings!);
        },
      });
      if (!done) await showWarning('işlem başarısız, attempt değerini arttırıp tekrar deneyin');
    } catch (error) {
      const reason = error instanceof Error ? error.message : '';
      await showWarning(`${reason} ${translate._('Cihaza Bağlanılamıyor')}`.trim());
    } finally {
      setProgress(undefined);
    }
  }

  const pageField = (name: 'first' | 'last', label: string) => (
    <NuvNumberInput
      label={label}
      decimals={0}
      value={pageRange[name]}
      onChange={value => setPageRange(now => ({ ...now, [name]: value ?? '' }))}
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
              // Scrolls to the fields for the page range, which appear at the end.
              onContentSizeChange={() => pageRange.on && scroll.current?.scrollToEnd()}
            >
              <View style={styles.row}>
                <NuvCombo
                  label="Cihaz"
                  placeholder="Cihazlar"
                  options={devices.map(({ id, name }) => [id, name] as const)}
                  value={settings.device?.id ?? null}
                  onChange={id => {
                    changeSettings({ device: devices.find(one => one.id === id) });
                    void bluetoothConnection.close();
                  }}
                  style={styles.half}
                />
                <NuvButton
                  text={translate._('Cihaz Bul')}
                  disabled={searching}
                  onPress={() => void findPrinters()}
                  style={styles.find}
                />
              </View>
              <NuvCombo
                label="Marka"
                options={printerKinds}
                value={settings.kind}
                onChange={kind => changeSettings({ kind: kind as PrinterSettings['kind'] })}
              />
              <View style={styles.row}>
                <NuvCombo
                  label="Ön Bellek Boyutu, (Byte)"
                  options={packetSizeChoices}
                  value={settings.packet}
                  onChange={packet => changeSettings({ packet: Number(packet) })}
                  style={styles.half}
                />
                <NuvCombo
                  label="Gecikme Süresi, (sn)"
                  options={pauseChoices}
                  value={settings.pause}
                  onChange={pause => changeSettings({ pause: Number(pause) })}
                  style={styles.half}
                />
              </View>
              <NuvSwitch
                label="Sayfa Aralığı Seçimi"
                value={pageRange.on}
                onChange={on => setPageRange(now => ({ ...now, on: !!on }))}
              />
              {pageRange.on ? (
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
                    ? translate._(WAITING_TEXT)
                    : `${translate._('Yazdırılıyor')}: ${progress[0]} / ${progress[1]}`}
                </Text>
                <NuvButton
                  text={translate._(progress === 'waits' ? 'Öncekini Durdur' : 'Durdur')}
                  color={colors.ACTIONNEGATIVE}
                  onPress={() => void bluetoothConnection.stop()}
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
