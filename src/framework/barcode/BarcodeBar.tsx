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
import type { IconName } from '@/utils/images/icons';
import { CodeEntry, type CodeEntryHandle } from './CodeEntry';
import { fetchSerialOrLot } from './codeReadings';
import type { LastCode } from './numberOwner';
import { FailedCodes, SendingCodes } from './QueuedCodes';
import { ScanLog } from './ScanLog';
import { SerialRangeEntry } from './SerialRangeEntry';
import { BARCODE_MODE, createScanEntry, DEFAULT_MODES, RANGE_CODE_KIND, type ScanMode } from './scanModes';
import type { QueuedCode, ScanQueue } from './scanQueue';

/** A button beside the code field that adds lines in another way, such as from the stock list. */
export interface BarButton {
  text: string;
  icon?: IconName;
  /** For screen readers, where the text alone doesn't say what the button does. */
  label?: string;
  onPress: () => void;
  testID?: string;
  /** Abbreviations of the modes in which the button is shown; all if not given. */
  onlyForModes?: string[];
  /** Can be pressed although the document has its greatest number of lines. */
  worksWhenFull?: boolean;
}

interface BarcodeBarProps {
  queue: ScanQueue<any>;
  /** False: only the buttons are shown. */
  readsCodes?: boolean;
  /** Modes to choose from, those of documents by their key. All `DEFAULT_MODES` if not given. */
  modes?: readonly (string | ScanMode)[];
  /** The company's own barcode definitions can be chosen, too. By default if there is more than one mode. */
  offersDefinitions?: boolean;
  /** Returns why a mode can't be chosen, undefined if it can. */
  refuseMode?: (key: string) => string | undefined;
  /** Key of a mode, or key or name of a barcode definition. Counts until the user chooses another one for the record. */
  initialMode?: string;
  /** Key of the mode for the next code, whatever the user has chosen. */
  nextMode?: string;
  /** Called when the user has chosen another mode. */
  onModeChange?: () => void;
  /** False: every barcode counts as one. */
  hasQuantityField?: boolean;
  buttons?: readonly BarButton[];
  /** Whether the document has its greatest number of lines. */
  isFull?: () => boolean;
  /** False if they are shown elsewhere. */
  showsFailedCodes?: boolean;
  /** Finds out whether a code that was sent without an answer is stored. */
  onCheckServer?: (scan: QueuedCode) => void;
  /** Why codes wait, if not for the server. */
  waitReason?: string;
  /** Shows what was scanned last. A tap on it corrects the quantity. */
  showsLog?: boolean;
  /** Takes the numbers that are typed for the last code. By default the queue does if `showsLog` is set. */
  last?: LastCode;
  /** Another page is in front: hand scanners still work, the camera is closed. */
  isHidden?: boolean;
  /** Called after each new code, not for corrected quantities. */
  onScan?: () => void;
  /** Gives access to the code field. */
  entryRef?: RefObject<CodeEntryHandle | null>;
}

/** A barcode definition of the company's own, which says what each part of a code means. */
interface CodeDefinition {
  key: string;
  name: string;
}

/** The menu of modes waits no longer for the company's definitions. */
const MENU_DELAY_MS = 1000;

/** Fetches the company's active barcode definitions. Undefined if that fails, which the user isn't told. */
async function fetchDefinitions(): Promise<CodeDefinition[] | undefined> {
  const filters = [{ field: 'durum', operator: '=' as const, value: 'A' }];
  const answer = await webservice.call<{ _key: unknown; kodu: string }[]>(
    methods.kareBarkodListele,
    { filters, sorts: '', params: '', limit: '', offset: '' },
    { silent: true },
  );
  return rowsOf(answer)?.map(row => ({ key: keyText(row._key), name: row.kodu }));
}

/** Widths in pixels: of the margins beside the buttons, and of a button without text. */
const EDGES_WIDTH = 16;
const ICON_BUTTON_WIDTH = 54;
/** Returns the width in pixels of a button with this text. */
const buttonWidth = (text: string, hasIcon = false) =>
  26 + (hasIcon ? 30 : 0) + estimateTextWidth(text, fonts.FONTSIZEBUTTON, true);

/**
 * Returns all buttons if they fit into the width (in pixels), else the first ones, with room left for the button that
 * opens the others; [] if not even one fits.
 */
