/*
 * Defines the form of an account's card, with its addresses, contact persons and bank accounts as
 * tabs of lines. On opening, `convertRecord` brings the stored record into the shape that the form
 * works with, and `prepare` puts first values over those of the template. While the user types,
 * the rules react to changes of branch or kind and to the buttons. On saving, the checks come in
 * their listed order, and `prepareBody` completes what is sent. The first address line is the main
 * address throughout: it is there from the start, can't be removed and is marked as such when a
 * new or copied card is sent.
 */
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
import { askConsent, needsConsent } from './consent';
import { isPotential, nextSeries, POTENTIAL, seriesOf } from './numbering';
import { fillCard, isCompany } from './taxpayer';

// In one piece with the card: a line can be opened when the network is gone.
export * from './cardLines';

/**
 * The coordinates "0.0" are what `positionOf` reads as not entered, so the address has no place on
 * the map until somebody picks one.
 */
const mainAddress = (): NewValues<AccountCardAddress & { kayitturu: Account['carikayitturu'] }> => ({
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
    // A function, so that each call makes a new line and no two forms share one object.
    initialLines: () => [mainAddress()],
    // Orders and invoices take the main address, so it mustn't stay empty beside a second one.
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

/** On how much credit the company sells to a new customer, and what happens beyond that, by the parameters' ends. */
const CREDIT = {
  risklimiti: '',
  riskkontrolu: '.turu',
  riskislemi: '.islemi',
  riskislemiirs: '.islemi.irs',
  riskislemisip: '.islemi.sip',
};

/** First values that the company, the user or the opener give, over those of the template. */
function defaults(
  form: Form<Account>,
  { default: given }: FieldDefinition,
): NewValues<Account> & Partial<Record<keyof typeof CREDIT, unknown>> {
  // The branch falls back to the text "0", since `prepare` skips falsy values and a number 0 would
  // get lost there. A currency from the template wins over the company's. The credit fields read
  // parameters by their ends: `riskislemiirs` comes from "scf.cari.risk.ontanimli.islemi.irs", and
  // `risklimiti` from the name without an end.
  return {
    _key_sis_sube: keyText(form.defaults.branch) || '0',
    _key_sis_seviyekodu: form.defaults.authorityCode(11),
    _key_sis_doviz: given || form.defaults.currency,
    carikayitturu: form.screenParams.cari_tipi,
    potansiyel: isPotential(form) ? 'E' : undefined,
    ...Object.fromEntries(
      Object.entries(CREDIT).map(([name, end]) => [name, form.parameter(`scf.cari.risk.ontanimli${end}`)]),
    ),
  };
}

function prepare(pages: Page[], form: Form<Account>) {
  for (const field of pages.flatMap(page => page.alanlar)) {
    if (!field.fieldname.startsWith('scf_carikart.')) continue;
    // An existing account or a copy keeps its own values, such as the credit limit of the copy's
    // source.
    if (form.mode !== 'New') continue;
    // Worked out anew for each field because the currency depends on the field's own default.
    const initialValues: Values = defaults(form, field);
    const first = initialValues[valueName(field.fieldname)];
    // An empty value doesn't overwrite what the template gives.
    if (first) field.default = first;
  }
}

/** A person's name and numbers stand on the address-book card behind the line. */
function withPerson(line: AccountContactPerson): AccountContactPerson {
  const card = line._key_sis_rehber_karti;
  // The field can also hold something other than a card, such as a bare key or nothing; then there
  // is nothing to spread.
  if (!card || typeof card !== 'object') return line;
  const own = Object.entries(card).map(([name, value]) => [`m_${name}`, value]);
  // The line comes last, so its own values win. A card's `adsoyad` shows up as `m_adsoyad` unless
  // the line already has that field.
  return { ...Object.fromEntries(own), ...line };
}

/**
 * Letters and spaces pass, but "123.456" is refused for its point. There is no `g` flag, so `test`
 * keeps no position between calls.
 */
const SPECIAL = /[!@#$%^&*()_+\-=[\]{};':\\|,.<>/?~"`]/;

/**
 * Takes the branch from the body, else from the record. Empty means that none was chosen, and the
 * user's default steps in; 0 means all branches and must stay 0.
 */
function branchOf(body: NewValues<Account>, form: Form<Account>): unknown {
  const branch = body._key_sis_sube ?? keyOf(form.record._key_sis_sube) ?? '';
  if (branch === '') return hasKey(form.defaults.branch) ? form.defaults.branch : undefined;
  return hasKey(branch) ? branch : 0;
}

/** The current account, also a potential customer's. */
export const Scf1101 = defineForm<Account>({
  code: 'Scf1101',
  leadingFields: ['unvan'],
  title: 'Cari Kart Bilgileri',
  template: ['scf1101', 'SHS'],
  otherTemplates: [POTENTIAL],
  api: 'scf_carikart',
  emptiedInCopy: ['carikartkodu'],
  listScreen: form => (isYes(form.values.potansiyel) ? 'Miy1000' : 'Scf1100'),
  // Without the 0, `branchOf` would take a stored account of all branches for one with no choice
  // made, and saving it would move it to the user's default branch.
  convertRecord: record => ({
    ...record,
    // A stored one without a branch belongs to all of them.
    ...(hasKey(record._key) && { _key_sis_sube: record._key_sis_sube || 0 }),
    m_yetkililer: (record.m_yetkililer ?? []).map(withPerson),
  }),
  adaptPages: prepare,
  tabs,
  fieldStates(form) {
    // The button stands beside one number only: the tax number of a company, or the identity
    // number of a person. A company's identity number is hidden and not sent.
    const buttonLabel = taxpayerButtonLabel(form);
    return {
      carikartkodu: { required: true, numberSeries: seriesOf(form) },
      tckimlikno: isCompany(form) ? { shown: 'hiddenAndNotSent' } : { shown: true, buttonLabel },
      verginumarasi: { buttonLabel: isCompany(form) ? buttonLabel : undefined },
      vadekontrolu: { shown: form.hasRight('scf.scf1100.12') },
    };
  },
  rules: [
    {
      on: ['_key_sis_sube', 'potansiyel'],
      // If no other series results from the change, the current one is kept.
      run: (form, _, change) => ({ set: { $seri: nextSeries(form, change) ?? form.values.$seri } }),
    },
    fillFromTaxpayerRegistry(fillCard),
    { on: 'press:iys', run: askConsent },
    presetSalesperson('scf.satiselemani.kullanici.cari'),
  ],
  buttons: [
    {
      key: 'iys',
      text: 'İYS',
      accessibilityLabel: 'İYS: İleti onayı al',
      color: colors.ACTIONBUTTONIYS,
      isShown: needsConsent,
    },
  ],
  saveChecks: [
    form =>
      [isCompany(form) ? '' : form.values.tckimlikno, form.values.verginumarasi].some(number =>
        SPECIAL.test(number ?? ''),
      )
        ? 'Lütfen Vergi No ve TC Kimlik No alanlarını kontrol ediniz!'
        : undefined,
    'requiredFields',
    form => (needsConsent(form) && !form.values.$iys ? 'scf03527' : undefined),
  ],
  prepareBody(body, form) {
    // New and copied cards are sent with all their lines, so a line's index tells which is the
    // main address. A changed card sends only its changed lines, where index 0 may be any address;
    // those keep the mark they were stored with.
    const fresh = form.mode === 'New' || form.isCopy;
    // The body is spread first, so that the values worked out here replace its own. The consent
    // mark goes with cards that need consent, and the last save check holds those back until
    // `$iys` is set.
    return {
      ...body,
      _key_sis_sube: branchOf(body, form),
      ...(fresh && {
        potansiyel: body.potansiyel || (isPotential(form) ? 'E' : 'H'),
        // The main address is the first.
        m_adresler: body.m_adresler.map((line: Values, i: number) => ({ ...line, anaadres: i ? '0' : '1' })),
      }),
      ...(needsConsent(form) && { acikrizaformuonayi: 't' }),
    };
  },
});
