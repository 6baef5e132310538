import { colors } from '@/core/colors';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText } from '@/core/keys';
import type { Account, AccountCardAddress, AccountContactPerson } from '@/core/records/accounts';
import { defineForm } from '@/framework/form/defineForm';
import { fillFromTaxpayerRegistry, taxpayerButtonLabel } from '@/framework/form/taxpayer';
import { type FieldDefinition, type Page, valueName } from '@/framework/form/template';
import type { Form, LinesTabOf, NewValues, Values } from '@/framework/form/types';
import { presetSalesperson } from '@/framework/form/vouchers';
import { rowDesign } from '@/framework/rows/rowDesign';
import { currentSeries, isProspectForm, PROSPECT_TEMPLATE, seriesAfterChange } from './codeSeries';
import { confirmMobileNumber, needsMessageConsent } from './messageConsent';
import { isCompany, valuesFromTaxpayer } from './taxpayer';

// Exported here so that the line forms are loaded with the account's form: a line can then be opened without a
// connection.
export * from './accountLineForms';

/**
 * Returns the first address of a new account: marked as the main one and named "Fatura Adresi" (invoice address), all
 * else empty.
 */
const createMainAddress = (): NewValues<AccountCardAddress & { kayitturu: Account['carikayitturu'] }> => ({
  _key_dag_bolge: 0,
  _key_sis_sehirler: 0,
  _key_sis_ulkeler: 0,
  _key_sis_vergidairesi: 0,
  anaadres: '1',
  adresadi: 'Fatura Adresi',
  adres1: '',
  adres2: '',
  adrestipi: 'F',
  ceptel: '',
  fax: '',
  ilce: '',
  kayitturu: 'SHS',
  koordinat_latitude: '0.0',
  koordinat_longitude: '0.0',
  postakodu: '',
  tckimlikno: '',
  telefon1: '',
  telefon2: '',
  ulkeno: '',
  unvan: '',
  verginumarasi: '',
  yabanciuyrukl: 'H',
});

const tabs: LinesTabOf<Account>[] = [
  {
    linesField: 'm_adresler',
    lineForm: 'Scf1101Adresler',
    removedMessage: 'Adres silindi.',
    initialLines: () => [createMainAddress()],
    // Orders and invoices take the main address, so an empty one is filled in before another is added.
    isUnfilled: line => ![line.adres1, line.adres2, line.ilce].some(text => String(text ?? '').trim()),
    keepsKeysInCopy: true,
    findRemovalProblem: index => (index === 0 ? 'Ana adres silinemez' : undefined),
    card: rowDesign(
      ['adresadi #FF6D00 14 bold', 'ceptel #1E8CCC 14 right'],
      ['adres1 14', 'telefon1 14 right'],
      ['adres2 14', 'ilce+_key_sis_sehirler.sehiradi 14 right'],
    ),
  },
  {
    linesField: 'm_yetkililer',
    lineForm: 'Scf1101Yetkililer',
    removedMessage: 'Yetkili silindi.',
    card: rowDesign(
      ['m_adsoyad #FF6D00 14 bold', 'm_gorev 14 right'],
      ['m_eposta 14', 'm_ceptelno #1E8CCC 14 right'],
      ['note 14'],
    ),
  },
  {
    linesField: 'm_bankahesaplari',
    lineForm: 'Scf1101Bankalar',
    removedMessage: 'Banka hesabı silindi.',
    card: rowDesign(
      ['_key_sis_banka.aciklama #FF6D00 14 bold', 'subeadi 14 right'],
      ['iban 14', 'hesapno 14 right'],
    ),
  },
];

/**
 * Fields about the credit limit, and what happens to invoices, dispatch notes and orders beyond it, each with the end
 * of the company parameter that has its initial value.
 */
const CREDIT_PARAMETERS = {
  risklimiti: '',
  riskkontrolu: '.turu',
  riskislemi: '.islemi',
  riskislemiirs: '.islemi.irs',
  riskislemisip: '.islemi.sip',
};

/**
 * Returns initial values for a new account: from the company's parameters, the user's defaults and the opening screen.
 * What none of these has is undefined or "". Only for the currency the field's `templateDefault` wins.
 */
function initialAccountValues(
  form: Form<Account>,
  { default: templateDefault }: FieldDefinition,
): NewValues<Account> & Partial<Record<keyof typeof CREDIT_PARAMETERS, unknown>> {
  return {
    _key_sis_sube: keyText(form.defaults.branch) || '0',
    _key_sis_seviyekodu: form.defaults.authorityCode(11),
    _key_sis_doviz: templateDefault || form.defaults.currency,
    carikayitturu: form.screenParams.cari_tipi,
    potansiyel: isProspectForm(form) ? 'E' : undefined,
    ...Object.fromEntries(
      Object.entries(CREDIT_PARAMETERS).map(([name, end]) => [
        name,
        form.parameter(`scf.cari.risk.ontanimli${end}`),
      ]),
    ),
  };
}

