import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { findRowByKey, type Key, keyText, type Row, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { savedChanges } from '@/core/savedChanges';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { HiddenCodeEntry } from '@/framework/barcode/HiddenCodeEntry';
import { MAY_BE_SAVED, SavingOverlay } from '@/framework/form/FormScreen';
import { fetchRows } from '@/framework/list/listService';
import { confirmWithLines, DELETE_QUESTION } from '@/framework/question/saveConfirmation';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { confirmDiscard, useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvStepper } from '@/ui/fields/NuvStepper';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { formatCountedQuantity } from './countedQuantity';

interface Props {
  componentId: string;
  mod: string;
  seriMod: 'barkod' | 'varyant' | 'seri';
  title: string;
  parameters: { stokkartkodu: string; stokaciklama: string; kalem: Row; key: Key };
  /** Takes what is read while the line is on its way: whoever has pressed "Kaydet" counts on. */
  onNextCode?: (code: string) => void;
}

const PAGE = 50;

async function readAll(method: string, field: string, key: Key): Promise<Row[] | undefined> {
  const filters = [{ field, operator: '=', value: key }];
  const rows: Row[] = [];
  for (;;) {
    const page = await fetchRows<Row>(method, {
      filters,
      sorts: [],
      params: {},
      limit: PAGE,
      offset: rows.length,
    });
    if (!page) return undefined;
    rows.push(...page);
    if (page.length < PAGE) return rows;
  }
}

async function store(method: string, args: Row): Promise<boolean> {
  const answer = await webservice.call(method, args);
  if (answer.state === 'done') {
    savedChanges.reloadLists();
    infoPanel.updatePanel(answer.reply.msg ?? '', 'Success');
  }
  return answer.state === 'done';
}

/** Mends one line of a count: its quantity and unit, or the variants, serials or lots that it is made of. */
export function StocktakeLineScreen(props: Props) {
  const { componentId, mod, seriMod, title, parameters: p } = props;
  const isViewed = mod === 'View';
  const isPlain = seriMod === 'barkod';
  const [unit, setUnit] = useState<unknown>(p.kalem.birimKey);
  const [units, setUnits] = useState<[Key, string][]>([[p.kalem.birimKey, p.kalem.birimadi]]);
  /** A plain line is the only part of itself. */
  const [parts, setParts] = useState<Row[] | undefined>(
    isPlain ? [{ _key: p.key, miktar: p.kalem.sayimmiktari }] : undefined,
  );
  const line = parts?.[0] ?? { _key: p.key };
  const [failed, setFailed] = useState(false);
  /** Quantities typed here and not stored yet; what is read again doesn't touch them. */
  const [typed, setTyped] = useState<Record<string, string>>({});
  const [saving, setSaving] = useState(false);
  const stem = seriMod === 'varyant' ? 'scf_sayimfisi_kalemi_varyant' : 'scf_sayimfisi_kalemi_serilot';
  const amountOf = (row: Row) => typed[keyText(row._key)] ?? String(row.miktar ?? '');
  const type = (row: Row, many: string) => setTyped({ ...typed, [keyText(row._key)]: many });

  async function readParts(): Promise<Row[] | undefined> {
    if (!isPlain) return readAll(`${stem}_listele`, '_key_scf_sayimfisi_kalemi', p.key);
    const rows = await readAll('scf_sayimfisi_kalemi_listele', '_key', p.key);
    return rows?.map(row => ({ _key: row._key, miktar: row.sayimmiktari }));
  }
  const newest = useTakeLatest();
  function read() {
    setFailed(false);
    return newest(readParts(), rows => {
      if (rows) setParts(rows);
      else setFailed(true);
    });
  }
  useEffect(() => {
    if (!isPlain) return void read();
    void readAll('scf_stokkart_birimleri_listele', '_key_scf_stokkart', p.kalem.stokkartKey).then(
      rows => rows?.length && setUnits(rows.map(row => [row._key, row.birimkod])),
    );
  }, []);

  async function remove(row: Row) {
    const may = await confirmWithLines(appServices, DELETE_QUESTION, async () => {
      const now = findRowByKey(await readParts(), row._key);
      return now && `${now.ozellikaciklamalari ?? now.numarasi} (${formatCountedQuantity(now.miktar)})`;
    });
    if (!may) return void (await read());
    if (await store(`${stem}_sil`, { key: row._key, params: '' })) await read();
  }

  const isChanged = !sameKey(unit, p.kalem.birimKey) || Object.keys(typed).length > 0;
  const leave = useLeaveWithConfirmation(
    componentId,
    () => isChanged,
    async () => {
      if (saving) return confirmDiscard(MAY_BE_SAVED);
      const text = 'Değişiklik sayıma işlenmedi. Çıkarsanız kaybolur.';
      const choices = ['Düzenlemeye Dön', 'Yine de Çık'] as const;
      return (await askUser({ type: 'Warning', title: 'Uyarı!', text, choices })) === 'Yine de Çık';
    },
  );

  /** What is stored takes the place of what is there: a colleague can have counted on meanwhile. */
  async function mayStore(): Promise<boolean> {
    const now = await readParts();
    if (!now) return false;
    const others = now.filter(row => {
      const mine = typed[keyText(row._key)];
      const before = parts?.find(one => sameKey(one._key, row._key))?.miktar ?? row.miktar;
      const isKnown = [before, mine ?? before].some(many => toBigOrZero(many).eq(toBigOrZero(row.miktar)));
      return (isPlain || mine !== undefined) && !isKnown;
    });
    setParts(now);
    const gone = parts?.filter(row => keyText(row._key) in typed && !findRowByKey(now, row._key));
    if (gone?.length) {
      // They would be refused each time, and what was typed after them with them.
      setTyped(Object.fromEntries(Object.entries(typed).filter(([key]) => findRowByKey(now, key))));
      const names = gone.map(
        row => `${row.ozellikaciklamalari ?? p.stokaciklama} (${formatCountedQuantity(amountOf(row))})`,
      );
      const text = [translate._('Siz bakarken silinmiş, sayıma işlenmedi:'), ...names].join('\n');
      await askUser({ type: 'Warning', title: 'Uyarı!', text, choices: ['Tamam'] });
      return false;
    }
    if (!others.length) return true;
    const many = others.map(row => formatCountedQuantity(row.miktar)).join(', ');
    const text = `${translate._('Siz bakarken sayım sürmüş, şu anki miktar:')} ${many}`;
    const choices = ['Düzenlemeye Dön', 'Yine de Kaydet'] as const;
    return (await askUser({ type: 'Warning', title: 'Miktar Değişmiş', text, choices })) === 'Yine de Kaydet';
  }

  async function confirm() {
    if (!isChanged) return navigation.pop(componentId);
    setSaving(true);
    if (!(await mayStore())) return setSaving(false);
    if (isPlain) {
      const kart = {
        _key: p.key,
        _key_scf_sayimfisi: p.kalem.countKey,
        _key_scf_stokkart: p.kalem.stokkartKey,
        _key_scf_stokkart_birimleri: unit,
        sayimmiktari: amountOf(line),
      };
      if (!(await store('scf_sayimfisi_kalemi_guncelle', { kart }))) return setSaving(false);
      return navigation.pop(componentId);
    }
    for (const [_key, many] of Object.entries(typed)) {
      const kart = { _key, sayimmiktari: Number(many) };
      if (!(await store(`${stem}_guncelle`, { kart }))) return setSaving(false);
      setTyped(({ [_key]: _, ...left }) => left);
    }
    navigation.pop(componentId);
  }

  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      <HiddenCodeEntry onCode={saving ? props.onNextCode : undefined} />
      <View style={styles.stock}>
        <Text style={styles.code}>{p.stokkartkodu}</Text>
        <Text style={styles.name}>{p.stokaciklama}</Text>
      </View>
      <View style={styles.fill}>
        <ScrollView
          keyboardShouldPersistTaps="handled"
          style={styles.fill}
          contentContainerStyle={styles.body}
        >
          {isPlain ? (
            <>
              <NuvStepper
                usesKeypad
                label="Miktar"
                min={-999_999}
                decimals={decimalsFor('miktar')}
                readonly={isViewed}
                value={amountOf(line)}
                onChange={many => type(line, many)}
                testID="deposayim-kalem-miktar"
              />
              <NuvCombo
                label="Birim"
                readonly={isViewed}
                options={units as [string, string][]}
                value={unit}
                onChange={setUnit}
              />
            </>
          ) : failed ? (
            <NuvButton text={translate._('Tekrar Dene')} icon="refresh" onPress={() => void read()} />
          ) : parts ? (
            parts.map(row => (
              <View key={keyText(row._key)} style={styles.row}>
                {seriMod === 'varyant' ? (
                  <>
                    <Text style={styles.part}>{row.ozellikaciklamalari}</Text>
                    <NuvStepper
                      usesKeypad
                      label={row.ozellikaciklamalari}
                      hideLabel
                      min={-999_999}
                      decimals={decimalsFor('miktar')}
                      readonly={isViewed}
                      value={amountOf(row)}
                      onChange={many => type(row, many)}
                      style={styles.amount}
                    />
                  </>
                ) : (
                  <>
                    <Text style={styles.part}>{row.numarasi}</Text>
                    <Text style={styles.code}>{formatCountedQuantity(row.miktar)}</Text>
                  </>
                )}
                {isViewed ? null : (
                  <NuvButton
                    icon="trash-outline"
                    label={`${row.ozellikaciklamalari ?? row.numarasi}: ${translate._('Sil')}`}
                    color={colors.TEXTERROR}
                    onPress={() => void remove(row)}
                  />
                )}
              </View>
            ))
          ) : (
            <LoadingWithRetry text={title} onRetry={() => void read()} />
          )}
          {parts && !parts.length ? (
            <Text style={styles.name}>{translate._('Kayıt bulunamadı.')}</Text>
          ) : null}
        </ScrollView>
        {saving ? <SavingOverlay /> : null}
      </View>
      {isViewed ? null : (
        <View style={styles.bottom}>
          <NuvButton
            text={translate._('Kaydet')}
            testID="Kaydet"
            disabled={saving}
            onPress={() => void confirm()}
          />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  fill: { flex: 1 },
  stock: { padding: 12, gap: 2, backgroundColor: colors.LISTBACKGROUND },
  code: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  name: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  body: { padding: 12, gap: 8 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingVertical: 6,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  part: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  amount: { flex: 1, marginBottom: 0 },
  bottom: { padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
});
