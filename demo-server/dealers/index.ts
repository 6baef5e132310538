/** Companies that run the ERP (members) with their servers, their dealers, and offers to them. */
import { type Area, type CallContext, decimal, type Row, refusal } from '../core.ts';
import { firmName, itemInTurn, taxNumber } from '../inventedNames.ts';
import { recordReport } from '../reports/standardReports.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

/** Returns the member with this code. Throws a refusal if there is none. */
const requireMember = (params: Row, { db }: CallContext): Row => {
  // The code must match exactly, including upper and lower case.
  const member = db.table('nuv_uye').find(row => row.uyekodu === params.uyekodu);
  if (!member) throw refusal('Üye bulunamadı.');
  return member;
};
/** Adds a line to the log of a member's server. */
const addLogEntry = (member: Row, ctx: CallContext, text: string) => {
  // The first eight characters of toTimeString are the local time, such as 14:05:09.
  const time = ctx.now().toTimeString().slice(0, 8);
  // Builds a new array with the entry at the end, where readLog looks for the latest lines. The
  // prefix is the same as in the seeded lines, and readLog needs its LOG to mark database lines.
  member.kayitlar = [...member.kayitlar, `200 LOG 000 ${ctx.today()} ${time} ${text}`];
};
/** Creates the method that starts or stops the servers of the given members and logs it. */
const setServerRunning =
  (running: boolean, text: string) =>
  ({ kart }: Row, ctx: CallContext) => {
    // Members are handled one after the other. A code without a member throws, so those after it
    // in the list are not touched.
    for (const uyekodu of kart.uyekodlari) {
      const member = requireMember({ uyekodu }, ctx);
      // Also used for the update, which passes true: a server that was stopped counts as running
      // afterwards.
      member.calisiyor = running;
      addLogEntry(member, ctx, text);
    }
    // For two members the message reads like 'uye001, uye003: Sunucu durduruldu.'
    return { msg: `${kart.uyekodlari.join(', ')}: ${text}.` };
  };
/** Creates the method that answers the last lines of a member's log. */
const readLog =
  (isDatabaseLog: boolean) =>
  ({ params }: Row, ctx: CallContext) => {
    // A negative start counts from the end: 20 gives the last twenty lines, oldest first. If the
    // log is shorter, all of it is returned.
    const lines: string[] = requireMember(params, ctx).kayitlar.slice(-params.satirsayisi);
    // Both logs come from the same lines. replace changes only the first match, so '200 LOG 000'
    // becomes '200 DBLOG 000' and a later LOG in the text stays.
    const sonuc = lines.map(line => (isDatabaseLog ? line.replace('LOG', 'DBLOG') : line)).join('\n');
    return { result: { durum: 'tamam', sonuc, mesaj: 'Kayıtlar getirildi.' } };
  };

