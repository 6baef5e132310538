import { type ComponentRef, type ReactNode, useEffect, useRef, useState } from 'react';
import {
  ActivityIndicator,
  Platform,
  ScrollView,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { navigation, useLeaveWarning, useScreenModel, useUnsavedCheck } from '@/core/navigation';
import { useOnNewDay } from '@/core/newDay';
import { useObservable } from '@/core/observable';
import { loadDefinition } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import { CodePageOpener } from '@/framework/barcode/HiddenCodeEntry';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import { useFirstFieldName } from '@/shell/autoFocus';
import { LoadFailure } from '@/shell/ScreenState';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { finishEditing } from '@/ui/fields/editing';
import { runningLookupCount } from '@/ui/lookup/lookup';
import { useHasLittleHeight } from '@/ui/page/columns';
import { LoadingWithRetry, useLongWait } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { useMarkPageLoading } from '@/ui/page/NuvSpinner';
import { TabBar } from '@/ui/page/TabBar';
import type { CancellableCalls } from './cancellableCalls';
import { FieldScrollContext, Fields } from './Fields';
import type { FormModel } from './formModel';
import type { OpenPage } from './formSteps';
import type { DisplayedPage } from './formView';
import { LineTab } from './LineTab';
import type { FormOpenProps } from './openedRecord';
import { OpenForm } from './openForm';
import { isEmptyValue, isMissingValue } from './template';
import type { Form, FormAction, FormDefinition } from './types';
import { useForm } from './useForm';

type FormScreenProps = FormOpenProps & { componentId: string; def: FormDefinition; app?: AppServices };

/**
 * How often the time of a new record is renewed. Not more often, because each time the form's draft is written to the
 * device.
 */
const TICK_MS = 60_000;

/** Shows the screen of a form: loads its record, draws its pages, and sends the record when the user saves. */
export function NuvDynamicView({ def, componentId, app = appServices, ...props }: FormScreenProps) {
  const open = useScreenModel(
    componentId,
    () =>
      new OpenForm(def, props, servicesForPeriod(app, props.donem_kodu), (answer, stays) =>
        navigation.closeWithAnswer(componentId, answer, { staysOpen: stays }),
      ),
    form => void form.load(),
  );
  const stage = useObservable(open.stage);
  const wasSent = useObservable(open.unconfirmedSave);
  const canEdit = useObservable(open.canSwitchToEdit);
  useEffect(() => () => open.onScreenClosed(componentId), [open, componentId]);
  useOnNewDay(() => void open.followNewDay());
  useEffect(() => {
    const timer = def.followsClock && setInterval(open.refreshClockValues, TICK_MS);
    return () => clearInterval(timer);
  }, [open, def]);
  const leave = useLeaveScreen(() => open.leave());

  return (
    <View style={styles.screen}>
      <NuvNavbar title={open.title} onBack={leave}>
        {stage.at === 'ready' ? <FormMenuButton form={stage.form} /> : null}
      </NuvNavbar>
      {stage.at === 'loading' ? <LoadingWithRetry text={open.title} onRetry={open.retry} /> : null}
      {stage.at === 'failed' ? <LoadFailure text={stage.reasons} onRetry={open.retry} /> : null}
      {stage.at === 'ready' ? (
        <FormPages
          open={open}
          form={stage.form}
          overdueNotice={<FormOverdueNotice waits={open.cancellableCalls} />}
          onOpenList={wasSent && open.listScreenFor(stage.form) ? () => open.openNewestRecords() : undefined}
          hasUnsavedChanges={() => def.leaveQuestion !== 'never' && stage.form.hasUnsavedChanges}
          storesNothing={def.leaveQuestion === 'never'}
          saveText={def.saveText ?? 'Kaydet'}
          onSave={buttonKey => void open.save(buttonKey)}
          onEdit={canEdit ? () => void open.switchToEdit() : undefined}
        />
      ) : null}
    </View>
  );
}

/** Lets the tabs scroll away in a browser, where the keyboard can leave no room for a field below them. */
const scrollInBrowser = Platform.select({
  web: { overflowX: 'hidden', overflowY: 'auto', scrollPadding: 20 },
}) as ViewStyle | undefined;
const fieldRoomInBrowser = Platform.select({ web: { minHeight: 160 } });

interface FormPagesProps {
  open: OpenPage;
  form: FormModel;
  /**
   * The record isn't stored yet. Only needed if the form itself doesn't know, as for records with an editing session.
   */
  isNew?: boolean;
  /** Shown below "Kaydediliyor", such as `OverdueNotice`. */
  overdueNotice?: ReactNode;
  /** Opens the list in which the user can see whether the record was saved. */
  onOpenList?: () => void;
  /** Name or lines field of the page that takes barcodes, if the form's definition doesn't name it. */
  barcodePage?: string | false;
  /** Whether closing the form would lose something. */
  hasUnsavedChanges: () => boolean;
  /** The form only runs something, such as a report. */
  storesNothing?: boolean;
  saveText: string;
  /** Called without a key by "Kaydet", or with the key of another button that saves. */
  onSave: (buttonKey?: string) => void;
  /** Makes a form editable that is only viewed. Without it there is no "Düzenle" button. */
  onEdit?: () => void;
}

/**
 * Shows the pages of an opened form, why the last save failed, and the buttons below. Forms, line forms, documents and
 * service forms all use it.
 */
export function FormPages({ open, form, saveText, onSave, ...p }: FormPagesProps) {
  const { page } = open;
  const saving = useObservable(open.saving);
  const problem = useObservable(open.problem);
  const pages = useObservable(form.shownPages);
  const viewOnly = useObservable(form.isReadOnly);
  const chosenName = useObservable(page);
  const shownPage = pages.find(one => one.page.pagename === chosenName) ?? pages[0];
  const barcodePage = p.barcodePage ?? (!viewOnly && form.def.barcodeBar?.page);
  const barcodeView = pages.find(
    ({ page }) => barcodePage && [page.pagename, page.tagname].includes(barcodePage),
  );
  const Bar = form.def.components?.bar;
  const isLowWindow = useHasLittleHeight();
  // The settings can close all open forms at once, and ask first if one of them has something to lose.
  useUnsavedCheck(() => !open.isClosed && p.hasUnsavedChanges());
  const { isNew = form.isNew || form.isCopy } = p;
  useFirstFieldName(() => (isNew ? firstFieldToFill(form) : ''));

  function showPage(pagename: string) {
    finishEditing();
    page.set(pagename);
    form.emit(`tab:${pagename}`);
  }

  const mainAction = viewOnly
    ? p.onEdit && { text: 'Düzenle', icon: 'create' as const, onPress: p.onEdit }
    : { text: saveText, icon: 'checkmark' as const, color: colors.ACTIONPOSITIVE, onPress: () => onSave() };
  const mainButton = mainAction && (
    <NuvButton
      {...mainAction}
      text={translate._(mainAction.text)}
      testID={mainAction.text}
      // Only looks disabled: a disabled button loses the focus, and wouldn't get it back after a question.
      {...(saving && { color: colors.BUTTONDISABLE, textColor: colors.LISTGRAYDARK })}
      style={isLowWindow ? styles.saveInBar : styles.save}
    />
  );
  useEffect(() => {
    // Loads the forms of the lines early: in a browser they come over the network, which may be bad when they are
    // needed.
    for (const { lineForm: screen } of form.def.tabs ?? [])
      void (screen && loadDefinition(screen)?.catch(() => {}));
  }, [form]);
  // The problem is shown above the button, so the message bar needn't show it as well.
  useEffect(() => infoPanel.removeMessage(problem), [problem]);
  const extraButtons = viewOnly ? null : <ExtraButtons form={form} onSave={onSave} />;
  const total = viewOnly ? null : <SaveBarTotal form={form} />;

  return (
    <>
      <View style={[styles.page, scrollInBrowser]}>
        {Bar ? <Bar form={form} /> : null}
        {pages.length > 1 ? (
          <TabBar
            tabs={pages.map(({ page: { pagename }, title }) => ({ key: pagename, label: title }))}
            selected={shownPage?.page.pagename}
            onSelect={showPage}
          />
        ) : null}
        <View style={[styles.body, !shownPage?.linesTab && fieldRoomInBrowser]}>
          {shownPage ? <PageBody key={shownPage.page.pagename} form={form} view={shownPage} /> : null}
          {barcodeView && barcodeView !== shownPage ? (
            <CodePageOpener openCodePage={() => showPage(barcodeView.page.pagename)} />
          ) : null}
          {saving ? null : <PendingCallNotice form={form} />}
        </View>
      </View>
      {problem ? (
        <ScrollView style={styles.problems} contentContainerStyle={styles.problem}>
          <SaveProblem key={problem} form={form} text={problem} />
          {p.onOpenList ? <NuvButton text={translate._('Listeyi Aç')} onPress={p.onOpenList} /> : null}
        </ScrollView>
      ) : null}
      {!mainButton ? null : isLowWindow ? (
        <BottomBarButton>
          {total}
          {extraButtons}
          {mainButton}
        </BottomBarButton>
      ) : (
        <View style={styles.bottom}>
          {total}
          {mainButton}
          {extraButtons}
        </View>
      )}
      {!saving ? null : p.storesNothing ? (
        <BusyOverlay text="Yanıt bekleniyor">{p.overdueNotice}</BusyOverlay>
      ) : (
        <SavingOverlay open={open}>{p.overdueNotice}</SavingOverlay>
      )}
    </>
  );
}

/**
 * Returns the value name of the field on the first page in which the user should begin to type: the first empty
 * required one, else an empty leading one, else the first empty one that isn't a time. "" if all are filled or locked.
 * Sets no focus.
 */
function firstFieldToFill(form: FormModel): string {
  const views = (form.shownPages.get()[0]?.fields ?? []).map(name => form.observableField(name).get());
  const empty = views.filter(
    ({ field, value }) =>
      !field.readonly &&
      field.widgettype !== 'keyedit' &&
      (isMissingValue(field, value) || isEmptyValue(field.widgettype, value)),
  );
  const leads = (form.def.leadingFields ?? []).flatMap(lead => empty.filter(({ name }) => name === lead));
  const first =
    empty.find(({ field, value }) => isMissingValue(field, value)) ??
    leads[0] ??
    empty.find(({ field }) => field.widgettype !== 'time');
  return first?.name ?? '';
}

/** Shows why the last save failed: in red, and in black once the user has changed something. */
function SaveProblem({ form, text }: { form: FormModel; text: string }) {
  const [editCountThen] = useState(form.editCount.get);
  const isOutdated = useObservable(form.editCount, now => now !== editCountThen);
  return (
    <Text role="alert" style={[styles.problemText, isOutdated && styles.over]}>
      {text}
    </Text>
  );
}

/** Shows a page, below the barcode bar if the page has one and the form can be edited. */
function PageBody({ form, view }: { form: FormModel; view: DisplayedPage }) {
  const { barcodeBar } = form.def;
  const showsBarcodeBar =
    barcodeBar && [view.page.pagename, view.page.tagname].includes(barcodeBar.page) && !form.isReadOnly.get();
  return (
    <>
      {showsBarcodeBar ? (
        <barcodeBar.bar
          queue={form.scanQueue}
          modes={barcodeBar.modes}
          hasQuantityField={barcodeBar.quantity}
        />
      ) : null}
      <PageContent form={form} view={view} />
    </>
  );
}

/** Shows the page's own component if the form defines one, else its lines or its fields. */
function PageContent({ form, view }: { form: FormModel; view: DisplayedPage }) {
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null);
  const OwnComponent =
    form.def.components?.[view.page.pagename] ?? form.def.components?.[view.page.tagname ?? ''];
  if (OwnComponent) return <OwnComponent form={form} />;
  if (view.linesTab) return <LineTab form={form} tab={view.linesTab} page={view.page} />;
  return (
    <ScrollView
      ref={scroll}
      testID="vertical-dynamic-android"
      style={[styles.body, scrollInBrowser]}
      contentContainerStyle={styles.fields}
      keyboardShouldPersistTaps="handled"
      automaticallyAdjustKeyboardInsets
    >
      <FieldScrollContext value={scroll}>
        <Fields form={form} names={view.fields} />
      </FieldScrollContext>
    </ScrollView>
  );
}

