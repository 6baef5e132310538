import { Platform } from 'react-native';
import { showDay, timeOf, today } from '@/core/days';
import { hasKey, keyText, sameKey } from '@/core/keys';
import { showNumber } from '@/core/numbers';
import { defineForm } from '@/framework/form/define';
import { type FieldDefinition, field, type Page, page, valueName } from '@/framework/form/template';
import type { Form, Io, Rule, Values } from '@/framework/form/types';
import { clockTime } from '../time';
import { netWeight, tooMuch, whole } from './weigh';

const TABLE = 'ure_is_emri_operator_hareket';
const REPORT = 'ure3110a';
/** An iPhone reaches no character printer. */
const PRINTS = Platform.OS !== 'ios';
const PRODUCT = '1';
const BEFORE = '_key_ure_is_emri_operator_hareket_bagimli';
/** What this page asks for itself. Whatever else a company has added stands on a page of its own. */
const OWN = new Set([
  ...['sarf', 'fire', 'yan'].map(way => `_key_scf_stokkart_${way}`),
  ...`_key_ure_is_emri _key_ure_operator aciklama durum hareketkodu miktar saat tarih turu stokaciklama
    miktar_terazi`.split(/\s+/),
  BEFORE,
]);
/** The column that names the material, by the kind of its line. */
const COLUMN: Record<string, string> = { '2': 'sarf', '3': 'fire', '4': 'yan' };
const NOW: Record<string, string> = {
  '1': 'Şimdi Üretilen',
  '2': 'Şimdiki Sarf',
  '3': 'Şimdiki Fire',
  '4': 'Şimdiki Yan Çıkış',
};
const STATES: [string, string][] = [
  ['1', 'Hareket görebilir!'],
  ['2', 'Tamamlandı'],
];

const series = {
  table_name: TABLE,
  column_name: 'hareketkodu',
  template_type: '',
  statu: 1,
  filters: [],
  kasakey: 0,
  subekey: 0,
  depokey: 0,
  kategori: '',
  efaturasenaryosu: '',
};

const kindOf = ({ opener }: Pick<Form, 'opener'>): string => String(opener.urunTur);
const materialsOf = (f: Pick<Form, 'opener'>): Values[] => f.opener.mKalem ?? [];
const linesOf = (f: Pick<Form, 'opener'>) =>
  materialsOf(f).filter(one => String(one.kalemturu) === kindOf(f));
const chosenLine = (f: Form): Values | undefined =>
  linesOf(f).find(one => sameKey(one.stokKey, f.v.$malzeme)) ?? linesOf(f)[0];

const rows = (
  io: Io,
  method: string,
  filters: Values[] = [],
  module = 'ure',
): Promise<Values[] | undefined> =>
  io.call(method, { filters, sorts: [], params: {}, limit: 500, offset: 0 }, module);
const equals = (name: string, value: unknown) => ({ field: name, operator: '=', value });

const before = (move: Values): string =>
  [
    move.hareketkodu,
    `${showNumber(whole(move.miktar))} (bağlı ${showNumber(whole(move.miktar_bagimli))})`,
    STATES.find(([state]) => state === String(move.durum))?.[1],
    showDay(move.tarih),
    move.operatoradi,
    move.aciklama,
  ]
    .filter(Boolean)
    .join(' · ');

/** Fields that only this company has. */
function extraPage(pages: Page[] | undefined): Page[] {
  const fields = (pages ?? [])
    .flatMap(one => one.alanlar)
    .filter(
      ({ fieldname }) => !OWN.has(valueName(fieldname)) && !valueName(fieldname).startsWith('baslangic'),
    );
  return fields.length ? [page('Dinamik', fields)] : [];
}

