/** Service forms about customers' devices: what is broken, what was done, which materials it took, who signed. */
import { type Area, type CallContext, type Row, refusal } from '../core.ts';
import { big, toDecimal } from '../documents/amounts.ts';
import { keyOf } from '../json.ts';
import { listReport, recordReport } from '../reports/standardReports.ts';
import { createTemplate } from '../screenTemplates.ts';
import { openFormMethods } from './openServiceForms.ts';
import { seedService } from './seedService.ts';

/**
 * The text of this constant ties the area together: it is the table in the template and in
 * `tables`, the start of the key of the computed list, and the key of the check in
 * `beforeStoring`. openServiceForms.ts has its own constant with the same text and builds the
 * names of its storing calls from it, so the two must change together.
 */
const FORM = 'shy_servisformu';
/**
 * This text is used twice: as the choices of the column `durum` and by `choiceText`, which turns
 * "K" into "Kapalı" for the list. The letters are also written out in code: the check before
 * storing tests and sets "K", and `setAccount` looks for forms with "A". A label can't contain
 * "|", because the text is split there.
 */
const STATES = 'A=Açık|R=Rezervasyon|K=Kapalı|İ=İptal';
/**
 * It has the same format as the states. A new form starts with "1". `choiceText` puts the key into
 * a text before it compares, so the number 2 and the text "2" both give "Acil".
 */
const URGENCIES = '1=Normal|2=Acil|0=Düşük';
/** Returns the text of a choice: "2" gives "Acil". "" if it is unknown. */
const choiceText = (choices: string, key: unknown) =>
  choices
    .split('|')
    .find(one => one.startsWith(`${key}=`))
    ?.slice(String(key).length + 1) ?? '';

/** Returns the names of the users with these keys: "12,7" gives "demo, satis". */
const userNames = (text: unknown, { db }: Pick<CallContext, 'db'>) =>
  String(text ?? '')
    .split(',')
    .map(key => db.find(key)?.kullaniciadi)
    .filter(Boolean)
    .join(', ');

/** Lookups of several users and of one. */
const severalUsers = { widgettype: 'mlookup', targetscreenid: 'sis3100', targetresultkey: 'kullaniciadi' };
/**
 * It shows another column of the user than `severalUsers` does. The fields that share it get
 * copies of its properties, so changing one field later leaves the others alone.
 */
const oneUser = { widgettype: 'lookup', targetscreenid: 'sis3100', targetresultkey: 'gercekadi' };
/** Fields of the form that differ from what their column gives. */
const fieldChanges: Record<string, Row> = {
  takipcikullanicikeys: severalUsers,
  ilgilikullanicikeys: severalUsers,
  teslimalanpersonel: oneUser,
  teslimedenpersonel: oneUser,
  adres1: { widgettype: 'lookup', targetscreenid: 'scf1130', targetresultkey: 'adres1' },
  serikeys: { widgettype: 'mlookup', targetscreenid: 'scf2400', targetresultkey: 'numarasi' },
  _key_scf_serilot: { targetscreenid: 'scf2400' },
  _key_scf_serilot_karsi: { targetscreenid: 'scf2400' },
};

/**
 * Both pages that use these columns name the same table, so a column added here appears for
 * complaints and for work done. Only the second page adds the time spent and its unit.
 */
const workColumns = '*_key_shy_soruncozumturu aciklama _key_sis_kullanici';
/**
 * Each key is the title of a page. Where a page shows lines, the list and its table stand before
 * the title, and a slash leads to a list inside a line: the variants belong to a material line.
 * The list names must match those in openServiceForms.ts, which reads them from the form.
 * `formForReply` works out `seribilgi` and the two totals of the last page for each reply,
 * whatever the form holds in them.
 */