function buttonsThatFit(buttons: readonly BarButton[], availableWidth: number): BarButton[] {
  const widths = buttons.map(({ text, icon }) => buttonWidth(translate._(text), Boolean(icon)));
  const sum = (count: number) => widths.slice(0, count).reduce((all, one) => all + one, 0);
  if (sum(buttons.length) <= availableWidth) return [...buttons];
  const count = widths.findLastIndex((_, at) => sum(at) + ICON_BUTTON_WIDTH <= availableWidth);
  return buttons.slice(0, Math.max(0, count));
}

/** Returns the mode itself, or finds the default one with this key. */
const findMode = (mode: string | ScanMode) =>
  typeof mode === 'string' ? DEFAULT_MODES.find(one => one.key === mode) : mode;

/**
 * Adds a code to the queue, as one of this mode. Returns false if the text is no code. Without a quantity it gets the one with
 * which it was refused in another mode.
 */
function addCode(
  queue: ScanQueue<any>,
  mode: ScanMode,
  code: string,
  quantity: string,
  definitionKey?: string,
): boolean {
  const createEntry = (miktar: string) => createScanEntry(mode, code, miktar, definitionKey);
  const entry = createEntry(quantity);
  const refusedQuantity = entry && !quantity && queue.findRefused(mode.codeKind, entry)?.quantity;
  const scan = refusedQuantity ? createEntry(refusedQuantity) : entry;
  if (scan) queue.add(mode.codeKind, scan);
  return !!scan;
}

/**
 * Sends a failed code again. If it was refused as a barcode, and is of the kind that the user has chosen since (`mode`), sends
 * it as that.
 */
export async function sendAgain(queue: ScanQueue<any>, mode: ScanMode, scan: QueuedCode): Promise<void> {
  const { no, miktar, corrects } = scan.entry;
  const wasRefused = scan.kind === BARCODE_MODE.codeKind && scan.reason && !corrects;
  const isOfMode = wasRefused && no && mode.turu && (await fetchSerialOrLot(no)) === mode.turu;
  if (!isOfMode) queue.retry(scan.id);
  else if (queue.failedCodes.includes(scan)) {
    queue.remove(scan.id);
    addCode(queue, mode, no, scan.meant ?? miktar ?? '');
  }
}

/**
 * Takes codes from a hand scanner, the camera and the keyboard, and adds them to the queue. Shows what becomes of them.
 */