/**
 * Writes the initial values of a new account into the template's fields (`pages`), in place of the template's own
 * defaults. Does nothing for stored accounts and copies.
 */
function setInitialValues(pages: Page[], form: Form<Account>): void {
  for (const field of pages.flatMap(page => page.alanlar)) {
    if (!field.fieldname.startsWith('scf_carikart.')) continue;
    if (form.mode !== 'New') continue;
    const initialValues: Values = initialAccountValues(form, field);
    const first = initialValues[valueName(field.fieldname)];
    if (first) field.default = first;
  }
}

/**
 * Returns a contact person with the fields that the form shows, such as `m_adsoyad`, copied from the linked card of the
 * address book; fields that the line has itself stay. Without a linked card the line is returned as it is.
 */
function withContactFields(line: AccountContactPerson): AccountContactPerson {
  const contact = line._key_sis_rehber_karti;
  if (!contact || typeof contact !== 'object') return line;
  const contactFields = Object.entries(contact).map(([name, value]) => [`m_${name}`, value]);
  return { ...Object.fromEntries(contactFields), ...line };
}

const SPECIAL_CHARACTERS = /[!@#$%^&*()_+\-=[\]{};':\\|,.<>/?~"`]/;

/**
 * Returns the key of the branch that is sent: the form's, else the stored one, else the user's default. 0 means all
 * branches. Undefined if none of these is known.
 */
function branchToSend(body: NewValues<Account>, form: Form<Account>): unknown {
  const branch = body._key_sis_sube ?? keyOf(form.record._key_sis_sube) ?? '';
  if (branch === '') return hasKey(form.defaults.branch) ? form.defaults.branch : undefined;
  return hasKey(branch) ? branch : 0;
}

/** The form of a customer or supplier. Prospects have the same one, with another template. */
export const AccountForm = defineForm<Account>({
  code: 'Scf1101',
  leadingFields: ['unvan'],
  title: 'Cari Kart Bilgileri',
  template: ['scf1101', 'SHS'],
  otherTemplates: [PROSPECT_TEMPLATE],
  api: 'scf_carikart',
  emptiedInCopy: ['carikartkodu'],
  listScreen: form => (isYes(form.values.potansiyel) ? 'Miy1000' : 'Scf1100'),
  convertRecord: (record: Account) => ({
    ...record,
    // A stored account without a branch belongs to all of them.
    ...(hasKey(record._key) && { _key_sis_sube: record._key_sis_sube || 0 }),
    m_yetkililer: (record.m_yetkililer ?? []).map(withContactFields),
  }),
  adaptPages: setInitialValues,
  tabs,
  fieldStates(form) {
    const buttonLabel = taxpayerButtonLabel(form);
    return {
      carikartkodu: { required: true, numberSeries: currentSeries(form) },
      tckimlikno: isCompany(form) ? { shown: 'hiddenAndNotSent' } : { shown: true, buttonLabel },
      verginumarasi: { buttonLabel: isCompany(form) ? buttonLabel : undefined },
      vadekontrolu: { shown: form.hasRight('scf.scf1100.12') },
    };
  },
  rules: [
    {
      on: ['_key_sis_sube', 'potansiyel'],
      run: (form, _, change) => ({ set: { $seri: seriesAfterChange(form, change) ?? form.values.$seri } }),
    },
    fillFromTaxpayerRegistry<Account>(valuesFromTaxpayer),
    { on: 'press:iys', run: confirmMobileNumber },
    presetSalesperson('scf.satiselemani.kullanici.cari'),
  ],
  buttons: [
    {
      key: 'iys',
      text: 'İYS',
      accessibilityLabel: 'İYS: İleti onayı al',
      color: colors.ACTIONBUTTONIYS,
      isShown: needsMessageConsent,
    },
  ],
  saveChecks: [
    form =>
      [isCompany(form) ? '' : form.values.tckimlikno, form.values.verginumarasi].some(number =>
        SPECIAL_CHARACTERS.test(number ?? ''),
      )
        ? 'Lütfen Vergi No ve TC Kimlik No alanlarını kontrol ediniz!'
        : undefined,
    'requiredFields',
    form => (needsMessageConsent(form) && !form.values.$iys ? 'scf03527' : undefined),
  ],
  prepareBody(body, form) {
    const isNewAccount = form.mode === 'New' || form.isCopy;
    return {
      ...body,
      _key_sis_sube: branchToSend(body, form),
      ...(isNewAccount && {
        potansiyel: body.potansiyel || (isProspectForm(form) ? 'E' : 'H'),
        m_adresler: body.m_adresler.map((line: Values, i: number) => ({ ...line, anaadres: i ? '0' : '1' })),
      }),
      ...(needsMessageConsent(form) && { acikrizaformuonayi: 't' }),
    };
  },
});
