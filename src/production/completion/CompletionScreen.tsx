/*
 * Connects an `OpenCompletion` to what the user sees: the model holds the order, its lines, the
 * usage values and the progress, and the components here redraw from its observables and hand
 * changes back to it. Loading moves `stage`, and the panes and buttons exist only while it is
 * 'ready'. The general fields and the line groups are drawn side by side where there is room,
 * otherwise one at a time behind tabs. Saving and completing are left to the model, which can also
 * close the screen; leaving by the back button is decided here.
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
import { stateName } from '@/production/orderStates';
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
import { lineGroups, type OrderKind } from './completionLines';
import { LineGroup } from './LineGroup';
import { OpenCompletion } from './openCompletion';
import { askForSerials } from './SerialsDialog';

/**
 * Serves as tab key, heading and first value of `tab`. It must differ from the label of each line
 * group, because `drawPane` looks for a group of that name first and would draw it in place of the
 * general fields.
 */
const GENERAL = 'Genel';
/** On a lower screen there is no room for four panes, but for one tab at a time. */
const SMALLEST_HEIGHT_FOR_PANES = 520;
const WASTE_LABEL = 'Fireler için fire fişi yerine üretimden giriş fişi oluştur';

/**
 * `componentId` names this screen to the navigation: closing, popping and the model's
 * `onScreenRemoved` all go by it. `turu` and `_key` say which order the model loads.
 */
interface Props {
  componentId: string;
  title: string;
  turu: OrderKind;
  _key: Key;
}

/**
 * Shows what was planned, made and used for an order. The user corrects the quantities, saves them and completes the
 * order.
 */