export function BarcodeBar({
  queue,
  readsCodes = true,
  modes,
  buttons = [],
  showsFailedCodes = true,
  isFull = () => false,
  ...p
}: BarcodeBarProps) {
  const offeredModes = (modes ?? DEFAULT_MODES).map(findMode).filter(mode => !!mode);
  const first = offeredModes[0] ?? BARCODE_MODE;
  const offersDefinitions = p.offersDefinitions ?? offeredModes.length > 1;
  // Another page of the record can have been in front since the user has chosen.
  const [initialMode] = useState(queue.chosenMode.get() ?? p.initialMode);
  const chosen = useObservable(queue.chosenMode) ?? initialMode;
  const chosenMode = offeredModes.find(one => one.key === chosen) ?? first;
  /** The mode that can't be chosen, while the user is told why: what he scans meanwhile is meant for it. */
  const [refusedMode, setRefusedMode] = useState<string>();
  const mode = offeredModes.find(one => one.key === (refusedMode ?? p.nextMode)) ?? chosenMode;
  // Codes scanned before the definition's name has been fetched already use it.
  const beginsWithDefinition =
    offersDefinitions && !!initialMode && !offeredModes.some(one => one.key === initialMode);
  const [definition, setDefinition] = useState(
    beginsWithDefinition ? { key: initialMode, name: '' } : undefined,
  );
  const [cameraOpen, setCameraOpen] = useState(false);
  if (p.isHidden && cameraOpen) setCameraOpen(false);
  const ownEntryRef = useRef<CodeEntryHandle>(null);
  const entryRef = p.entryRef ?? ownEntryRef;
  useEffect(() => {
    if (p.isHidden === false) entryRef.current?.focus?.();
  }, [p.isHidden, entryRef]);
  // A corrected quantity is queued without a scan, and doesn't count as one.
  const newest = useObservable(queue.codes, scans => scans.findLast(one => !one.entry.corrects)?.id ?? 0);
  const lastReportedScan = useRef(0);
  const onScan = useEffectEvent(() => p.onScan?.());
  useEffect(() => {
    if (newest > lastReportedScan.current) onScan();
    lastReportedScan.current = Math.max(newest, lastReportedScan.current);
  }, [newest]);

  const definitionsRequest = useRef<Promise<CodeDefinition[] | undefined>>(undefined);
  /**
   * Returns the company's definitions, [] if they aren't there within a second. A late answer is kept for the next
   * time.
   */
  async function waitForDefinitions(): Promise<CodeDefinition[]> {
    definitionsRequest.current ??= fetchDefinitions();
    void definitionsRequest.current.then(known => {
      if (!known) definitionsRequest.current = undefined;
    });
    const late = new Promise<undefined>(resolve => setTimeout(resolve, MENU_DELAY_MS));
    return (await Promise.race([definitionsRequest.current, late])) ?? [];
  }

  /** Replaces the initial definition, of which only the key or name is known, by the fetched one. */
  const setInitialDefinition = useEffectEvent((definitions: CodeDefinition[] | undefined) => {
    if (definitions && definition?.key === initialMode && !definition?.name)
      setDefinition(definitions.find(({ key, name }) => key === initialMode || name === initialMode));
  });
  useEffect(() => {
    if (!beginsWithDefinition) return;
    definitionsRequest.current ??= fetchDefinitions();
    void definitionsRequest.current.then(setInitialDefinition);
  }, [beginsWithDefinition]);

  /** Lets the user choose a mode or definition, and shows which one holds now. Tells him if it can't be used. */
  async function chooseMode() {
    const definitions = offersDefinitions ? await waitForDefinitions() : [];
    const choice = await pickMenuEntry('Tip Seçiniz', [
      ...offeredModes.map(one => ({ key: one.key, text: one.label })),
      ...definitions.map(one => ({ key: one.key, text: one.name })),
    ]);
    if (!choice) return;
    const refusal = p.refuseMode?.(choice.key);
    if (refusal) {
      setRefusedMode(choice.key);
      await askUser({ type: 'Information', title: 'Uyarı!', text: refusal });
      setRefusedMode(undefined);
      return;
    }
    const chosen = definitions.find(one => one.key === choice.key);
    queue.chosenMode.set(choice.key);
    p.onModeChange?.();
    setDefinition(chosen);
    if (chosen) infoPanel.updatePanel(`" ${chosen.name} "  isimli karebarkod seçimi yaptınız.`, 'Warning');
    else if (choice.key === BARCODE_MODE.key) {
      infoPanel.updatePanel(`" ${BARCODE_MODE.label} "  isimli barkod seçimi yaptınız.`, 'Warning');
    }
  }

  /** Returns true, after telling the user, if the document can't take another line. */
  function refuseIfFull(): boolean {
    if (!isFull()) return false;
    infoPanel.updatePanel('Maksimum kalem sayısına ulaşılmıştır.', 'Warning');
    return true;
  }

  /** Closes the camera and carries out the button, unless the document is full. */
  function pressButton(button: BarButton) {
    setCameraOpen(false);
    if (button.worksWhenFull || !refuseIfFull()) button.onPress();
  }

  const name = definition?.name || translate._(mode.label);
  const hasChoice = offersDefinitions || offeredModes.length > 1;
  const buttonsOfMode = buttons.filter(
    button => !button.onlyForModes || button.onlyForModes.includes(mode.abbreviation),
  );
  const { width } = useWindowDimensions();
  const availableWidth = width - EDGES_WIDTH - (readsCodes ? ICON_BUTTON_WIDTH : 0);
  const fittingButtons = buttonsThatFit(
    buttonsOfMode,
    availableWidth - (readsCodes && hasChoice ? buttonWidth(name, true) : 0),
  );
  // Without room for all, the first button is shown rather than the mode's name: people without a scanner need the
  // product list, and the code field shows the mode, too.
  const isTight = buttonsOfMode.length > 0 && !fittingButtons.length;
  const shownButtons = isTight ? buttonsOfMode.slice(0, 1) : fittingButtons;
  const otherButtons = buttonsOfMode.slice(shownButtons.length);
  /** Lets the user choose among the buttons without room, and carries that one out. */
  async function chooseOtherButton() {
    const entries = otherButtons.map(({ text, testID }) => ({ key: text, text, testID }));
    const choice = await pickMenuEntry('İşlem Seçiniz', entries);
    const button = otherButtons.find(one => one.text === choice?.key);
    if (button) pressButton(button);
  }
  return (
    <View style={styles.bar}>
      {cameraOpen ? (
        <NuvBarkod
          cameraOpen
          style={styles.camera}
          finderWidth={180}
          finderHeight={100}
          barcodeReceived={({ data }) => entryRef.current?.takeScanned(data)}
        />
      ) : null}
      <View style={styles.controls}>
        <View style={styles.buttons}>
          {readsCodes ? (
            <NuvButton
              icon="barcode-scan"
              label={translate._(cameraOpen ? 'Kamerayı kapat' : 'Kamerayla oku')}
              onPress={() => (cameraOpen || !refuseIfFull()) && setCameraOpen(!cameraOpen)}
            />
          ) : null}
          {readsCodes && hasChoice ? (
            <NuvButton
              text={isTight ? undefined : name}
              iconRight="chevron-down"
              label={`${translate._('Barkod türü')}: ${name}`}
              testID="barkod-turu-degistir"
              style={styles.named}
              onPress={() => void chooseMode()}
            />
          ) : null}
          {shownButtons.map(button => (
            <NuvButton
              key={button.text}
              text={translate._(button.text)}
              icon={button.icon}
              label={button.label}
              testID={button.testID}
              style={styles.named}
              onPress={() => pressButton(button)}
            />
          ))}
          {otherButtons.length ? (
            <NuvButton
              icon="ellipsis-vertical"
              label={translate._('Diğer')}
              onPress={() => void chooseOtherButton()}
            />
          ) : null}
        </View>
        {!readsCodes ? null : mode.codeKind === RANGE_CODE_KIND ? (
          <SerialRangeEntry ref={entryRef} queue={queue} canCreateCheckDigit={mode.canCreateCheckDigit} />
        ) : (
          <CodeEntry
            // `nextMode` can change while somebody types, and must not replace the field.
            key={chosenMode.key}
            ref={entryRef}
            label={mode.placeholder}
            placeholder={definition?.name || undefined}
            testID={mode.testID}
            maxLength={mode.maxLength}
            next={p.hasQuantityField === false ? undefined : queue.nextQuantity}
            quantity={p.hasQuantityField === false ? undefined : mode.quantity}
            readsSerialsOrLots={!!mode.turu || mode.readsSerialsOrLots}
            hasShortCodes={mode.hasShortCodes}
            last={p.last ?? (p.showsLog ? queue : undefined)}
            isLastInHand={!!p.nextMode && mode.turu === 'L'}
            onCode={(code, quantity, serialOrLot) => {
              const numberMode = offeredModes.find(
                ({ key, turu }) => turu && turu === serialOrLot && !p.refuseMode?.(key),
              );
              if (numberMode) return addCode(queue, numberMode, code, quantity);
              return addCode(queue, mode, code, quantity, refusedMode ? undefined : definition?.key);
            }}
            style={hasChoice || buttonsOfMode.length ? styles.beside : styles.alone}
          />
        )}
      </View>
      {p.showsLog ? <ScanLog queue={queue} showsOlder={false} /> : null}
      <SendingCodes queue={queue} waitReason={p.waitReason} isAboveFailedCodes={showsFailedCodes} />
      {showsFailedCodes ? (
        <FailedCodes
          queue={queue}
          onCheckServer={p.onCheckServer}
          onRetry={scan => void sendAgain(queue, mode, scan)}
        />
      ) : null}
    </View>
  );
}

/** Shows the codes that weren't stored when somebody else closed their record. Shows nothing if there are none. */
export function UnsentCodesBar({ queue }: { queue: ScanQueue<any> }) {
  const scans = useObservable(queue.codes);
  return scans.length ? <BarcodeBar queue={queue} readsCodes={false} /> : null;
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
  // Beside the buttons if there is room for both.
  beside: { flexGrow: 1, flexShrink: 1, flexBasis: 340 },
  alone: { flexGrow: 1, flexShrink: 1, flexBasis: 200 },
  buttons: { flexDirection: 'row', gap: 6, maxWidth: '100%', alignSelf: 'flex-start' },
  named: { flexShrink: 1, paddingHorizontal: 10 },
});
