import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { rowsOf, webservice } from '@/core/webservice';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { estimateTextWidth } from '@/ui/page/textWidth';
import { NuvBarkod } from '@/ui/scanner/NuvBarkod';
import { CodeEntry, type EntryHandle } from './CodeEntry';
import type { Counted } from './codeKeys';
import { BARCODE, entryOf, MODES, type Mode } from './modes';
import { FailedCodes, OnTheirWay } from './Pending';
import type { QueuedCode, ScanQueue } from './queue';
import { RangeEntry } from './RangeEntry';
import { ReadLog } from './ReadLog';

/** Another way to bring lines in: bulk entry, the stock list. */
export interface BarButton {
  text: string;
  icon?: string;
  /** Where the text alone doesn't say what the button is for. */
  label?: string;
  onPress: () => void;
  testID?: string;
  /** Codes of the modes beside which it stands; all if not given. */
  modes?: string[];
  /** Works although the document holds its greatest number of lines. */
  always?: boolean;
}

interface BarcodeBarProps {
  queue: ScanQueue<any>;
  /** false: only the buttons, for documents without codes. */
  codes?: boolean;
  /** Modes on offer, those of documents by their key; all of these if not given. */
  modes?: readonly (string | Mode)[];
  /** The company's own definitions of codes are on offer, too; if not given, beside more than one mode. */
  definitions?: boolean;
  /** Why a mode can't be used on this document. */
  refuseMode?: (key: string) => string | undefined;
  /** The mode to begin with, "123S", or a definition by its key or its name. */
  start?: string;
  /** The mode of the next code, whatever was chosen. */
  leads?: string;
  /** Another mode was chosen: what its codes stand for. */
  onKind?: (kind: string) => void;
  /** false: every barcode counts once. */
  quantity?: boolean;
  buttons?: readonly BarButton[];
  /** The document holds its greatest number of lines. */
  isFull?: () => boolean;
  /** false: what has failed stands elsewhere. */
  failures?: boolean;
  /** Finds out whether a code is in that got no answer. */
  onLook?: (scan: QueuedCode) => void;
  /** Why codes wait, where it isn't the server that they wait for. */
  waitsFor?: string;
  /** What was scanned last stands below it, and a tap corrects its quantity. */
  log?: boolean;
  /** What digits count that a hand types after a scan, where it isn't shown by `log`. */
  counted?: Counted;
  /** Something else is shown in its place: scanners are still heard, the camera is closed. */
  isBehind?: boolean;
  /** Something new was read. Whoever looks at something else and scans on wants to see it. */
  onScan?: () => void;
  /** For a dialog that ends with its codes. */
  entry?: RefObject<EntryHandle | null>;
}

/** A barcode definition of the company's own, chosen in place of a plain barcode. */
interface Definition {
  key: string;
  name: string;
}

/** The usual modes don't wait longer for the company's own. */
const PATIENCE_MS = 1000;

async function definitions(): Promise<Definition[] | undefined> {
  const filters = [{ field: 'durum', operator: '=' as const, value: 'A' }];
  const answer = await webservice.call<{ _key: unknown; kodu: string }[]>(
    methods.kareBarkodListele,
    { filters, sorts: '', params: '', limit: '', offset: '' },
    { silent: true },
  );
  return rowsOf(answer)?.map(row => ({ key: keyText(row._key), name: row.kodu }));
}

/** Of the row of buttons, in pixels: what lies beside it, a button without a text, one with, and its icon. */
const EDGES = 16;
const ICON = 54;
const widthOf = (text: string, hasIcon = false) =>
  26 + (hasIcon ? 30 : 0) + estimateTextWidth(text, fonts.FONTSIZEBUTTON, true);

/** Those that the row has room for; behind the last one stands the way to the others. */
function fitting(buttons: readonly BarButton[], room: number): BarButton[] {
  const widths = buttons.map(({ text, icon }) => widthOf(translate._(text), Boolean(icon)));
  const sum = (count: number) => widths.slice(0, count).reduce((all, one) => all + one, 0);
  if (sum(buttons.length) <= room) return [...buttons];
  const count = widths.findLastIndex((_, at) => sum(at) + ICON <= room);
  return buttons.slice(0, Math.max(0, count));
}