const pages = {
  Genel: `fisno# *giristarihi *girissaati _key_scf_serilot !seribilgi _key_scf_carikart ilgilikisi ceptel adres1 adres2
    adres3 ilce _key_sis_sehirler telefon telefon1 telefon2 eposta fax *_key_shy_servisformu_tipi
    *_key_shy_servisformu_tipi_sureci _key_sis_departman oncelik garantikapsaminda bitistarihi belgeno aciklama
    teslimalanpersonel teslimedenpersonel takipcikullanicikeys ilgilikullanicikeys _key_sis_sube _key_sis_depo
    _key_sis_depo_kullanilan _key_prj_proje _key_scf_satiselemani _key_sis_ust_islem_turu irsaliye_cikis_fisturu
    _key_scf_serilot_karsi _key_scf_stokkart_karsi degerokuma1 degerokuma2 degerokuma3 degerokuma4 degerokuma5
    ~kilitli`,
  'm_sorunlar:shy_servisformu_soruncozum Bildirimler': workColumns,
  'm_yapilanislemler:shy_servisformu_soruncozum Yapılan İşlemler': `${workColumns} harcananzaman harcananzamanturu`,
  'm_malzemehizmet:shy_servisformu_malzemehizmet Malzeme ve Hizmetler': `kalemturu _key_kalemturu miktar
    _key_scf_kalem_birimleri birimfiyati _key_sis_doviz dovizkuru kdv !kdvtutari !tutari serikeys aciklama`,
  'm_malzemehizmet/m_varyantlar:shy_servisformu_malzemehizmet_varyant Varyantlar': 'miktar birimfiyati',
  'm_alinanhizmetler:shy_servisformu_alinanhizmet Alınan Hizmetler': `_key_scf_fatura _key_scf_fatura_kalemi
    _key_scf_hizmetkart aciklama tarih tutaralinan artieksi artieksiorani !tutarverilen`,
  'Alt Toplamlar': '!malzemetutari !hizmettutari',
};

/**
 * Both printed forms begin with these columns. The one for arrival adds the contact and the
 * description, the one for departure the end of the warranty and the net total.
 */
const formColumns = 'giristarihi cariunvan formtipi seribilgi garantikapsaminda durum';
/**
 * `seedService` reads rows that it doesn't create, such as accounts, stock cards and notes, so
 * they must exist before it runs. The computed list copies each row before it adds texts and
 * totals, which keeps them out of the table. Its `nettutar` adds the amounts of all material lines
 * and those of bought services that have a service card: materials of 100 and 50 and a bought
 * service of 30 give 180, but 150 if that service has no card.
 */
