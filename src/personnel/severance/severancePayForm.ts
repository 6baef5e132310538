import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey, keyOf } from '@/core/keys';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import type { ComputedSeverance, SeverancePay } from '@/core/records/personnel';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import type { FieldRule, FieldStates, Form, FormValues } from '@/framework/form/types';
import { warning } from '@/framework/question/confirmationRules';
import { requireEmployee } from '@/framework/records/employee';

type Field = keyof SeverancePay;
type SeveranceForm = Form<SeverancePay>;

/** What the server's computation fills; the rates only where it says them. */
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
/** Values that the computing call names otherwise than the form does. */
const RENAMED_FIELDS = {
  kidemtazminatitutari: 'hakedilenkidemtutari',
  netodenenkidemtazminattutari: 'kidemnetodenen',
  netodenenihbartazminattutari: 'ihbarnetodenen',
  ucretsizizingun: 'ucretsizizinligun',
} as const satisfies { [F in Field]?: keyof ComputedSeverance };

/** Without a computation nothing of the person before may stay. */
const valuesFromComputation = (computed: Partial<ComputedSeverance> = {}): FormValues<SeverancePay> =>
  Object.fromEntries([
    ...COMPUTED_FIELDS.map(name => [name, computed[name] ?? null]),
    ...Object.entries(RENAMED_FIELDS).map(([name, from]) => [name, computed[from] ?? null]),
  ]);

const COMPUTE_METHOD = 'per_tazminat_hesapla';
/** The values of each kind of pay, by the switch that says whether it is paid. */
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
const amountsWithSwitch = (form: SeveranceForm): [name: Field, isPaid: boolean][] =>
  AMOUNTS_BY_SWITCH.flatMap(([by, names]) =>
    names.map((name): [Field, boolean] => [name, isYes(form.values[by])]),
  );

/** Pay that wasn't wanted is stored empty, or as nothing: once it is, it has to be computed. */
const computeWhenSwitchedOn = AMOUNTS_BY_SWITCH.map(
  ([on, names]): FieldRule<SeverancePay> => ({
    on,
    async run({ values }, app, { value }) {
      const key = keyOf(values._key_per_personel);
      if (!isYes(value) || !hasKey(key) || !toBigOrZero(values[names[0]]).eq(0)) return;
      const computed = resultOf(await app.callServer<ComputedSeverance>(COMPUTE_METHOD, { key }));
      // Chosen once more, it is asked for once more.
      if (!computed) return { set: { [on]: 'H' } };
      const $computed = valuesFromComputation(computed);
      return { set: { ...Object.fromEntries(names.map(name => [name, $computed[name]])), $computed } };
    },
  }),
);

const BASIS_FIELDS: [name: Field, title: string, show: (value: string) => string][] = [
  ['isebaslamatarihi', 'İşe Başlama Tarihi', formatDay],
  ['istenayrilmatarihi', 'İşten Ayrılma Tarihi', formatDay],
  ['maas', 'Maaş', value => formatNumber(value, 2)],
  ['ucretsizizingun', 'Ücretsiz İzin Günü', value => formatNumber(value)],
  // Taxes and net amounts were computed from these.
  ['kidemtazminatitutari', 'Kıdem Tazminatı Tutarı', value => formatNumber(value, 2)],
  ['ihbartazminattutari', 'İhbar Tazminatı Tutarı', value => formatNumber(value, 2)],
];

/**
 * The server computes for what is on the employee's card, whatever is typed here, and the amounts don't follow: says for what they
 * were computed instead.
 */
const describeOutdatedBasis = (form: SeveranceForm): [name: Field, text: string][] =>
  BASIS_FIELDS.flatMap(([name, title, show]) => {
    const { $computed = form.record } = form.values;
    const [computed, now] = [$computed, form.values].map(values => show(values[name] ?? ''));
    return computed && computed !== now ? [[name, `${title} (tutarlar ${computed} içindir)`]] : [];
  });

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
  // What isn't paid is hidden by now, and would be printed as payable.
  prepareBody: (body, form) => ({
    ...body,
    ...Object.fromEntries(
      amountsWithSwitch(form).flatMap(([name, isPaid]) => (isPaid ? [] : [[name, null]])),
    ),
  }),
});
