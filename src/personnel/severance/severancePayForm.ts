import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey, keyOf } from '@/core/keys';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import type { ComputedSeverance, SeverancePay } from '@/core/records/personnel';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import type { FieldRule, FieldStates, Form, FormValues } from '@/framework/form/types';
import { warning } from '@/framework/question/confirmationRules';
import { EMPLOYEE_CARD_RIGHT } from '@/framework/records/amountRights';
import { requireEmployee } from '@/framework/records/employee';

type Field = keyof SeverancePay;
type SeveranceForm = Form<SeverancePay>;

/** Fields that the server's computation fills. */
const COMPUTED_FIELDS = [
  'maas',
  'isebaslamatarihi',
  'istenayrilmatarihi',
  'kumulatifgelirvergisimatrahi',
  'kidemdamgavergisiorani',
  'kidemdamgavergisi',
  'ihbartazminattutari',
  'ihbargelirvergisiorani',
  'ihbargelirvergisi',
  'ihbardamgavergisiorani',
  'ihbardamgavergisi',
] as const satisfies Field[];
/** Further fields that it fills, with the names that they have in its answer. */
const RENAMED_FIELDS = {
  kidemtazminatitutari: 'hakedilenkidemtutari',
  netodenenkidemtazminattutari: 'kidemnetodenen',
  netodenenihbartazminattutari: 'ihbarnetodenen',
  ucretsizizingun: 'ucretsizizinligun',
} as const satisfies { [F in Field]?: keyof ComputedSeverance };

/**
 * Returns the form's values from the server's computation. Null for all that is missing, so that nothing of another
 * employee stays.
 */
const valuesFromComputation = (computed: Partial<ComputedSeverance> = {}): FormValues<SeverancePay> =>
  Object.fromEntries([
    ...COMPUTED_FIELDS.map(name => [name, computed[name] ?? null]),
    ...Object.entries(RENAMED_FIELDS).map(([name, from]) => [name, computed[from] ?? null]),
  ]);

/** Computes what an employee would get, by his key, or reads a stored record by its own. */
const COMPUTE_METHOD = 'per_tazminat_hesapla';
/** The amounts of severance pay and of pay for the notice period, by the field that says whether there is any. */
const AMOUNTS_BY_SWITCH: [by: 'kidemhesapla' | 'ihbarhesapla', amounts: [Field, ...Field[]]][] = [
  [
    'kidemhesapla',
    ['kidemtazminatitutari', 'kidemdamgavergisiorani', 'kidemdamgavergisi', 'netodenenkidemtazminattutari'],
  ],
  [
    'ihbarhesapla',
    [
      'ihbartazminattutari',
      'ihbargelirvergisiorani',
      'ihbardamgavergisiorani',
      'ihbardamgavergisi',
      'ihbargelirvergisi',
      'netodenenihbartazminattutari',
    ],
  ],
];
/** Returns all amounts, each with whether it is paid. */
const amountsWithSwitch = (form: SeveranceForm): [name: Field, isPaid: boolean][] =>
  AMOUNTS_BY_SWITCH.flatMap(([by, names]) =>
    names.map((name): [Field, boolean] => [name, isYes(form.values[by])]),
  );

/**
 * Returns the names of the wage and of all amounts, as these would show it, if the user may not see employees' cards; []
 * if he may. Hidden amounts are computed and stored all the same.
 */
const hiddenWages = (form: SeveranceForm): Field[] =>
  form.hasRight(EMPLOYEE_CARD_RIGHT)
    ? []
    : ['maas', 'kumulatifgelirvergisimatrahi', ...AMOUNTS_BY_SWITCH.flatMap(([, names]) => names)];

/**
 * Asks the server for the amounts when the user switches a kind of pay on that was stored as empty or 0. Without an
 * answer it is switched off again.
 */
