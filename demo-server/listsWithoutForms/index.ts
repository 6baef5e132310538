/** Lists that users can only read: parcels, imports and exports, depreciation, bookings of services. */
import { type Area, decimal, type Row } from '../core.ts';
import { itemInTurn } from '../inventedNames.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

/**
 * Says which table each of these lists shows and fills the tables with sample rows. There are no
 * forms here from which `registerLists` could derive a list, so the codes stand in `lists`. The
 * customer accounts must exist before `seed` runs, because rows of four tables take a key or a
 * name from them. Dates count from `db.day`, so the samples keep their distance from it.
 */
export const area: Area = {
  lists: {
    dmr1100: 'dmr_amortisman',
    ith1000: 'ith_kart',
    krg1000: 'krg_firma',
    krg1100: 'krg_gonderifisi',
    rez1100: 'rez_rezervasyonfisi',
  },
  rights: `
    dmr dmr1100*
    ith ith1000*
    krg krg1000* krg1100*
    rez rez1100*
  `,
  seed(db) {
    // Must not be empty: `itemInTurn` would then return undefined, and reading `_key` of it
    // throws.
    const accounts = db.table('scf_carikart');
    // Added before the parcels, which refer to these rows by key.
    const firms = addRowsFromText(
      db,
      'krg_firma',
      'kodu aciklama',
      'HIZLI Ilgın Kargo|SAHIL Sahil Kargo|KAPI Kapıda Kargo',
      {
        koodemeplaniack: 'Kapıda nakit',
        kapidaodemefiyati: decimal(45),
        _key_scf_carikart: itemInTurn(accounts, 7)._key,
      },
    );
    // Adds eight rows, with `i` from 0 to 7. The row's own values come last, so a parcel's `durum`
    // replaces the "A".
    const many = (table: string, row: (i: number) => Row) => {
      for (let i = 0; i < 8; i++) db.add(table, { durum: 'A', ...row(i) });
    };
    // `durum` takes one letter per row, so the text must be as long as the loop in `many`. Rows 0,
    // 3 and 6 cost 45 on delivery, the others 0.
    many('krg_gonderifisi', i => ({
      fisno: `KG${String(i + 1).padStart(6, '0')}`,
      tarih: db.day(-i),
      durum: 'HGGUGUGX'[i],
      turu: 'Gönderi',
      odemesekli: i % 2 ? 'Alıcı Ödemeli' : 'Gönderici Ödemeli',
      _key_scf_carikart: itemInTurn(accounts, i + 1)._key,
      _key_krg_firma: itemInTurn(firms, i)._key,
      kapidaodemefiyati: decimal(i % 3 ? 0 : 45),
    }));
    // Even rows are imports (`ITH-1`, type 1), odd ones exports (`IHR-2`, type 2). The account's
    // name is stored as text, not joined by key.
    many('ith_kart', i => ({
      turu: i % 2 ? 2 : 1,
      kodu: `${i % 2 ? 'IHR' : 'ITH'}-${i + 1}`,
      gcgbtarihi: db.day(-20 - i),
      carihesap_unvan: itemInTurn(accounts, i + 5).unvan,
      aciklama: i % 2 ? 'İhracat dosyası' : 'İthalat dosyası',
      baglifaturalar: '',
    }));
    many('dmr_amortisman', i => ({
      demirbaskodu: `DMR-${i + 1}`,
      demirbasadi: itemInTurn(['Kamyonet', 'Raf Sistemi', 'Bilgisayar', 'Klima'], i),
      amortismanzamani: 'Yıl Sonu',
      tarih: db.day(-30 * i),
      yontem: 'Normal',
    }));
    // Booked today or earlier for tomorrow or later, for one to four people.
    many('rez_rezervasyonfisi', i => ({
      fisno: `HR${String(i + 1).padStart(5, '0')}`,
      _key_scf_carikart: itemInTurn(accounts, i + 2)._key,
      kisisayisi: 1 + (i % 4),
      kayittarihi: db.day(-i),
      tarih: db.day(i + 1),
    }));
  },
  columnTitles: `
    odemesekli           Ödeme Şekli
    kapidaodemefiyati    Kapıda Ödeme Ücreti
    gcgbtarihi           Gümrük Beyannamesi Tarihi
    carihesap_unvan      Cari Ünvanı
    baglifaturalar       Bağlı Faturalar
    demirbaskodu         Demirbaş Kodu
    demirbasadi          Demirbaş Adı
    amortismanzamani     Amortisman Zamanı
    yontem               Yöntem
    kisisayisi           Kişi Sayısı         numeric:0
    kayittarihi          Kayıt Tarihi        date
  `,
  joinedColumns: { kargofirmasiaciklama: ['_key_krg_firma.aciklama'], unvan: ['_key_scf_carikart.unvan'] },
};
