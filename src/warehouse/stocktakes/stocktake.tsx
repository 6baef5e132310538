import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { formatDay } from '@/core/days';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import type { Row } from '@/core/keys';
import { navigation, useScreenModel } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { type BarButton, BarcodeBar, UnsentCodesBar } from '@/framework/barcode/BarcodeBar';
import { outOfSight } from '@/framework/barcode/HiddenCodeEntry';
import { OfflineNotice } from '@/framework/barcode/OfflineNotice';
import { FailedCodes } from '@/framework/barcode/QueuedCodes';
import { ScanLog } from '@/framework/barcode/ScanLog';
import { BARCODE_MODE, DEFAULT_MODES, type ScanMode } from '@/framework/barcode/scanModes';
import type { QueuedCode } from '@/framework/barcode/scanQueue';
import { LoadFailure } from '@/shell/ScreenState';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { useIsJustOpened } from '@/ui/dialogs/useIsJustOpened';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';
import { TabBar } from '@/ui/page/TabBar';
import { PASSIVE_PRODUCTS } from './countingJob';
import { OpenStocktake } from './openStocktake';
import { ProductToConfirmCard } from './ProductToConfirmCard';
import { StocktakeLines } from './StocktakeLinesTab';
import { transferLines } from './transferLines';

interface Props {
  componentId: string;
  title: string;
  mod: string;
  data: Row;
}

const TABS = [
  { key: 'general', label: 'GENEL' },
  { key: 'lines', label: 'KALEMLER' },
] as const;

/** Where a count is taken: codes go in on the first tab, what they have come to stands on the second. */
export function StocktakeScreen({ componentId, title, mod, data: listed }: Props) {
  const stocktake = useScreenModel(
    componentId,
    () => new OpenStocktake(listed),
    opened => {
      void opened.load();
      if (mod !== 'View') void resume(componentId, opened);
    },
  );
  const [tab, setTab] = useState<(typeof TABS)[number]['key']>('general');
  /** Lines that came from other counts are only seen when the list is read anew. */
  const [taken, setTaken] = useState(0);
  const [taking, setTaking] = useState(false);
  const [leaving, setLeaving] = useState(false);
  const slip = useObservable(stocktake.record);
  const problem = useObservable(stocktake.problem);
  useEffect(
    () => () => {
      if (!data.session_id || !navigation.isOpen(componentId)) stocktake.close();
    },
    [componentId, stocktake],
  );

  const leave = useLeaveWithConfirmation(
    componentId,
    () => stocktake.hasPendingCodes,
    async () => {
      if (leaving) return false;
      setLeaving(true);
      await stocktake.waitUntilSent();
      setLeaving(false);
      if (!stocktake.hasPendingCodes) return true;
      const then = stocktake.isDraftStored
        ? 'kod henüz sayıma eklenmedi. Çıkarsanız cihazda saklanır, bu sayımı yeniden açınca sürer.'
        : 'kod henüz sayıma eklenmedi. Çıkarsanız eklenmeyebilir.';
      const answer = await askUser({
        type: 'Warning',
        title: 'Sayım Bitmedi',
        text: `${stocktake.pendingCount} ${translate._(then)}`,
        choices: ['Sayıma Dön', 'Yine de Çık'],
      });
      return answer === 'Yine de Çık';
    },
  );

  function choose(next: typeof tab) {
    stocktake.scans.finishTyping();
    setTab(next);
  }

  /** Takes the lines of other counts into this one, one count after the other. */
  async function takeOthers() {
    const others = await pickCounts(stocktake);
    setTaking(true);
    for (const other of others ?? []) {
      if (!(await transferLines(stocktake, other, appServices))) continue;
      stocktake.forgetSums();
      setTab('lines');
      setTaken(times => times + 1);
    }
    setTaking(false);
  }

  const isClosed = String(slip?.durum ?? listed.durum) === '2';
  const isViewed = mod === 'View' || isClosed;
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      {slip ? (
        <>
          <Head slip={slip} isClosed={isClosed} />
          <TabBar tabs={TABS} selected={tab} onSelect={choose} />
        </>
      ) : null}
      {/* Also while the count is opening: what is read meanwhile waits for it. */}
      {isViewed ? null : (
        <View style={slip && tab === 'general' ? styles.fill : outOfSight}>
          <Entry
            componentId={componentId}
            stocktake={stocktake}
            isHidden={!slip || tab === 'lines'}
            onScan={() => setTab('general')}
          />
        </View>
      )}
      {slip ? (
        <>
          {tab === 'lines' ? (
            <StocktakeLines key={taken} componentId={componentId} stocktake={stocktake} isViewed={isViewed} />
          ) : isViewed ? (
            <UnsentCodesBar queue={stocktake.scans} />
          ) : null}
          <NuvSpinner visible={taking || leaving} />
          {isViewed || taking ? null : (
            <BottomBarButton>
              <NuvActionButton
                isInBottomBar
                customIcon="copy"
                label="Başka Sayımdan Aktar"
                onPress={() => void takeOthers()}
              />
            </BottomBarButton>
          )}
        </>
      ) : problem ? (
        <LoadFailure text={problem} onRetry={() => void stocktake.load()} />
      ) : (
        <LoadingWithRetry text={title} onRetry={() => void stocktake.load()} />
      )}
    </View>
  );
}

