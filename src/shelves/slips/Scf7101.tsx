/*
 * Runs the screen of one slip from loading through starting to closing. A single OpenSlip holds
 * the state as observables, and the screen redraws from them: `ready` and `problem` choose between
 * content, failure and loading, while `work` separates a slip that has not been started from one
 * that takes goods. Before there is work, the user picks documents and presses start; afterwards
 * the lines, the steps and the closing button take over. Starting and closing share the `busy`
 * flag. What the tabs offer and what leaving asks are worked out anew from that state on a render,
 * not stored.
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
import { Documents } from './Documents';
import { finish } from './finish';
import { Info } from './Info';
import { Lines } from './Lines';
import { companyOrder } from './levels';
import { OpenSlip, type SlipProps } from './openSlip';
import { hasDocuments, KINDS, type Slip } from './slip';
import { steps } from './steps';

type Tab = 'info' | 'documents' | 'lines' | 'steps';
/**
 * The order here is the order on the tab bar, because filtering keeps it.
 */
const TABS: { key: Tab; label: string }[] = [
  { key: 'info', label: 'FİŞ BİLGİLERİ' },
  { key: 'documents', label: 'BELGELER' },
  { key: 'lines', label: 'KALEMLER' },
  { key: 'steps', label: 'İŞLEMLER' },
];

