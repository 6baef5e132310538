/*
 * Draws the screen on which the real quantities of an order are entered before it is saved or
 * completed. An `OpenCompletion` holds the state: the screen observes it, the panes are given it,
 * and the buttons call its methods. Its stage decides between loading, failure and the editor.
 * With enough width and height the general pane and the line groups stand side by side; otherwise
 * a tab bar picks one of them.
 */
import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import type { Key } from '@/core/keys';
import { navigation, useScreenModel, useUnsavedCheck } from '@/core/navigation';
import { shownDay } from '@/core/newDay';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { SavingOverlay } from '@/framework/form/FormScreen';
import { confirmDiscard } from '@/framework/form/formSteps';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { ConfirmBlocker, useConfirmBlocker } from '@/ui/fields/editing';
import { NuvDatePicker, NuvTimePicker } from '@/ui/fields/NuvDatePicker';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { columnCount } from '@/ui/page/columns';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { TabBar } from '@/ui/page/TabBar';
import { stateName } from '../states';
import { LineGroup } from './LineGroup';
import { groups, type OrderKind } from './lines';
import { OpenCompletion } from './openCompletion';
import { askSerials } from './Serials';

/**
 * Label and key at once: it selects the tab, and `pane` falls back to the general pane when no
 * group has the name. No group may therefore be labelled like this.
 */
const GENERAL = 'Genel';
/** From this height on there is room for a whole material in each pane. */
const PANES = 520;
/**
 * The label of the switch for `uretimfisiolustur`: on asks for a production receipt for scrap in
 * place of a scrap slip.
 */
const SCRAP = 'Fireler için fire fişi yerine üretimden giriş fişi oluştur';

interface Props {
  componentId: string;
  title: string;
  turu: OrderKind;
  _key: Key;
}

/** What an order has really made and used, beside what was planned; then it is completed. */
export function Ure3201({ componentId, title, turu, _key }: Props) {
  // The model gets the serial dialog and the closing of the screen as functions. What it passes to
  // the latter goes to the opener as this screen's answer.
  const open = useScreenModel(
    componentId,
    () =>
      new OpenCompletion(turu, _key, appServices, askSerials, done =>
        navigation.closeWithAnswer(componentId, done),
      ),
    order => void order.load(),
  );
  const stage = useObservable(open.stage);
  // `busy` disables the buttons and blocks leaving; the overlay depends on `sending` alone.
  const busy = useObservable(open.busy);
  const sending = useObservable(open.sending);
  const problem = useObservable(open.problem);
  const [tab, setTab] = useState<string>(GENERAL);
  const { width, height } = useWindowDimensions();
  // A keyboard leaves too little for all panes: then the one that is typed into has it alone.
  const [room, setRoom] = useState(height);
  // Both conditions must hold, and a height of exactly 520 is enough. A wide screen whose layout
  // shrinks from 700 to 400 changes to the single pane of `tab`, and back when the height returns.
  const isTablet = columnCount(width) > 1 && room >= PANES;

  // Reads the model at the moment of the tap, not the values of the last render. While it is busy
  // nothing happens, and changed quantities are given up only after a confirmation. `forget` isn't
  // awaited, so the screen closes without waiting for it.
  const leave = useLeaveScreen(async () => {
    if (open.busy.get()) return;
    if (open.isTouched && !(await confirmDiscard(appServices))) return;
    void open.forget();
    navigation.pop(componentId);
  });
  // Does nothing on mounting; the inner function is the cleanup. It thus runs however the screen
  // goes away, also when the model closes it with an answer and `leave` isn't involved.
  useEffect(() => () => open.vanish(componentId), [open, componentId]);
  // A function, so that the state is looked up when the check is made.
  useUnsavedCheck(() => open.isTouched);

  // The choice comes first and the action after it; without a choice nothing is run. `fill` and
  // `scale` are handed over bare and not called as methods of `open`, so they must be bound to it
  // by themselves.
  async function copy() {
    const entry = await pickMenuEntry('Miktarları Kopyala', [
      { key: 'plan_to_gercek', text: 'Planlananları Gerçekleşene Kopyala', run: open.fill },
      {
        key: 'gerceklesene_gore_guncelle',
        text: 'Miktarları Ana Gerçekleşene Kopyala',
        run: open.scale,
      },
    ]);
    entry?.run();
  }

  // The panes get `block` through the context. While something is blocked neither save button can
  // be pressed, but copying quantities still can.
  const { isBlocked, block } = useConfirmBlocker();
  const pane = (name: string) => {
    const group = groups.find(({ label }) => label === name);
    return group ? <LineGroup open={open} group={group} /> : <General open={open} />;
  };
  // These names are tabs, headings and React keys, so the labels of the groups must differ from
  // each other.
  const names = [GENERAL, ...groups.map(({ label }) => label)];

  // Both layouts keep the same tree: what one of them lacks is null in its place, and panes are
  // keyed by name. So React keeps the pane that stays, with its focus and typed text, when the
  // others come or go. Separate branches for the two layouts would mount it anew.
  return (
    <View
      style={styles.screen}
      // Covered by another screen it has none.
      onLayout={({ nativeEvent: { layout } }) => layout.height && setRoom(layout.height)}
    >
      <NuvNavbar title={title} onBack={leave} />
      {stage === 'loading' ? <LoadingWithRetry text={title} onRetry={() => void open.load()} /> : null}
      {stage === 'failed' ? <LoadFailure text="Emir okunamadı." onRetry={() => void open.load()} /> : null}
      {stage === 'ready' ? (
        <>
          {isTablet ? null : (
            <TabBar tabs={names.map(key => ({ key, label: key }))} selected={tab} onSelect={setTab} />
          )}
          {/* Whoever types a quantity types on when only one pane has room: it is this one, and stays. */}
          <View style={isTablet ? styles.panes : styles.screen}>
            {names
              .filter(name => isTablet || name === tab)
              .map(name => (
                <View key={name} onFocus={() => setTab(name)} style={isTablet ? styles.pane : styles.screen}>
                  {isTablet ? (
                    <Text role="heading" style={styles.heading}>
                      {translate._(name)}
                    </Text>
                  ) : null}
                  <ConfirmBlocker value={block}>{pane(name)}</ConfirmBlocker>
                </View>
              ))}
          </View>
          {problem ? (
            <Text role="alert" style={styles.problem}>
              {problem}
            </Text>
          ) : null}
          <View style={styles.bottom}>
            <NuvButton
              icon="copy"
              label={translate._('Miktarları Kopyala')}
              disabled={busy}
              onPress={() => void copy()}
            />
            <NuvButton
              text={translate._('Kaydet')}
              testID="Kaydet"
              disabled={busy || isBlocked}
              onPress={() => void open.save()}
              style={styles.button}
            />
            <NuvButton
              text={translate._('Kaydet ve Tamamla')}
              testID="Kaydet ve Tamamla"
              color={colors.ACTIONPOSITIVE}
              disabled={busy || isBlocked}
              onPress={() => void open.complete()}
              style={styles.wide}
            />
          </View>
          {sending ? <SavingOverlay /> : null}
        </>
      ) : null}
    </View>
  );
}