/**
 * Returns the actions that apply to the form as it is now; if `viewOnly`, only those that work in a form that can't be
 * edited.
 */
const shownActions = (form: Form, actions: readonly FormAction[] = [], viewOnly = false) =>
  actions.filter(
    ({ isShown, worksInViewMode }) => (worksInViewMode || !viewOnly) && (!isShown || isShown(form)),
  );

/** Shows the form's own buttons beside "Kaydet"; in a narrow window only their icons. */
function ExtraButtons({ form, onSave }: Pick<FormPagesProps, 'form' | 'onSave'>) {
  const { width, fontScale } = useWindowDimensions();
  const isNarrow = width / fontScale < 360;
  const buttons = useForm(form, () => shownActions(form, form.def.buttons));
  return buttons.map(({ key, text, accessibilityLabel = text, icon, color, savesForm }) => (
    <NuvButton
      key={key}
      {...(isNarrow && icon ? { icon } : { text: translate._(text) })}
      label={translate._(accessibilityLabel)}
      color={color}
      onPress={() => (savesForm ? onSave(key) : form.emit(`press:${key}`))}
      style={styles.button}
    />
  ));
}

/** Shows the record's total beside "Kaydet", if the form defines one. */
function SaveBarTotal({ form }: { form: FormModel }) {
  const [title, text] = useForm(form, () => form.def.saveBarTotal?.(form)) ?? [];
  return title ? (
    <View>
      <Text style={styles.besideTitle}>{translate._(title)}</Text>
      <Text style={styles.beside}>{text}</Text>
    </View>
  ) : null;
}

