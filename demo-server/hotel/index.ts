/** A hotel of fifty rooms: who lives where, who comes, and what state the rooms are in. */
import type { Area, Db, Row } from '../core.ts';
import { seedHouse, stayIn, text } from './house.ts';

const isRoom = (row: Row) => 'odadurum' in row && 'odano' in row;
const isStay = (row: Row) => 'rezno' in row && Array.isArray(row.m_misafirler);
const names = (stay: Row | undefined): string =>
  (stay?.m_misafirler ?? []).map((guest: Row) => `${guest.adi} ${guest.soyadi}`).join(', ');
const ofStay = (read: (stay: Row, db: Db) => unknown) => (row: Row, db: Db) => {
  const stay = isStay(row) ? row : db.find(row._key_ote_rezervasyonkarti);
  return stay && isStay(stay) ? read(stay, db) : undefined;
};

export const area: Area = {
  seed: seedHouse,
  joins: {
    odatipi: ['_key_ote_oda_tipi.tipkodu'],
    otelblok: ['_key_ote_otel_blok.adi'],
    odamanzara: ['_key_ote_oda_manzara.adi'],
    odano: ['_key_ote_oda.odano', ofStay((stay, db) => text(db.find(stay._key_ote_oda), 'odano'))],
    bosdolu: [(row, db) => (isRoom(row) ? (stayIn(db, row) ? 'D' : 'B') : undefined)],
    misafiradisoyadi: [
      '_key_ote_misafirkarti.adisoyadi',
      (row, db) => (isRoom(row) ? names(stayIn(db, row)) : undefined),
      ofStay(names),
    ],
    misafiradsoyadlari: [ofStay(names)],
    misafirsoyadiadi: [ofStay(names)],
    rezdurumu: [ofStay(stay => stay.durum)],
    uyrukadikisa: [ofStay((stay, db) => text(db.find(stay._key_sis_uyruk), 'uyrukkodu'))],
    kisicocukbebek: [
      ofStay(
        stay =>
          `${stay.kisisayisi}+${stay.ucretlicocuksayisi + stay.ucretsizcocuksayisi}+${stay.bebeksayisi}`,
      ),
    ],
    kontratdovizadi: [
      (row, db) => {
        if (isRoom(row)) return text(db.find(stayIn(db, row)?._key_sis_doviz), 'adi');
        return 'odemesekli' in row ? text(db.find(row._key_sis_doviz), 'adi') : undefined;
      },
    ],
    acentaadi: ['_key_ote_acenta.adi'],
    acentakodu: ['_key_ote_acenta.kodu'],
    baglicarikodu: [
      (row, db) => ('odemesekli' in row ? text(db.find(row._key_scf_carikart), 'carikartkodu') : undefined),
    ],
  },
  words: `
    odano                 Oda No
    odatipi               Oda Tipi
    odadurum              Oda Durumu            T=Temiz|K=Kirli|M=Kontrole Hazır|A=Arızalı|R=Rahatsız Etmeyin
    bosdolu               Dolu/Boş              B=Boş|D=Dolu|L=Blokeli
    odamanzara            Manzara
    otelblok              Blok
    yataktipi             Yatak Tipi
    misafiradisoyadi      Misafir
    tipkodu               Tip Kodu
    pansiyonkodu          Pansiyon Kodu
    ozellikkodu           Özellik Kodu
    kdvorani              KDV Oranı             numeric:0
    hizmetkodu            Hizmet Kodu
    gorevi                Görevi
    kartno                Kart No
    kontratno             Kontrat No
    acentaadi             Acente
    acentakodu            Acente Kodu
    kontratdovizadi       Kontrat Dövizi
    odemesekli            Ödeme Şekli
    baslangictarihi       Başlangıç Tarihi
    bitistarihi           Bitiş Tarihi
    rezdurumu             Rezervasyon Durumu
    notlar                Notlar
  `,
};
