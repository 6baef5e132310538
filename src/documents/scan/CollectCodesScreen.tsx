import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { navigation, useScreenModel } from '@/core/navigation';
import { type Big, toBig } from '@/core/numbers';
import { Observable, useObservable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { selectSerialsOrLots } from '@/documents/lines/selectSerialsOrLots';
import { appServices } from '@/framework/appServices';
import { CodeEntry, type CodeEntryHandle } from '@/framework/barcode/CodeEntry';
import type { CollectedCode } from '@/framework/barcode/collectedCode';
import { confirmLargeQuantities } from '@/framework/barcode/confirmLargeQuantities';
import { BehindCodesHabit, NextQuantity } from '@/framework/barcode/numberOwner';
import { SerialRangeSize } from '@/framework/barcode/SerialRangeSize';
import { confirmDiscard } from '@/framework/form/formSteps';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import { confirm } from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import { quantityWithUnit } from '@/framework/session/lineInfo';
import { fetchLots } from '@/framework/session/lotQuantities';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { VirtualList } from '@/ui/page/VirtualList';
import { NuvBarkod } from '@/ui/scanner/NuvBarkod';
import {
  type CollectionMode,
  codeKindOf,
  divideAmongLots,
  QuantityOfLastCode,
  type TrackedLine,
  withEnteredQuantity,
} from './codeCollection';

interface Props {
  componentId: string;
  title: string;
  /** Each code counts with the quantity that was typed last. */
  hizliSay?: boolean;
  /**
   * `line`: the line whose serials or lots are collected; they can also be picked in a list. `lacks`: lots without a
   * quantity take what their lines lack.
   */
  parameters: { type: CollectionMode; line?: TrackedLine; lacks?: boolean };
  /** The list of codes, if the opening screen stores it. */
  rows?: Observable<CollectedCode[]>;
  /** The quantity that was typed for the first code, on the screen before. */
  firstQuantity?: string;
}

const LABELS: Record<CollectionMode, [placeholder: string, heading: string]> = {
  Barkod: ['Barkod', 'Barkod No'],
  Seri: ['Seri Numarası', 'Seri No'],
  Lot: ['Lot Numarası', 'Lot'],
  SeriAralik: ['Seri Aralık İlk', ''],
};

/** The quantity stands before the code here, so people type in another way than elsewhere. */
const behindCodesHere = new BehindCodesHabit();

/** No first and no last serial. */
const EMPTY_RANGE = { start: '', end: '' };

/**
 * Collects many barcodes, serials or lots, or a range of serials. Sends nothing: answers with `{ kind, rows }`, in the
 * order of reading, which the document's lines follow.
 */
export function CollectCodesScreen({
  componentId,
  title,
  hizliSay,
  parameters,
  firstQuantity,
  ...openerProps
}: Props) {
  const mode = parameters.type;
  const collectedCodes = useScreenModel(
    componentId,
    () => openerProps.rows ?? new Observable<CollectedCode[]>([]),
  );
  const rows = useObservable(collectedCodes);
  // A range is the only entry of the list.
  const range: Row = rows[0] ?? EMPTY_RANGE;
  const [cameraOpen, setCameraOpen] = useState(false);
  const [placeholder, heading] = LABELS[mode];
  const { line } = parameters;
  const lots = mode === 'Lot' ? line?.lots : undefined;
  const held = useHeldQuantities(lots?.isLimited ? rows : [], line?.warehouseKey);
  const { quantities, remaining } = divideAmongLots(rows, lots?.lacks ?? '0', held);
  const hasCodes = () => (mode === 'SeriAralik' ? !!range.start || !!range.end : rows.length > 0);
  const leaveScreen = useLeaveWithConfirmation(componentId, hasCodes, () => confirmDiscard(appServices));

  async function accept() {
    if (!(await appServices.waitForLookups())) return;
    const collected = mode === 'SeriAralik' ? [range] : collectedCodes.get().toReversed();
    const shares = divideAmongLots(collectedCodes.get(), lots?.lacks ?? '0', held);
    const withoutTyped = collectedCodes.get().filter(row => row.miktar === undefined);
    // The record asks the server for quantities that aren't known yet, and the user if a lot gets nothing.
    const areKnown = !lots?.isLimited || withoutTyped.every(({ no }) => no in held);
    const withoutQuantity = lots && areKnown && withoutTyped.find(row => shares.quantities.get(row)!.eq(0));
    if (withoutQuantity) {
      infoPanel.updatePanel(`${withoutQuantity.no}: ${translate._('miktar girin.')}`, 'Warning');
      return;
    }
    const excess = shares.remaining.times(-1);
    if (lots?.lacks && excess.gt(0)) {
      const text = translate._('Satırın miktarı %s artacak. Eklensin mi?', {
        r: [quantityWithUnit(excess, lots.unit)],
      });
      if (!(await confirm(appServices, 'Lot', text, 'Warning', ['Ekle', 'Vazgeç']))) return;
    }
    if (!(await confirmLargeQuantities(collectedCodes.get()))) return;
    navigation.closeWithAnswer(componentId, { kind: codeKindOf(mode), rows: collected });
  }

  async function openRowMenu(code: CollectedCode) {
    const { no, miktar: value } = code;
    const change = mode === 'Seri' ? [] : [{ key: 'miktar', text: 'Miktar' }];
    const entry = await pickMenuEntry('İşlem Seçiniz', [...change, { key: 'delete', text: 'Sil' }]);
    // A serial that was read twice has two rows.
    if (entry?.key === 'delete') collectedCodes.set(collectedCodes.get().filter(row => row !== code));
    const miktar =
      entry?.key === 'miktar' &&
      (await askForNumberOnKeypad({ title: no, value, decimals: decimalsFor('miktar') }));
    if (!miktar) return;
    const changed = collectedCodes.get().map(row => (row === code ? withEnteredQuantity(code, miktar) : row));
    // Without a quantity a lot has the rest of its line.
    collectedCodes.set(changed.filter(row => !toBig(row.miktar)?.eq(0)));
  }

  const entry = useRef<CodeEntryHandle>(null);
  const [lastCodeQuantity] = useState(() => new QuantityOfLastCode(collectedCodes));
  const [nextQuantity] = useState(() => new NextQuantity(behindCodesHere, firstQuantity));
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leaveScreen}>
        <NuvButton
          icon="barcode-scan"
          label={translate._(cameraOpen ? 'Kamerayı kapat' : 'Kamerayla oku')}
          onPress={() => setCameraOpen(!cameraOpen)}
        />
      </NuvNavbar>
      {cameraOpen ? (
        <NuvBarkod
          cameraOpen
          style={styles.camera}
          timeoutPeriod={1500}
          finderWidth={160}
          finderHeight={90}
          barcodeReceived={({ data }) => entry.current?.takeScanned(data)}
        />
      ) : null}
      {mode === 'SeriAralik' ? (
        <RangeFields
          ref={entry}
          range={range}
          onChange={next => collectedCodes.set([next as CollectedCode])}
        />
      ) : (
        <CodeEntry
          ref={entry}
          label={placeholder}
          testID="toplu"
          next={mode === 'Seri' ? undefined : nextQuantity}
          quantity={mode === 'Lot' ? 'rest' : mode === 'Seri' ? undefined : 'field'}
          readsSerialsOrLots={mode === 'Lot'}
          // What was typed before this page was opened is only that of the first code.
          keepsQuantity={hizliSay && !(firstQuantity && !rows.length)}
          last={mode === 'Seri' ? undefined : lastCodeQuantity}
          onCode={(text, many) => {
            const takesRest = mode === 'Lot' && (line || parameters.lacks);
            const no = text.trim();
            const code = { no, miktar: takesRest ? undefined : '1' };
            if (no) lastCodeQuantity.collect(mode, many ? withEnteredQuantity(code, many) : code);
            return !!no;
          }}
          button={
            line && (mode === 'Seri' || mode === 'Lot') ? (
              <NuvButton
                icon="list"
                label={translate._(`${mode} Listesi`)}
                onPress={() =>
                  void selectSerialsOrLots(
                    mode,
                    { ...line, lots: lots?.lacks ? { ...lots, lacks: remaining.toFixed() } : lots },
                    rows,
                  ).then(picked => collectedCodes.set(picked))
                }
              />
            ) : undefined
          }
          style={styles.entry}
        />
      )}
      {mode === 'SeriAralik' ? (
        <View style={styles.list} />
      ) : (
        <>
          {lots?.lacks ? (
            <Text role="status" style={[styles.left, remaining.lt(0) && styles.tooMuch]}>
              {`${translate._('Kalan')}: ${quantityWithUnit(remaining, lots.unit)}`}
            </Text>
          ) : null}
          <View style={styles.row}>
            <Text style={[styles.count, styles.head]}>{translate._('Miktar')}</Text>
            <Text style={[styles.code, styles.head]}>{translate._(heading)}</Text>
          </View>
          <VirtualList
            data={rows}
            extraData={quantities}
            keyOf={(_, index) => String(rows.length - index)}
            rowHeight={48}
            style={styles.list}
            renderItem={row => (
              <Pressable role="button" onPress={() => void openRowMenu(row)} style={styles.row}>
                <Text style={styles.count}>
                  {row.miktar === undefined && !lots
                    ? translate._('Kalan')
                    : quantityWithUnit(quantities.get(row)!, line?.lots?.unit ?? '')}
                </Text>
                <Text style={styles.code}>{row.no}</Text>
              </Pressable>
            )}
          />
        </>
      )}
      <View style={styles.bottom}>
        {mode === 'SeriAralik' ? (
          <SerialRangeSize start={range.start} end={range.end} hasCheckDigit={range.check_digit} />
        ) : null}
        <NuvButton
          text={translate._('Kaydet')}
          testID="Kaydet"
          color={colors.ACTIONPOSITIVE}
          onPress={() => void accept()}
        />
      </View>
    </View>
  );
}

