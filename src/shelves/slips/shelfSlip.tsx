/*
 * Shows one shelf slip and leads the user from choosing its documents through scanning to closing
 * it. A single OpenShelfSlip does the loading and starting and holds the state, which the screen
 * follows through its observables. The recorder marks the phase: while there is none, the screen
 * offers the start button; once there is one, it offers scanning and closing, unless the slip is
 * read-only. Starting and closing run under the same busy flag, and leaving with unfinished work
 * asks the user first.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { sameKey } from '@/core/keys';
import { shelfSlipStates } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { useOnNewDay } from '@/core/newDay';
import { useObservable } from '@/core/observable';
import type { ShelfMovement } from '@/core/records/stock';
import { useTakeLatest } from '@/core/takeLatest';
import { turkishToUpperCase } from '@/core/text';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { UnsentCodesBar } from '@/framework/barcode/BarcodeBar';
import { HiddenCodeEntry } from '@/framework/barcode/HiddenCodeEntry';
import { NuvListPageView } from '@/framework/list/ListView';
import { NuvListSearchBar } from '@/framework/list/SearchBar';
import { useList } from '@/framework/list/useList';
import { LoadFailure } from '@/shell/ScreenState';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { TabBar } from '@/ui/page/TabBar';
import { closeShelfSlip } from './closeShelfSlip';
import { DocumentsTab } from './DocumentsTab';
import { HeaderTab } from './HeaderTab';
import { createLineOrder } from './lineOrder';
import { OpenShelfSlip, type SlipProps } from './openShelfSlip';
import { ScanTab } from './ScanTab';
import { movementListDefinition } from './shelfMovementLists';
import { hasDocuments, SLIP_TITLES, type SlipHeader } from './slipHeader';

type Tab = 'info' | 'documents' | 'lines' | 'steps';
/**
 * The tab bar keeps this order, because the screen only filters this array.
 */
const TABS: { key: Tab; label: string }[] = [
  { key: 'info', label: 'FİŞ BİLGİLERİ' },
  { key: 'documents', label: 'BELGELER' },
  { key: 'lines', label: 'KALEMLER' },
  { key: 'steps', label: 'İŞLEMLER' },
];

