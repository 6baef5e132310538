import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { type BarButton, BarcodeBar, sendAgain } from '@/framework/barcode/BarcodeBar';
import type { CollectedCode } from '@/framework/barcode/collectedCode';
import { OfflineNotice } from '@/framework/barcode/OfflineNotice';
import { FailedCodes } from '@/framework/barcode/QueuedCodes';
import { ScanLog } from '@/framework/barcode/ScanLog';
import { BARCODE_MODE, DEFAULT_MODES, RANGE_MODE, type ScanMode } from '@/framework/barcode/scanModes';
import type { QueuedCode } from '@/framework/barcode/scanQueue';
import { askUser } from '@/ui/dialogs/dialogs';
import { useIsJustOpened } from '@/ui/dialogs/useIsJustOpened';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { PASSIVE_PRODUCTS } from './countingJob';
import type { PickedProduct } from './countingRequests';
import type { OpenStocktake } from './openStocktake';
import { ProductToConfirmCard } from './ProductToConfirmCard';

/**
 * Returns the scan mode that reads lots (`isLot`) or serials. Both are one mode for the user, with a button beside the
 * code field that switches between them.
 */
const createNumberMode = (isLot: boolean): ScanMode => ({
  ...DEFAULT_MODES.find(mode => mode.key === (isLot ? '123L' : '123S'))!,
  ...(isLot && { quantity: 'typed' }),
  key: '123S',
  label: 'Seri-Lot',
  abbreviation: 'S',
  testID: 'seri',
});
const STOCKTAKE_RANGE_MODE: ScanMode = { ...RANGE_MODE, canCreateCheckDigit: false };

/**
 * Returns the hint that the user sees until the first code is there: what to scan in this mode, and how to enter a
 * quantity. The caller translates it.
 */
function hintFor(codeKind: string, isLot: boolean): string {
  if (codeKind === RANGE_MODE.codeKind) return 'Önce ilk, sonra son seri numarasını okutun.';
  if (codeKind === BARCODE_MODE.codeKind)
    return 'Barkodu okutun. Birden çoksa miktarını yazın: hep barkoddan önce ya da hep sonra.';
  return isLot
    ? 'Lot numarasını okutun. Miktarını yazın: hep lottan önce ya da hep sonra.'
    : 'Seri numarasını okutun.';
}

/** Is shown below that if there will be large keys: whatever the user's habit is, these are for the goods that are there. */
const KEYS_HINT = 'Ekrandaki tuşlar hep yanlarındaki ürünün miktarını değiştirir.';

/** From this window height on, a quantity can be typed on large keys beside the newest code. */
const MIN_HEIGHT_FOR_KEYS = 560;
/** From this window height on, there is room for everything else besides the keys. */
const MIN_HEIGHT_FOR_ALL = 700;

/**
 * The tab on which the user scans. Takes the codes of a stocktake and shows what was counted, what has failed, and the
 * products whose quantity has to be confirmed. `isHidden`: another tab is in front, but scanned codes still come here,
 * and `onScan` is called.
 */
