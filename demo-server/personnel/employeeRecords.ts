/** Invents relatives, tracking records, court files and single payments of employees. */
import { type Db, decimal, type Row } from '../core.ts';
import { identityNumber, itemInTurn } from '../inventedNames.ts';
import { firstNameFor } from './employees.ts';

/** Stores the relatives, tracking records, court files and single payments of these employees. */
export function seedEmployeeRecords(db: Db, people: Row[]): void {
  const [extras, deductions, aids] = [
    'per_ekkazanc_kartlari',
    'per_kesinti_kalemi',
    'per_sosyalyardim_kalemi',
  ].map(name => db.table(name));
  for (const [i, { _key: _key_per_personel, ...own }] of people.entries()) {
    const of = { _key_per_personel, sicilno: own.sicilno };
    const year = db.day().slice(0, 4);
    const addRelative = (yakinlikderecesi: string, cinsiyet: string, age: number) => {
      const isChild = yakinlikderecesi === '2';
      db.add('per_personel_yakini', {
        ...of,
        adisoyadi: `${firstNameFor(cinsiyet, i + age)} ${own.adisoyadi.split(' ').at(-1)}`,
        yakinlikderecesi,
        cinsiyet,
        tckimlikno: identityNumber(i * 3 + age),
        dogumtarihi: db.day(-365 * age - i),
        cocukdurumu: isChild ? 'O' : '',
        agiuygulansin: isChild ? 'E' : 'H',
        agibaslangictarihi: isChild ? `${year}-01-01` : null,
        agibitistarihi: isChild ? `${year}-12-31` : null,
      });
    };
    if (own.medenihali === 'E') addRelative('1', own.cinsiyet === 'K' ? 'E' : 'K', 33);
    if (i % 3 === 1) addRelative('2', i % 2 ? 'K' : 'E', 4 + (i % 9));

    const addTrackingRecord = (durum: string, islemtarihi: string) =>
      db.add('per_izlemekayitlari', {
        ...of,
        durum,
        islemtarihi,
        gorevi: own.gorevi,
        _key_sis_sube: own._key_sis_sube,
        _key_sis_departman: own._key_sis_departman,
        aciklama: durum === 'G' ? 'İşe giriş' : 'Kendi isteğiyle',
      });
    addTrackingRecord('G', own.isebaslamatarihi);
    if (own.istenayrilmatarihi) addTrackingRecord('C', own.istenayrilmatarihi);

    if (i % 7 === 2)
      db.add('per_icra_dosyasi', {
        ...of,
        turu: i % 2 ? 'N' : 'I',
        dosyano: `${year}/${4100 + i * 17}`,
        islemtarihi: db.day(-40 - 9 * i),
        durum: i > 20 ? 'P' : 'A',
        toplamtutar: decimal(i % 2 ? 0 : 18000 + i * 900),
        aylikkesintitutari: decimal(3000 + i * 50),
        tahsiledilentutar: decimal(i % 2 ? 0 : 6000),
        nafakabitistarihi: i > 20 ? db.day(-10) : null,
        aciklama: '',
      });
    if (i % 3 === 0) {
      const turu = itemInTurn(['E', 'K', 'Y'], i / 3);
      const item = itemInTurn({ E: extras, K: deductions, Y: aids }[turu]!, i);
      db.add('per_ekodemekesinti', {
        ...of,
        turu,
        _key_per_odemekesinti: turu === 'E' ? item._key : 0,
        _key_per_kesinti: turu === 'K' ? item._key : 0,
        _key_per_sosyalyardim: turu === 'Y' ? item._key : 0,
        tarih: db.day(-2 * i),
        yil: db.day(-2 * i).slice(0, 4),
        tutar: decimal(1250 + 130 * i),
        birim: 'A',
        netbrut: 'N',
        aciklama: item.aciklama,
        islemaciklamasi: 'Aylık bordroya',
      });
    }
  }
}
