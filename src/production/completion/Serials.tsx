/*
 * Collects the serial and lot numbers that go with an open completion, in a dialog made for
 * scanning. A scanned or typed number passes through the dialog's queue to `addSerialOrLot`, which
 * asks the server, works out a quantity and appends an entry to `open.serials`. The dialog
 * observes that list, so progress and entries are redrawn from it and it outlives the dialog.
 * Finishing takes over what is still typed, waits for the queue and closes with true if no code
 * has failed; giving up closes without a value.
 */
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
import { NuvButton } from '@/ui/buttons/NuvButton';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { PRODUCT } from '../movements/kinds';
import { lineKind, type SerialEntry, trackedMaterials } from './lines';
import type { OpenCompletion } from './openCompletion';

const TITLE = 'Seri-Lot Girişi';
/**
 * The one mode that the bar below offers. The lookup sends its own 'SL' as `turu`, so a change of
 * `codeKind` here doesn't change what the server is asked.
 */
const MODE: ScanMode = {
  key: 'SL',
  label: 'Seri-Lot',
  abbreviation: 'SL',
  codeKind: 'SL',
  placeholder: 'Seri-Lot Numarası',
  testID: 'seri-lot',
  maxLength: 64,
  quantity: 'rest',
};

/** What the server knows of a scanned number. */
interface FoundNumber {
  _key: Key;
  _key_scf_stokkart: Key;
  numarasi: string;
  /** S: serial, L: lot. */
  turu: 'S' | 'L';
  /** Among others the lot's dates. */
  [field: string]: unknown;
}

/** Materials whose numbers are read, with how much of them is. */
const readOf = (lines: readonly OrderToCompleteLine[], serials: readonly SerialEntry[]) =>
  trackedMaterials(lines).map(line => {
    // Matched by stock, not by line: numbers of several lots of one material add up in the same
    // row.
    const own = serials.filter(one => sameKey(one._key_scf_stokkart, line._key_scf_stokkart));
    const read = own.reduce<Big>((sum, one) => sum.plus(toBigOrZero(one.miktar)), new Big(0));
    // Turns negative when too much was read: 10 needed and 12 read leave -2. The dialog marks a
    // row as full at exactly 0, so such a row doesn't count as full.
    return { line, read, left: toBigOrZero(line.anamiktar_gercek).minus(read) };
  });

/**
 * Finds what a number stands for and puts it to the others; or says why not. A lot without a quantity takes what its
 * material still lacks, but no more than the warehouse holds.
 */
export async function addSerialOrLot(
  open: OpenCompletion,
  no: string,
  said?: string,
): Promise<boolean | string | ScanFailure> {
  const { app } = open;
  // The '1' is for the lookup alone. What the entry gets as its quantity is decided further down,
  // and a quantity in the reply isn't read.
  const outcome = await app.callServer('etk_barkod_okut', { turu: 'SL', barkod: no, miktar: said ?? '1' });
  const missed = lookupFailure(outcome);
  // Handed back as the failure itself and not as a text, so that the caller can tell a call that
  // didn't get through from a number that the server doesn't know.
  if (missed.unsent || missed.isLoginLost) return missed;
  const result = outcome.state === 'done' ? (outcome.reply.result as Values | undefined) : undefined;
  const one: FoundNumber | undefined = result?.gStokKartBySeriLotResult;
  // Both parts are needed: the stock check below reads `barkod`, the entry is built from the
  // other.
  if (!result?.barkod || !one) return no + translate._('ure00058');
  const { parameter } = app.userSettings();
  const read = open.serials.get();
  // A serial is one piece and may be in the list once. A lot may be read again and then gets a
  // further entry with the same key. True is returned because there is nothing left for the user
  // to mend.
  if (one.turu === 'S' && read.some(({ _key }) => sameKey(_key, one._key))) {
    infoPanel.updatePanel(`${no}: ${translate._('zaten okutuldu.')}`, 'Warning');
    return true;
  }
  // This is a warning, not a refusal: the number is still added. If its stock is no tracked
  // material either, `needed` stays undefined and the quantity is the typed one or 1.
  if (!open.values.some(line => sameKey(line._key_scf_stokkart, result.barkod.kart?._key)))
    infoPanel.updatePanel(no + translate._('ure00057'), 'Warning');
  // 0,0125 cubic metres of timber are that much of their lot, and not one.
  const needed = readOf(open.order.get().__kalemlerIsEmri ?? open.values, read).find(({ line }) =>
    sameKey(line._key_scf_stokkart, one._key_scf_stokkart),
  );
  let miktar = said ?? '1';
  // A typed quantity skips this block, so it is neither cut to what is missing nor compared with
  // the warehouse.
  if (needed && one.turu === 'L' && said === undefined) {
    const { line, left } = needed;
    // Products are what the order makes, so there is no warehouse stock to ask for. `lot` is then
    // undefined, and so is the limit passed to `quantityOfLot`.
    const leaves = lineKind(line) !== PRODUCT;
    const [lot] = (leaves && (await fetchLots(app, no, line._key_sis_depo))) || [];
    // What was read of this lot before is taken off what is held, or a second scan would count the
    // same goods twice. With 5 missing, 3 held and 1 read earlier, `quantityOfLot` gets 5 and 2.
    const earlier = sumField(
      read.filter(({ _key }) => sameKey(_key, one._key)),
      'miktar',
    );
    const share = quantityOfLot(left, lot?.held?.minus(earlier));
    // An entry of 0 would say nothing. The user can send the number again with a quantity, which
    // goes past this block.
    if (share.eq(0)) return `${no}: ${translate._('miktar girin.')}`;
    // Without an argument `toFixed` writes all digits in plain notation, where a very small number
    // could otherwise become text like 1e-7.
    miktar = share.toFixed();
  }
  const control = parameter('ure.ure.lot.tarihkontrolu');
  const dated = ['2', '3'].includes(String(control)) && one.turu === 'L';
  // The second parameter names the field of the found number that holds the date. Where no date is
  // asked for this is false, and the spread below adds no `serilottarihi`. A missing setting leads
  // to a warning, but the entry is made all the same.
  const column = dated && parameter('ure.lot.tarih');
  if (control === undefined || (dated && !column)) infoPanel.updatePanel('ure00059', 'Warning');
  open.serials.set([
    ...read,
    {
      _key: one._key,
      _key_scf_stokkart: one._key_scf_stokkart,
      _key_scf_serilot: one._key,
      numarasi: one.numarasi,
      miktar: one.turu === 'S' ? 1 : miktar,
      data: one,
      barkodmu: 'Barkod',
      ...(column && { serilottarihi: one[column] }),
    },
  ]);
  return true;
}

