import { Platform } from 'react-native';
import { equalsFilter } from '@/core/data';
import { addDays, formatDay, today } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { formatNumber, integerPart } from '@/core/numbers';
import type { Operator, OperatorMovementRow } from '@/core/records/production';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { type FieldDefinition, field, type Page, page, valueName } from '@/framework/form/template';
import type { Form, Values } from '@/framework/form/types';
import { fetchFilteredRows, fetchMovementsOf, MOVEMENT_TABLE } from './fetchMovements';
import { type Material, PRODUCT, PRODUCT_FIELDS } from './movementKinds';
import { arrivals } from './operatorArrivals';
import type { Moment } from './workTimes';

export const MOVEMENT_REPORT = 'ure3110a';
/** iPhones can't reach the printers for such printouts. */
export const CAN_PRINT = Platform.OS !== 'ios';
/** The field with the movement whose goods are used. */
export const PREVIOUS_MOVEMENT = '_key_ure_is_emri_operator_hareket_bagimli';
/** Fields that the form shows itself. What a company has added to its template comes on a page of its own. */
const OWN_FIELDS = new Set([
  ...PRODUCT_FIELDS,
  ...`_key_ure_is_emri _key_ure_operator aciklama durum hareketkodu miktar saat tarih turu stokaciklama
    miktar_terazi`.split(/\s+/),
  PREVIOUS_MOVEMENT,
]);
/** Title of the quantity, by the kind of line that is recorded. */
const QUANTITY_TITLES: Record<string, string> = {
  '1': 'Şimdi Üretilen',
  '2': 'Şimdiki Sarf',
  '3': 'Şimdiki Fire',
  '4': 'Şimdiki Yan Çıkış',
};
const MOVEMENT_STATES: [string, string][] = [
  ['1', 'Hareket görebilir!'],
  ['2', 'Tamamlandı'],
];

