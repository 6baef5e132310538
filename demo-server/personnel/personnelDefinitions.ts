/** Definitions that employees' records refer to: pay items, kinds of leave, reasons for leaving. */
import { type Db, decimal } from '../core.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

/** Tables of definitions: codes and names, in other columns than these if the third one names them. */
const definitions: [table: string, text: string, columns?: string][] = [
  [
    'per_istenayrilmanedenleri',
    '03 İşçi tarafından fesih|04 İşveren tarafından fesih|08 Emeklilik|12 Askerlik|22 Diğer nedenler',
  ],
  ['per_ekkazanc_kartlari', 'PRIM Satış Primi|IKR İkramiye|VRD Vardiya Zammı|FM Fazla Mesai'],
  ['per_kesinti_kalemi', 'AVNS Avans|ICRA İcra Kesintisi|SEND Sendika Aidatı'],
  ['per_sosyalyardim_kalemi', 'YMK Yemek Yardımı|YOL Yol Yardımı|COC Çocuk Yardımı'],
  ['per_eksikgun_nedenleri', '01 İstirahat|07 Puantaj kayıtları|15 Devamsızlık|21 Diğer ücretsiz izin'],
  ['per_izingrubu', 'GNL Genel|YER Yer altı'],
  ['per_mesaigunleri', 'HI Hafta içi|VRD Vardiyalı'],
  [
    'per_iskur_meslekkodu',
    '5223.01 Satış danışmanı|8322.05 Şoför|4321.02 Depo sorumlusu|2411.01 Muhasebeci|5131.03 Garson',
    'meslekkodu meslekadi',
  ],
];

/** Default values of extra pay, deductions and aids. */
const payItemDefaults = {
  odemeturu: 'N',
  birim: 'A',
  netbrut: 'B',
  vergiden: 'E',
  sigortadan: 'E',
  damgadan: 'E',
  icradahil: 'H',
  primikramiye: 'H',
  kidemihbarietkilesin: 'H',
  ekkazanctipi: 'S',
};

/** Stores pay items, reasons for leaving, kinds of leave and the like. */
export function seedPersonnelDefinitions(db: Db): void {
  const own = {
    _key_sis_sube: 0,
    _key_per_personel: 0,
    sicilno: '',
    _user: db.table('sis_kullanici')[0]!._key,
  };
  for (const [table, text, columns = 'kodu aciklama'] of definitions)
    for (const [i, row] of addRowsFromText(db, table, columns, text, own).entries())
      if (/kazanc|kalemi/.test(table))
        Object.assign(row, payItemDefaults, { yil: db.day().slice(0, 4), tutar: decimal(750 + 600 * i) });
  // Only annual leave ("1") is limited by what an employee has earned.
  for (const [izinturu, kodu, aciklama] of [
    ['1', 'YIL', 'Yıllık İzin'],
    ['2', 'UCR', 'Ücretsiz İzin'],
    ['3', 'MAZ', 'Mazeret İzni'],
    ['3', 'RAP', 'Hastalık Raporu'],
  ])
    db.add('per_izinkarti', {
      kodu,
      aciklama,
      izinturu,
      _key_sis_sube: 0,
      ucretli: izinturu === '2' ? 'H' : 'E',
      durum: 'A',
    });
}

export const MINIMUM_WAGE = decimal('33030');