export const area: Area = {
  dependsOn: ['meetingNotes', 'documents', 'personnel'],
  lists: {
    shy1000: 'shy_servisformu',
    shy1900: 'shy_servisformu_tipi',
  },
  rights: 'shy shy1000*:06 shy1900* shy1910*',
  reports: {
    shy1000a: recordReport(
      'Servise Giriş Formu',
      'shy1000',
      'fisno',
      `${formColumns} ilgilikisi ceptel aciklama`,
    ),
    shy1000b: recordReport(
      'Servisten Çıkış Formu',
      'shy1000',
      'fisno',
      `${formColumns} bitistarihi nettutar`,
    ),
    shy1100a: listReport('Cari Servis Ekstresi', 'shy1000', 'giristarihi fisno formtipi durum nettutar', {
      chosenRecord: ['scf1100', 'carikartkodu', '_key_scf_carikart'],
    }),
    shy1100b: listReport('Seri-Lot Ekstresi', 'shy1000', 'giristarihi fisno cariunvan formtipi durum', {
      chosenRecord: ['scf2400', 'numarasi', '_key_scf_serilot'],
    }),
  },
  tables: [FORM, 'shy_servisformu_imza', 'shy_servisformu_tipi_sureci'],
  seed: seedService,
  parameters: {
    'shy.servisformu.irsaliyeturumalzemecikis': '1',
    'shy.servisformu.fisnumarasidegissin': 'E',
    'shy.servisformu.karsiseri': 'H',
    'shy.servisformu.surecnotugoster': 'E',
    'shy.degerokuma.degerlabel1': 'Kazan Basıncı',
    ...Object.fromEntries([2, 3, 4, 5].map(n => [`shy.degerokuma.degerlabel${n}`, ''])),
  },
  forms: {
    // A function is needed here, unlike for shy1911, because the finished template is changed
    // before it is returned.
    shy1001: ctx => {
      const made = createTemplate(ctx, [FORM, pages]);
      // The column is the part of `fieldname` after the dot. A column without an entry gives
      // undefined, which `Object.assign` ignores. An entry replaces just the properties it has, so
      // `_key_scf_serilot` gets another target screen and keeps the rest. All pages are gone
      // through, since `serikeys` is on the page of materials and not on the first one.
      for (const field of made.flatMap(page => page.alanlar as Row[]))
        Object.assign(field, fieldChanges[field.fieldname.split('.')[1]]);
      return made;
    },
    shy1911: ['shy_soruncozumturu', { Genel: '*turu *kodu# *aciklama durum' }],
  },
  columnTitles: `
    giristarihi        Giriş Tarihi
    girissaati         Giriş Saati
    shy_servisformu.bitistarihi  Garanti Bitişi
    garantikapsaminda  Garanti Kapsamında   f=Hayır|t=Evet
    seribilgi          Cihaz
    ilgilikisi         İlgili Kişi
    ilce               İlçe
    shy_servisformu.adres1       Adres
    adres2             Adres 2
    adres3             Adres 3
    fax                Faks
    shy_servisformu.ceptel       Cep Telefonu
    shy_servisformu.oncelik     Öncelik     ${URGENCIES}
    shy_servisformu.durum       Durum       ${STATES}
    shy_soruncozumturu.turu     Türü        S=Sorun|C=Çözüm
    _key_shy_servisformu_tipi_sureci    Süreç    combo
    teslimalanpersonel     Teslim Alan
    teslimedenpersonel     Teslim Eden
    takipcikullanicikeys   Takip Edenler
    ilgilikullanicikeys    İlgili Kullanıcılar
    irsaliye_cikis_fisturu     Malzeme Çıkış İrsaliyesi     1=Toptan Satış|2=Perakende Satış
    _key_sis_depo_kullanilan   Kullanılan Malzeme Deposu
    _key_scf_serilot           Seri No            lookup:scf_serilot
    _key_scf_serilot_karsi     Karşı Seri No      lookup:scf_serilot
    _key_scf_stokkart_karsi    Karşı Stok         lookup:scf_stokkart
    degerokuma         Değer Okuma
    malzemetutari      Malzeme Tutarı
    hizmettutari       Hizmet Tutarı
    serikeys           Seri Numaraları
    kdvtutari          KDV Tutarı
    birimfiyati        Birim Fiyatı
    shy_servisformu_soruncozum.harcananzamanturu   Zaman Türü   S=Saat|D=Dakika
    shy_servisformu_malzemehizmet.kalemturu               Türü                   MLZM=Malzeme|HZMT=Hizmet
    shy_servisformu_malzemehizmet._key_kalemturu          Malzeme ya da Hizmet   lookup:scf_stokkart
    shy_servisformu_malzemehizmet._key_scf_kalem_birimleri   Birim               combo
    _key_scf_fatura_kalemi   Fatura Kalemi   lookup:scf_fatura_kalemi
    tutaralinan        Alınan Tutar        numeric:2
    artieksi           Artı - Eksi       =Yok|+=Artı|-=Eksi
    artieksiorani      Artı - Eksi Oranı
    tutarverilen       Verilen Tutar       numeric:2
    formtipi           Form Tipi
    surecack           Süreç
    durum_txt          Durum
    oncelik_txt        Öncelik
    departmanadi       Departman
    nettutar           Net Tutar
    serinumarasi       Seri No
    garantikapsamindaack   Garanti
    ilgilikullanicilar     İlgili Kullanıcılar
  `,
  lookups: `
    scf_serilot                   Seri No             numarasi
    scf_fatura_kalemi             Fatura Kalemi       kartkodu kartaciklama
    shy_servisformu_tipi_sureci   Süreç               aciklama
  `,
  joinedColumns: {
    formtipi: ['_key_shy_servisformu_tipi.aciklama'],
    surecack: ['_key_shy_servisformu_tipi_sureci.aciklama'],
    serinumarasi: ['_key_scf_serilot.numarasi'],
    turu_txt: [
      row =>
        'turu' in row && /^[SC]$/.test(row.turu) && 'kodu' in row
          ? row.turu === 'S'
            ? 'Sorun'
            : 'Çözüm'
          : undefined,
    ],
  },
  computedLists: {
    // Newest first.
    [`${FORM}_listele`]: (_, ctx) =>
      ctx.db
        .table(FORM)
        .map(row => ({
          ...row,
          faturano: '',
          adresadi: ctx.db.find(row.adres1)?.adresadi ?? '',
          durum_txt: choiceText(STATES, row.durum),
          oncelik_txt: choiceText(URGENCIES, row.oncelik),
          garantikapsamindaack: row.garantikapsaminda === 't' ? 'Evet' : 'Hayır',
          ilgilikullanicilar: userNames(row.ilgilikullanicikeys, ctx),
          nettutar: toDecimal(
            [
              ...(row.m_malzemehizmet ?? []),
              ...(row.m_alinanhizmetler ?? []).filter((line: Row) => keyOf(line._key_scf_hizmetkart)),
            ].reduce((sum, line) => sum.plus(big(line.tutari ?? line.tutarverilen)), big(0)),
          ),
        }))
        .reverse(),
  },
  beforeStoring: {
    // The check may change `row` as well as refuse it. `old` is undefined for a new form. The step
    // and the type are both read from `row`, so it must hold both and not just what was changed.
    [FORM](row, { db }, old) {
      // The state before the change counts, not the new one. Otherwise the save that closes a form
      // would be refused itself. `saveForm` writes the material lines after its storing call, so a
      // refusal that comes out of that call leaves them as they were.
      if (old?.durum === 'K') throw refusal(`${old.fisno} numaralı servis formu kapatılmıştır.`);
      const process = db.find(row._key_shy_servisformu_tipi_sureci);
      // This has to come before the columns of the step are read, which would fail without a row.
      if (!process) throw refusal('Süreç seçilmelidir.');
      // The comparison is strict, so both keys must be of the same type: 5n and "5" would count as
      // different. "Montaj" belongs to the type KRL, for example, and is refused on a form of the
      // type ARZ. The test comes before the closing below, so a step of another type can't close
      // the form.
      if (process._key_shy_servisformu_tipi !== row._key_shy_servisformu_tipi)
        throw refusal('Süreç, formun tipine ait değil.');
      // The last step closes the form.
      if (process.kapanissureci === 't') row.durum = 'K';
      // The keys are kept as one text with commas, which `userNames` and `usersForReply` split
      // again. A list such as [12n, 7n] becomes "12,7" and an empty one "". A value that is
      // already text stays as it is.
      for (const name of ['takipcikullanicikeys', 'ilgilikullanicikeys'])
        if (Array.isArray(row[name])) row[name] = row[name].map(keyOf).join(',');
    },
    shy_servisformu_imza(row, { db }) {
      // Only the existence of the form is tested, not its state. The step "Geri Verildi" both asks
      // for a signature and closes the form, so a signature can belong to a form that is already
      // closed.
      if (!db.find(row._key_shy_servisformu)) throw refusal('Servis formu bulunamadı.');
      // The test is anchored, so the data must begin with these characters, without any prefix.
      // Missing data becomes the text "undefined" and is refused in the same way.
      if (!/^iVBOR/.test(String(row.data))) throw refusal('İmza okunamadı.');
    },
  },
  methods: {
    ...openFormMethods,
    // The steps of all types are returned, so the caller has to pick those of the form's type. The
    // rows are copied so that a change to the reply's columns doesn't reach the table.
    shy_servisformu_tipi_sureci_getir: (_, { db }) => ({
      result: db.table('shy_servisformu_tipi_sureci').map(row => ({ ...row })),
    }),
  },
};