/** Where goods are put onto shelves, taken from them or moved. */
export function Scf7101({ componentId, ...props }: SlipProps & { componentId: string }) {
  // Built in the state initialiser, so one OpenSlip lasts as long as the screen does; props that
  // change later do not build another.
  const [open] = useState(() => new OpenSlip(props));
  const [levels] = useState(companyOrder);
  // Stays undefined until somebody presses a tab or the code switches to the lines. Until then
  // `first` decides, so the opening tab can still change while the slip loads.
  const [chosen, setTab] = useState<Tab>();
  const [busy, setBusy] = useState(false);
  const ready = useObservable(open.ready);
  const problem = useObservable(open.problem);
  const slip = useObservable(open.slip);
  const work = useObservable(open.work);
  const documents = useObservable(open.documents);
  // An entry is a pair of key and text; the text is shown above the start button. Nothing is shown
  // there if no warehouse matches the slip.
  const warehouse = useObservable(open.warehouses).find(([key]) => sameKey(key, slip._key_sis_depo));

  useOnNewDay(open.newDay);
  const newest = useTakeLatest();
  // open.load() resolves to a refusal text or to something falsy. A refusal is shown and the
  // screen is popped once it has been answered. Without one, a slip that turns out not to be open
  // brings the notice scf03197, and the screen stays for viewing.
  const load = () =>
    newest(open.load(), async refused => {
      if (!refused) {
        // `ready` and `slip` are read from the observables themselves, since the values of the
        // render that created this callback date from before the load.
        const isDone = open.ready.get() && open.slip.get().surec !== shelfSlipStates.open;
        return void (isDone && (await askUser({ text: 'scf03197' })));
      }
      await askUser({ type: 'Info', title: 'Raf Yeri Fişi', text: refused });
      navigation.pop(componentId);
    });
  // Loads on mount and closes the OpenSlip on unmount. `open` keeps its identity, so a later
  // render does not load again.
  useEffect(() => {
    void load();
    return () => open.close();
  }, [open]);

  // A slip that is not open is viewed whatever `mod` says, but an open slip in View mode is viewed
  // without being closed. Hence two flags: `isClosed` drives the completed label and the bar of
  // unsent codes, `viewed` takes away the lines and the closing button.
  const isClosed = slip.surec !== shelfSlipStates.open;
  const viewed = props.mod === 'View' || isClosed;
  // Without work this gives info and documents. With work that can be edited it gives info, lines
  // and steps, plus documents if the slip has some. With work that is viewed, the lines drop out.
  const shown = TABS.filter(({ key }) => {
    if (key === 'documents') return !work || (hasDocuments(slip) && documents.length > 0);
    return key === 'info' || (!!work && (key === 'steps' || !viewed));
  });
  // Must name a tab that the filter above lets through in the same situation, because it is used
  // without another check. If the chosen tab vanishes, as the lines do when the slip gets closed,
  // the screen falls back to this one.
  const first = !work ? 'documents' : viewed ? 'steps' : 'lines';
  const tab = shown.find(({ key }) => key === chosen)?.key ?? first;

  // Once there is work, chosen documents no longer count and only work.isBusy does. Before that, a
  // start under way or at least one chosen document is enough to ask.
  const unfinished = () => !!work?.isBusy || (!work && (busy || documents.length > 0));
  const leave = useLeaveWithConfirmation(componentId, unfinished, async () => {
    // The wording follows the same cases as `unfinished`: work whose codes are kept on the device,
    // work whose codes are not, a start under way, and documents merely chosen.
    const answer = await askUser({
      type: 'Warning',
      title: 'Fiş Bitmedi',
      text: work
        ? work.isKept
          ? 'Okutulan kodlar henüz fişe işlenmedi. Çıkarsanız cihazda saklanır, bu fişi yeniden açınca sürer.'
          : 'Okutulan kodlar henüz fişe işlenmedi. Çıkarsanız işlenmez.'
        : busy
          ? 'Fiş şu anda başlatılıyor. Çıkarsanız listede açık kalır.'
          : 'Çıkarsanız seçtiğiniz belgeleri yeniden seçmeniz gerekir.',
      choices: ['Fişe Dön', 'Yine de Çık'],
    });
    // Compares with the very text offered in `choices`, so both have to change together. Any other
    // answer counts as staying.
    return answer === 'Yine de Çık';
  });

  /** One thing at a time, however often it is pressed. */
  async function once(run: () => Promise<void>) {
    if (busy) return;
    // Taken back in `finally`, so that a run that throws does not leave the buttons blocked.
    setBusy(true);
    await run().finally(() => setBusy(false));
  }
  const start = () =>
    once(async () => {
      // A text means that the slip was not started: it is shown and the tab stays. Otherwise the
      // user is taken to the lines.
      const refused = await open.start();
      if (refused) await showWarningDialog(refused);
      else setTab('lines');
    });
  const close = () =>
    once(async () => {
      // Awaited before `finish`, so closing does not begin while lookups are still pending. If
      // `finish` yields something falsy, the screen stays open.
      await appServices.waitForLookups();
      // What was read while it was closed stands there until somebody has seen it.
      if ((await finish(open)) && !work?.scans.codes.get().length) navigation.pop(componentId);
    });

  // What is read while the slip is on its way are goods for it.
  const isComing = !work && !problem && (ready ? busy : props.mod === 'Modify');
  // The hidden entry gives way while this holds. Otherwise it takes codes before loading is done
  // only in Modify mode, and after that only while a start is running.
  const hasBar = ready && tab === 'documents' && hasDocuments(slip);
  return (
    <View style={styles.screen}>
      <NuvNavbar title={KINDS[slip.turu] ?? 'Raf Yeri Fişi'} onBack={leave} />
      {isComing && !hasBar ? <HiddenCodeEntry onCode={no => open.goods.add('barkod', { no })} /> : null}
      {ready ? (
        <>
          {slip._key ? <Head slip={slip} isClosed={isClosed} /> : null}
          <TabBar tabs={shown} selected={tab} onSelect={setTab} />
          <Info open={open} hidden={tab !== 'info'} />
          {tab === 'documents' ? <Documents open={open} isStarting={busy} /> : null}
          {work && isClosed ? <UnsentCodesBar queue={work.scans} /> : null}
          {work && !viewed ? (
            <Lines work={work} levels={levels} isHidden={tab !== 'lines'} onScan={() => setTab('lines')} />
          ) : null}
          {tab === 'steps' ? (
            <Steps
              componentId={componentId}
              slip={slip}
              isClosed={viewed}
              removed={operation => work?.removed(operation)}
            />
          ) : null}
          {!work && tab !== 'info' ? (
            <View style={styles.bottom}>
              <Text style={styles.text}>{warehouse?.[1]}</Text>
              <NuvButton
                text={translate._(busy ? 'Başlatılıyor...' : 'Başlat')}
                testID="baslat"
                color={colors.ACTIONPOSITIVE}
                disabled={busy}
                onPress={() => void start()}
                style={styles.start}
              />
            </View>
          ) : null}
          {work && !viewed ? (
            <BottomBarButton>
              <NuvActionButton
                isInBottomBar
                customIcon="ok"
                label="Fişi Kapat"
                isBusy={busy}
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

/**
 * Drawn only for a slip that has a key already. A viewed slip that is still open gets no completed
 * label, because `isClosed` here is the strict one.
 */
function Head({ slip, isClosed }: { slip: Slip; isClosed: boolean }) {
  return (
    <View style={styles.head}>
      <Text style={styles.number}>{slip.fisno}</Text>
      <Text numberOfLines={1} style={styles.text}>
        {slip.aciklama}
      </Text>
      {isClosed ? <Text style={styles.closed}>{turkishToUpperCase(translate._('Tamamlandı'))}</Text> : null}
    </View>
  );
}

/** All that has been done on the slip. */
function Steps({
  componentId,
  slip,
  isClosed,
  removed,
}: {
  componentId: string;
  slip: Slip;
  /**
   * Receives `viewed` from the screen, so an open slip in View mode is listed with the done state
   * too.
   */
  isClosed: boolean;
  /**
   * Handed on to the work, and without effect if there is none.
   */
  removed: (operation?: ShelfMovement) => void;
}) {
  // The default condition on the slip's key keeps the steps of other slips out of the list.
  const { model, state } = useList(steps, 'class', {
    componentId,
    surec: isClosed ? shelfSlipStates.done : shelfSlipStates.open,
    removed,
    paramsDefault: { __where: [['_key_scf_rafyeri_fisi', '=', slip._key]] },
  });
  // Both are needed by the search bar and the page, so nothing is drawn until the list has them.
  if (!model || !state) return null;
  return (
    <>
      <NuvListSearchBar model={model} state={state} />
      <NuvListPageView model={model} state={state} />
    </>
  );
}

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
