import { colors } from '@/core/colors';
import { isSet } from '@/core/flags';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { defineForm } from '@/framework/form/define';
import { inquiry, taxpayer } from '@/framework/form/taxpayer';
import { type Page, valueName } from '@/framework/form/template';
import type { Form, Tab, Values } from '@/framework/form/types';
import { startSalesPerson } from '@/framework/form/vouchers';
import { design } from '@/framework/rows/design';
import { askConsent, needsConsent } from './consent';
import { isPotential, nextSeries, POTENTIAL, seriesOf } from './numbering';
import { fillCard, isCompany } from './taxpayer';

// In one piece with the card: a line can be opened when the network is gone.
export * from './cardLines';

const mainAddress = (): Values => ({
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

const tabs: Tab[] = [
  {
    tag: 'm_adresler',
    form: 'Scf1101Adresler',
    gone: 'Adres silindi.',
    first: () => [mainAddress()],
    keepKeys: true,
    keep: index => (index === 0 ? 'Ana adres silinemez' : undefined),
    card: design(
      ['adresadi #FF6D00 14 bold', 'ceptel #1E8CCC 14 right'],
      ['adres1 14', 'telefon1 14 right'],
      ['adres2 14', 'ilce+_key_sis_sehirler.sehiradi 14 right'],
    ),
  },
  {
    tag: 'm_yetkililer',
    form: 'Scf1101Yetkililer',
    gone: 'Yetkili silindi.',
    card: design(
      ['m_adsoyad #FF6D00 14 bold', 'm_gorev 14 right'],
      ['m_eposta 14', 'm_ceptelno #1E8CCC 14 right'],
      ['note 14'],
    ),
  },
  {
    tag: 'm_bankahesaplari',
    form: 'Scf1101Bankalar',
    gone: 'Banka hesabı silindi.',
    card: design(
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
function defaults(f: Form, { default: given }: Values): Values {
  return {
    _key_sis_sube: keyText(f.my.branch) || '0',
    _key_sis_seviyekodu: f.my.authority(11),
    _key_sis_doviz: given || f.my.currency,
    carikayitturu: f.opener.cari_tipi,
    potansiyel: isPotential(f) ? 'E' : undefined,
    ...Object.fromEntries(
      Object.entries(CREDIT).map(([name, end]) => [name, f.par(`scf.cari.risk.ontanimli${end}`)]),
    ),
  };
}

function prepare(pages: Page[], f: Form) {
  for (const field of pages.flatMap(page => page.alanlar)) {
    if (!field.fieldname.startsWith('scf_carikart.')) continue;
    const first = f.mode === 'New' && defaults(f, field)[valueName(field.fieldname)];
    if (first) field.default = first;
  }
}

/** A person's name and numbers stand on the address-book card behind the line. */
function withPerson(line: Values): Values {
  const card = line._key_sis_rehber_karti;
  if (!card || typeof card !== 'object') return line;
  const own = Object.entries(card).map(([name, value]) => [`m_${name}`, value]);
  return { ...Object.fromEntries(own), ...line };
}

const SPECIAL = /[!@#$%^&*()_+\-=[\]{};':\\|,.<>/?~"`]/;

function branchOf(body: Values, f: Form): unknown {
  const branch = body._key_sis_sube ?? keyOf(f.record._key_sis_sube) ?? '';
  if (branch === '') return hasKey(f.my.branch) ? f.my.branch : undefined;
  return hasKey(branch) ? branch : 0;
}

/** The current account, also a potential customer's. */
export const Scf1101 = defineForm({
  code: 'Scf1101',
  lead: ['unvan'],
  title: 'Cari Kart Bilgileri',
  template: ['scf1101', 'SHS'],
  variants: [POTENTIAL],
  api: 'scf_carikart',
  clears: ['carikartkodu'],
  list: f => (isSet(f.v.potansiyel) ? 'Miy1000' : 'Scf1100'),
  fit: record => ({
    ...record,
    // A stored one without a branch belongs to all of them.
    ...(hasKey(record._key) && { _key_sis_sube: record._key_sis_sube || 0 }),
    m_yetkililer: (record.m_yetkililer ?? []).map(withPerson),
  }),
  pages: prepare,
  tabs,
  look(f) {
    const press = inquiry(f);
    return {
      carikartkodu: { must: true, series: seriesOf(f) },
      tckimlikno: isCompany(f) ? { show: 'drop' } : { show: true, press },
      verginumarasi: { press: isCompany(f) ? press : undefined },
      vadekontrolu: { show: f.may('scf.scf1100.12') },
    };
  },
  rules: [
    {
      on: ['_key_sis_sube', 'potansiyel'],
      run: (f, _, change) => ({ set: { $seri: nextSeries(f, change) ?? f.v.$seri } }),
    },
    taxpayer(fillCard),
    { on: 'press:iys', run: askConsent },
    startSalesPerson('scf.satiselemani.kullanici.cari'),
  ],
  buttons: [
    {
      key: 'iys',
      text: 'İYS',
      label: 'İYS: İleti onayı al',
      color: colors.ACTIONBUTTONIYS,
      when: needsConsent,
    },
  ],
  checks: [
    f =>
      [isCompany(f) ? '' : f.v.tckimlikno, f.v.verginumarasi].some(number => SPECIAL.test(number ?? ''))
        ? 'Lütfen Vergi No ve TC Kimlik No alanlarını kontrol ediniz!'
        : undefined,
    'must',
    f => (needsConsent(f) && !f.v.$iys ? 'scf03527' : undefined),
  ],
  send(body, f) {
    const fresh = f.mode === 'New' || f.copy;
    return {
      ...body,
      _key_sis_sube: branchOf(body, f),
      ...(fresh && {
        potansiyel: body.potansiyel || (isPotential(f) ? 'E' : 'H'),
        // The main address is the first.
        m_adresler: body.m_adresler.map((line: Values, i: number) => ({ ...line, anaadres: i ? '0' : '1' })),
      }),
      ...(needsConsent(f) && { acikrizaformuonayi: 't' }),
    };
  },
});
