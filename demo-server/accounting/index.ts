/** Accounting: ledger accounts, vouchers and cost centres. Financial tables and declarations are only lists. */
import { type Area, type Db, decimal } from '../core.ts';
import { accountingReports } from './accountingReports.ts';
import { seedChartOfAccounts } from './chartOfAccounts.ts';
import {
  checkAccount,
  checkVoucher,
  createClosingLines,
  listAccountMovements,
  listAccounts,
  listCostCentreMovements,
  listCostCentres,
  listVouchers,
  seedVouchers,
} from './vouchers.ts';

const COST_CENTRE_NAMES = ['Yönetim', 'Satış', 'Depo', 'Dağıtım', 'Otel', 'Atölye'];

function seedCostCentres(db: Db): void {
  const branches = db.table('sis_sube');
  for (const [i, aciklama] of COST_CENTRE_NAMES.entries())
    db.add('muh_masrafmerkezi', {
      kodu: `MM${String(i + 1).padStart(3, '0')}`,
      aciklama,
      butce: decimal(250000 + i * 50000),
      _key_sis_sube: branches[i % branches.length]!._key,
      _key_sis_seviyekodu: 0,
      durum: 'A',
    });
}

export const area: Area = {
  lists: {
    muh1010: 'muh_hesapkarti_hareket',
    muh1110: 'muh_masrafmerkezi_hareket',
    muh3000: 'muh_malitablo',
    muh3010: 'muh_beyanname',
  },
  rights: 'muh muh1000*:05 muh1100*:05 muh1200*:02.00-02,02.04-05,02.08,05 muh3000* muh3010*',
  reports: accountingReports,
  forms: {
    muh1001: [
      'muh_hesapkarti',
      {
        Hesap: `*hesapkodu *aciklama hesapcinsi hesapturu _key_sis_doviz kdvyuzde kdvdurumu _key_muh_kdvhesapkarti birim
          _key_sis_seviyekodu durum`,
        Adres: `tckimlikno verginumarasi _key_sis_vergidairesi adres1 adres2 _key_sis_ulke _key_sis_sehirler`,
      },
    ],
    muh1101: [
      'muh_masrafmerkezi',
      { 'Masraf Merkezi': '*kodu# *aciklama butce _key_sis_sube _key_sis_seviyekodu durum' },
    ],
    muh1201: [
      'muh_muhasebefisi',
      {
        Fiş: `!turu *fisno# *tarih saat aciklama _key_sis_sube durum !yevmiyeno _key_sis_doviz_raporlama
          raporlamadovizkuru _key_sis_ust_islem_turu _key_sis_seviyekodu`,
        'm_kalemler:muh_muhasebefisi_kalemi Kalemler': `*_key_muh_hesapkarti borc alacak aciklama _key_sis_doviz dovizkuru
          yerelborc yerelalacak _key_muh_hesapkarti_karsi mfkturu belgeturu islemfisno islemtarihi odemeturu`,
        'm_kalemler/m_masrafkalemleri:muh_masrafmerkezi_kalemi Masraf Dağılımı':
          '*_key_muh_masrafmerkezi *oran !borc !alacak',
      },
    ],
  },
  seed(db) {
    seedCostCentres(db);
    seedChartOfAccounts(db);
    seedVouchers(db);
  },
  sampleRows: {
    muh_malitablo: [
      5,
      'kodu aciklama',
      {
        kodu: 'BLN|GLR|NKT|OZK|FON',
        aciklama: 'Bilanço|Gelir Tablosu|Nakit Akım Tablosu|Özkaynak Değişim Tablosu|Fon Akım Tablosu',
      },
    ],
    muh_beyanname: [
      4,
      'kodu aciklama',
      {
        kodu: 'KDV1|MUHSGK|GECICI|KURUMLAR',
        aciklama: 'Katma Değer Vergisi|Muhtasar ve Prim Hizmet|Kurum Geçici Vergi|Kurumlar Vergisi',
        turu: 'Aylık|Aylık|Üç Aylık|Yıllık',
      },
    ],
  },
  methods: { muh_kapanmafisi_kalemleri_getir: createClosingLines },
  computedLists: {
    muh_muhasebefisi_listele: listVouchers,
    muh_hesapkarti_listele: listAccounts,
    muh_hesapkarti_hareket_listele: listAccountMovements,
    muh_masrafmerkezi_listele: listCostCentres,
    muh_masrafmerkezi_hareket_listele: listCostCentreMovements,
  },
  beforeStoring: { muh_muhasebefisi: checkVoucher, muh_hesapkarti: checkAccount },
  parameters: {
    'muh.muhasebefisi.durumontanimli': '1',
    'muh.muhasebefisi.yazdirmasorusu': 'E',
    'muh.muhasebefisi.boskaydet': 'H',
    'muh.muhasebefisi.mfdurumusabitleme': 'H',
    'muh.muhasebefisi.otomatiksatiraciklamasi': 'H',
    'muh.muhasebefisi.formbabsdecarizorunlu': 'H',
    'muh.muhasebefisi.belgetarihnoturzorunlulugu': 'H',
    'muh.muhasebefisi.belgenoayniolsun': 'H',
    'muh.muhasebefisi.belgeturuayniolsun': 'H',
    'muh.muhasebefisi.odemeturuayniolsun': 'H',
  },
  columnTitles: `
    hesapkodu                            Hesap Kodu
    muh_hesapkarti.hesapcinsi            Hesap Cinsi       0=Genel|1=Kasa|2=Banka|4=Müşteri|5=Tedarikçi|6=Mal Alış|7=KDV|9=Mal Satış
    muh_hesapkarti.hesapturu             Hesap Türü        1=Borç + Alacak|2=Borç|3=Alacak
    muh_hesapkarti.kdvyuzde              KDV Yüzdesi       numeric:0
    muh_hesapkarti.kdvdurumu             KDV Durumu        H=Hariç|D=Dahil
    _key_muh_kdvhesapkarti               KDV Hesabı        lookup:muh_hesapkarti
    muh_hesapkarti.birim                 Birim             text
    muh_masrafmerkezi.butce              Bütçe             numeric
    yevmiyeno                            Yevmiye No
    mfkturu                              Türü              D=Diğer|A=Alış|S=Satış
    muh_masrafmerkezi_kalemi.oran        Oran (%)
    muh_muhasebefisi_kalemi.belgeturu    Belge Türü        0=-|1=Fatura|2=Makbuz|3=Dekont
    muh_muhasebefisi_kalemi.odemeturu    Ödeme Türü        0=-|1=Nakit|2=Banka|3=Çek
    islemfisno                           Belge No
    islemtarihi                          Belge Tarihi
    muh_muhasebefisi.durum               Fiş Durumu        1=A|2=B
  `,
};
