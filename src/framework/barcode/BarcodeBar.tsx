import { type ReactNode, type Ref, type RefObject, useImperativeHandle, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useCell } from '@/core/cell';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/info';
import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { ask } from '@/ui/dialogs/dialogs';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { NuvBarkod } from '@/ui/scanner/NuvBarkod';
import { useScannerFocus } from '@/ui/scanner/useScannerFocus';
import { chooseEntry } from '../list/menu';
import { CodeEntry, type EntryHandle, KeyboardButton } from './CodeEntry';
import { BARCODE, entryOf, MODES, type Mode } from './modes';
import type { Scan, ScanQueue } from './queue';

/** Another way to bring lines in: bulk entry, the stock list. */
export interface BarButton {
  /** A short caption or an icon. */
  text?: string;
  icon?: string;
  label: string;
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
  /** The mode to begin with, "123S". */
  start?: string;
  /** Another mode was chosen: what its codes stand for. */
  onKind?: (kind: string) => void;
  /** false: every barcode counts once. */
  quantity?: boolean;
  buttons?: readonly BarButton[];
  /** The document holds its greatest number of lines. */
  isFull?: () => boolean;
  /** After a lot number the quantity comes first again. */
  lotQuantityFirst?: boolean;
  /** Finds out whether a code is in that got no answer. */
  onLook?: (scan: Scan) => void;
  /** Why codes wait, where it isn't the server that they wait for. */
  waitsFor?: string;
  /** For a dialog that ends with its codes. */
  entry?: RefObject<EntryHandle | null>;
}

/** A barcode definition of the company's own, chosen in place of a plain barcode. */
interface Definition {
  key: string;
  name: string;
}

async function definitions(): Promise<Definition[]> {
  const filters = [{ field: 'durum', operator: '=' as const, value: 'A' }];
  const answer = await webservice.call<{ _key: unknown; kodu: string }[]>(
    methods.kareBarkodListele,
    { filters, sorts: '', params: '', limit: '', offset: '' },
    { silent: true },
  );
  const rows = answer.state === 'done' && Array.isArray(answer.reply.result) ? answer.reply.result : [];
  return rows.map(row => ({ key: keyText(row._key), name: row.kodu }));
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
  isFull = () => false,
  ...p
}: BarcodeBarProps) {
  const offered = (modes ?? MODES).map(modeOf).filter(mode => !!mode);
  const first = offered[0] ?? BARCODE;
  const definable = p.definitions ?? offered.length > 1;
  const [chosen, setMode] = useState(start);
  const mode = offered.find(one => one.key === chosen) ?? first;
  const [definition, setDefinition] = useState<Definition>();
  const [cameraOpen, setCameraOpen] = useState(false);
  const own = useRef<EntryHandle>(null);
  const entry = p.entry ?? own;

  async function chooseMode() {
    const own = definable ? await definitions() : [];
    const choice = await chooseEntry('Tip Seçiniz', [
      ...offered.map(one => ({ key: one.key, text: one.label })),
      ...own.map(one => ({ key: one.key, text: one.name })),
    ]);
    if (!choice) return;
    const refusal = p.refuseMode?.(choice.key);
    if (refusal) return void ask({ type: 'Information', title: 'Uyarı!', text: refusal });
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
    infoPanel.updatePanel('Maximum kalem sayısına ulaşılmıştır.', 'Warning');
    return true;
  }

  function press(button: BarButton) {
    setCameraOpen(false);
    if (button.always || !full()) button.onPress();
  }

  const name = definition?.name ?? translate._(mode.label);
  const counts = mode === BARCODE ? (p.quantity ?? true) : !!mode.quantity;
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
            <>
              <NuvButton
                icon="barcode"
                label={translate._(cameraOpen ? 'Kamerayı kapat' : 'Kamerayla oku')}
                style={styles.button}
                onPress={() => (cameraOpen || !full()) && setCameraOpen(!cameraOpen)}
              />
              {definable || offered.length > 1 ? (
                <NuvButton
                  text={mode.code}
                  label={`${translate._('Barkod türü')}: ${name}`}
                  testID="barkod-turu-degistir"
                  style={styles.button}
                  onPress={() => void chooseMode()}
                />
              ) : null}
            </>
          ) : null}
          {buttons
            .filter(button => !button.modes || button.modes.includes(mode.code))
            .map(button => (
              <NuvButton
                key={button.label}
                text={button.text}
                icon={button.icon}
                label={translate._(button.label)}
                testID={button.testID}
                style={(button.text?.length ?? 0) > 4 ? styles.named : styles.button}
                onPress={() => press(button)}
              />
            ))}
        </View>
        {!codes ? null : mode.kind === 'serial_interval' ? (
          <RangeEntry ref={entry} queue={queue} makesDigit={mode.makesDigit} />
        ) : (
          <CodeEntry
            key={mode.key}
            ref={entry}
            label={mode.placeholder}
            placeholder={definition?.name}
            testID={mode.testID}
            maxLength={mode.maxLength}
            quantity={counts}
            start={mode.turu === 'L' ? 'quantity' : 'code'}
            next={mode.turu === 'L' && p.lotQuantityFirst ? 'quantity' : 'code'}
            onCode={(code, quantity) => {
              const scan = entryOf(mode, code, quantity, definition?.key);
              if (scan) queue.add(mode.kind, scan);
              return !!scan;
            }}
            style={styles.beside}
          />
        )}
      </View>
      <Pending queue={queue} onLook={p.onLook} waitsFor={p.waitsFor} />
    </View>
  );
}

