import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { useBackHandler } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { failureReason, mayBeCarriedOut, webservice } from '@/core/webservice';
import type { FormModel } from '@/framework/form/formModel';
import type { LiveForm } from '@/framework/form/types';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForText, askUser, pickOption } from '@/ui/dialogs/dialogs';
import { finishLookups } from '@/ui/lookup/lookup';
import { parametersOf, reportOf } from './request';
import { runOf } from './run';
import { type SavedSets, setOf } from './sets';

/** Reads the saved sets, or puts a whole map of them in the place of what is stored. */
const callSets = (report: string, tercih: SavedSets | null = null) =>
  webservice.call<SavedSets>(
    'rpr_rapor_parametresi_kaydet_yukle',
    {
      params: { type: tercih ? 'save' : 'load', report: `rpr2101.${report}`, tercih },
    },
    { callerShowsRefusal: true },
  );

const NOT_STORED = 'Parametreler kaydedilemedi.';
const UNSURE = 'Sunucudan yanıt alınamadı, değişikliğin kaydedildiği kesin değil. Kayıtlı listeye bakın.';

/** Above the parameters: sets of them that the user keeps by name, and the report that is on its way. */
export function ReportBar({ form: live }: { form: LiveForm }) {
  const form = live as FormModel;
  const report = reportOf(form);
  /** undefined: not read, which isn't "none". */
  const [sets, setSets] = useState<SavedSets>();
  const [chosen, setChosen] = useState<string>();
  const [busy, setBusy] = useState(false);

  async function read(): Promise<SavedSets | undefined> {
    const outcome = await callSets(report);
    const found = outcome.state === 'done' ? { ...outcome.reply.result } : undefined;
    setSets(found);
    if (!found) infoPanel.updatePanel(failureReason(outcome, 'Kayıtlı parametreler okunamadı.'), 'Error');
    return found;
  }
  useEffect(() => {
    void read();
  }, []);

  async function whileBusy<T>(work: () => Promise<T>): Promise<T | undefined> {
    if (busy) return undefined;
    setBusy(true);
    try {
      return await work();
    } finally {
      setBusy(false);
    }
  }

  async function apply() {
    const all = sets ?? (await whileBusy(read));
    if (!all) return;
    const options = [['', '...'], ...Object.keys(all).map(one => [one, one] as const)] as const;
    const name = await pickOption({ title: 'Kayıtlı Parametreler', options, value: chosen ?? '' });
    if (name === undefined) return;
    setChosen(name || undefined);
    form.emit('press:apply', name && all[name]);
  }

  /** All sets travel together, so a change starts from what the server holds now. */
  const store = (change: (sets: SavedSets) => void) =>
    whileBusy(async () => {
      const now = await read();
      if (!now) return false;
      change(now);
      const outcome = await callSets(report, now);
      if (outcome.state === 'done') {
        setSets(now);
        return true;
      }
      const isUnsure = mayBeCarriedOut(outcome);
      // What the server holds now is asked when the list is opened next.
      if (isUnsure) setSets(undefined);
      infoPanel.updatePanel(isUnsure ? translate._(UNSURE) : failureReason(outcome, NOT_STORED), 'Error');
      return false;
    });

  async function save() {
    const findProblem = async (text: string) => (text.trim() ? undefined : 'Parametre adı boş olamaz');
    const buttons = ['Kaydet', 'Vazgeç'] as const;
    const name = (await askForText({ title: 'Parametre Adı', value: chosen, findProblem, buttons }))?.trim();
    if (!name) return;
    await finishLookups();
    const set = setOf(parametersOf(form), { widget: form.widgetTypeOf, pageOf: form.linePage });
    if (!(await store(all => Object.assign(all, { [name]: set })))) return;
    setChosen(name);
    infoPanel.updatePanel('Parametreler kaydedildi.', 'Success');
  }

  async function remove() {
    const text = `${chosen}: ${translate._('Silmek istediğinize emin misiniz?')}`;
    const answer = await askUser({ type: 'Warning', title: 'Sil', text, choices: ['Sil', 'Vazgeç'] });
    if (answer !== 'Sil' || !(await store(all => delete all[chosen!]))) return;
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
          disabled={busy}
          onPress={() => void apply()}
          style={styles.choice}
        />
        {chosen ? (
          <NuvButton
            icon="trash"
            label={translate._('Sil')}
            color={colors.TEXTERROR}
            disabled={busy}
            onPress={() => void remove()}
          />
        ) : null}
        <NuvButton
          icon="save"
          label={translate._('Parametreleri Kaydet')}
          disabled={busy}
          onPress={() => void save()}
        />
      </View>
      <OnItsWay form={form} />
    </>
  );
}

/** The parameters stay in reach while the server computes. */
function OnItsWay({ form }: { form: FormModel }) {
  const run = runOf(form);
  const runs = !!useObservable(run);
  const stop = () => run.set(undefined);
  // A report must not come up over what the user has gone on to.
  useEffect(() => stop, []);
  useBackHandler(() => {
    stop();
    return true;
  }, runs);
  return runs ? (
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
