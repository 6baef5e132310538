/*
 * Builds the pages of the form in which an operator records a movement, and offers the helpers
 * that read its kind and its order lines from `screenParams`. `pages` starts its requests side by
 * side, and only the signs of the shift wait for the operator's row. The kind then decides the
 * layout: a product has no material to choose, and one that follows another order's work can get a
 * choice of movements. Two hidden fields, `$hareketler` and `$vardiya`, carry fetched rows on to
 * the form's rules.
 */
import { Platform } from 'react-native';
import { addDays, formatDay, today } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { formatNumber, integerPart } from '@/core/numbers';
import type { Operator, OperatorMovementRow } from '@/core/records/production';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { type FieldDefinition, field, type Page, page, valueName } from '@/framework/form/template';
import type { Form, Values } from '@/framework/form/types';
import { arrivals } from './arrivals';
import type { Moment } from './beginning';
import { COLUMNS, type Material, PRODUCT } from './kinds';
import { equals, movesOf, rows, TABLE } from './read';

export const REPORT = 'ure3110a';
/** An iPhone reaches no character printer. */
export const PRINTS = Platform.OS !== 'ios';
export const BEFORE = '_key_ure_is_emri_operator_hareket_bagimli';
/** What this page asks for itself. Whatever else a company has added stands on a page of its own. */
const OWN = new Set([
  ...COLUMNS,
  ...`_key_ure_is_emri _key_ure_operator aciklama durum hareketkodu miktar saat tarih turu stokaciklama
    miktar_terazi`.split(/\s+/),
  BEFORE,
]);
/**
 * Titles of the quantity field by kind of line, not by `turu`: waste is '3' here, though its
 * movement has `turu` 2.
 */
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

/**
 * The part of the request for a movement code that stays the same. `pages` adds the day and
 * `on_eki`, and the reply's `kod` becomes the default of `hareketkodu`.
 */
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

/**
 * As a string, so that 1 and '1' count as the same kind.
 */
export const goodsKind = ({ screenParams }: Pick<Form, 'screenParams'>): string =>
  String(screenParams.urunTur);
export const isProduct = (f: Pick<Form, 'screenParams'>): boolean => goodsKind(f) === PRODUCT;
/** Only a product that another order's work goes into follows one of its movements. */
export const follows = (f: Pick<Form, 'screenParams'>): boolean =>
  isProduct(f) && hasKey(f.screenParams.isEmriKey);
export const materialsOf = (f: Pick<Form, 'screenParams'>): Material[] => f.screenParams.mKalem ?? [];
export const linesOf = (f: Pick<Form, 'screenParams'>) =>
  materialsOf(f).filter(one => String(one.kalemturu) === goodsKind(f));
/**
 * Falls back to the first line of the kind. A product relies on this, as its page has no
 * `$malzeme` to choose from. Undefined if the order has no such line.
 */
export const chosenLine = (form: Form): Material | undefined =>
  linesOf(form).find(one => sameKey(one.stokKey, form.values.$malzeme)) ?? linesOf(form)[0];

/** What is known of an operator's shift, and of the one before. */
export interface Signs {
  /** When he has recorded what he made, whatever else he has noted beside it. */
  own: Moment[];
  /** When he came to this device. */
  here: Moment[];
}

/**
 * Gives undefined, not empty lists, if the movements couldn't be read. An empty list of movements
 * is an answer, so the arrivals are still added to it.
 */
async function signsOf(app: AppServices, operator: Operator): Promise<Signs | undefined> {
  // From yesterday on, because a night shift begins on the day before. `arrivals` keeps the same
  // span.
  const since = { field: 'tarih', operator: '>=', value: addDays(today(), -1) };
  // `PRODUCT` is a kind of line, but it fits `turu` as well, since both are 1 for a product. The
  // other kinds differ: line '2' is a material, while `turu` 2 is waste.
  const filters = [equals('_key_ure_operator', operator._key), equals('turu', PRODUCT), since];
  const own = await rows<OperatorMovementRow>(app, `${TABLE}_listele`, filters, { silent: true });
  // Who came at eight has begun then only if he has recorded nothing since.
  return own && { own, here: await arrivals.of(String(operator.operatorkodu)) };
}

interface PrintDesign {
  _key: Key;
  tasarimsekli: string;
  tasarimadi: string;
}

/**
 * The text of a movement in the choice. With 100 made, 40 of them linked, and state 2 it contains
 * "100 (bağlı 40) · Tamamlandı". Parts without a value are dropped, so no separator stands alone.
 */