export const area: Area = {
  lists: {
    nuv1000: 'nuv_uye',
    nuv1500: 'nuv_paket',
    nuv2250: 'nuv_teklif',
  },
  rights: 'gen.nuv nuv2250* nuv3100:01,03,05-06,09-10',
  reports: {
    nuv2251a: recordReport(
      'Teklif Fişi',
      'nuv2250',
      'teklifno',
      'tarih musteri_unvan musteri_vergino bayi_bilgi teklifturu durum tekliftutari_fark',
    ),
  },
  // Dealers come first because members and offers store their keys and names.
  seed(db) {
    const dealers = addRowsFromText(db, 'nuv_bayi', 'kodu unvan', 'KUZ Kuzey Bilişim|GNY Güney Yazılım');
    addRowsFromText(
      db,
      'nuv_paket',
      'kodu turu urunler adi',
      'TIC Temel ticari Ticari Paket|OTL Temel otel Otel Paketi|URT Ek uretim Üretim Eklentisi|EFT Ek efatura E-Fatura Kontörü',
    );
    for (let i = 0; i < 14; i++) {
      // Members with i = 0, 3, 6, 9 and 12 go to the second dealer, the other nine to the first.
      const dealer = itemInTurn(dealers, i % 3 ? 0 : 1);
      // The values follow from i, so they can be foretold: i = 4 and 9 give the stopped servers
      // uye005 and uye010. The log has sixty lines from yesterday, six an hour from 08:00 to
      // 17:50; || '00' is needed because the minute 0 would otherwise be written as one digit.
      // Entries that addLogEntry appends later therefore follow in order of time.
      const member = db.add('nuv_uye', {
        uyekodu: `uye${String(i + 1).padStart(3, '0')}`,
        firmaunvani: firmName(i + 20),
        turu: i % 4 ? 'Standart' : 'Kurumsal',
        kullanicisayisi_ticari: 3 + i,
        kullanicisayisi_mobil: 2 + (i % 5),
        otelsayisi: i % 6 ? 0 : 1,
        uyeliktarihi: `${db.day(-400 + 20 * i)} 10:15:00`,
        enterprisemi: i % 4 ? '' : 'E',
        _key_nuv_bayi: dealer._key,
        bayi: dealer.unvan,
        sonlogintarihi: db.day(-(i % 4)),
        sonloginsaati: `${10 + (i % 8)}:40:00`,
        sozlesmeno: `SZL-${2100 + i}`,
        sunucuadresi: `10.20.0.${i + 10}`,
        sunucuturu: i % 2 ? 'Bulut' : 'Yerel',
        calisiyor: i % 5 !== 4,
        kayitlar: Array.from(
          { length: 60 },
          (_, n) =>
            `200 LOG 000 ${db.day(-1)} ${String(8 + Math.floor(n / 6)).padStart(2, '0')}:${(n % 6) * 10 || '00'} Yedek alındı`,
        ),
      });
      // Only even i go on to an offer, which makes seven, numbered 5200 to 5212 in steps of two.
      if (i % 2) continue;
      // Names of the customer and the dealer are copied into the offer next to their keys, so a
      // later change of the member's name doesn't reach it. Of the even i, those divisible by four
      // are still waiting: 0, 4, 8 and 12.
      db.add('nuv_teklif', {
        teklifno: String(5200 + i),
        versiyonno: 1 + (i % 3),
        tarih: db.day(-i),
        tarih_ekleme: db.day(-i - 1),
        saat_ekleme: '11:20:00',
        musteri_unvan: member.firmaunvani,
        musteri_vergino: taxNumber(i + 900),
        musteri_email: `satinalma${i + 1}@yelduran.example`,
        _key_nuv_bayi: dealer._key,
        _key_nuv_uye: member._key,
        bayi_bilgi: dealer.unvan,
        durum: i % 4 ? 'Onaylandı' : 'Bekliyor',
        teklifturu: 'Yenileme',
        uyekodu: member.uyekodu,
        tekliftutari_fark: decimal(18000 + 750 * i),
      });
    }
  },
  methods: {
    nuv_sunucu_baslat: setServerRunning(true, 'Sunucu başlatıldı'),
    nuv_sunucu_durdur: setServerRunning(false, 'Sunucu durduruldu'),
    nuv_sunucu_guvenli_guncelle: setServerRunning(true, 'Sunucu güncellendi'),
    // Finds the member by key, unlike the server methods, which go by uyekodu. The date is stored
    // as it was sent, and a seeded member has none until this is called.
    nuv_guncelleme_tarihi_gir({ kart }, { db }) {
      const member = db.find(kart._key_nuv_uye);
      if (!member) throw refusal('Üye bulunamadı.');
      member.guncellemetarihi = kart.guncelleme_tarihi;
      return { msg: 'Güncelleme tarihi kaydedildi.' };
    },
    // The answer is a list without names, so callers can tell the values only by position: keep
    // their order and number. For a stopped server the places remain, with 0, 'Durduruldu' and an
    // empty running time.
    nuv_sunucu_durumu_getir({ params }, ctx) {
      const member = requireMember(params, ctx);
      const running = member.calisiyor;
      return {
        result: [
          'ticari, mobil',
          member.kullanicisayisi_ticari,
          4100,
          member.sunucuturu,
          '',
          running ? 2 : 0,
          running ? 'Çalışıyor' : 'Durduruldu',
          member.kullanicisayisi_mobil,
          member.otelsayisi,
          running ? '3 gün 4 saat' : '',
        ],
      };
    },
    nuv_sunucu_kayitlari_getir: readLog(false),
    nuv_veritabani_kayitlari_getir: readLog(true),
  },
  columnTitles: `
    uyekodu                 Üye Kodu
    firmaunvani             Firma Ünvanı
    kullanicisayisi_ticari  Masaüstü Kullanıcı     numeric:0
    kullanicisayisi_mobil   Mobil Kullanıcı        numeric:0
    otelsayisi              Otel Sayısı            numeric:0
    uyeliktarihi            Üyelik Tarihi
    bayi                    Bayi
    bayi_bilgi              Bayi
    sonlogintarihi          Son Giriş
    sonloginsaati           Son Giriş Saati
    teklifno                Teklif No
    versiyonno              Versiyon
    tarih_ekleme            Kayıt Tarihi
    saat_ekleme             Kayıt Saati
    musteri_unvan           Müşteri
    musteri_vergino         Vergi No
    teklifturu              Teklif Türü
    tekliftutari_fark       Teklif Tutarı          numeric
    enterprisemi            Kurumsal
    sunucuadresi            Sunucu Adresi
  `,
};