type Entry = { ref: Ref<EntryHandle>; queue: ScanQueue<any> };

type End = 'start' | 'end';
const NOTHING = { start: '', end: '' };

/** The first and the last of a row of serials. A scanner types one after the other; only the button adds them. */
function RangeEntry({ ref, queue, makesDigit }: Entry & { makesDigit?: boolean }) {
  const [ends, setEnds] = useState(NOTHING);
  const [next, setNext] = useState<End>('start');
  const [checkDigit, setCheckDigit] = useState(false);
  const [makeDigit, setMakeDigit] = useState(false);
  const [keyboard, setKeyboard] = useState(false);
  const startField = useRef<TextHandle>(null);
  const endField = useRef<TextHandle>(null);
  const fieldOf = (end: End) => (end === 'start' ? startField : endField);
  /** A code that was ended by the return key gives way to the next one. */
  const whole = useRef({ start: false, end: false });

  function go(to: End) {
    setNext(to);
    fieldOf(to).current?.focus();
  }
  function type(end: End, text: string) {
    const before = whole.current[end] ? ends[end] : '';
    whole.current[end] = false;
    setEnds(now => ({ ...now, [end]: text.startsWith(before) ? text.slice(before.length) : text }));
  }
  function take(code: string) {
    setEnds(({ start, end }) => (start.trim() ? { start, end: code } : { start: code, end }));
    go('end');
  }
  useImperativeHandle(ref, () => ({ take, finish: () => start && end && add() }));
  useScannerFocus(fieldOf(next), keys => keys.split('\n').filter(Boolean).forEach(take));

  const [start, end] = [ends.start.trim(), ends.end.trim()];
  function add() {
    queue.add('serial_interval', { start, end, check_digit: checkDigit, sonhaneolustur: makeDigit });
    setEnds(NOTHING);
    whole.current = { start: false, end: false };
    go('start');
  }

  const field = (at: End, label: string, maxLength: number) => (
    <NuvTextInput
      ref={fieldOf(at)}
      label={label}
      upper={false}
      maxLength={maxLength}
      keepFocus
      showSoftInputOnFocus={keyboard}
      value={ends[at]}
      onChange={text => type(at, text ?? '')}
      onSubmit={() => {
        if (!ends[at].trim()) return;
        whole.current[at] = true;
        go('end');
      }}
      style={styles.code}
    />
  );
  return (
    <View style={styles.beside}>
      <View style={styles.range}>
        {field('start', 'Seri Aralık İlk', 256)}
        {field('end', 'Seri Aralık Son', 64)}
        <KeyboardButton field={fieldOf(next)} shown={keyboard} onChange={setKeyboard} />
      </View>
      <NuvSwitch label="Kontrol Numarası Var" value={checkDigit} onChange={setCheckDigit} />
      {makesDigit ? (
        <NuvSwitch label="Son Kontrol Hanesini Oluştur" value={makeDigit} onChange={setMakeDigit} />
      ) : null}
      <NuvButton text={translate._('Ekle')} disabled={!start || !end} onPress={add} />
    </View>
  );
}