const before = (move: OperatorMovementRow): string =>
  [
    move.hareketkodu,
    `${formatNumber(integerPart(move.miktar))} (bağlı ${formatNumber(integerPart(move.miktar_bagimli))})`,
    STATES.find(([state]) => state === String(move.durum))?.[1],
    formatDay(move.tarih),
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
  // Without such fields there is no page at all, rather than an empty one.
  return fields.length ? [page('Dinamik', fields)] : [];
}

/** The page and all that can be chosen on it: read at once, so that it stands there complete. */
export async function pages({ screenParams }: { screenParams: Values }, app: AppServices): Promise<Page[]> {
  // The helpers above take anything with `screenParams`, so they work here before a form exists.
  const of = { screenParams };
  const kind = goodsKind(of);
  const makes = isProduct(of);
  const own = (name: string, title: string, type = 'text', more: Partial<FieldDefinition> = {}) =>
    field(`${TABLE}.${name}`, title, type, more);
  const fixed = { readonly: true };
  const combo = (name: string, title: string, choices: unknown[][], more: Partial<FieldDefinition> = {}) =>
    own(name, title, 'combo', { widgetinit: choices as any, ...more });

  // Not awaited here: the promise is used twice below, for the operator himself and for his signs,
  // yet the list is requested once.
  const atWork = rows<Operator>(
    app,
    'ure_operator_listele',
    screenParams.operatorKodu ? [equals('operatorkodu', screenParams.operatorKodu)] : [],
  ).then(all => all?.find(one => String(one.operatorkodu) === String(screenParams.operatorKodu)));
  // The names on the left go by position, so a request that isn't needed leaves undefined in its
  // place instead of being left out. If one of these promises rejects, no page is built.
  const [template, operator, signs, moves, designs, number] = await Promise.all([
    app
      .callServer('sis_dinamik_ekran_getir', { screen_name: 'ure3111', screen_type: '', params: {} })
      .then(resultOf),
    atWork,
    atWork.then(one => (one && makes ? signsOf(app, one) : undefined)),
    follows(of) ? movesOf(app, screenParams.isEmriKey) : undefined,
    PRINTS
      ? rows<PrintDesign>(app, 'rpr_tasarimlar_listele', [equals('raporkodu', REPORT), equals('dil', 'tr')])
      : undefined,
    // A code that nobody may type is drawn all the same.
    app.callServer('sis_numara_getir', { ...series, tarih: today(), on_eki: '' }).then(resultOf),
  ]);
  // A container can stand on several lines but is offered once. With the keys 7, 7 and 9 the
  // second 7 is dropped, because the first line with its key is at 0 and not at 1.
  const containers = materialsOf(of).filter(
    (one, at, all) => isYes(one.dara) && all.findIndex(other => sameKey(other.stokKey, one.stokKey)) === at,
  );

  // Spreading an empty array leaves a field out. The choice of a previous movement is missing both
  // when none is needed and when `moves` got no answer, while missing designs leave an empty
  // choice where printing is possible.
  return [
    page('Genel', [
      own('$urun', 'Ana Ürün', 'text', {
        ...fixed,
        default: [screenParams.stokkartKodu, screenParams.stokAciklama].filter(Boolean).join(' - '),
      }),
      ...(makes
        ? []
        : [
            combo(
              '$malzeme',
              'Malzeme',
              linesOf(of).map(one => [one.stokKey, `${one.stokkartkodu}-${one.aciklama}`]),
            ),
          ]),
      own('$planlanan', 'Planlanan', 'text', fixed),
      own('$onceki', makes ? 'Önceki Üretilen' : 'Miktar', 'text', fixed),
      own('miktar_terazi', 'Terazi', 'numeric'),
      combo('_key_scf_stokkart_dara', 'Dara', [
        ['', 'Yok'],
        ...containers.map(one => [one.stokKey, one.aciklama]),
      ]),
      own('miktar', NOW[kind] ?? 'Miktar', 'numeric', { default: screenParams.miktar }),
      ...(moves
        ? [
            combo(BEFORE, 'Ön Bağlantı Operatör Hareketi', [
              ['0', 'Yok'],
              ...moves.map(one => [keyText(one._key), before(one)]),
            ]),
          ]
        : []),
      combo(
        '_key_ure_operator',
        'Operatör',
        operator ? [[operator._key, `${operator.operatorkodu}-${operator.adi}`]] : [],
        { ...fixed, default: operator?._key },
      ),
      combo('durum', 'Durum', STATES),
      own('aciklama', 'Açıklama', 'text', { default: screenParams.aciklama }),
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
      // What the rules know of the movements that this one may follow, and of its operator's shift.
      own('$hareketler', '', 'text', { show: false, default: moves as any }),
      own('$vardiya', '', 'text', { show: false, default: signs as any }),
    ]),
    ...extraPage(template),
  ];
}