/**
 * Shows the order's own data as fixed fields, and lets the time of use and the scrap switch be
 * changed. It keeps no state: changes go into `open.usage`. A work order shows its own code above
 * that of its production order.
 */
function General({ open }: { open: OpenCompletion }) {
  const isWork = open.turu === 'ISEMRI';
  const order = useObservable(open.order);
  const usage = useObservable(open.usage);
  // The value isn't needed, just the subscription: when the shown day changes, this pane is drawn
  // again and reads `open.usedAt` anew.
  useObservable(shownDay);
  const { usedAt } = open;
  // Replaces the whole value with a copy, so the parts that aren't named survive. `at` is itself
  // one part, which is why the pickers spread `usedAt`: a new date takes the shown time along.
  const set = (part: Partial<typeof usage>) => open.usage.set({ ...usage, ...part });
  // Null and undefined become an empty text, while a 0 is still shown as 0.
  const fixed = (label: string, value: unknown) => (
    <NuvTextInput readonly label={label} value={String(value ?? '')} onChange={() => {}} />
  );
  // The time is cut to hours and minutes for its picker, "14:05:30" to "14:05". An empty answer
  // from either picker is ignored, so date and time keep their values.
  return (
    <ScrollView style={styles.screen} contentContainerStyle={styles.general}>
      {isWork ? fixed('İş Emri Kodu', order.isemrikodu) : null}
      {fixed(isWork ? 'Üretim Emri Kodu' : 'Emir Kodu', order.uretimemrikodu)}
      {fixed('Açıklama', order.aciklama)}
      {fixed('Durum', stateName(order.durum))}
      <NuvDatePicker
        clearable={false}
        label="Sarf Tarihi"
        value={usedAt.tarih}
        onChange={tarih => tarih && set({ at: { ...usedAt, tarih } })}
      />
      <NuvTimePicker
        clearable={false}
        label="Sarf Saati"
        value={usedAt.saat.slice(0, 5)}
        onChange={saat => saat && set({ at: { ...usedAt, saat } })}
      />
      <NuvSwitch
        label={SCRAP}
        value={usage.uretimfisiolustur}
        onChange={uretimfisiolustur => set({ uretimfisiolustur })}
      />
    </ScrollView>
  );
}

/**
 * Two panes of half the width fill a row and the next ones wrap below, so four fill the area.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  general: { padding: 12 },
  panes: { flex: 1, flexDirection: 'row', flexWrap: 'wrap' },
  pane: { width: '50%', height: '50%', borderWidth: 0.5, borderColor: colors.BORDERCOLOR },
  heading: {
    padding: 8,
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTDARK,
    backgroundColor: colors.LISTBACKGROUND,
  },
  problem: { padding: 12, color: colors.TEXTERROR, fontSize: fonts.FONTSIZETEXT },
  bottom: {
    flexDirection: 'row',
    gap: 8,
    padding: 8,
    borderTopWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  button: { flex: 2, minHeight: 56 },
  wide: { flex: 3, minHeight: 56 },
});