async function pages({ opener }: { opener: Values }, io: Io): Promise<Page[]> {
  const of = { opener };
  const kind = kindOf(of);
  const isProduct = kind === PRODUCT;
  const own = (name: string, title: string, type = 'text', more: Partial<FieldDefinition> = {}) =>
    field(`${TABLE}.${name}`, title, type, more);
  const fixed = { readonly: true };
  const combo = (name: string, title: string, choices: unknown[][], more: Partial<FieldDefinition> = {}) =>
    own(name, title, 'combo', { widgetinit: choices as any, ...more });

  const [template, operators, moves, designs, number] = await Promise.all([
    io.call('sis_dinamik_ekran_getir', { screen_name: 'ure3111', screen_type: '', params: {} }, 'sis'),
    rows(
      io,
      'ure_operator_listele',
      opener.operatorKodu ? [equals('operatorkodu', opener.operatorKodu)] : [],
    ),
    hasKey(opener.isEmriKey) && isProduct
      ? rows(io, `${TABLE}_listele`, [equals('_key_ure_is_emri', opener.isEmriKey)])
      : undefined,
    PRINTS
      ? rows(io, 'rpr_tasarimlar_listele', [equals('raporkodu', REPORT), equals('dil', 'tr')], 'rpr')
      : undefined,
    // A code that nobody may type is drawn all the same.
    io.call('sis_numara_getir', { ...series, tarih: today(), on_eki: '' }, 'sis'),
  ]);
  const operator = operators?.find(one => String(one.operatorkodu) === String(opener.operatorKodu));
  const containers = materialsOf(of).filter(
    (one, at, all) => one.dara === 'E' && all.findIndex(other => sameKey(other.stokKey, one.stokKey)) === at,
  );

  return [
    page('Genel', [
      own('$urun', 'Ana Ürün', 'text', {
        ...fixed,
        default: [opener.stokkartKodu, opener.stokAciklama].filter(Boolean).join(' - '),
      }),
      ...(isProduct
        ? []
        : [
            combo(
              '$malzeme',
              'Malzeme',
              linesOf(of).map(one => [one.stokKey, `${one.stokkartkodu}-${one.aciklama}`]),
            ),
          ]),
      own('$planlanan', 'Planlanan', 'text', fixed),
      own('$onceki', isProduct ? 'Önceki Üretilen' : 'Miktar', 'text', fixed),
      own('miktar_terazi', 'Terazi', 'numeric'),
      combo('_key_scf_stokkart_dara', 'Dara', [
        ['', 'Yok'],
        ...containers.map(one => [one.stokKey, one.aciklama]),
      ]),
      own('miktar', NOW[kind] ?? 'Miktar', 'numeric', { default: opener.miktar }),
      ...(moves
        ? [
            combo(BEFORE, 'Ön Bağlantı Operator Hareketi', [
              ['0', 'Yok'],
              ...moves.map(one => [keyText(one._key), before(one)]),
            ]),
          ]
        : []),
      combo(
        '_key_ure_operator',
        'Operator',
        operator ? [[operator._key, `${operator.operatorkodu}-${operator.adi}`]] : [],
        { ...fixed, default: operator?._key },
      ),
      combo('durum', 'Durum', STATES),
      own('aciklama', 'Açıklama', 'text', { default: opener.aciklama }),
      own('baslangictarihi', 'Hareket Baş.Tarihi', 'date'),
      own('baslangicsaati', 'Hareket Baş.Saati', 'time'),
      own('tarih', 'Hareket Bit.Tarihi', 'date'),
      own('saat', 'Hareket Bit.Saati', 'time'),
      own('hareketkodu', 'Hareket Kodu', 'keyedit', {
        statu: 1,
        templateType: '',
        default: number?.kod,
      }),
      ...(PRINTS
        ? [
            combo(
              '$tasarim',
              'Tasarım',
              (designs ?? []).map(one => [one._key, `${one.tasarimsekli}-${one.tasarimadi}`]),
            ),
          ]
        : []),
      // What the rules know of the movements that this one may follow.
      own('$hareketler', '', 'text', { show: false, default: moves as any }),
    ]),
    ...extraPage(template),
  ];
}

const isOn = (f: Form, parameter: string) => f.par(parameter) === 'E';
const netOf = (f: Form) => netWeight(f.v.miktar_terazi, f.v._key_scf_stokkart_dara, materialsOf(f));

function materialChosen(f: Form) {
  const line = chosenLine(f);
  const shown = (value: unknown) => [showNumber(value), line?.birim].filter(Boolean).join(' ');
  return { $planlanan: shown(line?.planlananMiktar), $onceki: shown(line?.gerceklesenMiktar) };
}

/** Unless the user says otherwise a movement begins on the day on which it ends. */
const beginning: Rule = {
  on: ['tarih', 'saat'],
  run(f, _, { field: name, value }) {
    const start = name === 'tarih' ? 'baslangictarihi' : 'baslangicsaati';
    return f.v[`$${start}`] || f.v.$hareketler?.length ? undefined : { set: { [start]: value } };
  },
};

