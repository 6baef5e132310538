import { useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { type Key, sameKey } from '@/core/keys';
import { ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import { Big, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import type { OrderToCompleteLine } from '@/core/records/production';
import { translate } from '@/core/translate';
import { BarcodeBar } from '@/framework/barcode/BarcodeBar';
import type { CodeEntryHandle } from '@/framework/barcode/CodeEntry';
import type { ScanMode } from '@/framework/barcode/scanModes';
import { lookupFailure, type ScanFailure, ScanQueue } from '@/framework/barcode/scanQueue';
import type { Values } from '@/framework/form/types';
import { quantityOfLot } from '@/framework/session/lineInfo';
import { fetchLots } from '@/framework/session/lotQuantities';
import { PRODUCT } from '@/production/movements/movementKinds';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { lineKind, mergeTrackedLines, type SerialEntry } from './completionLines';
import type { OpenCompletion } from './openCompletion';

const TITLE = 'Seri-Lot Girişi';
const SERIAL_MODE: ScanMode = {
  key: 'SL',
  label: 'Seri-Lot',
  abbreviation: 'SL',
  codeKind: 'SL',
  placeholder: 'Seri-Lot Numarası',
  testID: 'seri-lot',
  maxLength: 64,
  quantity: 'rest',
};

/** What the server knows of a scanned serial or lot. */
interface FoundSerialOrLot {
  _key: Key;
  _key_scf_stokkart: Key;
  numarasi: string;
  /** S: serial, L: lot. */
  turu: 'S' | 'L';
  /** Among others the lot's dates. */
  [field: string]: unknown;
}

/**
 * Returns for each product with serials or lots how much of it was scanned and how much is missing, in its main unit.
 * `missing` is negative if too much was scanned.
 */
const scanProgress = (lines: readonly OrderToCompleteLine[], serials: readonly SerialEntry[]) =>
  mergeTrackedLines(lines).map(line => {
    const entriesOfLine = serials.filter(one => sameKey(one._key_scf_stokkart, line._key_scf_stokkart));
    const scanned = entriesOfLine.reduce<Big>((sum, one) => sum.plus(toBigOrZero(one.miktar)), new Big(0));
    return { line, scanned, missing: toBigOrZero(line.anamiktar_gercek).minus(scanned) };
  });

/**
 * Looks up a scanned serial or lot and adds it to the completion's entries, which are sent when the order is completed.
 * Returns true, also for a serial that is there already or a product that isn't in the order, after telling the user.
 * Else returns why it wasn't added: a text for the caller to show, or the failed call. A lot without a typed quantity
 * counts for what its product still lacks, at most for what the warehouse has.
 */
export async function addSerialOrLot(
  completion: OpenCompletion,
  scannedNumber: string,
  typedQuantity?: string,
): Promise<boolean | string | ScanFailure> {
  const { app } = completion;
  const outcome = await app.callServer('etk_barkod_okut', {
    turu: 'SL',
    barkod: scannedNumber,
    miktar: typedQuantity ?? '1',
  });
  const failure = lookupFailure(outcome);
  if (failure.unsent || failure.isLoginLost) return failure;
  const result = outcome.state === 'done' ? (outcome.reply.result as Values | undefined) : undefined;
  const found: FoundSerialOrLot | undefined = result?.gStokKartBySeriLotResult;
  if (!result?.barkod || !found) return scannedNumber + translate._('ure00058');
  const { parameter } = app.userSettings();
  const entries = completion.serials.get();
  if (found.turu === 'S' && entries.some(({ _key }) => sameKey(_key, found._key))) {
    infoPanel.updatePanel(`${scannedNumber}: ${translate._('zaten okutuldu.')}`, 'Warning');
    return true;
  }
  if (!completion.lines.values.some(line => sameKey(line._key_scf_stokkart, result.barkod.kart?._key)))
    infoPanel.updatePanel(scannedNumber + translate._('ure00057'), 'Warning');
  // Without a typed quantity a lot counts for what is missing, not for 1: that can be 0.0125 cubic metres.
  const material = scanProgress(
    completion.order.get().__kalemlerIsEmri ?? completion.lines.values,
    entries,
  ).find(({ line }) => sameKey(line._key_scf_stokkart, found._key_scf_stokkart));
  let miktar = typedQuantity ?? '1';
  if (material && found.turu === 'L' && typedQuantity === undefined) {
    const { line, missing } = material;
    const comesFromWarehouse = lineKind(line) !== PRODUCT;
    const [lot] = (comesFromWarehouse && (await fetchLots(app, scannedNumber, line._key_sis_depo))) || [];
    const earlier = sumField(
      entries.filter(({ _key }) => sameKey(_key, found._key)),
      'miktar',
    );
    const share = quantityOfLot(missing, lot?.held?.minus(earlier));
    if (share.eq(0)) return `${scannedNumber}: ${translate._('miktar girin.')}`;
    miktar = share.toFixed();
  }
  const dateParameter = parameter('ure.ure.lot.tarihkontrolu');
  const needsDate = ['2', '3'].includes(String(dateParameter)) && found.turu === 'L';
  const dateField = needsDate && parameter('ure.lot.tarih');
  if (dateParameter === undefined || (needsDate && !dateField)) infoPanel.updatePanel('ure00059', 'Warning');
  completion.serials.set([
    ...entries,
    {
      _key: found._key,
      _key_scf_stokkart: found._key_scf_stokkart,
      _key_scf_serilot: found._key,
      numarasi: found.numarasi,
      miktar: found.turu === 'S' ? 1 : miktar,
      data: found,
      barkodmu: 'Barkod',
      ...(dateField && { serilottarihi: found[dateField] }),
    },
  ]);
  return true;
}

/**
 * Opens a dialog in which the user scans serials and lots, and waits. True if he ends it with "Bitti", even if some are
 * missing; undefined if he leaves. What he has scanned stays in the completion either way.
 */
export const askForSerials = (completion: OpenCompletion): Promise<boolean | undefined> =>
  openDialog<boolean>(TITLE, close => <SerialsDialog completion={completion} close={close} />);

/**
 * Shows what was scanned and what is missing. `close`: called with true when the user has finished, with nothing when
 * he leaves.
 */
function SerialsDialog({
  completion,
  close,
}: {
  completion: OpenCompletion;
  close: (done?: boolean) => void;
}) {
  const [queue] = useState(
    () => new ScanQueue((_, [entry]) => addSerialOrLot(completion, String(entry!.no), entry!.miktar), true),
  );
  // Scanned codes that weren't looked up are forgotten when the dialog closes.
  useEffect(() => {
    queue.resume();
    return () => queue.pause();
  }, [queue]);
  const frontScreenId = useFrontScreenId();
  const entry = useRef<CodeEntryHandle>(null);
  const scans = useObservable(queue.codes);
  const [hasTriedToFinish, setHasTriedToFinish] = useState(false);
  const entries = useObservable(completion.serials);
  const order = useObservable(completion.order);

  /**
   * Waits until all scanned codes are looked up and closes the dialog. If one of them has failed, keeps it open and
   * tells the user what to do.
   */
  async function finish() {
    entry.current?.takeTyped();
    await queue.waitUntilSent();
    // A failed code stays in view, so that the user sends it again or removes it.
    if (queue.failedCodes.length) setHasTriedToFinish(true);
    else close(true);
  }

  return (
    <DialogBox
      title={TITLE}
      buttons={[
        { text: 'Bitti', testID: 'Bitti', color: colors.ACTIONPOSITIVE, onPress: () => void finish() },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <Text style={styles.head}>{`${completion.orderCode} ${order.aciklama ?? ''}`}</Text>
      <Text style={styles.hint}>{`* ${translate._('ure00060')}`}</Text>
      {scanProgress(order.__kalemlerIsEmri ?? completion.lines.values, entries).map(
        ({ line, scanned, missing }) => (
          <View key={String(line._key)} style={styles.row}>
            <Text style={styles.text}>{line.stokaciklama}</Text>
            <Text style={[styles.count, missing.eq(0) && styles.full]}>
              {`${formatNumber(scanned)} / ${formatNumber(line.anamiktar_gercek)}`}
            </Text>
          </View>
        ),
      )}
      {/* A hand scanner types here at once, as it does on a screen. */}
      <ScreenIdContext value={frontScreenId}>
        <BarcodeBar queue={queue} modes={[SERIAL_MODE]} offersDefinitions={false} entryRef={entry} />
      </ScreenIdContext>
      {hasTriedToFinish && scans.some(scan => scan.state === 'failed') ? (
        <Text role="alert" style={styles.problem}>
          {translate._('Önce eklenemeyen numarayı tekrar gönderin ya da kaldırın.')}
        </Text>
      ) : null}
      {entries.map((one, at) => (
        <View key={`${one.numarasi} ${at}`} style={styles.row}>
          <Text style={styles.text}>{one.numarasi}</Text>
          <Text style={styles.text}>{formatNumber(one.miktar, 3)}</Text>
          <NuvButton
            icon="close"
            label={`${one.numarasi}: ${translate._('Kaldır')}`}
            color={colors.TEXTERROR}
            style={styles.remove}
            onPress={() => completion.serials.set(entries.filter(other => other !== one))}
          />
        </View>
      ))}
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  head: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', textAlign: 'center', color: colors.TEXTDARK },
  hint: { fontSize: fonts.FONTSIZESMALLTEXT, textAlign: 'center', color: colors.TEXTDARK, marginBottom: 8 },
  problem: { paddingVertical: 8, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTERROR },
  row: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  text: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  count: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTERROR },
  full: { color: colors.TEXTSUCCESS },
  remove: { minHeight: 44, minWidth: 44 },
});