/** Goes on with what an earlier visit has left. */
async function resume(componentId: string, stocktake: OpenStocktake): Promise<void> {
  const codes = await stocktake.restoreDraft();
  const text = translate._('kod geçen seferden kalmıştı, sürüyor.');
  if (codes) infoPanel.updatePanel(`${codes} ${text}`, 'Warning');
  if (stocktake.collectedCodes.get().length) await collect(componentId, stocktake, true);
  if (!stocktake.pickedProducts.get().length) return;
  // The list is that of its warehouse.
  await stocktake.record.until(Boolean);
  await pickStocks(componentId, stocktake);
}

function Head({ slip, isClosed }: { slip: Row; isClosed: boolean }) {
  const place = slip._key_sis_depo ?? {};
  const kind = slip.farkmiktarturuack ? `${slip.farkmiktarturuack} Stok` : '';
  return (
    <View style={styles.head}>
      <View style={styles.line}>
        <Text style={styles.number}>{slip.fisno}</Text>
        <Text numberOfLines={2} style={styles.place}>
          {[place.depoadi ?? slip.depoadi, place.ilce].filter(Boolean).join(' - ')}
        </Text>
        <Text style={styles.small}>{formatDay(String(slip.tarih ?? '').slice(0, 10))}</Text>
      </View>
      <View style={styles.line}>
        <Text numberOfLines={1} style={[styles.small, styles.fill]}>
          {[slip.aciklama, slip._key_sis_ust_islem_turu?.aciklama].filter(Boolean).join(' · ')}
        </Text>
        <Text style={[styles.small, isClosed && styles.closed]}>
          {translate._(isClosed ? 'SAYIM BİTTİ' : kind)}
        </Text>
      </View>
    </View>
  );
}

/** Serials and lots share one way in; which of them it is, a button beside it says. */
const numbers = (isLot: boolean): ScanMode => ({
  ...DEFAULT_MODES.find(mode => mode.key === (isLot ? '123L' : '123S'))!,
  ...(isLot && { quantity: 'typed' }),
  key: '123S',
  label: 'Seri-Lot',
  abbreviation: 'S',
  testID: 'seri',
});
const RANGE: ScanMode = { ...DEFAULT_MODES.find(mode => mode.key === '123SA')!, canCreateCheckDigit: false };

function hintOf(kind: string, isLot: boolean): string {
  if (kind === RANGE.codeKind) return 'Önce ilk, sonra son seri numarasını okutun.';
  if (kind === BARCODE_MODE.codeKind)
    return 'Barkodu okutun. Birden çoksa sonra miktarını yazın, ya da önce: 3 8690123456789';
  return isLot ? 'Lot numarasını okutun, sonra miktarını yazın.' : 'Seri numarasını okutun.';
}