const textOf = ({ entry }: Scan) => String(entry.no ?? `${entry.start} – ${entry.end}`);
/** More than these would push the lines out of view. */
const SHOWN = 3;

/** What is on its way, and what didn't get there. */
function Pending({ queue, onLook, waitsFor }: Pick<BarcodeBarProps, 'queue' | 'onLook' | 'waitsFor'>) {
  const scans = useCell(queue.scans);
  const failed = scans.filter(scan => scan.state === 'failed');
  const waiting = scans.length - failed.length;
  return (
    <>
      {waiting ? (
        <Text style={[styles.waiting, waitsFor && styles.still]}>
          {`${translate._(waitsFor ?? 'Gönderiliyor')}: ${textOf(scans.find(scan => scan.state !== 'failed')!)}`}
          {waiting > 1 ? `  +${waiting - 1}` : ''}
        </Text>
      ) : null}
      {failed.slice(0, SHOWN).map(scan => (
        <Line
          key={scan.id}
          failed
          text={scan.text ?? `${textOf(scan)} × ${scan.entry.miktar ?? 1}`}
          detail={scan.reason}
        >
          {scan.partly ? null : scan.unsure && onLook ? (
            <NuvButton
              icon="eye-outline"
              label={`${textOf(scan)}: ${translate._('Sayıldı mı, bak')}`}
              style={styles.small}
              onPress={() => onLook(scan)}
            />
          ) : (
            <NuvButton
              icon="refresh"
              label={`${textOf(scan)}: ${translate._('Tekrar gönder')}`}
              style={styles.small}
              onPress={() => queue.retry(scan.id)}
            />
          )}
          <NuvButton
            icon="close"
            label={`${textOf(scan)}: ${translate._('Kaldır')}`}
            color={colors.ACTIONNEGATIVE}
            style={styles.small}
            onPress={() => queue.drop(scan.id)}
          />
        </Line>
      ))}
      {failed.length > SHOWN ? (
        <Line failed text={`${translate._('Eklenemeyen kod')}: +${failed.length - SHOWN}`} />
      ) : null}
    </>
  );
}

const Line = (p: { text: string; detail?: string; failed?: boolean; children?: ReactNode }) => (
  <View style={[styles.line, p.failed && styles.failed]} role={p.failed ? 'alert' : undefined}>
    <View style={styles.texts}>
      <Text style={styles.text} numberOfLines={1}>
        {p.text}
      </Text>
      {p.detail ? (
        <ScrollView style={styles.details}>
          <Text style={styles.detail}>{p.detail}</Text>
        </ScrollView>
      ) : null}
    </View>
    {p.children}
  </View>
);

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
  buttons: { flexDirection: 'row', gap: 6, maxWidth: '100%', alignSelf: 'flex-start' },
  // Seven of them find room on the smallest phone.
  button: { width: 46, minWidth: 36, flexShrink: 1, paddingHorizontal: 2 },
  named: { paddingHorizontal: 10 },
  range: { flexDirection: 'row', alignItems: 'flex-end', gap: 6, marginBottom: 4 },
  code: { flex: 1, marginBottom: 0 },
  // Over the lines, which would jump at every code.
  waiting: {
    position: 'absolute',
    zIndex: 1,
    top: '100%',
    right: 8,
    marginTop: 4,
    padding: 6,
    borderRadius: 8,
    backgroundColor: colors.BUTTONDARK,
    color: colors.TEXTLIGHT,
    fontSize: fonts.FONTSIZESMALLTEXT,
    pointerEvents: 'none',
  },
  still: { position: 'relative', top: 0, right: 0, marginTop: 0, alignSelf: 'flex-end' },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 32,
    paddingHorizontal: 8,
    borderRadius: 8,
  },
  failed: { backgroundColor: '#FCEBEA', minHeight: 52 },
  texts: { flex: 1 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  // Of a long range many serials can be missing: the lines below stay in view.
  details: { flexGrow: 0, maxHeight: 110 },
  detail: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTERROR },
  small: { minHeight: 44, minWidth: 44 },
});
