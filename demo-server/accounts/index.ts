/** Accounts of customers and suppliers: their cards, slips and groups. Balances are computed from the ledger 'cari'. */
import { methods as names } from '../../src/core/methods.ts';
import { balanceColumns, debitMinusCredit, withRunningBalance } from '../balances.ts';
import {
  type Area,
  type CallContext,
  type Db,
  decimal,
  type FormTemplate,
  failure,
  newestFirst,
  type Row,
  refusal,
  timeOf,
} from '../core.ts';
import { keyOf } from '../json.ts';
import { accountReports } from './accountReports.ts';
import { seedAccounts } from './seedAccounts.ts';

/**
 * Titles of the slip kinds by the code stored in `turu`. The ledger and the slip list fill
 * `turuack` from here and show the bare code if it is missing; the choices in `columnTitles` are
 * built from the same table.
 */
const slipKinds: Record<string, string> = {
  NT: 'Nakit Tahsilat',
  NÖ: 'Nakit Ödeme',
  BD: 'Borç Dekontu',
  AD: 'Alacak Dekontu',
  VF: 'Virman Fişi',
  ÖF: 'Özel Fiş',
  AF: 'Açılış Fişi',
  KK: 'Kredi Kartı Fişi',
  KI: 'Kredi Kartı İade Fişi',
  SK: 'Şirket Kredi Kartı Fişi',
  KF: 'Kur Farkı Fişi',
};

/** Returns whether a parameter says no: false, "False" or "H". */
const isNo = (value: unknown) => value === false || value === 'False' || value === 'H';

/**
 * Returns the bookings that count for a balance: without orders, and without dispatch notes if the request excludes
 * them.
 */
function countedBookings(ctx: CallContext, { params }: Row): Row[] {
  // Anything without a `map` method, such as a missing value or a plain text, gives an empty list,
  // and so do keys that are empty. An empty list means that operation types aren't restricted.
  // Orders are left out below in any case, dispatch notes only if the request says no to them.
  const operationTypes = (params?.ustIslemTuruKeys ?? []).map?.(keyOf).filter(Boolean) ?? [];
  return ctx
    .ledger('cari')
    .filter(row => !(row.bekleyen === 'IRS' && isNo(params?.irsaliyeleriDahilEt)))
    .filter(row => row.bekleyen !== 'SIP')
    .filter(row => !operationTypes.length || operationTypes.includes(row._key_sis_ust_islem_turu));
}

/**
 * Returns the balance of each account by its key; above 0 the account owes money. Accounts without bookings are
 * missing.
 */
export function accountBalances(ctx: CallContext, args: Row = {}): Map<bigint, number> {
  // One pass over the bookings serves all accounts. The keys are bigints, which a Map compares by
  // value, so equal keys meet in one entry.
  const sums = new Map<bigint, number>();
  for (const row of countedBookings(ctx, args))
    sums.set(row._key_scf_carikart, (sums.get(row._key_scf_carikart) ?? 0) + debitMinusCredit(row));
  // Callers must read a missing account as 0, as the lists below do with `?? 0`.
  return sums;
}

/** Returns an account's first address; {} if it has none. */
const mainAddress = (account: Row): Row => account.m_adresler?.[0] ?? {};
/**
 * The result is '' if no city is found. The address may be the {} of mainAddress, whose city key
 * is undefined.
 */
const cityOf = (db: Db, address: Row) => db.find(address._key_sis_sehirler)?.sehiradi ?? '';

/**
 * The left side becomes part of a column name, such as `borc_fatura_bilgi`; the right side is the
 * `tip` that a ledger row carries. The ledger below writes 'CARIFIS', and a `tip` spelled
 * differently would leave its columns at 0.
 */
const bookingSources = {
  fatura: 'FATURA',
  carifis: 'CARIFIS',
  kasaislem: 'KASAISLEM',
  cs: 'CEK-SENET',
  bankafisi: 'BANKA',
};