export function ScanTab({
  componentId,
  stocktake,
  isHidden,
  onScan,
}: {
  componentId: string;
  stocktake: OpenStocktake;
  isHidden: boolean;
  onScan: () => void;
}) {
  /** Whether barcodes are counted at once, or their quantity is confirmed first. */
  const [isQuick, setQuick] = useState(true);
  const [hasChosenLots, setHasChosenLots] = useState(false);
  const chosenMode = useObservable(stocktake.scans.chosenMode);
  const requestedNumber = useObservable(stocktake.expectedNumbers.requested);
  const isLot = requestedNumber ? requestedNumber.by === 'L' : hasChosenLots;
  useObservable(stocktake.scans.codes);
  const numberMode = {
    ...createNumberMode(isLot),
    entryFields: { barcode: requestedNumber?.barcode, quick: isQuick },
    // In place of a requested serial he can scan another product.
    ...(requestedNumber && { quantity: 'typed' as const }),
  };
  const shownMode = requestedNumber ? numberMode.key : chosenMode;
  const mode = [numberMode, STOCKTAKE_RANGE_MODE].find(({ key }) => key === shownMode) ?? BARCODE_MODE;
  const { codeKind } = mode;
  useObservable(stocktake.scans.log);
  const { lastScan } = stocktake.scans;
  const productsToConfirm = useObservable(stocktake.productsToConfirm);
  const shownProducts = useObservable(stocktake.record) ? productsToConfirm : [];

  // Each new code is shown on top, wherever the user has scrolled to.
  const list = useRef<ComponentRef<typeof ScrollView>>(null);
  useEffect(() => list.current?.scrollTo({ y: 0, animated: false }), [lastScan?.id, shownProducts[0]?.id]);
  // When a product appears or goes, another one comes under the finger.
  const isJustChanged = useIsJustOpened(shownProducts.map(({ id }) => id).join());

  const { height } = useWindowDimensions();
  const hasRoomForAll = height >= MIN_HEIGHT_FOR_ALL;
  const countsAtOnce = isQuick || codeKind !== BARCODE_MODE.codeKind;
  const hasKeyPad = countsAtOnce && height >= MIN_HEIGHT_FOR_KEYS;
  // Failed codes must be in view, but never move the keys while somebody is typing.
  const failedCodesPlace =
    !hasKeyPad || (shownProducts.length && !hasRoomForAll)
      ? 'aboveLog'
      : lastScan && !hasRoomForAll
        ? 'besideKeys'
        : 'belowKeys';

  const checkServer = (scan: QueuedCode) => void decideUnansweredCode(stocktake, scan);
  const failedCodes = (
    <FailedCodes
      queue={stocktake.scans}
      onCheckServer={checkServer}
      onRetry={scan => void sendAgain(stocktake.scans, mode, scan)}
    />
  );
  const offlineNotice = (
    <OfflineNotice
      calls={stocktake.calls}
      consequence="Okutmaya devam edin, kodlar bağlantı gelince eklenecek."
    />
  );
  const quickSwitch =
    codeKind === BARCODE_MODE.codeKind ? (
      <View style={styles.quickSwitch}>
        <NuvSwitch label="Hızlı Say" value={isQuick} onChange={setQuick} />
      </View>
    ) : null;
  const belowNewestCode = (
    <>
      {hasKeyPad ? (
        <View style={styles.notices}>
          {offlineNotice}
          {failedCodesPlace === 'belowKeys' ? failedCodes : null}
        </View>
      ) : null}
      {hasRoomForAll ? null : quickSwitch}
    </>
  );

  const serialOrLotButton: BarButton = {
    text: isLot ? 'Lot' : 'Seri',
    icon: 'swap',
    label: isLot ? 'Lot Numarası' : 'Seri Numarası',
    testID: 'seri-lot-selection',
    onlyForModes: ['S'],
    onPress: () => setHasChosenLots(!isLot),
  };
  const buttons: BarButton[] = [
    ...(requestedNumber ? [] : [serialOrLotButton]),
    {
      text: 'Stok Listesi',
      onlyForModes: ['B'],
      onPress: () => void pickAndCountProducts(componentId, stocktake),
    },
    {
      text: 'Toplu Barkod',
      onPress: () => void countManyCodes(componentId, stocktake, { needsConfirmation: !isQuick }),
    },
  ];
  return (
    <View style={styles.fill}>
      <BarcodeBar
        queue={stocktake.scans}
        modes={[
          { ...BARCODE_MODE, quantity: 'typed', entryFields: { quick: isQuick } },
          numberMode,
          STOCKTAKE_RANGE_MODE,
        ]}
        nextMode={requestedNumber && numberMode.key}
        buttons={buttons}
        onModeChange={() => stocktake.expectedNumbers.requested.set(undefined)}
        showsFailedCodes={failedCodesPlace === 'aboveLog'}
        onCheckServer={checkServer}
        waitReason={useObservable(stocktake.calls.waitsFor) ? 'Bekliyor' : undefined}
        last={stocktake.newestProductQuantity}
        isHidden={isHidden}
        onScan={onScan}
      />
      {hasRoomForAll ? quickSwitch : null}
      {hasKeyPad ? null : offlineNotice}
      <ScrollView ref={list} keyboardShouldPersistTaps="handled" style={styles.fill}>
        <View pointerEvents={isJustChanged ? 'none' : 'auto'}>
          {shownProducts.map(product => (
            <ProductToConfirmCard key={product.id} stocktake={stocktake} product={product} />
          ))}
        </View>
        {!lastScan && !shownProducts.length ? (
          <Text style={styles.hint}>
            {translate._(hintFor(codeKind, isLot))}
            {hasKeyPad && mode.quantity ? `\n${translate._(KEYS_HINT)}` : null}
          </Text>
        ) : null}
        <ScanLog
          queue={stocktake.scans}
          hasKeyPad={hasKeyPad}
          belowText={
            failedCodesPlace === 'besideKeys' ? <View style={styles.besideKeys}>{failedCodes}</View> : null
          }
          afterNewest={belowNewestCode}
        />
      </ScrollView>
    </View>
  );
}