/** Users choose the documents of a shelf slip, start it, scan products and shelves, and close it. */
export function ShelfSlipScreen({ componentId, ...props }: SlipProps & { componentId: string }) {
  // The initialiser runs once, so every render works with the same slip object. Props that change
  // later don't reach it.
  const [open] = useState(() => new OpenShelfSlip(props));
  const [lineOrder] = useState(createLineOrder);
  // This is only a wish. Undefined, or a tab that isn't shown at the moment, falls back to
  // `firstTab` below.
  const [chosenTab, setTab] = useState<Tab>();
  // Without a recorder this means that the slip is being started, with one that it is being
  // closed. The question on leaving and the early codes rely on that.
  const [isBusy, setIsBusy] = useState(false);
  const isReady = useObservable(open.isReady);
  const problem = useObservable(open.problem);
  const header = useObservable(open.header);
  const recorder = useObservable(open.recorder);
  const documents = useObservable(open.documents);
  // Warehouses are pairs of key and name. If none has the header's key this is undefined, and the
  // line above the start button stays empty.
  const warehouse = useObservable(open.warehouses).find(([key]) => sameKey(key, header._key_sis_depo));

  useOnNewDay(open.updateDate);
  const takeLatest = useTakeLatest();
  // Serves the first load and both retry buttons.
  const load = () =>
    takeLatest(open.load(), async refused => {
      if (!refused) {
        // Reads the observables and not `isReady` and `header` from above: this runs after the
        // load, when the values of the render that created it are out of date.
        const isDone = open.isReady.get() && open.header.get().surec !== shelfSlipStates.open;
        return void (isDone && (await askUser({ text: 'scf03197' })));
      }
      // A refused slip can't be shown, so the screen goes away, but only after the user has
      // answered the dialog with the reason.
      await askUser({ type: 'Info', title: 'Raf Yeri Fişi', text: refused });
      navigation.pop(componentId);
    });
  useEffect(() => {
    // `open` stays the same object, so its cleanup closes the slip when the screen goes away, not
    // between renders.
    void load();
    return () => open.close();
  }, [open]);

  // Any state other than open counts as closed.
  const isClosed = header.surec !== shelfSlipStates.open;
  // An open slip that was opened for viewing is read-only, too, but its summary doesn't call it
  // closed.
  const isReadOnly = props.mod === 'View' || isClosed;
  const shownTabs = TABS.filter(({ key }) => {
    // Before the start this tab is there for every kind of slip, even one without documents.
    // Afterwards it stays only if there are documents to show.
    if (key === 'documents') return !recorder || (hasDocuments(header) && documents.length > 0);
    // Movements need a recorder, and scanning also needs a slip that may be changed. A closed slip
    // with a recorder but no documents therefore shows 'info' and 'steps'.
    return key === 'info' || (!!recorder && (key === 'steps' || !isReadOnly));
  });
  // Each of these is among `shownTabs` in its own case. Keep both in step, or the screen would
  // select a tab that the bar doesn't have.
  const firstTab = !recorder ? 'documents' : isReadOnly ? 'steps' : 'lines';
  // If 'lines' was chosen and the slip is then closed, that tab disappears and 'steps' takes its
  // place.
  const tab = shownTabs.find(({ key }) => key === chosenTab)?.key ?? firstTab;

  // Once there is a recorder only its pending input counts; the chosen documents no longer matter.
  const hasUnfinishedWork = () =>
    !!recorder?.hasPendingInput || (!recorder && (isBusy || documents.length > 0));
  const leave = useLeaveWithConfirmation(componentId, hasUnfinishedWork, async () => {
    // The text follows the same phases: with a recorder it depends on whether the codes are stored
    // on the device, without one a running start is named before the chosen documents.
    const answer = await askUser({
      type: 'Warning',
      title: 'Fiş Bitmedi',
      text: recorder
        ? recorder.isDraftStored
          ? 'Okutulan kodlar henüz fişe işlenmedi. Çıkarsanız cihazda saklanır, bu fişi yeniden açınca sürer.'
          : 'Okutulan kodlar henüz fişe işlenmedi. Çıkarsanız işlenmez.'
        : isBusy
          ? 'Fiş şu anda başlatılıyor. Çıkarsanız listede açık kalır.'
          : 'Çıkarsanız seçtiğiniz belgeleri yeniden seçmeniz gerekir.',
      choices: ['Fişe Dön', 'Yine de Çık'],
    });
    return answer === 'Yine de Çık';
  });

  /** Runs a function unless another one is still running, and disables the buttons meanwhile. */
  async function runOnce(run: () => Promise<void>) {
    if (isBusy) return;
    setIsBusy(true);
    // The flag is also reset when `run` fails, otherwise the buttons would stay disabled.
    await run().finally(() => setIsBusy(false));
  }
  const start = () =>
    runOnce(async () => {
      // A text means refusal: it is shown and the tab stays, so the user can change something and
      // start again.
      const refused = await open.startSlip();
      if (refused) await showWarningDialog(refused);
      else setTab('lines');
    });
  const close = () =>
    runOnce(async () => {
      // Without a positive answer here nothing is closed, and the slip stays on screen.
      if (!(await appServices.waitForLookups())) return;
      // Codes that were scanned while the slip was being closed stay in view until the user has seen them.
      if ((await closeShelfSlip(open)) && !recorder?.scans.codes.get().length) navigation.pop(componentId);
    });

  // Codes that are scanned while the slip is being started or loaded are products for it.
  const takesEarlyCodes = !recorder && !problem && (isReady ? isBusy : props.mod === 'Modify');
  // On this tab of a slip with documents the hidden entry is left out.
  const hasBarcodeBar = isReady && tab === 'documents' && hasDocuments(header);
  // HeaderTab and ScanTab stay mounted and are only hidden, so they keep their state when the user
  // changes tabs. DocumentsTab and MovementsTab are mounted anew each time.
  return (
    <View style={styles.screen}>
      <NuvNavbar title={SLIP_TITLES[header.turu] ?? 'Raf Yeri Fişi'} onBack={leave} />
      {takesEarlyCodes && !hasBarcodeBar ? (
        <HiddenCodeEntry
          next={open.earlyCodes.nextQuantity}
          last={open.earlyQuantity}
          onCode={(no, miktar) => open.earlyCodes.add('barkod', { no, ...(miktar && { miktar }) })}
        />
      ) : null}
      {isReady ? (
        <>
          {header._key ? <SlipSummary header={header} isClosed={isClosed} /> : null}
          <TabBar tabs={shownTabs} selected={tab} onSelect={setTab} />
          <HeaderTab open={open} hidden={tab !== 'info'} />
          {tab === 'documents' ? <DocumentsTab open={open} isStarting={isBusy} /> : null}
          {recorder && isClosed ? <UnsentCodesBar queue={recorder.scans} /> : null}
          {recorder && !isReadOnly ? (
            <ScanTab
              recorder={recorder}
              lineOrder={lineOrder}
              isHidden={tab !== 'lines'}
              onScan={() => setTab('lines')}
            />
          ) : null}
          {tab === 'steps' ? (
            <MovementsTab
              componentId={componentId}
              header={header}
              isClosed={isReadOnly}
              removed={operation => recorder?.sender.onMovementDeleted(operation)}
            />
          ) : null}
          {!recorder && tab !== 'info' ? (
            <View style={styles.bottom}>
              <Text style={styles.text}>{warehouse?.[1]}</Text>
              <NuvButton
                text={translate._(isBusy ? 'Başlatılıyor...' : 'Başlat')}
                testID="baslat"
                color={colors.ACTIONPOSITIVE}
                disabled={isBusy}
                onPress={() => void start()}
                style={styles.start}
              />
            </View>
          ) : null}
          {recorder && !isReadOnly ? (
            <BottomBarButton>
              <NuvActionButton
                isInBottomBar
                customIcon="checkmark"
                label="Fişi Kapat"
                isBusy={isBusy}
                color={colors.ACTIONPOSITIVE}
                onPress={() => void close()}
              />
            </BottomBarButton>
          ) : null}
        </>
      ) : problem ? (
        <LoadFailure text={problem} onRetry={() => void load()} />
      ) : (
        <LoadingWithRetry text="Raf Yeri Fişi" onRetry={() => void load()} />
      )}
    </View>
  );
}