/**
 * The type demands a title for each booking source, so adding a source without one fails the type
 * check. The column titles at the end of the area are built from these.
 */
const sourceTitles: Record<keyof typeof bookingSources, string> = {
  fatura: 'Faturalar',
  carifis: 'Cari Fişler',
  kasaislem: 'Kasa Fişleri',
  cs: 'Çek ve Senetler',
  bankafisi: 'Banka Fişleri',
};

/**
 * Returns the columns that say where a balance comes from: invoices, slips, cheques and so on, and what is still
 * pending.
 */
function sourceColumns(rows: Row[]): Row {
  // Adds up as plain numbers and formats once at the end. With no matching rows the result is a
  // formatted 0.
  const sum = (name: string, isCounted: (row: Row) => boolean) =>
    decimal(rows.reduce((total, row) => (isCounted(row) ? total + Number(row[name]) : total), 0));
  const isPending = (kind: string) => (row: Row) => row.bekleyen === kind;
  // Each source gives two columns, one for debit and one for credit. They count only bookings that
  // aren't pending, so a pending dispatch note appears in its own columns and not a second time
  // under its source. Orders share a single column, which holds debit and credit as one text with
  // a comma between them.
  return {
    ...Object.fromEntries(
      Object.entries(bookingSources).flatMap(([origin, tip]) =>
        ['borc', 'alacak'].map(side => [
          `${side}_${origin}_bilgi`,
          sum(side, row => row.tip === tip && !row.bekleyen),
        ]),
      ),
    ),
    borcservisformu: decimal(0),
    borc_irsaliye_bilgi: sum('borc', isPending('IRS')),
    alacak_irsaliye_bilgi: sum('alacak', isPending('IRS')),
    teslimolmamissiparis_bilgi: `${sum('borc', isPending('SIP'))},${sum('alacak', isPending('SIP'))}`,
  };
}

/** Returns all accounts with their balance, main address and first photo. */
function listAccounts(args: Row, ctx: CallContext): Row[] {
  // These balances follow the request, for example without dispatch notes if it excludes them.
  const sums = accountBalances(ctx, args);
  // The whole ledger is grouped, not just the counted bookings, because sourceColumns also needs
  // pending orders and dispatch notes. Grouping once spares a search through the ledger for each
  // account.
  const byAccount = Map.groupBy(ctx.ledger('cari'), row => row._key_scf_carikart);
  return ctx.db.table('scf_carikart').map(account => {
    const balance = sums.get(account._key) ?? 0;
    const address = mainAddress(account);
    // Accounts without an address get empty texts here, so the columns exist in each row.
    const { ilce = '', ceptel = '', telefon1 = '' } = address;
    // Later entries win over the fields of the stored account. `ilgili` is the name on the address
    // book card of the first contact person. `aws_url` is added only if there is a photo;
    // otherwise the row gets no such field from here.
    return {
      ...account,
      ilgili: ctx.db.find(account.m_yetkililer?.[0]?._key_sis_rehber_karti)?.adsoyad ?? '',
      ...balanceColumns(balance),
      ilce,
      ceptel,
      telefon1,
      sehir: cityOf(ctx.db, address),
      ...sourceColumns(byAccount.get(account._key) ?? []),
      ...(firstPhotoUrl(ctx.db, account._key) && { aws_url: firstPhotoUrl(ctx.db, account._key) }),
    };
  });
}

/** Returns the address of a record's first photo; "" if it has none. */
export const firstPhotoUrl = (db: Db, key: bigint): string =>
  db
    .table('sis_kayit_fotografi')
    .filter(photo => photo._key_kayit === key)
    .sort((a, b) => a.order_id - b.order_id)[0]?.aws_url ?? '';