/** True: all numbers are in. */
export const askSerials = (open: OpenCompletion): Promise<boolean | undefined> =>
  openDialog<boolean>(TITLE, close => <Serials open={open} close={close} />);

function Serials({ open, close }: { open: OpenCompletion; close: (done?: boolean) => void }) {
  // The function form builds one queue when the dialog mounts; without it a new one would be
  // constructed at each render.
  const [queue] = useState(
    () => new ScanQueue((_, [entry]) => addSerialOrLot(open, String(entry!.no), entry!.miktar), true),
  );
  // Who gives it up reads them again the next time.
  useEffect(() => {
    // Resume and pause belong together: React may run the cleanup and the effect again for the
    // same queue, which would then stay paused.
    queue.resume();
    return () => queue.pause();
  }, [queue]);
  // Passed on around the bar below, so that what reads the context there gets the screen in front.
  const front = useFrontScreenId();
  const entry = useRef<CodeEntryHandle>(null);
  const scans = useObservable(queue.codes);
  // Never goes back to false. The message also needs a failed scan, so it disappears once that is
  // mended and returns with the next failure.
  const [wantsToEnd, setWantsToEnd] = useState(false);
  const entries = useObservable(open.serials);
  const order = useObservable(open.order);

  // The order matters: the text still in the field has to join the queue before the wait, and
  // failures are known only after it.
  async function finish() {
    entry.current?.takeTyped();
    await queue.waitUntilSent();
    // A number that wasn't found stays in view: it is mended or taken away first.
    if (queue.failedCodes.length) setWantsToEnd(true);
    else close(true);
  }

  // The counts inform but don't hold anyone back: "Bitti" doesn't look at them. The same lot can
  // be listed twice, hence the position in the row's key, and removal compares the entry itself,
  // so its twin stays.
  return (
    <DialogBox
      title={TITLE}
      buttons={[
        { text: 'Bitti', testID: 'Bitti', color: colors.ACTIONPOSITIVE, onPress: () => void finish() },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <Text style={styles.head}>{`${open.code} ${order.aciklama ?? ''}`}</Text>
      <Text style={styles.hint}>{`* ${translate._('ure00060')}`}</Text>
      {readOf(order.__kalemlerIsEmri ?? open.values, entries).map(({ line, read, left }) => (
        <View key={String(line._key)} style={styles.row}>
          <Text style={styles.text}>{line.stokaciklama}</Text>
          <Text style={[styles.count, left.eq(0) && styles.full]}>
            {`${formatNumber(read)} / ${formatNumber(line.anamiktar_gercek)}`}
          </Text>
        </View>
      ))}
      {/* A hand scanner types here at once, as it does on a screen. */}
      <ScreenIdContext value={front}>
        <BarcodeBar queue={queue} modes={[MODE]} offersDefinitions={false} entryRef={entry} />
      </ScreenIdContext>
      {wantsToEnd && scans.some(scan => scan.state === 'failed') ? (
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
            onPress={() => open.serials.set(entries.filter(other => other !== one))}
          />
        </View>
      ))}
    </DialogBox>
  );
}

/**
 * `full` follows `count` in the style list of a row, so its colour wins.
 */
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