async function print(f: Form, io: Io, key: unknown): Promise<void> {
  const tasarim_key = f.v.$tasarim;
  const design = hasKey(tasarim_key) && { tasarim_key };
  const text = await io.call(
    'rpr_raporsonuc_getir',
    { report_code: REPORT, ...design, format_type: 'nuv', param: { ...design, _key: key, yazdir: true } },
    'rpr',
  );
  if (typeof text !== 'string' || !text) return;
  io.say(' Rapor getirildi.', undefined, 'Success');
  await io.open('Rpr1302', { text, isCharPreview: false });
}

/** What was made, used or lost at the machine: the quantity comes first, all else is filled in already. */
export const Ure3111 = defineForm({
  code: 'Ure3111',
  title: 'Operatör Hareketleri',
  module: 'ure',
  list: 'Ure3110',
  template: pages,
  api: { add: `${TABLE}_ekle` },
  question: false,
  first(f) {
    const first = f.v.$hareketler?.[0];
    const end = {
      tarih: f.opener.bitisTarihi ?? f.my.today,
      saat: f.opener.bitisSaati ?? timeOf(new Date()),
    };
    return {
      ...end,
      baslangictarihi: f.opener.baslangicTarihi ?? first?.tarih ?? end.tarih,
      baslangicsaati: f.opener.baslangicSaati ?? first?.saat ?? end.saat,
      $acilis: clockTime(),
      $malzeme: linesOf(f)[0]?.stokKey,
      ...materialChosen(f),
    };
  },
  look(f) {
    const weighs = isOn(f, 'mob.uretim.dara');
    return {
      miktar_terazi: { show: weighs },
      _key_scf_stokkart_dara: { show: weighs },
      hareketkodu: { lock: f.par('mob.uretim.hareketkodu') === 'H' || undefined },
    };
  },
  rules: [
    { on: '$malzeme', run: f => ({ set: materialChosen(f) }) },
    beginning,
    {
      on: ['baslangictarihi', 'baslangicsaati'],
      run: (_, __, { field: name }) => ({ set: { [`$${name}`]: true } }),
    },
  ],
  checks: [
    f =>
      isOn(f, 'mob.uretim.operatorsecimi') && !hasKey(f.v._key_ure_operator)
        ? 'Operator bilgisi girilmelidir'
        : undefined,
    f => (netOf(f)?.lt(0) ? 'Terazi değeri, Dara (Net Ağırlık) değerinden büyük olmalıdır!' : undefined),
    f =>
      isOn(f, 'ure.zorunlu.operatorhareketi.baglihareket') && !hasKey(f.v[BEFORE])
        ? 'Ön Bağlantı Operator Hareketi seçmelisiniz!'
        : undefined,
    f => {
      const chosen = f.v.$hareketler?.find((one: Values) => sameKey(one._key, f.v[BEFORE]));
      if (!chosen || f.par('ure.ure.operator.hareket.bagli.miktar.kontrol') !== 'H') return undefined;
      const line = chosenLine(f);
      return tooMuch({
        before: chosen.miktar,
        planned: line?.planlananMiktar,
        made: line?.gerceklesenMiktar,
      });
    },
  ],
  send(body, f) {
    const material = chosenLine(f)?.stokKey ?? 0;
    const net = netOf(f);
    const materials = Object.entries(COLUMN).map(([kind, name]) => [
      `_key_scf_stokkart_${name}`,
      kind === kindOf(f) ? material : 0,
    ]);
    // An hour that nobody has touched is told to the second.
    const exact = (time: unknown) => (String(f.v.$acilis).startsWith(`${time}:`) ? f.v.$acilis : time);
    return {
      ...body,
      ...Object.fromEntries(materials),
      baslangicsaati: exact(f.v.baslangicsaati),
      saat: exact(f.v.saat),
      _key_ure_is_emri: f.opener._key,
      _key_ure_operator: f.v._key_ure_operator ?? '',
      [BEFORE]: hasKey(f.v[BEFORE]) ? f.v[BEFORE] : 0,
      _key_scf_stokkart_dara: f.v._key_scf_stokkart_dara ?? '',
      miktar_terazi: f.v.miktar_terazi || 0,
      miktar: f.v.miktar || (net && !net.eq(0) ? net.toFixed() : 0),
      turu: String(f.opener.hareketTuru),
    };
  },
  buttons: PRINTS ? [{ key: 'yazdir', text: 'Kaydet & Yazdır', saves: true }] : [],
  async after(reply, f, io, pressed) {
    if (pressed === 'yazdir') await print(f, io, reply.key);
  },
});
