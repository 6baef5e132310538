import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/info';
import { useBack } from '@/core/navigation';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { useCell } from '@/framework/form/cell';
import type { FormModel } from '@/framework/form/model';
import type { LiveForm } from '@/framework/form/types';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { ask, askText, choose } from '@/ui/dialogs/dialogs';
import { RprWebServiceBody } from '../calls';
import { parametersOf, reportOf } from './request';
import { runOf } from './run';
import { type SavedSets, setOf } from './sets';

/** undefined: there was no answer, which isn't "none". */
async function readSets(report: string): Promise<SavedSets | undefined> {
  const outcome = await webservice.call<SavedSets>(RprWebServiceBody.saveLoadRaporParametresi(report), 'rpr');
  return outcome.state === 'done' ? { ...outcome.reply.result } : undefined;
}

/** Above the parameters: sets of them that the user keeps by name, and the report that is on its way. */
export function ReportBar({ form: live }: { form: LiveForm }) {
  const form = live as FormModel;
  const report = reportOf(form);
  const [sets, setSets] = useState<SavedSets>({});
  const [chosen, setChosen] = useState<string>();
  const [busy, setBusy] = useState(false);
  useEffect(() => {
    void readSets(report).then(read => read && setSets(read));
  }, []);

  async function apply() {
    const options = [['', '...'], ...Object.keys(sets).map(one => [one, one] as const)] as const;
    const name = await choose({ title: 'Kayıtlı Parametreler', options, value: chosen ?? '' });
    if (name === undefined) return;
    setChosen(name || undefined);
    form.fire('press:apply', name && sets[name]);
  }

  /** All sets travel together, so a change starts from what the server holds now. */
  async function store(change: (sets: SavedSets) => void): Promise<boolean> {
    if (busy) return false;
    setBusy(true);
    const now = await readSets(report);
    let stored = false;
    if (now) {
      change(now);
      const body = RprWebServiceBody.saveLoadRaporParametresi(report, now);
      stored = (await webservice.call(body, 'rpr')).state === 'done';
      if (stored) setSets(now);
    }
    if (!stored) infoPanel.updatePanel('Parametreler kaydedilemedi.', 'Error');
    setBusy(false);
    return stored;
  }

  async function save() {
    const name = (await askText({ title: 'Parametre Adı', value: chosen, required: true }))?.trim();
    if (!name) return;
    const set = setOf(parametersOf(form), form.linePage);
    if (!(await store(all => Object.assign(all, { [name]: set })))) return;
    setChosen(name);
    infoPanel.updatePanel('Parametreler kaydedildi.', 'Success');
  }

  async function remove() {
    const text = `${chosen}: ${translate._('Silmek istediğinize emin misiniz?')}`;
    const answer = await ask({ type: 'Warning', title: 'Sil', text, choices: ['Tamam', 'Vazgeç'] });
    if (answer !== 'Tamam' || !(await store(all => delete all[chosen!]))) return;
    setChosen(undefined);
    form.fire('press:apply');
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
          onPress={() => void apply()}
          style={styles.choice}
        />
        {chosen ? (
          <NuvButton
            icon="trash"
            label={translate._('Sil')}
            color={colors.ACTIONNEGATIVE}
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
  const runs = !!useCell(run);
  const stop = () => run.set(undefined);
  useBack(() => {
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
