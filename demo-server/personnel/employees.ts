/** Invents the company's employees, and adds their names to lists. */
import { type Db, decimal, type Row } from '../core.ts';
import { identityNumber, itemInTurn, personName } from '../inventedNames.ts';
import { MINIMUM_WAGE } from './personnelDefinitions.ts';

const DUTIES = [
  'Müdür',
  'Satış Danışmanı',
  'Depo Sorumlusu',
  'Garson',
  'Resepsiyonist',
  'Muhasebeci',
  'Şoför',
];
const COUNT = 32;
const MEN = 'Oğuz İlker Ümit Ömer Kerem Tuğrul Mert Yiğit Cihan'.split(' ');
const WOMEN = 'Nilay Şule Çağla Işıl Güneş Şirin Iraz Özge Pınar Gökçe Ahu'.split(' ');
const firstName = (name: string) => name.split(' ')[0];
/** Returns an invented first name: a man's for "E", else a woman's. */
export const firstNameFor = (cinsiyet: string, i: number): string =>
  itemInTurn(cinsiyet === 'E' ? MEN : WOMEN, i);

/** Returns a day so many years ago, another one for each employee. */
const dayYearsAgo = (db: Db, years: number, i: number) => db.day(-365 * years - 11 * i);

/** Stores 32 employees and returns them. The first ones are the users of the app. */
export function seedEmployees(db: Db): Row[] {
  const [branches, departments, reasons, jobs, groups, shifts, extras, aids] = [
    'sis_sube',
    'sis_departman',
    'per_istenayrilmanedenleri',
    'per_iskur_meslekkodu',
    'per_izingrubu',
    'per_mesaigunleri',
    'per_ekkazanc_kartlari',
    'per_sosyalyardim_kalemi',
  ].map(name => db.table(name));
  const users = db.table('sis_kullanici');
  return Array.from({ length: COUNT }, (_, i) => {
    const user = users[i];
    const left = i % 9 === 6;
    const low = i % 5 === 3;
    const line = (turu: string, item: Row, tutar: number) => ({
      turu,
      _key_per_odemekesinti: turu === 'E' ? item._key : 0,
      _key_per_kesinti: 0,
      _key_per_sosyalyardim: turu === 'Y' ? item._key : 0,
      baslangictarihi: `${db.day().slice(0, 4)}-01-01`,
      bitistarihi: '2099-12-31',
      tutar: decimal(tutar),
      netbrut: turu === 'E' ? 'B' : 'N',
      birim: 'A',
    });
    const adisoyadi = user?.gercekadi ?? personName(i + 20);
    return db.add('per_personel', {
      sicilno: String(1001 + i),
      adisoyadi,
      ceptel: user?.ceptel ?? `0500 000 02 ${String(i).padStart(2, '0')}`,
      eposta: user?.eposta ?? `personel${1001 + i}@yelduran.example`,
      gorevi: itemInTurn(DUTIES, i),
      _key_sis_sube: itemInTurn(branches!, i)._key,
      _key_sis_departman: i % 8 === 7 ? 0 : itemInTurn(departments!, i)._key,
      durum: left ? 'P' : 'A',
      isebaslamatarihi: dayYearsAgo(db, 1 + ((i * 3) % 14), i),
      istenayrilmatarihi: left ? db.day(-20 - i) : null,
      _key_per_istenayrilmanedenleri: left ? itemInTurn(reasons!, i)._key : 0,
      _key_per_istenayrilmanedenleri_iskur: left ? itemInTurn(reasons!, i)._key : 0,
      ucretturu: 'B',
      odemeturu: 'A',
      asgariucretli: low ? 'E' : 'H',
      maas: low ? MINIMUM_WAGE : decimal(38000 + ((i * 7) % 11) * 4250),
      sigortagrubu: i % 13 === 12 ? '3' : '2',
      _key_per_izingrubu: groups![0]!._key,
      _key_per_mesaigunleri: itemInTurn(shifts!, i)._key,
      iskurmeslekkodu: itemInTurn(jobs!, i)._key,
      csgbiskolu: '10',
      kidemtarihi: dayYearsAgo(db, 1 + ((i * 3) % 14), i),
      sozlesmebitistarihi: '2099-12-31',
      gvmatrahmuafiyetibaslangic: null,
      _key_sis_seviyekodu: 0,
      _key_prj_proje: 0,
      tckimlikno: identityNumber(i + 40),
      dogumtarihi: dayYearsAgo(db, 24 + ((i * 5) % 31), i),
      cinsiyet: MEN.includes(firstName(adisoyadi)!) ? 'E' : 'K',
      medenihali: i % 3 ? 'E' : 'B',
      _key_sis_uyruk: db.table('sis_uyruk')[0]!._key,
      mezuniyettarihi: null,
      verilistarihi: null,
      carikartkodu: `335.${1001 + i}`,
      m_sabit_odemekesintiler: [
        line('Y', itemInTurn(aids!, i), 2400),
        ...(i % 2 ? [line('E', itemInTurn(extras!, i), 1500 + 250 * (i % 4))] : []),
      ],
    });
  });
}

/** Returns the columns that lists have about a record's employee: number, name, department and branch. */
export function employeeColumns(db: Db, row: Row): Row {
  const person = db.find(row._key_per_personel) ?? {};
  const branch = row._key_sis_sube || person._key_sis_sube || 0;
  const department = db.find(person._key_sis_departman)?.aciklama ?? '';
  const subeadi = db.find(branch)?.subeadi ?? '';
  return {
    personelsicilno: person.sicilno ?? '',
    personeladisoyadi: person.adisoyadi ?? '',
    personeldepartman: department,
    departmanadi: department,
    personelsube: subeadi,
    subeadi,
    sube: subeadi,
    carikartkodu: person.carikartkodu ?? '',
    _key_sis_sube: branch,
  };
}
