/*
 * Draws a page of controls filled with sample values, in one of two forms. Without `fields` it is
 * a scrolling list of sections, where each input keeps its value in a `WithState` of its own and
 * several controls report to one shared line of text, `lastEvent`. With `fields` it is a plain
 * list of inputs that share one `Observable` and count their renders in `renderCounts`, which is
 * put on `globalThis` to be read from outside. Dialogs are opened from the buttons and their
 * answers, where they are used, end up in that same line of text.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { today } from '@/core/days';
import { enums } from '@/core/enums';
import { fonts } from '@/core/fonts';
import { navigation } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForNumber, askForText, askUser, pickOption, pickOptions } from '@/ui/dialogs/dialogs';
import { FieldChain } from '@/ui/fields/FieldChain';
import { NuvCombo, NuvMultiCombo } from '@/ui/fields/NuvCombo';
import { NuvDatePicker, NuvTimePicker } from '@/ui/fields/NuvDatePicker';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvSlider } from '@/ui/fields/NuvSlider';
import { NuvStepper } from '@/ui/fields/NuvStepper';
import { NuvCheckBox, NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvNumberInput, NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';
import { ContainerControls } from './ContainerControls';
import { RecordControls } from './RecordControls';

const CITIES = ['Adana', 'Ankara', 'Antalya', 'Bursa', 'Çanakkale', 'Diyarbakır', 'Eskişehir', 'Gaziantep'];
const MORE_CITIES = [
  'Iğdır',
  'Isparta',
  'İstanbul',
  'İzmir',
  'Kayseri',
  'Konya',
  'Muğla',
  'Şanlıurfa',
  'Trabzon',
  'Van',
];
/**
 * The ids are places in the joined list, counted from 1: Adana is 1, Gaziantep 8, Iğdır 9. The
 * button `Birini seç` passes 11, which is İstanbul, so a city added before it changes what is
 * chosen there. `as const` keeps each entry a pair of number and string; without it the type would
 * be an array of either.
 */
const cities = [...CITIES, ...MORE_CITIES].map((name, at) => [at + 1, name] as const);
/**
 * The initial values below refer to these ids: 2 for the single choice, 1 and 3 for the multiple
 * one. Whoever removes a branch has to change them too.
 */
const branches = [
  [1, 'Merkez'],
  [2, 'Kadıköy Şubesi'],
  [3, 'Depo'],
] as const;

/**
 * The field `Uzun seçenekler` starts with id 2, the very long name, so that it is tried in the
 * field itself and not just in the list of options.
 */
const depots = [
  [1, 'Merkez'],
  [
    2,
    'Narsöken Turizm Kadıköy Şubesi - Soğuk Hava Deposu, Süt ve Süt Ürünleri Bölümü, İade Bekleyenler Rafı',
  ],
  [3, 'Kadıköy - Depo'],
] as const;

/**
 * Enough lines to overflow a dialog. They are numbered from 1 to 121, so one can tell whether the
 * text can be scrolled to its very end.
 */
const LONG_TEXT = Array.from({ length: 121 }, (_, at) => `${at + 1}. satır: Stok bakiyesi yetersiz`).join(
  '\n',
);

/**
 * The catalog leads to the page tree and that to a single page of 300 by 200 points without any
 * content, so a viewer shows a blank sheet. Keep to plain ASCII here: the text goes through
 * `btoa`, which throws on characters above U+00FF, such as ş or ğ.
 */