const computeWhenSwitchedOn = AMOUNTS_BY_SWITCH.map(
  ([on, names]): FieldRule<SeverancePay> => ({
    on,
    async run({ values }, app, { value }) {
      const key = keyOf(values._key_per_personel);
      if (!isYes(value) || !hasKey(key) || !toBigOrZero(values[names[0]]).eq(0)) return;
      const computed = resultOf(await app.callServer<ComputedSeverance>(COMPUTE_METHOD, { key }));
      // Switched off again, so that the user can try it once more.
      if (!computed) return { set: { [on]: 'H' } };
      const $computed = valuesFromComputation(computed);
      return { set: { ...Object.fromEntries(names.map(name => [name, $computed[name]])), $computed } };
    },
  }),
);

/** Values from which the server has computed the amounts. If the user changes one, the amounts don't follow. */
const BASIS_FIELDS: [name: Field, title: string, show: (value: string) => string][] = [
  ['isebaslamatarihi', 'İşe Başlama Tarihi', formatDay],
  ['istenayrilmatarihi', 'İşten Ayrılma Tarihi', formatDay],
  ['maas', 'Maaş', value => formatNumber(value, 2)],
  ['ucretsizizingun', 'Ücretsiz İzin Günü', value => formatNumber(value)],
  // Taxes and net amounts were computed from these two.
  ['kidemtazminatitutari', 'Kıdem Tazminatı Tutarı', value => formatNumber(value, 2)],
  ['ihbartazminattutari', 'İhbar Tazminatı Tutarı', value => formatNumber(value, 2)],
];

/**
 * Returns the fields that differ from the values for which the amounts were computed, each with a text that says so.
 * The server always computes from the employee's card, whatever is typed here.
 */
const describeOutdatedBasis = (form: SeveranceForm): [name: Field, text: string][] =>
  BASIS_FIELDS.filter(([name]) => !hiddenWages(form).includes(name)).flatMap(([name, title, show]) => {
    const { $computed = form.record } = form.values;
    const [computed, now] = [$computed, form.values].map(values => show(values[name] ?? ''));
    return computed && computed !== now ? [[name, `${title} (tutarlar ${computed} içindir)`]] : [];
  });

/** Computes what an employee gets who leaves, and stores it. */
export const SeverancePayForm = defineForm<SeverancePay>({
  code: 'Per1031',
  leadingFields: ['_key_per_personel', 'netodenenkidemtazminattutari', 'netodenenihbartazminattutari'],
  title: 'Kıdem-İhbar Hesapla',
  template: ['per1031', 'SHS'],
  // The computing call also reads a stored record, by its key.
  api: {
    read: COMPUTE_METHOD,
    readLatest: COMPUTE_METHOD,
    add: 'per_kidem_ihbar_ekle',
    change: 'per_kidem_ihbar_guncelle',
  },
  emptiedInCopy: ['_key_per_personel'],
  initialValues: () => ({ _key_sis_sube: 0 }),
  fieldStates(form) {
    const titles: FieldStates<SeverancePay> = Object.fromEntries(
      describeOutdatedBasis(form).map(([name, title]) => [name, { title }]),
    );
    return {
      ...titles,
      ...Object.fromEntries(
        amountsWithSwitch(form).map(([name, shown]) => [name, { ...titles[name], shown }]),
      ),
      ...Object.fromEntries(hiddenWages(form).map(name => [name, { shown: false }])),
    };
  },
  rules: [
    {
      on: '_key_per_personel',
      alsoRunsFor: 'form',
      async run(_, app, { value }) {
        const key = keyOf(value);
        const set = valuesFromComputation(
          hasKey(key)
            ? resultOf(await app.callServer<ComputedSeverance>(COMPUTE_METHOD, { key }))
            : undefined,
        );
        return { set: { ...set, $computed: set } };
      },
    },
    ...computeWhenSwitchedOn,
  ],
  saveChecks: [requireEmployee, 'requiredFields'],
  confirmationRules: [form => describeOutdatedBasis(form).map(([, text]) => warning(text))],
  // Amounts that aren't paid are hidden by now. They are sent empty, or a printout would have them.
  prepareBody: (body, form) => ({
    ...body,
    ...Object.fromEntries(
      amountsWithSwitch(form).flatMap(([name, isPaid]) => (isPaid ? [] : [[name, null]])),
    ),
  }),
});
