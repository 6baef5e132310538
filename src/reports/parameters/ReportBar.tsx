import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { useBackHandler } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, mayBeCarriedOut, webservice } from '@/core/webservice';
import type { FormModel } from '@/framework/form/formModel';
import type { LiveForm } from '@/framework/form/types';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForText, askUser, pickOption } from '@/ui/dialogs/dialogs';
import { finishLookups } from '@/ui/lookup/lookup';
import { currentParameters, reportCodeOf } from './reportRequest';
import { runningReport } from './runReport';
import { createSavedSet, type SavedSets } from './savedSets';

/**
 * Fetches a report's saved sets or, if `setsToStore` is given, replaces all of them on the server. The caller shows a
 * refusal.
 */
const callForSavedSets = (
  report: string,
  setsToStore: SavedSets | null = null,
): Promise<CallOutcome<SavedSets>> =>
  webservice.call<SavedSets>(
    'rpr_rapor_parametresi_kaydet_yukle',
    {
      params: { type: setsToStore ? 'save' : 'load', report: `rpr2101.${report}`, tercih: setsToStore },
    },
    { callerShowsRefusal: true },
  );

const NOT_STORED = 'Parametreler kaydedilemedi.';
const PERHAPS_STORED =
  'Sunucudan yanıt alınamadı, değişikliğin kaydedildiği kesin değil. Kayıtlı listeye bakın.';

/**
 * Above a report's parameters: named sets of them that the user can choose, save and delete, and the report that is
 * being fetched.
 */