/** Returns the movements of one account or group of companies, or of all, each with the balance after it. */
function listMovements(args: Row, ctx: CallContext): Row[] {
  // An account key or group key that isn't given switches its filter off. If both are given, a
  // booking must fit both.
  const wanted = keyOf(args.params?._key);
  const group = keyOf(args.params?._key_scf_cari_grupsirket);
  // A booking carries only the key of its account, so the group is looked up on the card.
  const inGroup = (key: unknown) => ctx.db.find(key)?._key_scf_cari_grupsirket === group;
  const rows = countedBookings(ctx, args)
    .filter(row => !wanted || row._key_scf_carikart === wanted)
    .filter(row => !group || inGroup(row._key_scf_carikart));
  // The rows must be filtered before this call, so that the running balance is that of the chosen
  // accounts alone.
  return withRunningBalance(rows, args, ctx.db);
}

/**
 * Moves the person's own columns (`m_adsoyad` …) from an account's line into the address book, in a new card if there
 * is none yet.
 */
function storeContactPerson(line: Row, db: Db) {
  // Collected before the fields are deleted from the line, since both the new values and the
  // deletion work from this list.
  const typed = Object.entries(line).filter(([name]) => name.startsWith('m_'));
  const card = db.find(line._key_sis_rehber_karti);
  // Drops the prefix: `m_adsoyad` on the line is `adsoyad` on the card.
  const values = Object.fromEntries(typed.map(([name, value]) => [name.slice(2), value]));
  // The person's data is kept on the card alone. Were it left on the line too, the two copies
  // could drift apart.
  for (const [name] of typed) delete line[name];
  // An existing card is changed in place, so the change shows wherever that card is read. A new
  // card starts with defaults, which the typed values may override, and its key is put on the line
  // so that the next storing finds it.
  if (card) Object.assign(card, values);
  else
    line._key_sis_rehber_karti = db.add('sis_rehber_karti', { kayitturu: 'Y', durum: 'A', ...values })._key;
}

/** Returns a slip's debit and credit in lira. */
const slipTotals = (slip: Row) => {
  // Sums the `yerel` amounts, which are in lira; `borc` and `alacak` on a line may be in another
  // currency. A missing amount counts as 0.
  const sum = (name: string) =>
    slip.m_kalemler.reduce((total: number, line: Row) => total + Number(line[name] || 0), 0);
  return { borc: decimal(sum('yerelborc')), alacak: decimal(sum('yerelalacak')) };
};

/** The form of an account, which prospects have, too. */
const accountTemplate: FormTemplate = [
  'scf_carikart',
  {
    Genel: `*carikartkodu# *unvan carikayitturu tckimlikno verginumarasi _key_sis_vergidairesi _key_sis_sube potansiyel
          _key_scf_satiselemani _key_sis_seviyekodu _key_sis_doviz _key_scf_odeme_plani eposta kisaaciklama vadekontrolu
          risklimiti uyarinotu durum ~acikrizaformuonayi`,
    'm_adresler:scf_carikart_adresleri Adresler': `adresadi adrestipi adres1 adres2 ilce _key_sis_ulkeler _key_sis_sehirler
          postakodu telefon1 telefon2 ceptel fax _key_dag_bolge koordinat ~ulkeno ~yabanciuyrukl`,
    'm_yetkililer:scf_carikart_yetkili Yetkililer': '*m_adsoyad m_gorev m_ceptelno m_eposta note',
    'm_bankahesaplari:scf_carikart_bankahesabi Banka Hesapları':
      '_key_sis_banka subeadi hesapno iban _key_sis_doviz',
  },
];

/**
 * Describes the area to the core. Slips are completed in `beforeStoring`, `ledgers` turns their
 * lines into bookings, and the lists, methods and reports compute balances from those bookings, so
 * no balance is stored on an account.
 */