const numberSeries = {
  table_name: MOVEMENT_TABLE,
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
 * Returns for which kind of line the form records something: `PRODUCT`, `MATERIAL`, '3' for waste or '4' for
 * by-products.
 */
export const recordedLineKind = ({ screenParams }: Pick<Form, 'screenParams'>): string =>
  String(screenParams.urunTur);
/** The form records the product itself, not a material, waste or a by-product. */
export const recordsProduct = (form: Pick<Form, 'screenParams'>): boolean =>
  recordedLineKind(form) === PRODUCT;
/** The product is made of goods from an earlier work order. Then the user can choose one of its movements. */
export const followsWorkOrder = (form: Pick<Form, 'screenParams'>): boolean =>
  recordsProduct(form) && hasKey(form.screenParams.isEmriKey);
/** Returns all lines of the work order, as the opening screen has handed them over. */
export const materialsOf = (form: Pick<Form, 'screenParams'>): Material[] => form.screenParams.mKalem ?? [];
/** The work order's lines of the kind that is recorded. */
export const materialsToChoose = (form: Pick<Form, 'screenParams'>) =>
  materialsOf(form).filter(one => String(one.kalemturu) === recordedLineKind(form));
/** Returns the line that the user has chosen, or the first one. Undefined if there is none of this kind. */
export const chosenMaterial = (form: Form): Material | undefined =>
  materialsToChoose(form).find(one => sameKey(one.stokKey, form.values.$malzeme)) ??
  materialsToChoose(form)[0];

/** When an operator was seen at work, since yesterday. */
export interface OperatorPresence {
  /** When he has recorded products. */
  own: Moment[];
  /** When he has given his code on this device. */
  here: Moment[];
}

/** Fetches when an operator was seen at work. Undefined if the server doesn't answer; the user isn't told. */
async function fetchPresence(app: AppServices, operator: Operator): Promise<OperatorPresence | undefined> {
  const since = { field: 'tarih', operator: '>=', value: addDays(today(), -1) };
  const filters = [equalsFilter('_key_ure_operator', operator._key), equalsFilter('turu', PRODUCT), since];
  const own = await fetchFilteredRows<OperatorMovementRow>(app, `${MOVEMENT_TABLE}_listele`, filters, {
    silent: true,
  });
  // Only movements of products count, because materials and waste are recorded in between.
  return own && { own, here: await arrivals.load(String(operator.operatorkodu)) };
}

interface PrintDesign {
  _key: Key;
  tasarimsekli: string;
  tasarimadi: string;
}

/**
 * Returns a movement as the text of a choice, with quantities without decimals: "H-12 · 100 (bağlı 40) · Tamamlandı ·
 * 01.03.2026 · Ümit", of which 40 are used already. Leaves out what is missing.
 */
const describeMovement = (movement: OperatorMovementRow): string =>
  [
    movement.hareketkodu,
    `${formatNumber(integerPart(movement.miktar))} (bağlı ${formatNumber(integerPart(movement.miktar_bagimli))})`,
    MOVEMENT_STATES.find(([state]) => state === String(movement.durum))?.[1],
    formatDay(movement.tarih),
    movement.operatoradi,
    movement.aciklama,
  ]
    .filter(Boolean)
    .join(' · ');

/**
 * Returns a list with one page for the fields that only this company has in the server's template (`pages`), because
 * the form's own page has all others. [] if there are none.
 */
function createExtraPage(pages: Page[] | undefined): Page[] {
  const fields = (pages ?? [])
    .flatMap(one => one.alanlar)
    .filter(
      ({ fieldname }) =>
        !OWN_FIELDS.has(valueName(fieldname)) && !valueName(fieldname).startsWith('baslangic'),
    );
  return fields.length ? [page('Dinamik', fields)] : [];
}

/**
 * Returns the form's pages. Before, fetches all that can be chosen on them, so that the form is complete when it is
 * shown. If the server doesn't answer one of the calls, its choices are missing, and the user has been told.
 */
export async function fetchPages(
  { screenParams }: { screenParams: Values },
  app: AppServices,
): Promise<Page[]> {
  const formLike = { screenParams };
  const kind = recordedLineKind(formLike);
  const isProduct = recordsProduct(formLike);
  const ownField = (name: string, title: string, type = 'text', more: Partial<FieldDefinition> = {}) =>
    field(`${MOVEMENT_TABLE}.${name}`, title, type, more);
  const fixed = { readonly: true };
  const choiceField = (
    name: string,
    title: string,
    choices: unknown[][],
    more: Partial<FieldDefinition> = {},
  ) => ownField(name, title, 'combo', { widgetinit: choices as any, ...more });

  const operatorRequest = fetchFilteredRows<Operator>(
    app,
    'ure_operator_listele',
    screenParams.operatorKodu ? [equalsFilter('operatorkodu', screenParams.operatorKodu)] : [],
  ).then(all => all?.find(one => String(one.operatorkodu) === String(screenParams.operatorKodu)));
  const [template, operator, presence, previousMovements, designs, number] = await Promise.all([
    app
      .callServer('sis_dinamik_ekran_getir', { screen_name: 'ure3111', screen_type: '', params: {} })
      .then(resultOf),
    operatorRequest,
    operatorRequest.then(one => (one && isProduct ? fetchPresence(app, one) : undefined)),
    followsWorkOrder(formLike) ? fetchMovementsOf(app, screenParams.isEmriKey) : undefined,
    CAN_PRINT
      ? fetchFilteredRows<PrintDesign>(app, 'rpr_tasarimlar_listele', [
          equalsFilter('raporkodu', MOVEMENT_REPORT),
          equalsFilter('dil', 'tr'),
        ])
      : undefined,
    // The next code is fetched even if the user can't change it.
    app.callServer('sis_numara_getir', { ...numberSeries, tarih: today(), on_eki: '' }).then(resultOf),
  ]);
  const containers = materialsOf(formLike).filter(
    (one, at, all) => isYes(one.dara) && all.findIndex(other => sameKey(other.stokKey, one.stokKey)) === at,
  );

  return [
    page('Genel', [
      ownField('$urun', 'Ana Ürün', 'text', {
        ...fixed,
        default: [screenParams.stokkartKodu, screenParams.stokAciklama].filter(Boolean).join(' - '),
      }),
      ...(isProduct
        ? []
        : [
            choiceField(
              '$malzeme',
              'Malzeme',
              materialsToChoose(formLike).map(one => [one.stokKey, `${one.stokkartkodu}-${one.aciklama}`]),
            ),
          ]),
      ownField('$planlanan', 'Planlanan', 'text', fixed),
      ownField('$onceki', isProduct ? 'Önceki Üretilen' : 'Miktar', 'text', fixed),
      ownField('miktar_terazi', 'Terazi', 'numeric'),
      choiceField('_key_scf_stokkart_dara', 'Dara', [
        ['', 'Yok'],
        ...containers.map(one => [one.stokKey, one.aciklama]),
      ]),
      ownField('miktar', QUANTITY_TITLES[kind] ?? 'Miktar', 'numeric', { default: screenParams.miktar }),
      ...(previousMovements
        ? [
            choiceField(PREVIOUS_MOVEMENT, 'Ön Bağlantı Operatör Hareketi', [
              ['0', 'Yok'],
              ...previousMovements.map(one => [keyText(one._key), describeMovement(one)]),
            ]),
          ]
        : []),
      choiceField(
        '_key_ure_operator',
        'Operatör',
        operator ? [[operator._key, `${operator.operatorkodu}-${operator.adi}`]] : [],
        { ...fixed, default: operator?._key },
      ),
      choiceField('durum', 'Durum', MOVEMENT_STATES),
      ownField('aciklama', 'Açıklama', 'text', { default: screenParams.aciklama }),
      ownField('baslangictarihi', 'Hareket Baş.Tarihi', 'date'),
      ownField('baslangicsaati', 'Hareket Baş.Saati', 'time'),
      ownField('tarih', 'Hareket Bit.Tarihi', 'date'),
      ownField('saat', 'Hareket Bit.Saati', 'time'),
      ownField('hareketkodu', 'Hareket Kodu', 'keyedit', {
        statu: 1,
        templateType: '',
        default: number?.kod,
      }),
      ...(CAN_PRINT
        ? [
            choiceField(
              '$tasarim',
              'Tasarım',
              (designs ?? []).map(one => [one._key, `${one.tasarimsekli}-${one.tasarimadi}`]),
            ),
          ]
        : []),
      // Never shown: the form's rules read these two values.
      ownField('$hareketler', '', 'text', { show: false, default: previousMovements as any }),
      ownField('$vardiya', '', 'text', { show: false, default: presence as any }),
    ]),
    ...createExtraPage(template),
  ];
}