const EMPTY_PDF = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]>> endobj
trailer <</Root 1 0 R>>`;

/**
 * Shows every control in every state, for developers and tests. With `fields`, shows only so many text and number
 * fields.
 */
export function ControlShowcase({ componentId, fields }: { componentId: string; fields?: number }) {
  // A `fields` of 0 counts as not given and shows the whole showcase. The action buttons stand
  // beside the scroll view, not in it, so they don't move with the content; they are left out when
  // only the counted fields are wanted.
  return (
    <View style={styles.page}>
      <NuvNavbar
        title="Kontroller"
        onBack={() => navigation.pop(componentId)}
        actions={[
          { icon: 'checkmark', label: 'Kaydet', onPress: () => void askUser({ text: 'Kaydedildi' }) },
        ]}
      />
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.body}>
        <FieldChain>{fields ? <ManyFields count={fields} /> : <AllControls />}</FieldChain>
      </ScrollView>
      {fields ? null : <ActionButtons />}
    </View>
  );
}

/** Holds the value of one control, as a screen would. */
function WithState<V>({
  initialValue,
  render,
}: {
  /**
   * Read at the first render only, as `useState` does. That is why `today()` can be called anew
   * each time the parent renders without overwriting a date that was picked.
   */
  initialValue: V;
  /**
   * `any`, because V is inferred from the initial value alone: a combo that begins with `null`
   * makes V `null`, yet it later reports the id of a city. With `V` in its place such controls
   * would not compile.
   */
  render: (bind: { value: V; onChange: (value: any) => void }) => ReactNode;
}) {
  // The state setter itself is handed out as `onChange`. React would call a function passed to it
  // as an updater, so this suits plain values, not controls whose value is a function.
  const [value, onChange] = useState(initialValue);
  // Called as a function, not used as a component. The callers write it inline, so it is a new
  // function at each of their renders; as a component type it would make React mount the control
  // afresh every time, and focus and state would be lost.
  return render({ value, onChange });
}

/**
 * Every new `lastEvent` renders all the sections again. The inputs still keep what was typed,
 * since each `WithState` stays at the same place in the tree.
 */
function AllControls() {
  // Shown at the end of the number section in a live region, so that a screen reader announces it,
  // and a test can read there what a control has reported.
  const [lastEvent, setLastEvent] = useState('');
  // Some samples are edge cases on purpose: `Boş liste` has the value 1 but no options, `Vade`
  // carries a time behind its date, and one time has seconds while the other has none.
  // `initialValue` without a value means `true`, as in any JSX. In the dialog section there is a
  // button for each alert type; types whose name ends in `Multi` ask with three choices, the
  // others with two, and a dialog that gives no answer is reported as `Cevapsız`.
  return (
    <>
      <Section title="Metin">
        <WithState
          initialValue=""
          render={bind => <NuvTextInput {...bind} label="Ünvan" mandatory placeholder="Ünvan" order={1} />}
        />
        <WithState
          initialValue="Işıl Çağrı"
          render={bind => <NuvTextInput {...bind} label="Yetkili" order={2} />}
        />
        <WithState
          initialValue="C-0042"
          render={bind => <NuvTextInput {...bind} label="Cari Kart Kodu" readonly />}
        />
        <WithState
          initialValue="bilgi@"
          render={bind => <NuvTextInput {...bind} label="E-Mail" kind="email" order={3} />}
        />
        <WithState
          initialValue="gizli"
          render={bind => <NuvTextInput {...bind} label="Parola" kind="password" order={4} />}
        />
        <WithState
          initialValue="5321234567"
          render={bind => (
            <NuvTextInput
              {...bind}
              label="Telefon"
              kind="phone"
              order={5}
              actions={[{ icon: 'phone', label: 'Telefonu ara', onPress: () => setLastEvent('Telefon') }]}
            />
          )}
        />
        <WithState
          initialValue={'İlk satır\nİkinci satır'}
          render={bind => <NuvTextInput {...bind} label="Not" kind="note" />}
        />
        <WithState
          initialValue="Eksik"
          render={bind => <NuvTextInput {...bind} label="Hatalı" error="Hatalı giriş" />}
        />
        <WithState
          initialValue="Narsöken Turizm İnşaat Gıda Sanayi ve Ticaret Limited Şirketi Kadıköy Şubesi"
          render={bind => <NuvTextInput {...bind} label="Uzun ünvan" readonly />}
        />
        <WithState
          initialValue="Yanda"
          render={bind => <NuvTextInput {...bind} label="Etiket solda" labelAtLeft />}
        />
      </Section>
      <Section title="Sayı">
        <WithState
          initialValue="1234567.89"
          render={bind => (
            <NuvNumberInput
              {...bind}
              label="Tutar"
              decimals={2}
              onDone={value => setLastEvent(`Tutar: ${value}`)}
            />
          )}
        />
        <WithState
          initialValue={null}
          render={bind => <NuvNumberInput {...bind} label="İskonto" decimals={2} limit={100} />}
        />
        <WithState
          initialValue="12"
          render={bind => <NuvNumberInput {...bind} label="Miktar" decimals={0} readonly />}
        />
        <WithState
          initialValue="3"
          render={bind => <NuvQuantityInput {...bind} label="Adet" decimals={0} />}
        />
        <WithState
          initialValue="3"
          render={bind => <NuvStepper {...bind} label="Kişi Sayısı" min={1} max={12} />}
        />
        <WithState
          initialValue="0.5"
          render={bind => <NuvStepper {...bind} label="Porsiyon" step={0.5} decimals={1} />}
        />
        <WithState initialValue="2" render={bind => <NuvStepper {...bind} label="Kilitli adet" readonly />} />
        <WithState initialValue={165} render={bind => <NuvSlider {...bind} label="Yeşil" max={255} />} />
        <WithState
          initialValue={40}
          render={bind => <NuvSlider {...bind} label="Kilitli renk" max={255} readonly />}
        />
        <Text aria-live="polite" style={styles.text}>
          {lastEvent}
        </Text>
      </Section>
      <Section title="Seçim">
        <WithState initialValue={2} render={bind => <NuvCombo {...bind} label="Şube" options={branches} />} />
        <WithState
          initialValue={null}
          render={bind => <NuvCombo {...bind} label="İl" options={cities} mandatory placeholder="Seçiniz" />}
        />
        <WithState initialValue={1} render={bind => <NuvCombo {...bind} label="Boş liste" options={[]} />} />
        <WithState
          initialValue={[1, 3]}
          render={bind => <NuvMultiCombo {...bind} label="Şubeler" options={branches} />}
        />
        <WithState
          initialValue={2}
          render={bind => <NuvCombo {...bind} label="Uzun seçenekler" options={depots} />}
        />
        <WithState initialValue render={bind => <NuvSwitch {...bind} label="Aktif" />} />
        <WithState initialValue={false} render={bind => <NuvSwitch {...bind} label="Pasif" />} />
        <WithState initialValue render={bind => <NuvSwitch {...bind} label="Kilitli" readonly />} />
        <WithState initialValue render={bind => <NuvCheckBox {...bind} label="Rezervasyon" />} />
        <WithState initialValue={false} render={bind => <NuvCheckBox {...bind} label="No Show" />} />
      </Section>
      <Section title="Tarih ve saat">
        <WithState initialValue={today()} render={bind => <NuvDatePicker {...bind} label="Tarih" />} />
        <WithState
          initialValue="2099-12-31 00:00:00.00"
          render={bind => <NuvDatePicker {...bind} label="Vade" showsWeekday />}
        />
        <WithState initialValue={null} render={bind => <NuvDatePicker {...bind} label="Bitiş Tarihi" />} />
        <WithState initialValue="14:30:15" render={bind => <NuvTimePicker {...bind} label="Saat" />} />
        <WithState
          initialValue="09:05"
          render={bind => <NuvTimePicker {...bind} label="Kilitli saat" readonly />}
        />
      </Section>
      <Section title="Kayıt, kamera ve harita">
        <RecordControls />
      </Section>
      <Section title="Sekme, tablo ve sayfa">
        <ContainerControls />
      </Section>
      <Section title="Düğme">
        <NuvButton text="Kaydet" icon="checkmark" color={colors.ACTIONPOSITIVE} />
        <View style={styles.row}>
          <NuvButton text="Vazgeç" color={colors.ACTIONNEGATIVE} style={styles.share} />
          <NuvButton text="Pasif" disabled style={styles.share} />
          <NuvButton icon="trash" label="Sil" />
        </View>
        <NuvSpinner visible />
      </Section>
      <Section title="Diyalog">
        <View style={styles.wrap}>
          {Object.values(enums.alertType).map(type => (
            <NuvButton
              key={type}
              text={type}
              color={enums.infoType[type][0]}
              textColor={enums.infoType[type][1]}
              onPress={() =>
                void askUser({
                  type,
                  title: 'Değişiklik Kaydedilmedi',
                  text: 'Değişiklikleri kaydetmek istiyor musunuz?',
                  choices: type.endsWith('Multi') ? ['Tamam', 'Hızlı Yazdır', 'Vazgeç'] : ['Tamam', 'Vazgeç'],
                }).then(answer => setLastEvent(answer ?? 'Cevapsız'))
              }
            />
          ))}
          <NuvButton text="Uzun metin" onPress={() => void askUser({ type: 'Error', text: LONG_TEXT })} />
          <NuvButton text="İki soru" onPress={() => void askTwoQuestions().then(setLastEvent)} />
          <NuvButton
            text="PDF"
            onPress={() =>
              navigation.push('Sis5501Dosya', {
                title: 'boş.pdf',
                filename: 'boş.pdf',
                data: `data:application/pdf;base64,${btoa(EMPTY_PDF)}`,
                // Saves nothing: it ignores its first argument and shows the name it was called
                // with as the last event, which is enough to see that the PDF page has called it.
                downloadFunc: (_: string, name: string) => setLastEvent(name),
              })
            }
          />
          <NuvButton
            text="Metin sor"
            onPress={() => void askForText({ title: 'İptal Nedeni', required: true })}
          />
          <NuvButton text="Sayı sor" onPress={() => void askForNumber({ title: 'Miktar', decimals: 2 })} />
          <NuvButton
            text="Birini seç"
            onPress={() => void pickOption({ title: 'İl', options: cities, value: 11 })}
          />
          <NuvButton
            text="Çoğunu seç"
            onPress={() => void pickOptions({ title: 'İller', options: cities })}
          />
        </View>
      </Section>
    </>
  );
}

/** Asks two questions in a row and returns the second answer. */
async function askTwoQuestions(): Promise<string> {
  // The answer is dropped, so the second question follows even after `Vazgeç`. The `await`
  // matters: without it both dialogs would be asked for at the same time.
  await askUser({ text: 'Belge silinsin mi?', choices: ['Sil', 'Vazgeç'] });
  const answer = await askUser({ text: 'Bağlı irsaliyeler de silinsin mi?', choices: ['Sil', 'Vazgeç'] });
  // Callers pass the result straight to `setLastEvent`, so a dialog that gave no answer must still
  // become a string.
  return answer ?? 'Cevapsız';
}

/**
 * Shows both uses of the button: one on the left with a single action of its own, and one that
 * offers a list of entries.
 */
function ActionButtons() {
  // Each name serves as key and as text of its entry, so no name may occur twice.
  const names = ['Yeni', 'Düzenle', 'Kopyala', 'Sil', 'Yazdır', 'Paylaş', 'Excel'];
  return (
    <>
      <NuvActionButton
        position="left"
        customIcon="star"
        label="İkinci düğme"
        color={colors.BUTTONDARK}
        onPress={() => void askUser({ text: 'İkinci düğme' })}
      />
      <NuvActionButton
        items={names.map(value => ({
          key: value,
          value,
          icon: 'star',
          // The handler gets the key of the entry, and as that equals its text, the dialog names
          // what was pressed.
          onPress: key => void askUser({ text: key }),
        }))}
      />
    </>
  );
}

/**
 * The title has the role of a heading, so that screen readers can jump from section to section and
 * tests can find one by its name.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <View style={styles.section}>
      <Text role="heading" style={styles.title}>
        {title}
      </Text>
      {children}
    </View>
  );
}

/** How often each field was rendered, for the benchmark. */
const renderCounts: Record<string, number> = {};

/** Shows text and number fields that count how often they are rendered. */
function ManyFields({ count }: { count: number }) {
  // Made once, by the initializer, and kept for as long as the component is mounted; there is no
  // setter because the object never gets replaced. `ManyFields` itself doesn't subscribe to it, so
  // typing in a field gives this component no reason to render the whole list again, which would
  // spoil the counts.
  const [values] = useState(() => new Observable<Record<string, string | null>>({}));
  useEffect(() => {
    // Hands out the object itself, not a copy, so whoever reads `kitDraws` later sees the current
    // counts. They belong to the module and are not reset: if the page is opened a second time,
    // they go on from where they were.
    Object.assign(globalThis, { kitDraws: renderCounts });
  }, []);
  // The name counts from 1 and the order from 0: the first field is `Alan 1` with order 0. The
  // name is also the key in `values` and in `renderCounts`, so two fields with one name would
  // share their value and their count.
  return Array.from({ length: count }, (_, at) => (
    <CountedField key={at} name={`Alan ${at + 1}`} order={at} values={values} />
  ));
}

function CountedField(p: { name: string; order: number; values: Observable<Record<string, string | null>> }) {
  const { name, order, values } = p;
  // Picks this field's entry alone out of the shared record. Before anything is typed there is
  // none, and `null` stands for empty in both kinds of input.
  const value = useObservable(values, all => all[name] ?? null);
  // Has no dependency list, so that it runs after every render that React commits; with one it
  // would miss some. The first run turns a missing count into 1, the next one makes it 2. Counting
  // in an effect leaves out renders that React starts and throws away.
  useEffect(() => {
    renderCounts[name] = (renderCounts[name] ?? 0) + 1;
  });
  const bind = {
    label: name,
    order,
    value,
    // Passes on only this field's entry and counts on `change` to leave those of the other fields
    // as they are.
    onChange: (next: string | null) => values.change({ [name]: next }),
  };
  // The kinds alternate: with a count of 3, `Alan 1` and `Alan 3` take text and `Alan 2` takes
  // numbers with two decimals. A field's order never changes, so it never switches from one kind
  // to the other and keeps its focus.
  return order % 2 ? <NuvNumberInput {...bind} decimals={2} /> : <NuvTextInput {...bind} />;
}

/**
 * `body` fills a narrow screen and stays a centred column of 640 on a wide one. The `minHeight` in
 * `text` keeps the line's place while `lastEvent` is still empty, so the sections below don't jump
 * at the first event. In `row`, `share` lets the two buttons with text divide the width that the
 * icon button leaves.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  body: { padding: 16, paddingBottom: 96, width: '100%', maxWidth: 640, alignSelf: 'center' },
  section: { marginBottom: 24 },
  title: {
    fontSize: fonts.FONTSIZEHEADERTEXT,
    fontWeight: 'bold',
    color: colors.BUTTONDARK,
    marginBottom: 12,
  },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, minHeight: 24 },
  row: { flexDirection: 'row', gap: 8, marginTop: 8 },
  share: { flex: 1 },
  wrap: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
