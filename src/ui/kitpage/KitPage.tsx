/*
 * Draws a page of sample controls in one of two modes. Without `fields` it shows titled sections,
 * where `Held` keeps the value of the input it draws and several handlers report into one shared
 * line of text. With `fields` it shows just that many text and number inputs, whose values lie
 * together in one Observable, while a table of the module counts how often each was drawn. Both
 * modes put their content into a single `FieldChain` inside the scroll view. The values held here
 * last only as long as the page is mounted.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { today } from '@/core/days';
import { enums } from '@/core/enums';
import { fonts } from '@/core/fonts';
import { navigation } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';
import { NuvActionButton } from '../buttons/NuvActionButton';
import { NuvButton } from '../buttons/NuvButton';
import { askForNumber, askForText, askUser, pickOption, pickOptions } from '../dialogs/dialogs';
import { FieldChain } from '../fields/FieldChain';
import { NuvCombo, NuvMultiCombo } from '../fields/NuvCombo';
import { NuvDatePicker, NuvTimePicker } from '../fields/NuvDatePicker';
import { NuvQuantityInput } from '../fields/NuvQuantityInput';
import { NuvSlider } from '../fields/NuvSlider';
import { NuvStepper } from '../fields/NuvStepper';
import { NuvCheckBox, NuvSwitch } from '../fields/NuvSwitch';
import { NuvNumberInput, NuvTextInput } from '../fields/NuvTextInput';
import { NuvNavbar } from '../page/NuvNavbar';
import { NuvSpinner } from '../page/NuvSpinner';
import { KitRecords } from './KitRecords';
import { KitSurfaces } from './KitSurfaces';

const CITIES = ['Adana', 'Ankara', 'Antalya', 'Bursa', 'Çanakkale', 'Diyarbakır', 'Eskişehir', 'Gaziantep'];
const MORE = [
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
 * The keys are places counted from 1 over both lists: "Adana" is 1, "Iğdır" 9 and "İstanbul" 11,
 * the value that the button "Birini seç" hands to its dialog. A name put in further up moves the
 * keys after it.
 */
const cities = [...CITIES, ...MORE].map((name, at) => [at + 1, name] as const);
const branches = [
  [1, 'Merkez'],
  [2, 'Kadıköy Şubesi'],
  [3, 'Depo'],
] as const;

/**
 * The long label has key 2, which is also the first value of its combo, so it starts out chosen.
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
 * Gives "1. satır" to "121. satır" for one dialog. The numbers show whether both ends of a long
 * text can be reached.
 */
const LONG = Array.from({ length: 121 }, (_, at) => `${at + 1}. satır: Stok bakiyesi yetersiz`).join('\n');

/**
 * One blank page of 300 by 200 points. It is encoded with `btoa`, which throws on characters above
 * U+00FF, so a letter such as "ş" can't be used in here.
 */