/** Shows number and description of the slip, and whether it is closed. */
function SlipSummary({ header, isClosed }: { header: SlipHeader; isClosed: boolean }) {
  return (
    <View style={styles.head}>
      <Text style={styles.number}>{header.fisno}</Text>
      <Text numberOfLines={1} style={styles.text}>
        {header.aciklama}
      </Text>
      {isClosed ? <Text style={styles.closed}>{turkishToUpperCase(translate._('Tamamlandı'))}</Text> : null}
    </View>
  );
}

/** Shows what the slip has moved. `removed` is called after the user has deleted a movement. */
function MovementsTab({
  componentId,
  header,
  isClosed,
  removed,
}: {
  componentId: string;
  header: SlipHeader;
  /**
   * Gets the screen's `isReadOnly`, so it is also true for an open slip that is only viewed.
   */
  isClosed: boolean;
  /**
   * Comes without a movement when the deletion is unsure, or when just a serial or lot was
   * deleted.
   */
  removed: (operation?: ShelfMovement) => void;
}) {
  // `surec` and `removed` are the names by which the list's actions look for them. Passing the
  // closed state for a read-only slip is what keeps the delete action out of the row menu.
  const { model, state } = useList(movementListDefinition, 'class', {
    componentId,
    surec: isClosed ? shelfSlipStates.done : shelfSlipStates.open,
    removed,
    paramsDefault: { __where: [['_key_scf_rafyeri_fisi', '=', header._key]] },
  });
  if (!model || !state) return null;
  return (
    <>
      <NuvListSearchBar model={model} state={state} />
      <NuvListPageView model={model} state={state} />
    </>
  );
}

/**
 * `text` takes the room that is left in the row, which puts the closed mark at its end.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 12,
    paddingVertical: 6,
    backgroundColor: colors.LISTBACKGROUND,
  },
  number: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  text: { flex: 1, fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK },
  closed: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: 'bold', color: colors.TEXTERROR },
  bottom: { padding: 8, gap: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
  start: { minHeight: 52 },
});