export function ReportBar({ form: live }: { form: LiveForm }) {
  const form = live as FormModel;
  const report = reportCodeOf(form);
  /** Undefined until they were read; {} if there are none. */
  const [sets, setSets] = useState<SavedSets>();
  const [chosen, setChosen] = useState<string>();
  const [isBusy, setIsBusy] = useState(false);

  /** Fetches the saved sets and shows them. {} if there are none. */
  async function fetchSets(): Promise<SavedSets | undefined> {
    const outcome = await callForSavedSets(report);
    const found = outcome.state === 'done' ? { ...outcome.reply.result } : undefined;
    setSets(found);
    if (!found) infoPanel.updatePanel(failureReason(outcome, 'Kayıtlı parametreler okunamadı.'), 'Error');
    return found;
  }
  useEffect(() => {
    void fetchSets();
  }, []);

  /**
   * Runs `work` while the buttons are locked, and returns its result. Does nothing and returns undefined if other work
   * is running.
   */
  async function whileBusy<T>(work: () => Promise<T>): Promise<T | undefined> {
    if (isBusy) return undefined;
    setIsBusy(true);
    try {
      return await work();
    } finally {
      setIsBusy(false);
    }
  }

  /** Lets the user choose a set and fills the form with it. "..." brings the form's first values back. */
  async function chooseAndApply() {
    const all = sets ?? (await whileBusy(fetchSets));
    if (!all) return;
    const options = [['', '...'], ...Object.keys(all).map(one => [one, one] as const)] as const;
    const name = await pickOption({ title: 'Kayıtlı Parametreler', options, value: chosen ?? '' });
    if (name === undefined) return;
    setChosen(name || undefined);
    form.emit('press:apply', name && all[name]);
  }

  /**
   * Fetches all sets, changes them and sends them back, because the server only stores them together. Returns true if
   * that has worked.
   */
  const changeStoredSets = (change: (sets: SavedSets) => void) =>
    whileBusy(async () => {
      const stored = await fetchSets();
      if (!stored) return false;
      change(stored);
      const outcome = await callForSavedSets(report, stored);
      if (outcome.state === 'done') {
        setSets(stored);
        return true;
      }
      const isUnsure = mayBeCarriedOut(outcome);
      // The sets are fetched again when the list is opened next.
      if (isUnsure) setSets(undefined);
      infoPanel.updatePanel(
        isUnsure ? translate._(PERHAPS_STORED) : failureReason(outcome, NOT_STORED),
        'Error',
      );
      return false;
    });

  /**
   * Asks for a name and saves the form's present parameters under it. Replaces a set of the same name without asking.
   */
  async function saveSet() {
    const findProblem = async (text: string) => (text.trim() ? undefined : 'Parametre adı boş olamaz');
    const buttons = ['Kaydet', 'Vazgeç'] as const;
    const name = (await askForText({ title: 'Parametre Adı', value: chosen, findProblem, buttons }))?.trim();
    if (!name) return;
    await finishLookups();
    const set = createSavedSet(currentParameters(form), {
      widgetTypeOf: form.widgetTypeOf,
      linePage: form.linePage,
    });
    if (!(await changeStoredSets(all => Object.assign(all, { [name]: set })))) return;
    setChosen(name);
    infoPanel.updatePanel('Parametreler kaydedildi.', 'Success');
  }

  /** Deletes the chosen set after a question, and brings the form's first values back. */
  async function removeSet() {
    const text = `${chosen}: ${translate._('Silmek istediğinize emin misiniz?')}`;
    const answer = await askUser({ type: 'Warning', title: 'Sil', text, choices: ['Sil', 'Vazgeç'] });
    if (answer !== 'Sil' || !(await changeStoredSets(all => delete all[chosen!]))) return;
    setChosen(undefined);
    form.emit('press:apply');
  }

  return (
    <>
      <View style={styles.bar}>
        <Text style={styles.label}>{translate._('Kayıtlı P.')}</Text>
        <NuvButton
          text={chosen ?? '...'}
          label={`${translate._('Kayıtlı P.')} ${chosen ?? '...'}`}
          iconRight="chevron-down"
          color={colors.BUTTONLIGHT}
          textColor={colors.BUTTONDARK}
          disabled={isBusy}
          onPress={() => void chooseAndApply()}
          style={styles.choice}
        />
        {chosen ? (
          <NuvButton
            icon="trash"
            label={translate._('Sil')}
            color={colors.TEXTERROR}
            disabled={isBusy}
            onPress={() => void removeSet()}
          />
        ) : null}
        <NuvButton
          icon="save"
          label={translate._('Parametreleri Kaydet')}
          disabled={isBusy}
          onPress={() => void saveSet()}
        />
      </View>
      <RunningReport form={form} />
    </>
  );
}

/**
 * Shows that a report is being fetched, with a button to stop waiting. The back button stops it, too. The parameters
 * can be changed meanwhile.
 */
function RunningReport({ form }: { form: FormModel }) {
  const run = runningReport(form);
  const isRunning = !!useObservable(run);
  /** Stops waiting for the report. The server isn't told. */
  const stop = () => run.set(undefined);
  // After the form was closed its report must not be shown.
  useEffect(() => stop, []);
  useBackHandler(() => {
    stop();
    return true;
  }, isRunning);
  return isRunning ? (
    <View style={styles.run}>
      <ActivityIndicator color={colors.TEXTLIGHT} />
      <Text role="status" style={styles.running}>
        {`${translate._('Rapor hazırlanıyor')} ...`}
      </Text>
      <NuvButton
        text={translate._('Vazgeç')}
        color={colors.BUTTONLIGHT}
        textColor={colors.BUTTONDARK}
        onPress={stop}
      />
    </View>
  ) : null;
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    padding: 8,
    backgroundColor: colors.PAGEBACKGROUNDLIGHTCOLOR,
  },
  label: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: '600', color: colors.TEXTDARK },
  choice: { flex: 1, borderWidth: 1, borderColor: colors.TEXTINPUTBORDER },
  run: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 8,
    backgroundColor: colors.BUTTONDARK,
  },
  running: { flex: 1, color: colors.TEXTLIGHT, fontSize: fonts.FONTSIZETEXT },
});