export const area: Area = {
  dependsOn: ['system'],
  lists: {
    dag1300: 'dag_bolge',
    scf1110: 'scf_carikart_hareket',
    scf1130: 'scf_carikart_adresleri',
    scf1200: 'scf_carikart_yetkili',
  },
  rights: `
    dag dag1300*
    scf scf1100*:05,07,12 scf1110* scf1300*:02.00-09,05 scf1700* scf9000:9005a,9014b
    gen.scf scf1100:01-03,05-06 scf1130*
  `,
  reports: accountReports,
  seed: seedAccounts,
  tables: ['scf_carikart_adresleri'],
  computedLists: {
    scf_carikart_listele: listAccounts,
    // Prospects are stored as accounts, so this is the account list reduced to those marked 'E'.
    // With `_carilerigoster` set to 'True' it is the full list.
    miy_potansiyel_listele: (args, ctx) =>
      listAccounts(args, ctx).filter(
        row => row.potansiyel === 'E' || args.params?._carilerigoster === 'True',
      ),
    // Addresses are stored inside their account, so the list gathers them and adds the account's
    // key and name to each. Every account needs an `m_adresler` array, even an empty one, as it is
    // read directly here.
    scf_carikart_adresleri_listele: (_, { db }) =>
      db.table('scf_carikart').flatMap(account =>
        account.m_adresler.map((address: Row) => ({
          ...address,
          _key_scf_carikart: account._key,
          carikartunvani: account.unvan,
          bakiye: decimal(0),
          sehir: cityOf(db, address),
        })),
      ),
    // The card is spread first and the line second, so that `_key` is that of the line and not
    // that of the address book card.
    scf_carikart_yetkili_listele: (_, { db }) =>
      db.table('scf_carikart').flatMap(account =>
        account.m_yetkililer.map((line: Row) => ({
          ...db.find(line._key_sis_rehber_karti),
          ...line,
          _key_scf_carikart: account._key,
        })),
      ),
    scf_carikart_hareket_listele: listMovements,
    // `map` makes new rows, so neither the added totals nor the sorting touch the stored table.
    scf_carihesap_fisi_listele: (_, { db }) =>
      db
        .table('scf_carihesap_fisi')
        .map((slip): Row => ({ ...slip, ...slipTotals(slip), turuack: slipKinds[slip.turu] ?? slip.turu }))
        .sort(newestFirst),
    scf_cari_grupsirket_listele(args, ctx) {
      // Computed once for all groups, with the filters of the request.
      const sums = accountBalances(ctx, args);
      return ctx.db.table('scf_cari_grupsirket').map(group => {
        const members = ctx.db
          .table('scf_carikart')
          .filter(row => row._key_scf_cari_grupsirket === group._key);
        // Debts and credits within a group offset each other: members with 150 and -40 give 110. A
        // member without bookings adds 0.
        const balance = members.reduce((total, row) => total + (sums.get(row._key) ?? 0), 0);
        return { ...group, ...balanceColumns(balance) };
      });
    },
  },
  methods: {
    scf_carikart_hesapdurumu_getir({ key }, ctx) {
      const account = ctx.db.find(key);
      if (!account) throw failure('Cari kart bulunamadı.');
      // Takes all bookings of the account, pending ones too, because the result shows those
      // separately.
      const rows = ctx.ledger('cari').filter(row => row._key_scf_carikart === account._key);
      // Without `waiting` this matches rows whose `bekleyen` is undefined, as in the bookings made
      // from slips below. With 'IRS' or 'SIP' it sums the dispatch notes or orders.
      const sum = (name: string, waiting?: string) =>
        rows.filter(row => row.bekleyen === waiting).reduce((total, row) => total + Number(row[name]), 0);
      // Contains neither dispatch notes nor orders. It can therefore differ from the balance in
      // the account list, which counts dispatch notes unless told otherwise.
      const balance = sum('borc') - sum('alacak');
      const limit = Number(account.risklimiti);
      // A limit of 0 leaves the remaining limit at 0 instead of turning it negative. With a limit
      // of 1000 and a balance of 300, 700 remain. The last movement is the latest date among all
      // the bookings, pending ones included, or '' if there are none.
      return {
        result: {
          _key: account._key,
          _key_sis_sube: account._key_sis_sube,
          toplamborc: decimal(sum('borc')),
          toplamalacak: decimal(sum('alacak')),
          ...balanceColumns(balance),
          irsaliyebakiye: decimal(sum('borc', 'IRS') - sum('alacak', 'IRS')),
          siparisbakiye: decimal(sum('borc', 'SIP') - sum('alacak', 'SIP')),
          risklimiti: decimal(limit),
          kalanlimit: decimal(limit && limit - balance),
          sonhareket:
            rows
              .map(row => row.tarih)
              .sort()
              .at(-1) ?? '',
        },
      };
    },
    [names.cariVadeBakiye]({ key, params }, ctx) {
      // Without a branch in the request, bookings of all branches count.
      const branch = keyOf(params?._key_sis_sube);
      // countedBookings expects the parameters inside an object, as in a list request, so they are
      // wrapped again.
      const rows = countedBookings(ctx, { params }).filter(
        row => row._key_scf_carikart === keyOf(key) && (!branch || row._key_sis_sube === branch),
      );
      // Bookings due today aren't overdue yet. Without a due date the booking's own date decides.
      const due = rows
        .filter(row => (row.vade || row.tarih) < ctx.today())
        .reduce((sum, row) => sum + debitMinusCredit(row), 0);
      const all = rows.reduce((sum, row) => sum + debitMinusCredit(row), 0);
      // The overdue amount never falls below 0: if overdue credits exceed debits by 50, it is 0.
      // The total balance keeps its sign. The result is a list with a single row.
      return { result: [{ vadesigecentutar: decimal(Math.max(0, due)), bakiye: decimal(all) }] };
    },
    [names.mukellef]({ numara, tur }, { db }) {
      // Every number of the right length is registered; those ending in 9 belong to closed businesses.
      const known = String(numara ?? '').length === (tur === 'vkn' ? 10 : 11);
      // City and tax office are taken by position, so the tables need at least nine cities and one
      // tax office. Their keys go into the answer together with the names, so both refer to
      // records that exist here.
      const city = db.table('sis_sehirler')[8]!;
      const office = db.table('sis_vergidairesi')[0]!;
      // A number of the wrong length is an ordinary answer with `success: false`, not an error.
      // For 'vkn' the answer has only a title, which includes the last three digits of the number;
      // otherwise it has the parts of a person's name as well.
      return {
        result: {
          __data: known
            ? {
                success: true,
                FaalTerkBilgisi: /9$/.test(numara) ? 'Terk' : 'Faal',
                ...(tur === 'vkn'
                  ? { Unvan: `Söğütpınarı ${numara.slice(-3)} Ticaret Ltd. Şti.` }
                  : { Unvan: 'Şirin Çınarsezen', Adi: 'Şirin', Soyadi: 'Çınarsezen', BabaAdi: 'Ömer' }),
                MahalleSemt: 'Ihlamur Mah.',
                CaddeSokak: 'Gülbükmez Sok.',
                KapiNO: '12',
                DaireNO: '3',
                IlceAdi: 'Üsküdar',
                _key_sis_sehir: city._key,
                SehirAdi: city.sehiradi,
                _key_sis_vergidairesi: office._key,
                VergiDairesi: office.aciklama,
              }
            : { success: false },
        },
      };
    },
    [names.iletiOnayi](args, { login }) {
      // The fields may arrive in `kart`, in `params` or directly in the arguments; the first of
      // these that exists is used alone.
      const { ceptel, verificationCode, requestId, verify } = args.kart ?? args.params ?? args;
      if (!verify) {
        // Accepts only +90 followed by exactly ten digits, without spaces.
        if (!/^\+90\d{10}$/.test(String(ceptel))) throw failure('Cep telefonu numarası geçersiz.');
        // The number grows with the entries in the login's state: 1000 if it is empty, 1001 after
        // one entry. Storing the phone number under the new id raises the size, so the next
        // request gets another id as long as no entry is removed.
        const id = String(1000 + login.state.size);
        login.state.set(`iys${id}`, ceptel);
        return { result: { requestId: id } };
      }
      // The second step succeeds only if this same login made the request before, since the ids
      // are kept in its state, and if the code is the expected one. A wrong code gives `succeeded:
      // false` and leaves the entry in place, so the user can try again.
      return {
        result: { succeeded: login.state.has(`iys${requestId}`) && String(verificationCode) === '123456' },
      };
    },
    sis_sistem_zamani_getir: (_, { now, today }) => ({ result: `${today()} ${timeOf(now())}` }),
  },
  beforeStoring: {
    scf_carikart(row, { db }, old) {
      if (!row.carikartkodu) throw refusal('Cari kart kodu boş olamaz.');
      if (!row.unvan) throw refusal('Ünvan boş olamaz.');
      // `old` is left out of the search, so that an account can be changed and keep its code. The
      // comparison is by identity and thus relies on `old` being the very object in the table.
      if (db.table('scf_carikart').some(other => other !== old && other.carikartkodu === row.carikartkodu))
        throw refusal(`${row.carikartkodu} kodlu cari kart zaten var.`);
      // Comes after all checks because it writes to the address book at once. Done earlier, it
      // would leave cards behind for an account that is then refused.
      for (const line of row.m_yetkililer ?? []) storeContactPerson(line, db);
    },
    scf_carihesap_fisi(row, _, old) {
      // What counts is the stored state, not the incoming one, so a change that sets the lock
      // itself still goes through.
      if (old?.kilitli === 't') throw refusal('Belge kilitlenmiştir. Değiştirilemez!');
      // Totals and bookings are both built from the lines, so a slip without any would have no
      // effect on a balance.
      if (!row.m_kalemler?.length) throw refusal('Fişin kalemi yok.');
      // Fills in the lira amounts that the ledger and slipTotals read. An amount already given
      // stays, even if it differs from the product; a missing or zero one is computed. 100 at a
      // rate of 32.5 becomes 3250, and a missing or zero rate counts as 1.
      for (const line of row.m_kalemler)
        for (const name of ['borc', 'alacak'])
          if (!Number(line[`yerel${name}`]))
            line[`yerel${name}`] = decimal(Number(line[name] || 0) * (Number(line.dovizkuru) || 1));
    },
  },
  ledgers: {
    // Each line of a slip becomes one booking, because every line can name another account. `_key`
    // is that of the line, while the slip's key is in the two fields after it. Amounts are the
    // lira ones, so balances add up across currencies. `bekleyen` isn't set, so these bookings
    // always count as settled. A line without its own description or due date takes the slip's
    // description or date.
    cari: db =>
      db.table('scf_carihesap_fisi').flatMap(slip =>
        slip.m_kalemler.map((line: Row) => ({
          _key: line._key,
          _key_fiskalemi: slip._key,
          _key_carihesap_fisi: slip._key,
          _key_scf_carikart: line._key_scf_carikart,
          _key_sis_sube: slip._key_sis_sube,
          _key_sis_doviz: line._key_sis_doviz,
          _key_sis_ust_islem_turu: slip._key_sis_ust_islem_turu,
          tip: 'CARIFIS',
          turu: slip.turu,
          turuack: slipKinds[slip.turu] ?? slip.turu,
          tarih: slip.tarih,
          saat: slip.saat,
          fisno: slip.fisno,
          belgeno: slip.belgeno,
          aciklama: line.aciklama || slip.aciklama,
          borc: line.yerelborc || decimal(0),
          alacak: line.yerelalacak || decimal(0),
          vade: line.vade || slip.tarih,
        })),
      ),
  },
  forms: {
    scf1101: accountTemplate,
    miy1001: accountTemplate,
    scf1140: [
      'param',
      {
        'Hesap Durumu': `_key _key_sis_sube toplamborc toplamalacak bakiye ba irsaliyebakiye siparisbakiye risklimiti kalanlimit sonhareket`,
      },
    ],
    scf1301: [
      'scf_carihesap_fisi',
      {
        Genel: `!turu fisno# belgeno *tarih saat _key_sis_sube _key_sis_ust_islem_turu _key_sis_seviyekodu _key_prj_proje
          aciklama kilitli`,
        'm_kalemler:scf_carihesap_fisi_kalemi Kalemler': `*_key_scf_carikart _key_sis_doviz dovizkuru borc alacak
          yerelborc yerelalacak ~_key_sis_doviz_raporlama ~raporlamadovizkuru kurfarkiborc kurfarkialacak _key_bcs_bankahesabi _key_scf_banka_odeme_plani vade _key_scf_satiselemani
          _key_prj_proje _key_sis_ozelkod aciklama`,
      },
    ],
    scf1701: ['scf_cari_grupsirket', { Genel: '*grupsirketkodu *grupsirketadi grupsirketaciklama durum' }],
  },
  lookups: `
    scf_cari_grupsirket      Grup Şirketi          grupsirketkodu grupsirketadi
    scf_banka_odeme_plani    Banka Ödeme Planı     kodu aciklama
  `,
  columnTitles: `
    scf_carihesap_fisi.turu  Fiş Türü            ${Object.entries(slipKinds)
      .map(([kind, title]) => `${kind}=${title}`)
      .join('|')}
    scf_carikart.carikayitturu  Kayıt Türü       SHS=Şahıs|KRLS=Kuruluş
    scf_carikart.potansiyel     Potansiyel       H=Hayır|E=Evet
    scf_carikart.efatura        E-Fatura         f=Hayır|t=Evet
    scf_carikart.durum          Durum            A=Aktif|P=Pasif
    param._key           Cari Kart               lookup:scf_carikart
    tckimlikno           TC Kimlik No            tckimliknotnb
    verginumarasi        Vergi Numarası          verginumarasitnb
    vadekontrolu         Vade Kontrolü           H=Yapma|U=Uyar|E=Engelle
    kisaaciklama         Kısa Açıklama
    uyarinotu            Uyarı Notu              note
    risklimiti           Risk Limiti
    ilgili               İlgili Kişi
    sehir                Şehir
    ilce                 İlçe
    adresadi             Adres Adı
    adrestipi            Adres Tipi              F=Fatura|S=Sevk|D=Diğer
    adres1               Adres 1
    adres2               Adres 2
    postakodu            Posta Kodu
    telefon1             Telefon 1               telefon
    telefon2             Telefon 2               telefon
    ceptel               Cep Telefonu            telefon
    ceptelno             Cep Telefonu            telefon
    fax                  Faks
    koordinat            Konum                   coordinate
    hesapno              Hesap No
    iban                 IBAN
    borc                 Borç
    alacak               Alacak
    yerelborc            Yerel Borç
    yerelalacak          Yerel Alacak
    kurfarkiborc         Kur Farkı Borç
    kurfarkialacak       Kur Farkı Alacak
    vade                 Vade                    date
    toplamborc           Toplam Borç
    toplamalacak         Toplam Alacak
    irsaliyebakiye       Faturalanmamış İrsaliyeler
    siparisbakiye        Teslim Edilmemiş Siparişler
    ${Object.entries({ ...sourceTitles, irsaliye: 'İrsaliyeler' })
      .flatMap(([name, title]) => [
        `borc_${name}_bilgi   ${title}, Borç`,
        `alacak_${name}_bilgi   ${title}, Alacak`,
      ])
      .join('\n    ')}
    borcservisformu      Servis Formları, Borç
    teslimolmamissiparis_bilgi Teslim Edilmemiş Siparişler
    aktiffirsatsayisi    Açık Fırsatlar      numeric:0
    efatura              E-Fatura
    kalanlimit           Kalan Limit
    sonhareket           Son Hareket             date
    grupsirketkodu       Grup Kodu
    grupsirketadi        Grup Adı
    grupsirketaciklama   Açıklama
  `,
};