/**
 * Fetches, in the background, how much the warehouse holds of each lot. Returns what is known by now, by the lot's
 * number; undefined for lots that the server doesn't know or without an answer. Asks only once for each.
 */
function useHeldQuantities(
  rows: readonly CollectedCode[],
  warehouse: unknown,
): Record<string, Big | undefined> {
  const [held, setHeld] = useState<Record<string, Big | undefined>>({});
  const asked = useRef(new Set<string>());
  useEffect(() => {
    for (const { no } of rows) {
      if (asked.current.has(no)) continue;
      asked.current.add(no);
      void fetchLots(appServices, no, warehouse).then(lots =>
        setHeld(known => ({ ...known, [no]: lots?.[0]?.held })),
      );
    }
  }, [rows, warehouse]);
  return held;
}

interface RangeProps {
  ref: Ref<CodeEntryHandle>;
  range: Row;
  onChange: (range: Row) => void;
}

/** The first and last serial of a range. A scanned code goes to the first empty field. */
function RangeFields({ ref, range, onChange }: RangeProps) {
  const last = useRef<TextHandle>(null);
  useImperativeHandle(ref, () => ({
    takeScanned: code => onChange({ ...range, [range.start ? 'end' : 'start']: code }),
    // Both fields are handed over as they are.
    takeTyped: () => {},
  }));
  const flag = (name: string, label: string) => (
    <NuvSwitch label={label} value={!!range[name]} onChange={on => onChange({ ...range, [name]: on })} />
  );
  return (
    <View style={styles.range}>
      {flag('check_digit', 'Kontrol Numarası Var')}
      {flag('sonhaneolustur', 'Son Kontrol Hanesini Oluştur')}
      <NuvTextInput
        label="Seri Aralık İlk"
        upper={false}
        autoFocus
        maxLength={64}
        value={range.start}
        onChange={start => onChange({ ...range, start })}
        onSubmit={() => last.current?.focus()}
      />
      <NuvTextInput
        ref={last}
        label="Seri Aralık Son"
        upper={false}
        maxLength={64}
        value={range.end}
        onChange={end => onChange({ ...range, end })}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  camera: { width: '100%', height: 200 },
  entry: { padding: 8 },
  range: { padding: 12 },
  list: { flex: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 48,
    paddingHorizontal: 12,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  head: { fontWeight: 'bold' },
  left: { paddingHorizontal: 12, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  tooMuch: { color: colors.TEXTERROR },
  count: { width: 90, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  code: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  bottom: { padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
});