const EMPTY_PDF = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]>> endobj
trailer <</Root 1 0 R>>`;

/** Every control in every state, to look at and to measure. `fields`: only so many text and number fields. */
export function KitPage({ componentId, fields }: { componentId: string; fields?: number }) {
  // A `fields` of 0 counts as not given and shows the full set. The action buttons stand outside
  // the scroll view, so they don't move with its content.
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
        <FieldChain>{fields ? <ManyFields count={fields} /> : <Everything />}</FieldChain>
      </ScrollView>
      {fields ? null : <Actions />}
    </View>
  );
}

/** Holds one value, as a screen does that owns its field. */
function Held<V>({
  first,
  draw,
}: {
  /**
   * Used only when `Held` is mounted: a later change of this prop doesn't reach the input. Written
   * without a value in JSX, it means true.
   */
  first: V;
  /**
   * Called while `Held` draws, with the current value. The `any` lets a control report another
   * type than it started with, such as a key after null.
   */
  draw: (bind: { value: V; onChange: (value: any) => void }) => ReactNode;
}) {
  const [value, onChange] = useState(first);
  return draw({ value, onChange });
}

/**
 * Has edge cases among the plain samples: a combo without options starts with the value 1, and a
 * date has a time behind it. The alert buttons follow `enums.alertType`; each type needs its two
 * colours in `enums.infoType`. A type that ends in "Multi" gets three choices, any other two.
 */
function Everything() {
  // The last thing that happened, shown below the numbers; each report replaces the one before.
  // Setting it draws this whole component again, but the inputs keep what was entered, since that
  // lies in their `Held`.
  const [heard, setHeard] = useState('');
  return (
    <>
      <Section title="Metin">
        <Held
          first=""
          draw={bind => <NuvTextInput {...bind} label="Ünvan" mandatory placeholder="Ünvan" order={1} />}
        />
        <Held first="Işıl Çağrı" draw={bind => <NuvTextInput {...bind} label="Yetkili" order={2} />} />
        <Held first="C-0042" draw={bind => <NuvTextInput {...bind} label="Cari Kart Kodu" readonly />} />
        <Held
          first="bilgi@"
          draw={bind => <NuvTextInput {...bind} label="E-Mail" kind="email" order={3} />}
        />
        <Held
          first="gizli"
          draw={bind => <NuvTextInput {...bind} label="Parola" kind="password" order={4} />}
        />
        <Held
          first="5321234567"
          draw={bind => (
            <NuvTextInput
              {...bind}
              label="Telefon"
              kind="phone"
              order={5}
              actions={[{ icon: 'phone', label: 'Telefonu ara', onPress: () => setHeard('Telefon') }]}
            />
          )}
        />
        <Held
          first={'İlk satır\nİkinci satır'}
          draw={bind => <NuvTextInput {...bind} label="Not" kind="note" />}
        />
        <Held first="Eksik" draw={bind => <NuvTextInput {...bind} label="Hatalı" error="Hatalı giriş" />} />
        <Held
          first="Narsöken Turizm İnşaat Gıda Sanayi ve Ticaret Limited Şirketi Kadıköy Şubesi"
          draw={bind => <NuvTextInput {...bind} label="Uzun ünvan" readonly />}
        />
        <Held first="Yanda" draw={bind => <NuvTextInput {...bind} label="Etiket solda" beside />} />
      </Section>
      <Section title="Sayı">
        <Held
          first="1234567.89"
          draw={bind => (
            <NuvNumberInput
              {...bind}
              label="Tutar"
              decimals={2}
              onDone={value => setHeard(`Tutar: ${value}`)}
            />
          )}
        />
        <Held
          first={null}
          draw={bind => <NuvNumberInput {...bind} label="İskonto" decimals={2} limit={100} />}
        />
        <Held first="12" draw={bind => <NuvNumberInput {...bind} label="Miktar" decimals={0} readonly />} />
        <Held first="3" draw={bind => <NuvQuantityInput {...bind} label="Adet" decimals={0} />} />
        <Held first="3" draw={bind => <NuvStepper {...bind} label="Kişi Sayısı" min={1} max={12} />} />
        <Held first="0.5" draw={bind => <NuvStepper {...bind} label="Porsiyon" step={0.5} decimals={1} />} />
        <Held first="2" draw={bind => <NuvStepper {...bind} label="Kilitli adet" readonly />} />
        <Held first={165} draw={bind => <NuvSlider {...bind} label="Yeşil" max={255} />} />
        <Held first={40} draw={bind => <NuvSlider {...bind} label="Kilitli renk" max={255} readonly />} />
        <Text aria-live="polite" style={styles.text}>
          {heard}
        </Text>
      </Section>
      <Section title="Seçim">
        <Held first={2} draw={bind => <NuvCombo {...bind} label="Şube" options={branches} />} />
        <Held
          first={null}
          draw={bind => <NuvCombo {...bind} label="İl" options={cities} mandatory placeholder="Seçiniz" />}
        />
        <Held first={1} draw={bind => <NuvCombo {...bind} label="Boş liste" options={[]} />} />
        <Held first={[1, 3]} draw={bind => <NuvMultiCombo {...bind} label="Şubeler" options={branches} />} />
        <Held first={2} draw={bind => <NuvCombo {...bind} label="Uzun seçenekler" options={depots} />} />
        <Held first draw={bind => <NuvSwitch {...bind} label="Aktif" />} />
        <Held first={false} draw={bind => <NuvSwitch {...bind} label="Pasif" />} />
        <Held first draw={bind => <NuvSwitch {...bind} label="Kilitli" readonly />} />
        <Held first draw={bind => <NuvCheckBox {...bind} label="Rezervasyon" />} />
        <Held first={false} draw={bind => <NuvCheckBox {...bind} label="No Show" />} />
      </Section>
      <Section title="Tarih ve saat">
        <Held first={today()} draw={bind => <NuvDatePicker {...bind} label="Tarih" />} />
        <Held
          first="2099-12-31 00:00:00.00"
          draw={bind => <NuvDatePicker {...bind} label="Vade" weekday />}
        />
        <Held first={null} draw={bind => <NuvDatePicker {...bind} label="Bitiş Tarihi" />} />
        <Held first="14:30:15" draw={bind => <NuvTimePicker {...bind} label="Saat" />} />
        <Held first="09:05" draw={bind => <NuvTimePicker {...bind} label="Kilitli saat" readonly />} />
      </Section>
      <Section title="Kayıt, kamera ve harita">
        <KitRecords />
      </Section>
      <Section title="Sekme, tablo ve sayfa">
        <KitSurfaces />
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
                }).then(answer => setHeard(answer ?? 'Cevapsız'))
              }
            />
          ))}
          <NuvButton text="Uzun metin" onPress={() => void askUser({ type: 'Error', text: LONG })} />
          <NuvButton text="İki soru" onPress={() => void askTwice().then(setHeard)} />
          <NuvButton
            text="PDF"
            onPress={() =>
              navigation.push('Sis5501Dosya', {
                title: 'boş.pdf',
                filename: 'boş.pdf',
                data: `data:application/pdf;base64,${btoa(EMPTY_PDF)}`,
                // Saves nothing: it ignores the data and shows the name it is called with.
                downloadFunc: (_: string, name: string) => setHeard(name),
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

/**
 * Puts two questions in a row. The first answer decides nothing: the second question follows a
 * "Vazgeç" too, and its answer alone is returned.
 */
async function askTwice(): Promise<string> {
  // Awaited, so that the second dialog isn't asked for while the first is still open.
  await askUser({ text: 'Belge silinsin mi?', choices: ['Sil', 'Vazgeç'] });
  const answer = await askUser({ text: 'Bağlı irsaliyeler de silinsin mi?', choices: ['Sil', 'Vazgeç'] });
  return answer ?? 'Cevapsız';
}

function Actions() {
  // Each name serves as key and label at once, so no two may be equal.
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
          onPress: key => void askUser({ text: key }),
        }))}
      />
    </>
  );
}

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

/** How often each field was drawn, for the measurement. */
const draws: Record<string, number> = {};

/**
 * Names count from 1 and orders from 0, so the field "Alan 3" has order 2.
 */
function ManyFields({ count }: { count: number }) {
  // Made in the state's initializer, so one store lasts over all redraws. A new one each time
  // would lose what was typed.
  const [values] = useState(() => new Observable<Record<string, string | null>>({}));
  useEffect(() => {
    // Shares the table itself and not a copy, so `globalThis.kitDraws` shows the counts as they
    // grow. The table belongs to the module: a second visit to the page adds to the old counts.
    Object.assign(globalThis, { kitDraws: draws });
  }, []);
  return Array.from({ length: count }, (_, at) => (
    <OneOfMany key={at} name={`Alan ${at + 1}`} order={at} values={values} />
  ));
}

/**
 * Draws one field bound to the shared store. Its name is the label, the key in the store and the
 * key in `draws`, so it must be unique.
 */
function OneOfMany(p: { name: string; order: number; values: Observable<Record<string, string | null>> }) {
  const { name, order, values } = p;
  // Picks this field's entry alone; one that was never set reads as null.
  const value = useObservable(values, all => all[name] ?? null);
  // Has no dependency list, so it runs after each drawing that is committed. Counting in the body
  // would include drawings that React discards.
  useEffect(() => {
    draws[name] = (draws[name] ?? 0) + 1;
  });
  const bind = {
    label: name,
    order,
    value,
    onChange: (next: string | null) => values.change({ [name]: next }),
  };
  // Odd orders become number fields: a count of three gives text, number, text.
  return order % 2 ? <NuvNumberInput {...bind} decimals={2} /> : <NuvTextInput {...bind} />;
}

/**
 * The body grows to 640 at most and stays centred: a window 1000 wide leaves 180 on each side.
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