/**
 * Shows the button of the form's menu, and emits the chosen entry as 'press:<key>'. Shows nothing if the menu is empty.
 */
export function FormMenuButton({ form }: { form: FormModel }) {
  const viewOnly = useObservable(form.isReadOnly);
  const entries = useForm(form, () => shownActions(form, form.def.menuActions, viewOnly));
  if (!entries.length) return null;
  const openMenu = async () => {
    const entry = await pickMenuEntry('İşlemler', entries);
    if (entry) form.emit(`press:${entry.key}`);
  };
  return (
    <NuvButton label={translate._('İşlemler')} icon="ellipsis-vertical" onPress={() => void openMenu()} />
  );
}

/** Shows a notice while a call or a lookup takes longer than 0.4 seconds. The user can go on typing. */
function PendingCallNotice({ form }: { form: FormModel }) {
  const isWaiting = useObservable(form.pendingCallCount) + useObservable(runningLookupCount) > 0;
  const [shown, setShown] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setShown(isWaiting), isWaiting ? 400 : 0);
    return () => clearTimeout(timer);
  }, [isWaiting]);
  return shown ? (
    <View style={styles.waiting}>
      <ActivityIndicator color={colors.TEXTLIGHT} />
      <Text role="status" style={styles.waitingText}>{`${translate._('Yanıt bekleniyor')} ...`}</Text>
    </View>
  ) : null;
}

