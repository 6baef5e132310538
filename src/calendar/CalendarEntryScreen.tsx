import { Pressable, StyleSheet, Text, View } from 'react-native';
import { isActiveUser } from '@/core/backgroundData';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { currentTime, type Day, parseDay, today } from '@/core/days';
import { fonts } from '@/core/fonts';
import { keyText, sameKey } from '@/core/keys';
import { commonParameter } from '@/core/parameters';
import type { CalendarEntryRow, CalendarRow, UserGroupRow } from '@/core/records/system';
import { isValidEmailFormat } from '@/core/text';
import { translate } from '@/core/translate';
import { type CallOutcome, resultOf, rowsOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { ControlProps } from '@/framework/form/controls';
import { defineForm } from '@/framework/form/defineForm';
import { NuvDynamicView } from '@/framework/form/FormScreen';
import { field, page } from '@/framework/form/template';
import type { FieldState, FieldStates, Form, FormDefinition, FormTarget } from '@/framework/form/types';
import { calendarChoice } from '@/shell/calendar';
import { Icon } from '@/ui/buttons/Icon';
import { NuvMultiCombo } from '@/ui/fields/NuvCombo';
import {
  type CalendarEntryValues,
  calendarName,
  createEntryToSend,
  DEFAULT_COLOR,
  endsNextDay,
  entryLength,
  formatReminderNumber,
  formValuesOf,
  initialTimes,
  MAIL,
  SMS,
  valuesAfterNewStart,
} from './days';
import { fetchEntries } from './fetchEntries';

const PALETTE = [
  '#C0392B #E74C3C #9B59B6 #8E44AD #2980B9 #3498DB #00aa00 #008000 #27AE60 #2ECC71',
  '#F1C40F #F39C12 #E67E22 #D35400 #ffffff #BDC3C7 #95A5A6 #34495E #2C3E50 #000000',
].flatMap(row => row.split(' '));
const PALE_COLORS = ['#ffffff', '#BDC3C7', '#F1C40F'];

/** The field for the colour of an entry. */
function ColorPalette({ label, value, readonly, onChange, onDone }: ControlProps) {
  return (
    <View role="radiogroup" accessibilityLabel={translate._(label)}>
      <Text style={styles.label}>{translate._(label)}</Text>
      <View style={styles.palette}>
        {PALETTE.map(color => (
          <Pressable
            key={color}
            role="radio"
            aria-checked={color === value}
            accessibilityLabel={color}
            disabled={readonly}
            onPress={() => {
              onChange(color);
              onDone(color);
            }}
            style={[styles.color, { backgroundColor: color }, readonly && styles.pale]}
          >
            {color === value ? (
              <Icon
                name="checkmark"
                size={24}
                color={PALE_COLORS.includes(color) ? colors.TEXTDARK : colors.TEXTLIGHT}
              />
            ) : null}
          </Pressable>
        ))}
      </View>
    </View>
  );
}

/** The field for the colleagues who see the entry. The user himself isn't offered, because he always sees it. */
const ColleaguePicker = ({ field: _, form: __, ...p }: ControlProps) => (
  <NuvMultiCombo
    {...p}
    placeholder="Kişi Seç"
    options={data.kullaniciList
      // A colleague who has left the company stays chosen.
      .filter(user => isActiveUser(user) || p.value?.some((key: unknown) => sameKey(key, user._key)))
      .filter(user => !sameKey(user._key, data.kullaniciKey))
      .map(({ _key, gercekadi, kullaniciadi }) => {
        const label = gercekadi ? `${gercekadi} (${kullaniciadi})` : kullaniciadi;
        return [keyText(_key), label] as const;
      })}
  />
);

/** Lists that the form can do without: it opens after ten seconds. */
const TIMEOUT = { ms: 10_000 };

/** Fetches up to 500 rows. [] without an answer, of which the user was told. */
const fetchList = async <R,>(app: AppServices, method: string): Promise<R[]> => {
  const query = { filters: [], sorts: {}, params: {}, limit: 500, offset: 0 };
  const rows = resultOf(await app.callServer<R[]>(method, query, TIMEOUT));
  return Array.isArray(rows) ? rows : [];
};

/**
 * Fetches the calendars to choose from, [key, name]. The first choice is "no calendar", with the key ""; without an
 * answer the only one.
 */
const fetchCalendarChoices = async (app: AppServices): Promise<[string, string][]> => [
  ['', 'Takvim yok'],
  ...(await fetchList<CalendarRow>(app, 'sis_takvim_listele')).map((row): [string, string] => [
    keyText(row._key),
    row.aciklama,
  ]),
];

/** Returns texts as the choices of a field. Their values are 0, 1, 2, … */
const choicesOf = (...labels: string[]) => ({ widgetinit: labels.map((label, key) => [key, label]) as any });
const INTERVAL_TITLES = ['Kaç günde bir', 'Kaç haftada bir', 'Kaç ayda bir', 'Kaç yılda bir'];
/** Length of a new entry if the company has set none. */
const DEFAULT_MINUTES = 30;

/** Returns how many minutes a new entry lasts, as the company has set it. 0: all day. */
function initialLength(): number {
  const length = Number(commonParameter('sis.sistem.takvim') ?? DEFAULT_MINUTES);
  return Number.isInteger(length) && length >= 0 ? length : DEFAULT_MINUTES;
}

/**
 * Returns the text that stops the save, for the form to show, if a reminder can't be sent: the mail address or mobile
 * number isn't valid. Numbers are only checked if the app is used in Turkish.
 */
function findReminderProblem({ values }: Form<CalendarEntryValues>): string | undefined {
  const kind = Number(values.hatirlatmatipi1);
  const to = String(values.hatirlatmaprm1 ?? '').trim();
  if (kind === MAIL && (!to || to.includes(',') || !isValidEmailFormat(to))) return 'E-Posta adresi hatalı';
  if (kind === SMS && data.lang === 'tr' && !formatReminderNumber(to))
    return `Geçersiz cep telefonu numarası (${to}). Örnek: 05329876543/5329876543`;
  return undefined;
}

/**
 * Fetches the entry as it is now, with the values that its form needs. If it was deleted or moved to another day since
 * it was listed, returns a refusal with a reason that the form shows.
 */
async function fetchEntry({ key, row }: FormTarget, call: ServerCall): Promise<CallOutcome> {
  const day = String(row.tarih).slice(0, 10);
  const outcome = await fetchEntries(call, day, day);
  if (outcome.state !== 'done') return outcome;
  const entry = rowsOf(outcome)?.find(one => sameKey(one._key, key));
  return entry
    ? { state: 'done', reply: { code: 200, result: formValuesOf(entry, data.kullaniciKey) } }
    : {
        state: 'refused',
        reply: outcome.reply,
        reasons: ['Bu etkinlik bu günde artık yok: silinmiş ya da başka bir güne alınmış.'],
      };
}

const DAY_IS_OVER = 'Eski tarihli bir takvim girdisi giriyorsunuz,devam edilsin mi?';

/** What can be changed in an entry, apart from its day. */
const CHANGEABLE = [
  'metin',
  'tumgun',
  'bas',
  'bit',
  'renk',
  'paylas',
  '_key_sis_takvim',
  'tekrarperyodu',
  'tekrarperyoduturu',
  'tekrarsayisi',
  'hatirlatmatipi1',
  'hatirlatmazamani1',
  'hatirlatmazamanicinsi1',
  'hatirlatmaprm1',
] as const;

/** The form of an entry. After a save the calendar shows the entry's day. */
const entryForm: FormDefinition<CalendarEntryValues> = {
  code: 'Sis4001',
  leadingFields: ['metin'],
  title: 'Takvim Girdisi',
  saveQuestion: false,
  async template({ row }, app) {
    const calendars = await fetchCalendarChoices(app);
    const entry: Partial<CalendarEntryRow> = row;
    const own = keyText(entry._key_sis_takvim);
    if (own && !calendars.some(([key]) => key === own)) calendars.push([own, calendarName(row)]);
    return [
      page('Genel', [
        field('metin', 'Açıklama', 'note'),
        field('tarih', 'Tarih', 'date'),
        field('tumgun', 'Tüm Gün', 'check'),
        field('bas', 'Başlangıç Saati', 'time', { optional_delete: true }),
        field('bit', 'Bitiş Saati', 'time', { optional_delete: true }),
        field(
          'hatirlatmatipi1',
          'Hatırlatma',
          'combo',
          choicesOf('Hatırlatma Şekli', 'Popup Pencere', 'E-Posta', 'SMS', 'Mobil Bildirim'),
        ),
        field('hatirlatmazamani1', 'Ne Kadar Önce', 'numeric', { precision: 0, minMaxlen: 8 }),
        field('hatirlatmazamanicinsi1', 'Zamanı', 'combo', choicesOf('Dakika', 'Saat', 'Gün', 'Hafta', 'Ay')),
        field('hatirlatmaprm1', 'Kime', 'text', { autoCapitalize: 'none' }),
        field('paylas', 'Paylaş', 'mcombo'),
        field('_key_sis_takvim', 'Takvim', 'combo', { widgetinit: calendars as any }),
        field('x.takvimekle', 'Takvim Ekleme', 'callbackwidget', {
          icon: 'add',
          callbackMessage: 'takvimekle',
        }),
        field('cogalt', 'Çoğalt', 'check'),
        field('tekrarperyoduturu', 'Tekrar Birimi', 'combo', choicesOf('Gün', 'Hafta', 'Ay', 'Yıl')),
        field('tekrarperyodu', INTERVAL_TITLES[0]!, 'numeric', { precision: 0, minMaxlen: 8 }),
        field('tekrarsayisi', 'Kaç girdi oluşturulsun', 'numeric', { precision: 0, minMaxlen: 8 }),
        field('renk', 'Renk Seçimi', 'text'),
      ]),
    ];
  },
  controls: { paylas: ColleaguePicker, renk: ColorPalette },
  api: {
    read: fetchEntry,
    readLatest: fetchEntry,
    add: 'sis_takvim_girdi_ekle',
    change: 'sis_takvim_girdi_guncelle',
  },
  listProps: ({ values }) => ({ eklenenEtkinlikTarihi: values.tarih }),
  // Values that only make sense together: a beginning with another end could last until the next day.
  mergeTogether: [
    'tumgun bas bit',
    'hatirlatmatipi1 hatirlatmazamani1 hatirlatmazamanicinsi1 hatirlatmaprm1',
  ],
  initialValues: ({ screenParams }) => ({
    ...initialTimes(currentTime(), initialLength()),
    tarih: parseDay(String(screenParams.date ?? '')) ?? today(),
    metin: screenParams.duzenleAciklama ?? '',
    renk: DEFAULT_COLOR,
    paylas: [],
    _key_sis_takvim: '',
    hatirlatmatipi1: 0,
    hatirlatmazamanicinsi1: 0,
    tekrarperyoduturu: 0,
  }),
  fieldStates({ values, mode, hasRight, screenParams }) {
    const kind = Number(values.hatirlatmatipi1);
    const shownIf = (shown: boolean): FieldState => ({ shown });
    const looks: FieldStates<CalendarEntryValues> = {
      // The day was chosen in the calendar. Only an entry that is made from a note has to get one here.
      tarih: { locked: mode !== 'New' || !screenParams.duzenleAciklama, clearable: false },
      bas: shownIf(!values.tumgun),
      bit: { shown: !values.tumgun, ...(endsNextDay(values) && { title: 'Bitiş Saati (ertesi gün)' }) },
      hatirlatmazamani1: shownIf(kind > 0),
      hatirlatmazamanicinsi1: shownIf(kind > 0),
      hatirlatmaprm1: shownIf(kind > 1),
      // Who sees the calendar sees its entries.
      paylas: shownIf(!keyText(values._key_sis_takvim)),
      // A calendar may have been added in this form.
      _key_sis_takvim: { choices: values.$takvimler },
      takvimekle: shownIf(hasRight('gen.sis.sis4100.02')),
      tekrarperyoduturu: shownIf(!!values.cogalt),
      tekrarperyodu: {
        shown: !!values.cogalt,
        required: true,
        title: INTERVAL_TITLES[Number(values.tekrarperyoduturu)],
      },
      tekrarsayisi: { shown: !!values.cogalt, required: true },
    };
    if (mode === 'New' || hasRight('gen.sis.sis4100.03')) return looks;
    for (const name of CHANGEABLE) looks[name] = { ...looks[name], locked: true };
    return looks;
  },
  rules: [
    {
      on: ['bas', 'tumgun'],
      run(form) {
        const length = Number(form.values.$sure ?? form.record.sure) || initialLength() || DEFAULT_MINUTES;
        return { set: valuesAfterNewStart(form.values, length, !!form.lastSetByUser('bit')) };
      },
    },
    { on: 'bit', run: ({ values }) => ({ set: { $sure: entryLength(values, {}) } }) },
    {
      on: 'hatirlatmatipi1',
      run({ values }) {
        const { ceptel, eposta } = data.kullaniciDict ?? {};
        const to = { [MAIL]: eposta, [SMS]: ceptel }[Number(values.hatirlatmatipi1)];
        return { set: { hatirlatmaprm1: to ?? '' } };
      },
    },
    {
      on: '_key_sis_takvim',
      async run({ values }) {
        // If the calendar isn't shown, the new entry would seem to be lost.
        if (keyText(values._key_sis_takvim)) await calendarChoice.add(keyText(values._key_sis_takvim));
      },
    },
    {
      on: 'press:takvimekle',
      async run(_, app) {
        if (await app.openScreen('Sis4001Takvim'))
          return { set: { $takvimler: await fetchCalendarChoices(app) } };
      },
    },
  ],
  saveChecks: [
    ({ values }) => (String(values.metin ?? '').trim() ? undefined : 'Açıklama girmelisiniz!'),
    ({ values, record }) =>
      values.tumgun || entryLength(values, record) > 0 ? undefined : 'Başlangıç ve bitiş saati aynı olamaz!',
    findReminderProblem,
    'requiredFields',
    async ({ values, mode }, app) =>
      mode !== 'New' ||
      values.tarih! >= today() ||
      (await app.askUser('Uyarı', DAY_IS_OVER, ['Evet', 'Hayır'])) === 'Evet'
        ? undefined
        : true,
  ],
  prepareBody: ({ _key }, { values, record, mode }) => ({
    ...(mode !== 'New' && { _key }),
    ...createEntryToSend(values, record, data.kullaniciKey, mode === 'New'),
  }),
};

interface Props {
  componentId: string;
  __mod?: 'New' | 'Modify';
  /** The day of a new entry. */
  date?: Day;
  /** The entry to change. */
  data?: CalendarEntryRow;
  title?: string;
  duzenleAciklama?: string;
}

/** An entry in the calendar, with its reminder, the colleagues who see it, and repetitions. */
export function CalendarEntryScreen({
  componentId,
  __mod: mod = 'New',
  title,
  data: entry,
  ...given
}: Props) {
  return (
    <NuvDynamicView
      def={entryForm}
      componentId={componentId}
      mod={mod}
      title={title}
      data={entry}
      parameters={given}
    />
  );
}

const NO_GROUPS = 'Gruba özel bir takvim oluşturabilmek için öncelikle kullanıcı grubu oluşturmalısınız';

/** A calendar that the user adds. */
interface NewCalendar {
  kodu: string;
  /** Its name. */
  aciklama: string;
  /** B: for the user alone, G: for a group of users. */
  turu: 'B' | 'G';
  /** Key of the group. */
  _key_sis_grup: string;
}

export const NewCalendarForm = defineForm<NewCalendar>({
  code: 'Sis4001Takvim',
  title: 'Takvim Ekleme',
  saveQuestion: false,
  async template(_, app) {
    const groups = await fetchList<UserGroupRow>(app, 'sis_kullanici_grup_listele');
    return [
      page('Genel', [
        field('kodu', 'Kodu', 'text', { minMaxlen: 16 }),
        field('aciklama', 'Açıklama'),
        field('turu', 'Takvim Türü', 'combo', {
          default: 'B',
          widgetinit: [
            ['B', 'Kullanıcıya Özel'],
            ['G', 'Gruba Özel'],
          ] as any,
        }),
        field('_key_sis_grup', 'Grup', 'combo', {
          default: keyText(groups[0]?._key),
          widgetinit: groups.map(row => [keyText(row._key), `${row.grupadi}-${row.aciklama}`]) as any,
        }),
      ]),
    ];
  },
  api: { add: 'sis_takvim_ekle' },
  // A calendar without a name can't be chosen, and the app can't delete it.
  fieldStates: ({ values }) => ({
    aciklama: { required: true },
    _key_sis_grup: { shown: values.turu === 'G' },
  }),
  rules: [
    {
      on: 'turu',
      run({ values }, app) {
        if (values.turu !== 'G' || values._key_sis_grup) return;
        void app.askUser('Uyarı', NO_GROUPS, ['Tamam'], 'Warning');
        return { set: { turu: 'B' } };
      },
    },
  ],
  prepareBody: (_, { values }) => ({
    kodu: values.kodu ?? '',
    aciklama: values.aciklama ?? '',
    turu: values.turu,
    _key_sis_grup: values.turu === 'G' && values._key_sis_grup ? BigInt(values._key_sis_grup) : '',
  }),
});

const styles = StyleSheet.create({
  label: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK, fontWeight: '600', marginBottom: 4 },
  palette: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  color: {
    width: 44,
    height: 44,
    borderRadius: 22,
    borderWidth: 1,
    borderColor: colors.BORDERCOLOR,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pale: { opacity: 0.5 },
});
