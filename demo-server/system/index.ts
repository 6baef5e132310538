/**
 * What the app asks for at the login: company, rights, menu, parameters, texts and exchange rates. Also system lists.
 */
import { methods as names } from '../../src/core/methods.ts';
import { companyOf, isRefusedToRole } from '../companies.ts';
import { type Area, type CallContext, isRow, type Row, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';
import { companyRow, rateRow, seedCompany } from './company.ts';
import { english } from './englishTexts.ts';
import { menuOf } from './menu.ts';
import { messages } from './messages.ts';
import { parameters, parametersOf } from './parameters.ts';
import { photoMethods } from './photos.ts';
import { rightsOf } from './rights.ts';
import { screenMethods } from './screenMethods.ts';
import { seedSystemDefinitions } from './systemDefinitions.ts';

/**
 * Two methods below answer with this id, so both must read it from here.
 */
const serverId = 'DENEME-4247';

/** Parameters that all companies share: they come under the company code 32767. */
const COMMON_PARAMETERS = /^sis\.(ondalik\.|sistem\.takvim$)/;

/** Returns the exchange rates of a day; [] if they aren't known yet. */
function ratesOn({ db, now, today }: CallContext, day: string): Row[] {
  // A past day counts as over, hence hour "24"; today and later days are judged by the current
  // time. A day that comes with a time still compares correctly, because a longer text isn't less
  // than its own beginning.
  const isKnown = companyOf(db).hasRates(day.slice(0, 10), day < today() ? '24' : timeOf(now()));
  return isKnown ? db.table('sis_doviz').map(row => rateRow(db, row, day)) : [];
}

/**
 * Two list codes may show the same table, as sis9150 and sis9150i do.
 */
export const area: Area = {
  dependsOn: [],
  lists: {
    sis1250: 'sis_doviz',
    sis3100: 'sis_kullanici',
    sis3400: 'sis_seviyekodu',
    sis3600: 'sis_sehirler',
    sis3610: 'sis_ulkeler',
    sis3620: 'sis_banka',
    sis3630: 'sis_stok_birim_listesi',
    sis4500: 'sis_uyruk',
    sis4700: 'sis_departman',
    sis6100: 'sis_ust_islem_turu',
    sis9100: 'sis_vergidairesi',
    sis9150i: 'sis_istisnakodu',
    sis9150o: 'sis_ozelmatrahkodu',
    sis9150t: 'sis_tevkifatkodu',
    sis9150: 'sis_istisnakodu',
  },
  rights: `
    scf scf3400* scf3600* scf3610* scf3630*
    sis sis4500* sis4700* Sis9100*:-
    gen.sis sis1250:01-02,04,06 sis3500:-,02-04 sis3620:-,01,03-04 sis6100* sis9500:-
  `,
  // The login relies on these rows: companyRow takes the first operation type and the first
  // country without checking that there is one.
  seed(db) {
    seedCompany(db);
    seedSystemDefinitions(db);
  },
  methods: {
    ...screenMethods,
    ...photoMethods,
    sis_ping: () => ({}),
    sis_sunucu_id_getir: () => ({ msg: serverId }),
    [names.uyeBilgi]: () => ({ result: [{ sunucuturu: 'slave' }] }),
    [names.token]: () => ({}),
    sis_firma_listele({ filters }, ctx) {
      // Only 64 lower-case hexadecimal digits match. A missing value becomes the text "undefined"
      // and is reported as well.
      if (!/^[0-9a-f]{64}$/.test(String(filters))) ctx.reportUnknown('client proof that is no SHA-256');
      return { result: [] };
    },
    // Each company is read from its own database, but the user is the one of this call.
    [names.firmaDonem]: (_, ctx) => ({
      msg: serverId,
      result: ctx.companies.map(db => companyRow(db, ctx)),
    }),
    // Refusals are checked before the company number is put in front, as they are looked up by the
    // plain name. For company 2, "scf.scf1100.05" becomes "2.scf.scf1100.05", while a right
    // containing "gen" stays as it is.
    sis_firma_yetki_listesi_getir: (_, { user, db }) => ({
      result: rightsOf(user.rol)
        .filter(right => !isRefusedToRole(db, user.rol, right))
        .map(right => (right.includes('gen') ? right : `${db.company}.${right}`)),
    }),
    sis_parametreler_getir: (_, { db }) => ({
      result: Object.entries(parametersOf(db)).flatMap(([name, degeri]) => {
        // In company 2 a parameter "x.y" is sent as "2.x.y".
        if (!COMMON_PARAMETERS.test(name)) return [{ kodu: `${db.company}.${name}`, degeri }];
        // If the company sets such a parameter itself, two rows go out: the shared default under
        // 32767 and its own value under its number. Otherwise the shared row is enough.
        const common = { kodu: `32767.${name}`, degeri };
        // The second company can have a value of its own for them, too.
        return name in companyOf(db).parameters
          ? [
              { ...common, degeri: parameters[name] },
              { kodu: `${db.company}.${name}`, degeri },
            ]
          : [common];
      }),
    }),
    sis_mobile_menu_getir: (_, { user, menus }) => ({ result: menuOf(user.rol, menus) }),
    // The client sends how many texts it already has. If the number equals the size of the
    // dictionary, it gets an empty result and keeps its own; without a number it gets all texts.
    // An unknown language gets the Turkish texts and a message.
    [names.ceviri]({ adet }, { login }) {
      // English comes last so that it replaces the Turkish text under the same key; keys without a
      // translation keep theirs.
      const words = login.lang === 'en' ? { ...messages, ...english } : messages;
      const known = Number(adet) === Object.keys(words).length;
      const isThere = ['tr', 'en'].includes(login.lang);
      const msg = isThere ? '' : 'Seçilen dilin sözlüğü bu sunucuda yok, Türkçe kullanılıyor.';
      return { msg, result: known ? '' : words };
    },
    [names.dovizKurlari]: (_, ctx) => ({ result: ratesOn(ctx, ctx.today()) }),
    // Without a date the rates of today are returned, and without a currency those of all
    // currencies.
    [names.dovizKuru]({ _key_sis_doviz, tarih }, ctx) {
      const wanted = keyOf(_key_sis_doviz);
      return { result: ratesOn(ctx, tarih || ctx.today()).filter(row => !wanted || row._key === wanted) };
    },
  },
  tables: ['sis_kullanici_tercihi', 'sis_kayit_fotografi'],
  beforeStoring: {
    // A preference of one value comes as {its name: value} and is read back as `tercihData`, a row design as `tercih`.
    sis_kullanici_tercihi(row) {
      // Only the first value counts: {size: 3} is stored as 3. Anything that isn't such an object
      // gives an empty text.
      row.tercihData = isRow(row.tercih) ? Object.values(row.tercih)[0] : '';
    },
  },
  forms: {
    sis3201: ['sis_depo_grubu', { 'Depo Grubu': '*filtreadi filtreAciklama oncelik durum' }],
    sis3501: ['sis_ozelkod', { 'Özel-Grup Kodu': '*kod *aciklama turkodu durum' }],
  },
  columnTitles: `
    filtreadi        Grup Adı
    filtreAciklama   Açıklama
    turkodu          Türü              M2=Stok Grup Kodu|CHK2=Cari Grup Kodu|SF=Satış Faturası|AF=Alış Faturası
    gercekadi        Adı Soyadı
    ulkeadi          Ülke
    sehiradi         Şehir
    plaka            Plaka
    daire            Vergi Dairesi
    vdkod            Vergi Dairesi Kodu
    birimkod         Birim Kodu
    birimadi         Birim
    uzunadi          Uzun Adı
  `,
};