const modeOf = (mode: string | Mode) =>
  typeof mode === 'string' ? MODES.find(one => one.key === mode) : mode;

/** Codes from a hand scanner, the camera and the keyboard. All of them go into their owner's one queue. */
export function BarcodeBar({
  queue,
  codes = true,
  modes,
  start,
  buttons = [],
  failures = true,
  isFull = () => false,
  ...p
}: BarcodeBarProps) {
  const offered = (modes ?? MODES).map(modeOf).filter(mode => !!mode);
  const first = offered[0] ?? BARCODE;
  const definable = p.definitions ?? offered.length > 1;
  const [chosen, setMode] = useState(start);
  const usual = offered.find(one => one.key === chosen) ?? first;
  const mode = offered.find(one => one.key === p.leads) ?? usual;
  // What is scanned before its name has been read is of this kind, too.
  const isOwn = definable && !!start && !offered.some(one => one.key === start);
  const [definition, setDefinition] = useState(isOwn ? { key: start, name: '' } : undefined);
  const [cameraOpen, setCameraOpen] = useState(false);
  if (p.isBehind && cameraOpen) setCameraOpen(false);
  const own = useRef<EntryHandle>(null);
  const entry = p.entry ?? own;
  useEffect(() => {
    if (p.isBehind === false) entry.current?.focus?.();
  }, [p.isBehind, entry]);
  // A quantity that was typed goes out by itself: that is no reason to come to the front.
  const newest = useObservable(queue.codes, scans => scans.findLast(one => !one.entry.corrects)?.id ?? 0);
  const seen = useRef(0);
  const onScan = useEffectEvent(() => p.onScan?.());
  useEffect(() => {
    if (newest > seen.current) onScan();
    seen.current = Math.max(newest, seen.current);
  }, [newest]);

  /** The call is kept: if its answer comes too late for this menu, the next one has it. */
  const asked = useRef<Promise<Definition[] | undefined>>(undefined);
  async function readDefinitions(): Promise<Definition[]> {
    asked.current ??= definitions();
    void asked.current.then(known => {
      if (!known) asked.current = undefined;
    });
    const late = new Promise<undefined>(resolve => setTimeout(resolve, PATIENCE_MS));
    return (await Promise.race([asked.current, late])) ?? [];
  }

  const takeOwn = useEffectEvent((own: Definition[] | undefined) => {
    if (own && definition?.key === start && !definition?.name)
      setDefinition(own.find(({ key, name }) => key === start || name === start));
  });
  useEffect(() => {
    if (!isOwn) return;
    asked.current ??= definitions();
    void asked.current.then(takeOwn);
  }, [isOwn]);

  async function chooseMode() {
    const own = definable ? await readDefinitions() : [];
    const choice = await pickMenuEntry('Tip Seçiniz', [
      ...offered.map(one => ({ key: one.key, text: one.label })),
      ...own.map(one => ({ key: one.key, text: one.name })),
    ]);
    if (!choice) return;
    const refusal = p.refuseMode?.(choice.key);
    if (refusal) return void askUser({ type: 'Information', title: 'Uyarı!', text: refusal });
    const chosen = own.find(one => one.key === choice.key);
    setMode(choice.key);
    p.onKind?.((offered.find(one => one.key === choice.key) ?? first).kind);
    setDefinition(chosen);
    if (chosen) infoPanel.updatePanel(`" ${chosen.name} "  isimli karebarkod seçimi yaptınız.`, 'Warning');
    else if (choice.key === BARCODE.key) {
      infoPanel.updatePanel(`" ${BARCODE.label} "  isimli barkod seçimi yaptınız.`, 'Warning');
    }
  }

  function full(): boolean {
    if (!isFull()) return false;
    infoPanel.updatePanel('Maksimum kalem sayısına ulaşılmıştır.', 'Warning');
    return true;
  }

  function press(button: BarButton) {
    setCameraOpen(false);
    if (button.always || !full()) button.onPress();
  }

  const counted = p.counted ?? (p.log ? queue : undefined);
  const hasField = mode.quantity === true || mode.quantity === 'rest';
  const name = definition?.name || translate._(mode.label);
  const hasChoice = definable || offered.length > 1;
  const beside = buttons.filter(button => !button.modes || button.modes.includes(mode.code));
  const { width } = useWindowDimensions();
  const room = width - EDGES - (codes ? ICON : 0);
  const fits = fitting(beside, room - (codes && hasChoice ? widthOf(name, true) : 0));
  // Where there is little room, the first button goes before the name of the codes: people without a scanner need the
  // list of goods, and the name also stands in the code field.
  const isTight = beside.length > 0 && !fits.length;
  const shown = isTight ? beside.slice(0, 1) : fits;
  const more = beside.slice(shown.length);
  async function chooseButton() {
    const entries = more.map(({ text, testID }) => ({ key: text, text, testID }));
    const choice = await pickMenuEntry('İşlem Seçiniz', entries);
    const button = more.find(one => one.text === choice?.key);
    if (button) press(button);
  }
  return (
    <View style={styles.bar}>
      {cameraOpen ? (
        <NuvBarkod
          cameraOpen
          style={styles.camera}
          finderWidth={180}
          finderHeight={100}
          barcodeReceived={({ data }) => entry.current?.take(data)}
        />
      ) : null}
      <View style={styles.controls}>
        <View style={styles.buttons}>
          {codes ? (
            <NuvButton
              icon="barcode"
              label={translate._(cameraOpen ? 'Kamerayı kapat' : 'Kamerayla oku')}
              onPress={() => (cameraOpen || !full()) && setCameraOpen(!cameraOpen)}
            />
          ) : null}
          {codes && hasChoice ? (
            <NuvButton
              text={isTight ? undefined : name}
              iconRight="chevron-down"
              label={`${translate._('Barkod türü')}: ${name}`}
              testID="barkod-turu-degistir"
              style={styles.named}
              onPress={() => void chooseMode()}
            />
          ) : null}
          {shown.map(button => (
            <NuvButton
              key={button.text}
              text={translate._(button.text)}
              icon={button.icon}
              label={button.label}
              testID={button.testID}
              style={styles.named}
              onPress={() => press(button)}
            />
          ))}
          {more.length ? (
            <NuvButton
              icon="ellipsis-vertical"
              label={translate._('Diğer')}
              onPress={() => void chooseButton()}
            />
          ) : null}
        </View>
        {!codes ? null : mode.kind === 'serial_interval' ? (
          <RangeEntry ref={entry} queue={queue} makesDigit={mode.makesDigit} />
        ) : (
          <CodeEntry
            // What leads to another kind of code comes while somebody types.
            key={usual.key}
            ref={entry}
            label={mode.placeholder}
            placeholder={definition?.name || undefined}
            testID={mode.testID}
            maxLength={mode.maxLength}
            quantity={hasField && p.quantity !== false && (mode.quantity === 'rest' ? 'rest' : true)}
            ofNumbers={!!mode.turu}
            counted={mode.quantity || p.leads ? counted : undefined}
            onCode={(code, quantity) => {
              const scan = entryOf(mode, code, quantity, definition?.key);
              if (scan) queue.add(mode.kind, scan);
              return !!scan;
            }}
            style={hasChoice || beside.length ? styles.beside : styles.alone}
          />
        )}
      </View>
      {p.log ? <ReadLog queue={queue} older={false} /> : null}
      <OnTheirWay queue={queue} waitsFor={p.waitsFor} isAbove={failures} />
      {failures ? <FailedCodes queue={queue} onLook={p.onLook} /> : null}
    </View>
  );
}

/** Codes that were still on the device when somebody else closed their record. */
export function TooLate({ queue }: { queue: ScanQueue<any> }) {
  const scans = useObservable(queue.codes);
  return scans.length ? <BarcodeBar queue={queue} codes={false} /> : null;
}

const styles = StyleSheet.create({
  bar: {
    zIndex: 1,
    padding: 8,
    gap: 8,
    backgroundColor: colors.TEXTLIGHT,
    borderBottomWidth: 2,
    borderColor: colors.NUVLOGOORANGE,
  },
  camera: { width: '100%', height: 200 },
  controls: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  // In the buttons' line where there is room for both.
  beside: { flexGrow: 1, flexShrink: 1, flexBasis: 340 },
  alone: { flexGrow: 1, flexShrink: 1, flexBasis: 200 },
  buttons: { flexDirection: 'row', gap: 6, maxWidth: '100%', alignSelf: 'flex-start' },
  named: { flexShrink: 1, paddingHorizontal: 10 },
});
