import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { formatDay } from '@/core/days';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { navigation, useScreenModel } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import type { StocktakeRow } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { UnsentCodesBar } from '@/framework/barcode/BarcodeBar';
import { outOfSight } from '@/framework/barcode/HiddenCodeEntry';
import { LoadFailure } from '@/shell/ScreenState';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';
import { TabBar } from '@/ui/page/TabBar';
import { type LoadedStocktake, OpenStocktake } from './openStocktake';
import { countManyCodes, pickAndCountProducts, ScanTab } from './ScanTab';
import { StocktakeLinesTab } from './StocktakeLinesTab';
import { transferLines } from './transferLines';

interface Props {
  componentId: string;
  title: string;
  /** "View": only to be looked at. */
  mod: string;
  /** The stocktake's row in the list. */
  data: Pick<StocktakeRow, '_key' | 'durum'> & Partial<StocktakeRow>;
}

const TABS = [
  { key: 'general', label: 'GENEL' },
  { key: 'lines', label: 'KALEMLER' },
] as const;

/** Users scan what is in a warehouse on the first tab, and see and correct what was counted on the second. */
export function StocktakeScreen({ componentId, title, mod, data: listRow }: Props) {
  const stocktake = useScreenModel(
    componentId,
    () => new OpenStocktake(listRow),
    opened => {
      void opened.load();
      if (mod !== 'View') void continueLastVisit(componentId, opened);
    },
  );
  const [tab, setTab] = useState<(typeof TABS)[number]['key']>('general');
  /** Grows with each transfer, so that the list of lines is read again. */
  const [transferCount, setTransferCount] = useState(0);
  const [isTransferring, setTransferring] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  const record = useObservable(stocktake.record);
  const problem = useObservable(stocktake.problem);
  useEffect(
    () => () => {
      // Android can delete the components of a screen that stays open.
      if (!data.session_id || !navigation.isOpen(componentId)) stocktake.close();
    },
    [componentId, stocktake],
  );

  /**
   * Waits up to three seconds for codes under way. Returns true if all are counted then; else asks the user whether to
   * leave all the same, and returns his answer. The codes stay on the device. False without a question if he is being
   * asked.
   */
  async function confirmLeave(): Promise<boolean> {
    if (isLeaving) return false;
    setLeaving(true);
    await stocktake.waitUntilSent();
    setLeaving(false);
    if (!stocktake.hasPendingCodes) return true;
    const consequence = stocktake.isDraftStored
      ? 'kod henüz sayıma eklenmedi. Çıkarsanız cihazda saklanır, bu sayımı yeniden açınca sürer.'
      : 'kod henüz sayıma eklenmedi. Çıkarsanız eklenmeyebilir.';
    const answer = await askUser({
      type: 'Warning',
      title: 'Sayım Bitmedi',
      text: `${stocktake.pendingCount} ${translate._(consequence)}`,
      choices: ['Sayıma Dön', 'Yine de Çık'],
    });
    return answer === 'Yine de Çık';
  }
  const leave = useLeaveWithConfirmation(componentId, () => stocktake.hasPendingCodes, confirmLeave);

  /** Shows this tab. A quantity that the user was typing on the first one is sent. */
  function selectTab(selected: typeof tab): void {
    stocktake.scans.finishTyping();
    setTab(selected);
  }

  /** Lets the user pick other stocktakes, adds their lines to this one as `transferLines` does, and shows the lines. */
  async function pickAndTransfer(): Promise<void> {
    const otherStocktakes = await pickOtherStocktakes(stocktake);
    setTransferring(true);
    for (const other of otherStocktakes ?? []) {
      if (!(await transferLines(stocktake, other, appServices))) continue;
      stocktake.forgetSums();
      setTab('lines');
      setTransferCount(count => count + 1);
    }
    setTransferring(false);
  }

  const isFinished = String(record?.durum ?? listRow.durum) === '2';
  const isReadOnly = mod === 'View' || isFinished;
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      {record ? (
        <>
          <Heading record={record} isFinished={isFinished} />
          <TabBar tabs={TABS} selected={tab} onSelect={selectTab} />
        </>
      ) : null}
      {/* Takes codes from the first moment on. They wait until the record is loaded. */}
      {isReadOnly ? null : (
        <View style={record && tab === 'general' ? styles.fill : outOfSight}>
          <ScanTab
            componentId={componentId}
            stocktake={stocktake}
            isHidden={!record || tab === 'lines'}
            onScan={() => setTab('general')}
          />
        </View>
      )}
      {record ? (
        <>
          {tab === 'lines' ? (
            <StocktakeLinesTab
              key={transferCount}
              componentId={componentId}
              stocktake={stocktake}
              isReadOnly={isReadOnly}
            />
          ) : isReadOnly ? (
            <UnsentCodesBar queue={stocktake.scans} />
          ) : null}
          <NuvSpinner visible={isTransferring || isLeaving} />
          {isReadOnly || isTransferring ? null : (
            <BottomBarButton>
              <NuvActionButton
                isInBottomBar
                customIcon="copy"
                label="Başka Sayımdan Aktar"
                onPress={() => void pickAndTransfer()}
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

/**
 * Takes over what earlier visits have left on the device, without a question, and tells the user how many codes are
 * being counted now. If he was collecting codes or picking products then, opens that page again with them, and waits
 * until he leaves it.
 */
async function continueLastVisit(componentId: string, stocktake: OpenStocktake): Promise<void> {
  const restoredCount = await stocktake.restoreDraft();
  const text = translate._('kod geçen seferden kalmıştı, sürüyor.');
  if (restoredCount) infoPanel.updatePanel(`${restoredCount} ${text}`, 'Warning');
  if (stocktake.collectedCodes.get().length)
    await countManyCodes(componentId, stocktake, { needsConfirmation: false });
  if (!stocktake.pickedProducts.get().length) return;
  // The product list needs the stocktake's warehouse.
  await stocktake.record.until(Boolean);
  await pickAndCountProducts(componentId, stocktake);
}

/** Shows number, warehouse, day and description of a stocktake, and the compared stock level or that it is finished. */
function Heading({ record, isFinished }: { record: LoadedStocktake; isFinished: boolean }) {
  const warehouse = record._key_sis_depo ?? {};
  const countedStock = record.farkmiktarturuack ? `${record.farkmiktarturuack} Stok` : '';
  return (
    <View style={styles.heading}>
      <View style={styles.line}>
        <Text style={styles.number}>{record.fisno}</Text>
        <Text numberOfLines={2} style={styles.warehouse}>
          {[warehouse.depoadi ?? record.depoadi, warehouse.ilce].filter(Boolean).join(' - ')}
        </Text>
        <Text style={styles.small}>{formatDay(String(record.tarih ?? '').slice(0, 10))}</Text>
      </View>
      <View style={styles.line}>
        <Text numberOfLines={1} style={[styles.small, styles.fill]}>
          {[record.aciklama, record._key_sis_ust_islem_turu?.aciklama].filter(Boolean).join(' · ')}
        </Text>
        <Text style={[styles.small, isFinished && styles.finished]}>
          {translate._(isFinished ? 'SAYIM BİTTİ' : countedStock)}
        </Text>
      </View>
    </View>
  );
}

/** Opens the list of all other stocktakes, and returns the rows that the user picks. */
const pickOtherStocktakes = (stocktake: OpenStocktake): Promise<StocktakeRow[] | undefined> =>
  navigation.openScreen<StocktakeRow[]>('Scf2360', {
    screenName: 'Scf2360',
    isMultiLookup: true,
    listFilter: [{ field: 'fisno', operator: '!', value: stocktake.record.get()!.fisno }],
  });

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  fill: { flex: 1 },
  heading: { paddingHorizontal: 12, paddingVertical: 6, gap: 2, backgroundColor: colors.LISTBACKGROUND },
  line: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  number: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  warehouse: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  small: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  finished: { color: colors.TEXTERROR, fontWeight: 'bold' },
});