function Entry({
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
  const [quick, setQuick] = useState(true);
  const [chosenLot, setLot] = useState(false);
  const [chosenKind, setKind] = useState(BARCODE_MODE.codeKind);
  const leads = useObservable(stocktake.expectedNumber);
  const isLot = leads ? leads.by === 'L' : chosenLot;
  useObservable(stocktake.scans.codes);
  const defaultQuantity = isLot ? stocktake.expectedLotQuantity : undefined;
  const number = { ...numbers(isLot), defaultQuantity, entryFields: { barcode: leads?.barcode, quick } };
  const kind = leads ? number.codeKind : chosenKind;
  useObservable(stocktake.scans.log);
  const { lastScan } = stocktake.scans;
  const newest = lastScan?.id;
  const waiting = useObservable(stocktake.productsToConfirm);
  const shown = useObservable(stocktake.record) ? waiting : [];
  // What comes in stands on top, wherever somebody was looking.
  const list = useRef<ComponentRef<typeof ScrollView>>(null);
  useEffect(() => list.current?.scrollTo({ y: 0, animated: false }), [newest, shown[0]?.id]);
  // One that is counted, or comes in, puts another one under the finger.
  const isFirstMoment = useIsJustOpened(shown.map(one => one.id).join());
  const { height } = useWindowDimensions();
  const isRoomy = height >= ROOMY;
  // Where goods are looked at first, their quantity is entered with them.
  const isQuick = quick || kind !== BARCODE_MODE.codeKind;
  const keys = isQuick && height >= KEYS;
  // What has failed is seen at once, and never moves the keys under a thumb that is typing.
  const place = !keys || (shown.length && !isRoomy) ? 'above' : lastScan && !isRoomy ? 'beside' : 'below';
  const quickly =
    kind === BARCODE_MODE.codeKind ? (
      <View style={styles.quick}>
        <NuvSwitch label="Hızlı Say" value={quick} onChange={setQuick} />
      </View>
    ) : null;

  const onLook = (scan: QueuedCode) => void look(stocktake, scan);
  const failed = <FailedCodes queue={stocktake.scans} onCheckServer={onLook} />;
  const offline = (
    <OfflineNotice
      isOffline={stocktake.isOffline}
      consequence="Okutmaya devam edin, kodlar bağlantı gelince eklenecek."
    />
  );
  const between = (
    <>
      {keys ? (
        <View style={styles.notices}>
          {offline}
          {place === 'below' ? failed : null}
        </View>
      ) : null}
      {isRoomy ? null : quickly}
    </>
  );

  const other: BarButton = {
    text: isLot ? 'Lot' : 'Seri',
    icon: 'swap',
    label: isLot ? 'Lot Numarası' : 'Seri Numarası',
    testID: 'seri-lot-selection',
    onlyForModes: ['S'],
    onPress: () => setLot(!isLot),
  };
  const buttons: BarButton[] = [
    ...(leads ? [] : [other]),
    { text: 'Stok Listesi', onlyForModes: ['B'], onPress: () => void pickStocks(componentId, stocktake) },
    { text: 'Toplu Barkod', onPress: () => void collect(componentId, stocktake, quick) },
  ];
  return (
    <View style={styles.fill}>
      <BarcodeBar
        queue={stocktake.scans}
        modes={[{ ...BARCODE_MODE, quantity: 'typed', entryFields: { quick } }, number, RANGE]}
        nextMode={leads && number.key}
        buttons={buttons}
        onCodeKindChange={chosen => {
          stocktake.expectedNumber.set(undefined);
          setKind(chosen);
        }}
        showsFailedCodes={place === 'above'}
        onCheckServer={onLook}
        waitReason={useObservable(stocktake.isOffline) ? 'Bekliyor' : undefined}
        lastScanQuantity={isQuick ? stocktake.scans : stocktake.newestProductQuantity}
        isHidden={isHidden}
        onScan={onScan}
      />
      {isRoomy ? quickly : null}
      {keys ? null : offline}
      <ScrollView ref={list} keyboardShouldPersistTaps="handled" style={styles.fill}>
        <View pointerEvents={isFirstMoment ? 'none' : 'auto'}>
          {shown.map(one => (
            <ProductToConfirmCard key={one.id} stocktake={stocktake} shown={one} />
          ))}
        </View>
        {!lastScan && !shown.length ? (
          <Text style={styles.text}>{translate._(hintOf(kind, isLot))}</Text>
        ) : null}
        <ScanLog
          queue={stocktake.scans}
          hasKeyPad={keys}
          belowText={place === 'beside' ? <View style={styles.beside}>{failed}</View> : null}
          afterNewest={between}
        />
      </ScrollView>
    </View>
  );
}

/** From these heights on there is room for large keys beside what was read, and for more than that. */
const KEYS = 560;
const ROOMY = 700;

/** Each code of the list goes its own way, so that one unknown code stops none of the others. */
async function collect(componentId: string, stocktake: OpenStocktake, quick: boolean): Promise<void> {
  const answer = await navigation.openScreen<{ rows: Row[] }>('Scf2201TopluKalemEkle', {
    title: 'Toplu Barkod',
    hizliSay: quick,
    parameters: { type: 'Barkod' },
    rows: stocktake.collectedCodes,
  });
  const rows = answer?.rows ?? [];
  for (const { no, miktar } of rows)
    stocktake.scans.add('multi_barcode', { no, miktar, listed: true, quick: quick || rows.length > 1 });
  // All screens are closed at once when the login is lost: then the codes are there again with their count.
  if (navigation.isOpen(componentId)) stocktake.collectedCodes.set([]);
}

async function pickStocks(componentId: string, stocktake: OpenStocktake): Promise<void> {
  const rows = await navigation.openScreen<Row[]>('Scf2300', {
    screenName: 'Scf2300',
    isMultiLookup: true,
    multiLookupParameter: { fieldname: 'scf_teklif_kalemi._key_stoklar', targetresultkey: 'stokkartkodu' },
    widgetData: [],
    isRowChange: true,
    isDepoSayim: true,
    paramsDefault: stocktake.productListParams,
    rows: stocktake.pickedProducts,
  });
  const hasPassive = !!rows && stocktake.countPickedProducts(rows);
  if (navigation.isOpen(componentId)) stocktake.pickedProducts.set([]);
  if (hasPassive) await askUser({ type: 'Error', title: 'Uyarı!', text: PASSIVE_PRODUCTS });
}

/** Nothing is counted twice because an answer was lost: the user sees what is there, and decides. */
async function look(stocktake: OpenStocktake, scan: QueuedCode): Promise<void> {
  if (await stocktake.resolveUnansweredCode(scan)) return;
  const found = await stocktake.fetchCountedText(scan);
  if (!found) return infoPanel.updatePanel('Sunucuya erişilemiyor!', 'Error');
  const text = `${scan.text}\n${found}\n${translate._('Bu kod sayıma eklenmiş mi?')}`;
  const answer = await askUser({
    type: 'Warning',
    title: 'Yanıt Gelmeyen Kod',
    text,
    choices: ['Eklenmiş', 'Tekrar Ekle', 'Sonra'],
  });
  if (answer === 'Eklenmiş') stocktake.markAsCounted(scan);
  if (answer === 'Tekrar Ekle') stocktake.scans.retry(scan.id);
}

/** Other counts, whose lines come into this one. */
const pickCounts = (stocktake: OpenStocktake): Promise<Row[] | undefined> =>
  navigation.openScreen<Row[]>('Scf2360', {
    screenName: 'Scf2360',
    isMultiLookup: true,
    widgetData: [],
    listFilter: [{ field: 'fisno', operator: '!', value: stocktake.record.get()!.fisno }],
  });

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  fill: { flex: 1 },
  head: { paddingHorizontal: 12, paddingVertical: 6, gap: 2, backgroundColor: colors.LISTBACKGROUND },
  line: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  number: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  place: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  small: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  closed: { color: colors.TEXTERROR, fontWeight: 'bold' },
  // At the left: what is being sent stands at the right.
  quick: { alignSelf: 'flex-start', paddingHorizontal: 12, paddingTop: 8 },
  notices: { gap: 8, paddingHorizontal: 8 },
  // The newest code before the buttons for all of them.
  beside: { flexDirection: 'column-reverse', gap: 6, marginTop: 6, marginHorizontal: -8 },
  text: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
