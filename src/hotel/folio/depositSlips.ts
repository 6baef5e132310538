import { hasKey } from '@/core/keys';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import type { DepositSlip, DepositSlipRow, HotelCode } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import { defineList } from '@/framework/list/defineList';
import {
  changeAction,
  defaultMenu,
  recordForm,
  reportAction,
  standardRights,
} from '@/framework/list/standardActions';
import type { Choice } from '@/framework/list/types';
import { warning } from '@/framework/question/confirmationRules';
import { currencyTextOf } from '@/framework/records/amountCurrency';
import { hotelRowDesign } from '@/hotel/hotelRowDesign';
import {
  addTotalField,
  createTotalParts,
  mainCurrencyValues,
  rateFieldState,
  stayOfOpeningScreen,
} from './slipValues';

const title = 'Depozito Fişi';
const DEPOSIT_STATES: Choice[] = [
  ['B', 'Bekliyor'],
  ['İ', 'İade Edildi'],
  ['X', 'İptal'],
];

/** How many things were lent, for which amount. */
type DepositAmount = {
  [F in 'adet' | 'tutar' | '_key_sis_doviz']?: DepositSlip[F] | DepositSlipRow[F] | null;
};

/**
 * Returns the deposit's amount with its currency: "250,00 TL". For several things it says that this is for all
 * together: "toplam 250,00 TL".
 */
const describeAmount = ({ adet, ...row }: DepositAmount): string =>
  [
    toBigOrZero(adet).gt(1) && translate._('toplam'),
    formatNumber(row.tutar, 2),
    currencyTextOf('ote_depozito_fisi.tutar', row),
  ]
    .filter(Boolean)
    .join(' ');

/**
 * Returns what was lent and for how much, because the list doesn't show the amount: "Plaj Havlusu 2 · toplam 250,00
 * TL".
 */
export const describeDeposit = (row: DepositSlipRow): string =>
  [`${row.depozitoadi ?? ''} ${formatNumber(row.adet)}`, row.tutar && describeAmount(row)]
    .filter(Boolean)
    .join(' · ');

/** Gives the deposit back to the guest, after a question that names guest and amount. */
const returnDepositAction = changeAction<DepositSlipRow>(
  'depozito_iade_et',
  'Depozito İade Et',
  'ote_depozito_fisi_iade_et',
  {
    right: true,
    // This can't be undone.
    question: row =>
      [
        [row.fisno, row.rezmisafiradi, describeDeposit(row)].filter(Boolean).join(' · '),
        translate._('Depozito misafire iade edilecek. Devam edilsin mi?'),
      ].join('\n\n'),
    createArgs: ({ _key }) => ({ kart: { _key, durum: 'İ' } }),
  },
);

/** Deposits of guests for things such as towels; at first those that wait to be given back. */
export const DepositSlipList = defineList<DepositSlipRow>({
  code: 'Ote1070',
  title: 'Depozito Fişi Listesi',
  method: 'ote_depozito_fisi_listele',
  rights: standardRights('ote.ote1070'),
  searchFields: ['depozitoadi', 'fisno', 'rezmisafiradi'],
  options: [{ key: 'durum', title: 'Depozito Durumu', choices: DEPOSIT_STATES, initialValue: 'B' }],
  row: {
    nameField: 'fisno',
    design: hotelRowDesign(
      ['durum+"-"+fisno', '', 'rezayrilistarihi+"/"+rezodano'],
      [],
      ['rezmisafiradi', '', 'depozitoadi+adet sayi'],
    ),
    valueTexts: { durum: Object.fromEntries(DEPOSIT_STATES) },
  },
  record: recordForm('Ote1071', title),
  // Only a deposit that was neither returned nor cancelled can be given back.
  rowMenu: row => defaultMenu(...(row.durum === 'B' ? [returnDepositAction] : [])),
  remove: { method: 'ote_depozito_fisi_sil', entityName: title, describeContents: describeDeposit },
  reports: [
    reportAction(
      'ote1070a',
      'Depozito Raporu',
      ({ _key, aciklama }) => ({ depozitokeys: { _key, aciklama } }),
      'ote.ote1070.00',
    ),
  ],
});

const { rate, ...lira } = createTotalParts('tutar');

/** A deposit that a guest leaves for something that is lent to him. */
export const DepositSlipForm = defineForm<DepositSlip>({
  ...lira,
  code: 'Ote1071',
  leadingFields: ['_key_ote_rezervasyonkarti', '_key_ote_depozito', 'tutar'],
  confirmationRules: [
    ({ values }) =>
      toBigOrZero(values.adet).gt(1) &&
      warning(`${formatNumber(values.adet)} ${translate._('Adet')}, ${describeAmount(values)}`),
  ],
  title,
  template: ['ote1071', 'SHS'],
  api: 'ote_depozito_fisi',
  emptiedInCopy: ['fisno'],
  adaptPages: addTotalField('ote_depozito_fisi'),
  initialValues: form => ({ adet: '1', ...mainCurrencyValues(form), ...stayOfOpeningScreen(form) }),
  fieldStates: form => ({
    ...rateFieldState(form),
    _key_ote_depozito: form.values.$deposits && { widgetType: 'combo', choices: form.values.$deposits },
  }),
  rules: [
    rate,
    // The desk has just taken the money for a copy, even if the other deposit was given back.
    { on: 'open', run: form => (form.isCopy ? { set: { durum: 'B' } } : undefined) },
    {
      on: 'open',
      async run(form, app) {
        const rows = resultOf(await app.callServer<HotelCode[]>('ote_depozito_listele'));
        if (!rows) return;
        const $deposits = rows.map(row => [row._key, `${row.kodu} - ${row.aciklama}`]);
        const first = form.mode === 'New' && hasKey(rows[0]?._key);
        return { set: { $deposits, ...(first && { _key_ote_depozito: rows[0]!._key }) } };
      },
    },
  ],
});