/** Shows that a record is being loaded, and after a while that the user may go back. */
export function LoadingPage({ title }: { title: string }) {
  const isLong = useLongWait();
  useMarkPageLoading();
  return (
    <View style={styles.centre}>
      <ActivityIndicator size="large" color={colors.BUTTONDARK} />
      <Text style={styles.text}>{`${translate._(title)} ${translate._('Yükleniyor')} ...`}</Text>
      {isLong ? (
        <Text role="status" style={styles.text}>
          {translate._('Uzun sürüyor. Beklemek istemezseniz geri dönebilirsiniz.')}
        </Text>
      ) : null}
    </View>
  );
}

export const MAY_BE_SAVED =
  'Kayıt sürüyor ve tamamlanabilir. Aynısını yeniden girmeden önce listeyi kontrol edin. Çıkmak istiyor musunuz?';

/**
 * Covers the page while a record is being saved. Whoever tries to leave meanwhile is warned that the record may be
 * saved all the same.
 */
export function SavingOverlay({ open, children }: { open?: OpenPage; children?: ReactNode }) {
  // After a save without an answer the question before leaving must not say that the record isn't saved: the user would
  // enter it again.
  useLeaveWarning(async () => (open?.isClosed ? undefined : MAY_BE_SAVED));
  return <BusyOverlay text="Kaydediliyor">{children}</BusyOverlay>;
}