/**
 * Opens the page on which the user collects many codes, and waits until he leaves it. If he accepts them, puts them
 * into the queue, which counts them in the background; if he goes back, drops them. If the login ends meanwhile, they
 * stay on the device for the next visit. With `needsConfirmation` a single code waits for its quantity to be confirmed;
 * several are always counted without that.
 */
export async function countManyCodes(
  componentId: string,
  stocktake: OpenStocktake,
  { needsConfirmation }: { needsConfirmation: boolean },
): Promise<void> {
  const answer = await navigation.openScreen<{ rows: CollectedCode[] }>('Scf2201TopluKalemEkle', {
    title: 'Toplu Barkod',
    hizliSay: !needsConfirmation,
    parameters: { type: 'Barkod' },
    rows: stocktake.collectedCodes,
    firstQuantity: stocktake.scans.nextQuantity.value.get(),
  });
  const rows = answer?.rows ?? [];
  if (rows.length) stocktake.scans.useNextQuantity();
  const quick = !needsConfirmation || rows.length > 1;
  for (const { no, miktar, mayCountLabels } of rows)
    stocktake.scans.add('multi_barcode', { no, miktar, listed: !mayCountLabels, quick });
  // The end of a login closes all screens at once.
  if (navigation.isOpen(componentId)) stocktake.collectedCodes.set([]);
}

/**
 * Opens the product list, where the user picks products and enters quantities, and waits until he leaves it. If he
 * accepts them, puts them into the queue, which counts them in the background, and tells him if some are passive: these
 * aren't counted. If he goes back, drops them. If the login ends meanwhile, they stay on the device for the next visit.
 */
export async function pickAndCountProducts(componentId: string, stocktake: OpenStocktake): Promise<void> {
  const selection = new Observable(stocktake.pickedProducts.get());
  const stopKeeping = selection.watch(() => stocktake.pickedProducts.set(selection.get()));
  const rows = await navigation.openScreen<PickedProduct[]>('Scf2300', {
    screenName: 'Scf2300',
    isMultiLookup: true,
    isRowChange: true,
    isDepoSayim: true,
    paramsDefault: stocktake.productListParams,
    rows: selection,
    firstQuantity: stocktake.scans.nextQuantity.value.get(),
  });
  // The list can still change while it closes.
  stopKeeping();
  if (rows?.length) stocktake.scans.useNextQuantity();
  const hasPassive = !!rows && stocktake.countPickedProducts(rows);
  if (navigation.isOpen(componentId)) stocktake.pickedProducts.set([]);
  if (hasPassive) await askUser({ type: 'Error', title: 'Uyarı!', text: PASSIVE_PRODUCTS });
}

/**
 * Looks on the server whether a code without an answer was counted, and takes it out of the queue or sends it again. If
 * the server can't tell, shows the user what is counted, and he decides. The code stays in the queue as it is if he
 * leaves, or if there is no connection, after telling him.
 */
async function decideUnansweredCode({ codeCounter, scans }: OpenStocktake, scan: QueuedCode): Promise<void> {
  if (await codeCounter.resolveUnansweredCode(scan)) return;
  const countedText = await codeCounter.fetchCountedText(scan);
  if (!countedText) return infoPanel.updatePanel('Sunucuya erişilemiyor!', 'Error');
  const answer = await askUser({
    type: 'Warning',
    title: 'Yanıt Gelmeyen Kod',
    text: `${scan.text}\n${countedText}\n${translate._('Bu kod sayıma eklenmiş mi?')}`,
    choices: ['Eklenmiş', 'Tekrar Ekle', 'Sonra'],
  });
  if (answer === 'Eklenmiş') codeCounter.markAsCounted(scan);
  if (answer === 'Tekrar Ekle') scans.retry(scan.id);
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  // At the left, as the right side shows what is being sent.
  quickSwitch: { alignSelf: 'flex-start', paddingHorizontal: 12, paddingTop: 8 },
  notices: { gap: 8, paddingHorizontal: 8 },
  // The newest code comes before the buttons for all of them.
  besideKeys: { flexDirection: 'column-reverse', gap: 6, marginTop: 6, marginHorizontal: -8 },
  hint: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