export function CompletionScreen({ componentId, title, turu, _key }: Props) {
  // The last constructor argument lets the model close this screen with an answer, whereas `leave`
  // below pops it without one.
  const completion = useScreenModel(
    componentId,
    () =>
      new OpenCompletion(turu, _key, appServices, askForSerials, done =>
        navigation.closeWithAnswer(componentId, done),
      ),
    order => void order.load(),
  );
  const stage = useObservable(completion.stage);
  // While `isBusy` holds, the three buttons are disabled and leaving is ignored. The overlay
  // depends on `isSending` alone, so work that sends nothing can block the buttons without
  // covering the screen.
  const busy = useObservable(completion.isBusy);
  const sending = useObservable(completion.isSending);
  const problem = useObservable(completion.problem);
  const [tab, setTab] = useState<string>(GENERAL);
  const { width, height } = useWindowDimensions();
  // With an open keyboard there is only room for the pane that the user types into.
  const [availableHeight, setAvailableHeight] = useState(height);
  // Both conditions must hold. On a wide screen 800 high the panes are shown; if a keyboard leaves
  // 450, that is below 520 and the tabs take over, though the width is the same. The window's
  // height is only the start value, until the first layout reports the real one.
  const isTablet = columnCount(width) > 1 && availableHeight >= SMALLEST_HEIGHT_FOR_PANES;

  // The order of these steps matters. A busy model ignores the wish to leave, then unsaved changes
  // need a confirmation, and only after that is the draft deleted, so a user who decides to stay
  // keeps it. The screen closes without waiting for the deletion.
  const leave = useLeaveScreen(async () => {
    if (completion.isBusy.get()) return;
    if (completion.hasUnsavedChanges && !(await confirmDiscard(appServices))) return;
    void completion.deleteDraft();
    navigation.pop(componentId);
  });
  // The effect does nothing when the screen appears; it only returns its clean-up, which tells the
  // model that the screen is gone.
  useEffect(() => () => completion.onScreenRemoved(componentId), [completion, componentId]);
  // Passed as a function, so that the model is asked when the check runs and not when this
  // component was drawn.
  useUnsavedCheck(() => completion.hasUnsavedChanges);

  /** Lets the user choose how to fill in the quantities: as planned, or in proportion to what was made. */
  async function copyQuantities() {
    // Both `run` methods are handed over without `completion.lines` and are later called on the
    // menu entry, so they must not need `this` to be the lines at the time of the call.
    const entry = await pickMenuEntry('Miktarları Kopyala', [
      {
        key: 'plan_to_gercek',
        text: 'Planlananları Gerçekleşene Kopyala',
        run: completion.lines.fillFromPlan,
      },
      {
        key: 'gerceklesene_gore_guncelle',
        text: 'Miktarları Ana Gerçekleşene Kopyala',
        run: completion.lines.scaleToProduced,
      },
    ]);
    // There is no entry if the user closes the menu without a choice; the quantities then stay as
    // they are.
    entry?.run();
  }

  // The panes get `block` through `ConfirmBlocker`. While `isBlocked` holds, saving and completing
  // are disabled, but copying quantities is not.
  const { isBlocked, block } = useConfirmBlocker();
  /** Returns the pane with this name: the general fields, or one group of lines. */
  const drawPane = (name: string) => {
    const group = lineGroups.find(({ label }) => label === name);
    return group ? (
      <LineGroup completion={completion} group={group} />
    ) : (
      <GeneralPane completion={completion} />
    );
  };
  const paneNames = [GENERAL, ...lineGroups.map(({ label }) => label)];

  // Tab bar and headings give way to `null` instead of a different tree, and each pane keeps its
  // name as key. So when the layout changes, the pane that stays is restyled and not mounted anew,
  // which would cost its field the focus.
  return (
    <View
      style={styles.screen}
      // The height is 0 while another screen covers this one.
      onLayout={({ nativeEvent: { layout } }) => layout.height && setAvailableHeight(layout.height)}
    >
      <NuvNavbar title={title} onBack={leave} />
      {stage === 'loading' ? <LoadingWithRetry text={title} onRetry={() => void completion.load()} /> : null}
      {stage === 'failed' ? (
        <LoadFailure text="Emir okunamadı." onRetry={() => void completion.load()} />
      ) : null}
      {stage === 'ready' ? (
        <>
          {isTablet ? null : (
            <TabBar tabs={paneNames.map(key => ({ key, label: key }))} selected={tab} onSelect={setTab} />
          )}
          {/* Whoever types a quantity types on when only one pane has room: it is this one, and stays. */}
          <View style={isTablet ? styles.panes : styles.screen}>
            {paneNames
              .filter(name => isTablet || name === tab)
              .map(name => (
                <View key={name} onFocus={() => setTab(name)} style={isTablet ? styles.pane : styles.screen}>
                  {isTablet ? (
                    <Text role="heading" style={styles.heading}>
                      {translate._(name)}
                    </Text>
                  ) : null}
                  <ConfirmBlocker value={block}>{drawPane(name)}</ConfirmBlocker>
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
              onPress={() => void copyQuantities()}
            />
            <NuvButton
              text={translate._('Kaydet')}
              testID="Kaydet"
              disabled={busy || isBlocked}
              onPress={() => void completion.save()}
              style={styles.button}
            />
            <NuvButton
              text={translate._('Kaydet ve Tamamla')}
              testID="Kaydet ve Tamamla"
              color={colors.ACTIONPOSITIVE}
              disabled={busy || isBlocked}
              onPress={() => void completion.complete()}
              style={styles.wide}
            />
          </View>
          {sending ? <SavingOverlay /> : null}
        </>
      ) : null}
    </View>
  );
}

/** Shows the order, and lets the user change when its materials were used and how waste is booked. */
function GeneralPane({ completion }: { completion: OpenCompletion }) {
  const isWorkOrder = completion.orderKind === 'ISEMRI';
  const order = useObservable(completion.order);
  const usage = useObservable(completion.usage);
  // The value isn't used. Subscribing redraws the pane when the day changes, so that `usedAt` is
  // read from the model again.
  useObservable(shownDay);
  const { usedAt } = completion;
  /** Changes some of these values. They are sent when the order is completed. */
  const changeUsage = (changes: Partial<typeof usage>) => completion.usage.set({ ...usage, ...changes });
  // Called as a function and not used as a component, because a component defined in here would be
  // a new type at each redraw and its fields would be mounted again. A missing value is shown as
  // an empty text.
  const readonlyField = (label: string, value: unknown) => (
    <NuvTextInput readonly label={label} value={String(value ?? '')} onChange={() => {}} />
  );
  // The time picker gets only the first five characters, '14:30' of a text like '14:30:45'. If a
  // picker reports an empty value it is ignored, so the earlier date or time stays.
  return (
    <ScrollView style={styles.screen} contentContainerStyle={styles.general}>
      {isWorkOrder ? readonlyField('İş Emri Kodu', order.isemrikodu) : null}
      {readonlyField(isWorkOrder ? 'Üretim Emri Kodu' : 'Emir Kodu', order.uretimemrikodu)}
      {readonlyField('Açıklama', order.aciklama)}
      {readonlyField('Durum', stateName(order.durum))}
      <NuvDatePicker
        clearable={false}
        label="Sarf Tarihi"
        value={usedAt.tarih}
        onChange={tarih => tarih && changeUsage({ at: { ...usedAt, tarih } })}
      />
      <NuvTimePicker
        clearable={false}
        label="Sarf Saati"
        value={usedAt.saat.slice(0, 5)}
        onChange={saat => saat && changeUsage({ at: { ...usedAt, saat } })}
      />
      <NuvSwitch
        label={WASTE_LABEL}
        value={usage.uretimfisiolustur}
        onChange={uretimfisiolustur => changeUsage({ uretimfisiolustur })}
      />
    </ScrollView>
  );
}

/**
 * Half the width and half the height for each `pane`, together with `flexWrap`, make two rows of
 * two. These already fill the area, so a fifth pane would have no room.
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