/** Covers the page with a spinner and a text. */
const BusyOverlay = ({ text, children }: { text: string; children?: ReactNode }) => (
  <View style={styles.saving} testID="form-saving">
    <ActivityIndicator size="large" color={colors.BUTTONDARK} />
    <Text role="status" style={[styles.text, styles.savingText]}>{`${translate._(text)} ...`}</Text>
    {children}
  </View>
);

/**
 * Shows after a while that the server hasn't answered, with a button that stops waiting if there is `onStop`. Shows
 * nothing unless `isWaiting`.
 */
export function OverdueNotice({ isWaiting, onStop }: { isWaiting: boolean; onStop?: () => void }) {
  const isLong = useLongWait(isWaiting);
  if (!isLong) return null;
  return (
    <View style={styles.overdue}>
      <Text role="status" style={[styles.text, styles.savingText]}>
        {translate._('Sunucu henüz yanıt vermedi.')}
      </Text>
      {onStop ? (
        <NuvButton text={translate._('Beklemeyi Bırak')} onPress={onStop} style={styles.button} />
      ) : null}
    </View>
  );
}

/** Shows `OverdueNotice` for the pending calls of a form, with a button that stops waiting for them. */
export const FormOverdueNotice = ({ waits }: { waits: CancellableCalls }) => (
  <OverdueNotice isWaiting={useObservable(waits.pendingCount) > 0} onStop={waits.cancelAll} />
);

const styles = StyleSheet.create({
  screen: { flex: 1 },
  // Leaves room for a field below a long error text.
  page: { flex: 1, minHeight: 80 },
  body: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  fields: { padding: 12, paddingBottom: 32 },
  // A long error text scrolls by itself, so that "Kaydet" stays in place.
  problems: { flexGrow: 0, flexShrink: 1, maxHeight: 160, backgroundColor: colors.TEXTLIGHT },
  problem: { padding: 12, gap: 8 },
  problemText: { color: colors.TEXTERROR, fontSize: fonts.FONTSIZETEXT },
  over: { color: colors.TEXTDARK },
  save: { flexGrow: 1, flexShrink: 1, minHeight: 52 },
  saveInBar: { minHeight: 44, width: 160, margin: 2, marginRight: 12 },
  // On a narrow screen these get smaller before the main button does.
  button: { minHeight: 52, flexShrink: 99 },
  besideTitle: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  beside: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  waiting: {
    position: 'absolute',
    bottom: 12,
    alignSelf: 'center',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 14,
    paddingVertical: 8,
    borderRadius: 20,
    backgroundColor: colors.BUTTONDARK,
    pointerEvents: 'none',
  },
  waitingText: { color: colors.TEXTLIGHT, fontSize: fonts.FONTSIZETEXT },
  bottom: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    padding: 8,
    backgroundColor: colors.TEXTLIGHT,
    borderTopWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, padding: 24 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, textAlign: 'center' },
  saving: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(255, 255, 255, 0.6)',
  },
  overdue: { alignItems: 'center', gap: 12 },
  savingText: {
    marginTop: 12,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderRadius: 8,
    fontWeight: 'bold',
    backgroundColor: colors.TEXTLIGHT,
  },
});
