/** Employees and their records: leaves, relatives, single payments, court files, severance. */
import { choiceTextOf } from '../columns.ts';
import { type Area, type CallContext, decimal, type Row, refusal } from '../core.ts';
import { seedEmployeeRecords } from './employeeRecords.ts';
import { employeeColumns, seedEmployees } from './employees.ts';
import { checkLeave, leaveLists, seedLeaves } from './leaves.ts';
import { seedPersonnelDefinitions } from './personnelDefinitions.ts';
import { personnelReports } from './personnelReports.ts';
import { readOrComputeSeverance, seedSeverance } from './severance.ts';

/**
 * Creates the function that returns the rows of a table with their employee. `choiceColumns`: new columns, each with
 * the column whose letter it puts into words.
 */
const listWithEmployee =
  (table: string, choiceColumns: Record<string, string>) =>
  (_: Row, { db }: CallContext): Row[] =>
    db.table(table).map(row => ({
      ...row,
      ...employeeColumns(db, row),
      ...Object.fromEntries(
        Object.entries(choiceColumns).map(([name, column]) => [name, choiceTextOf(table, column, row)]),
      ),
    }));

/** Copies the employee's number into his record. Throws a refusal if there is no such employee. */
const copyEmployeeNumber = (row: Row, { db }: CallContext) => {
  const owner = db.find(row._key_per_personel);
  if (!owner) throw refusal('Personel bulunamadı.');
  row.sicilno = owner.sicilno;
};

export const area: Area = {
  lists: {
    per1030: 'per_kidem_ihbar',
    per1070: 'per_hakedilen_izin',
    per1090: 'per_icra_nafaka',
    per1300: 'per_ekodemekesinti_fisleri',
    per1070hakedisler: 'per_yillikizin_hakedisleri',
  },
  rights: 'per per1000* per1030* per1040* per1060:- per1090* per1100* per1300* per9000:01-07,18-19',
  reports: personnelReports,
  forms: {
    per1001: [
      'per_personel',
      {
        Genel: `*sicilno# *adisoyadi ceptel eposta gorevi _key_sis_departman *_key_sis_sube durum *isebaslamatarihi
          istenayrilmatarihi _key_per_istenayrilmanedenleri _key_per_istenayrilmanedenleri_iskur _key_prj_proje ~_key_sis_resim
          ~_key_sis_proje`,
        Ücret: `ucretturu odemeturu asgariucretli maas sigortagrubu _key_per_izingrubu _key_per_mesaigunleri
          iskurmeslekkodu csgbiskolu kidemtarihi sozlesmebitistarihi gvmatrahmuafiyetibaslangic _key_sis_seviyekodu`,
        Kimlik: 'tckimlikno dogumtarihi cinsiyet medenihali _key_sis_uyruk mezuniyettarihi verilistarihi',
        'm_sabit_odemekesintiler:per_sabit_odemekesinti Sabit Ödeme ve Kesintiler': `turu _key_per_odemekesinti
          _key_per_kesinti _key_per_sosyalyardim baslangictarihi bitistarihi *tutar netbrut birim`,
      },
    ],
    per1031: [
      'per_tazminat',
      {
        'Kıdem-İhbar': `*_key_per_personel isebaslamatarihi istenayrilmatarihi maas ucretsizizingun
          kumulatifgelirvergisimatrahi kidemhesapla kidemtazminatitutari kidemdamgavergisiorani kidemdamgavergisi
          netodenenkidemtazminattutari ihbarhesapla ihbartazminattutari ihbargelirvergisiorani ihbargelirvergisi
          ihbardamgavergisiorani ihbardamgavergisi netodenenihbartazminattutari`,
      },
    ],
    per1041: [
      'per_izlemekayitlari',
      {
        'İzleme Kaydı':
          '*_key_per_personel !sicilno durum *islemtarihi gorevi _key_sis_sube _key_sis_departman aciklama',
      },
    ],
    per1061: [
      'per_izinler',
      {
        İzin: `*_key_per_personel !sicilno *_key_per_izinkarti *baslangictarihi *bitistarihi *izinligunsayisi
          onaydurumu izindurumu izineklecikar bodroyaaktar aciklama ~izinturu`,
      },
    ],
    per1091: [
      'per_icra_dosyasi',
      {
        Dosya: `*_key_per_personel !sicilno turu *dosyano islemtarihi durum ~_key_sis_sube nafakabitistarihi toplamtutar
          aylikkesintitutari tahsiledilentutar aciklama`,
      },
    ],
    per1101: [
      'per_personel_yakini',
      {
        Yakını: `*_key_per_personel *adisoyadi yakinlikderecesi cinsiyet tckimlikno dogumtarihi cocukdurumu
          agiuygulansin agibaslangictarihi agibitistarihi !sicilno ~_key_sis_sube`,
      },
    ],
    per1301: [
      'per_ekodemekesinti',
      {
        Fiş: `*_key_per_personel !sicilno *tarih turu _key_per_odemekesinti _key_per_kesinti _key_per_sosyalyardim
          *tutar birim netbrut aciklama islemaciklamasi ~_key_sis_sube`,
      },
    ],
  },
  parameters: {
    'per.personelizin.ontanimliizindurumu': 'P',
    'per.personelizin.ontanimliyillikizneetkisi': 'E',
    'per.personelizin.ontanimlionaydurumu': 'B',
    'per.personelizin.yillikizinhaketmedenkullanma': 'H',
  },
  tables: ['per_yillikizin_hakedisleri'],
  seed(db) {
    seedPersonnelDefinitions(db);
    const people = seedEmployees(db);
    seedLeaves(db, people);
    seedEmployeeRecords(db, people);
    seedSeverance(db, people);
  },
  methods: { per_tazminat_hesapla: readOrComputeSeverance },
  computedLists: {
    ...leaveLists,
    per_personel_yakini_listele: listWithEmployee('per_personel_yakini', {
      yakinlik: 'yakinlikderecesi',
      cinsiyet: 'cinsiyet',
    }),
    per_izlemekayitlari_listele: listWithEmployee('per_izlemekayitlari', { durumack: 'durum' }),
    per_icra_nafaka_listele: listWithEmployee('per_icra_dosyasi', { turuack: 'turu' }),
    per_ekodemekesinti_fisleri_listele: listWithEmployee('per_ekodemekesinti', {
      turuack: 'turu',
      netbrutack: 'netbrut',
      birim: 'birim',
    }),
    per_kidem_ihbar_listele: (_, { db }) =>
      db.table('per_tazminat').map(row => ({
        ...row,
        ...employeeColumns(db, row),
        netihbarkidem: decimal(
          Number(row.netodenenkidemtazminattutari) + Number(row.netodenenihbartazminattutari),
        ),
      })),
  },
  beforeStoring: {
    per_izinler(row, ctx, old) {
      copyEmployeeNumber(row, ctx);
      checkLeave(row, ctx, old);
    },
    per_personel_yakini: copyEmployeeNumber,
    per_izlemekayitlari: copyEmployeeNumber,
    per_icra_dosyasi: copyEmployeeNumber,
    per_ekodemekesinti(row, ctx) {
      copyEmployeeNumber(row, ctx);
      row.yil = String(row.tarih).slice(0, 4);
    },
    per_personel(row, { db }, old) {
      if (db.table('per_personel').some(one => one !== old && one.sicilno === row.sicilno))
        throw refusal(`${row.sicilno} sicil numarası başka bir personelde kullanılıyor.`);
      if (row.durum === 'P' && !row.istenayrilmatarihi) throw refusal('İşten ayrılma tarihi girilmelidir.');
    },
  },
  lookups: `
    per_istenayrilmanedenleri  Ayrılma Nedeni         kodu aciklama
    per_ekkazanc_kartlari      Ek Kazanç              kodu aciklama
    per_kesinti_kalemi         Kesinti                kodu aciklama
    per_sosyalyardim_kalemi    Sosyal Yardım          kodu aciklama
    per_izingrubu              İzin Grubu             kodu aciklama
    per_mesaigunleri           Mesai Günleri          kodu aciklama
    per_iskur_meslekkodu       Meslek                 meslekkodu meslekadi
  `,
  columnTitles: `
    sicilno                    Sicil No
    _key_sis_resim             Resim                 text
    _key_sis_proje             Proje                 text
    adisoyadi                  Adı Soyadı
    ceptel                     Cep Telefonu           telefon
    gorevi                     Görevi
    departmanadi               Departman
    per_personel.durum         Çalışma Durumu         A=Çalışıyor|P=Çalışmıyor
    isebaslamatarihi           İşe Başlama Tarihi
    istenayrilmatarihi         İşten Ayrılma Tarihi
    _key_per_istenayrilmanedenleri        Ayrılma Nedeni
    _key_per_istenayrilmanedenleri_iskur  Ayrılma Nedeni (İşkur)  lookup:per_istenayrilmanedenleri
    ucretturu                  Ücret Türü             B=Brüt|N=Net
    odemeturu                  Ödeme Türü             A=Aylık|G=Günlük|S=Saatlik
    asgariucretli              Asgari Ücretli         H=Hayır|E=Evet
    maas                       Maaş                   numeric
    sigortagrubu               Sigorta Grubu          1=Sigorta Yok|2=Sigortalı|3=Emekli|4=Stajyer veya Çırak|5=Yabancı|6=Diğer
    iskurmeslekkodu            Meslek Kodu            lookup:per_iskur_meslekkodu
    csgbiskolu                 İş Kolu Kodu
    kidemtarihi                Kıdem Tarihi
    sozlesmebitistarihi        Sözleşme Bitiş Tarihi
    gvmatrahmuafiyetibaslangic Gelir Vergisi Muafiyeti Başlangıcı  date
    cinsiyet                   Cinsiyet               K=Kadın|E=Erkek
    medenihali                 Medeni Hali            B=Bekâr|E=Evli
    dogumtarihi                Doğum Tarihi
    mezuniyettarihi            Mezuniyet Tarihi
    verilistarihi              Kimlik Veriliş Tarihi
    per_sabit_odemekesinti.turu  Türü                 E=Ek Kazanç|K=Kesinti|Y=Sosyal Yardım
    _key_per_odemekesinti      Ödeme kesinti          lookup:per_ekkazanc_kartlari
    _key_per_kesinti           Kesinti                lookup:per_kesinti_kalemi
    _key_per_sosyalyardim      Sosyal yardım          lookup:per_sosyalyardim_kalemi
    baslangictarihi            Başlangıç Tarihi
    bitistarihi                Bitiş Tarihi
    tutar                      Tutar
    netbrut                    Net-Brüt               N=Net|B=Brüt
    birim                      Birim                  A=Aylık|G=Günlük|S=Saatlik
    personelkodu               Personel Kodu
    personelsicilno            Sicil No
    personeladisoyadi          Personel
    personeldepartman          Departman
    personelsube               Şube
    izinkarti                  İzin Türü
    izinligunsayisi            İzinli Gün Sayısı      numeric:1
    onaydurumu                 Onay Durumu            B=Onay Bekliyor|O=Onaylandı|R=Reddedildi
    onaytarihi                 Onay Tarihi
    onay_personeladisoyadi     Onaylayan
    izindurumu                 İzin Durumu            P=Planlandı|K=Kullanıldı
    izindurumuack              İzin Durumu
    izineklecikar              Yıllık İzne Etkisi     E=Düşülür|H=Düşülmez
    bodroyaaktar               Bordroya Aktar         H=Hayır|E=Evet
    yil                        Yıl
    hakedilengun               Hak Edilen Gün         numeric:0
    kullanilangun              Kullanılan Gün         numeric:0
    kalangun                   Kalan Gün              numeric:0
    yakinlikderecesi           Yakınlığı              1=Eş|2=Çocuk|3=Anne|4=Baba
    yakinlik                   Yakınlığı
    cocukdurumu                Çocuk Durumu           =Yok|O=Okuyor|C=Çalışıyor
    agiuygulansin              AGİ Uygulansın         H=Hayır|E=Evet
    agibaslangictarihi         AGİ Başlangıç Tarihi
    agibitistarihi             AGİ Bitiş Tarihi
    islemtarihi                İşlem Tarihi
    per_izlemekayitlari.durum  Durumu                 G=İşe Giriş|C=İşten Çıkış|D=Görev Değişikliği
    per_icra_dosyasi.turu      Türü                   I=İcra|N=Nafaka
    dosyano                    Dosya No
    toplamtutar                Toplam Tutar
    aylikkesintitutari         Aylık Kesinti Tutarı
    tahsiledilentutar          Tahsil Edilen Tutar
    nafakabitistarihi          Nafaka Bitiş Tarihi
    per_ekodemekesinti.turu    Türü                   E=Ek Kazanç|K=Kesinti|Y=Sosyal Yardım
    islemaciklamasi            İşlem Açıklaması
    netbrutack                 Net-Brüt
    ucretsizizingun            Ücretsiz İzin Günü     numeric:0
    kumulatifgelirvergisimatrahi  Kümülatif Gelir Vergisi Matrahı  numeric
    kidemhesapla               Kıdem Hesapla          E=Evet|H=Hayır
    kidemtazminatitutari       Kıdem Tazminatı Tutarı
    kidemdamgavergisiorani     Kıdem Damga Vergisi Oranı  numeric:5
    kidemdamgavergisi          Kıdem Damga Vergisi    numeric
    netodenenkidemtazminattutari  Net Ödenen Kıdem Tazminatı
    ihbarhesapla               İhbar Hesapla          E=Evet|H=Hayır
    ihbartazminattutari        İhbar Tazminatı Tutarı
    ihbargelirvergisiorani     İhbar Gelir Vergisi Oranı  numeric:5
    ihbargelirvergisi          İhbar Gelir Vergisi    numeric
    ihbardamgavergisiorani     İhbar Damga Vergisi Oranı  numeric:5
    ihbardamgavergisi          İhbar Damga Vergisi    numeric
    netodenenihbartazminattutari  Net Ödenen İhbar Tazminatı
    netihbarkidem              Net Kıdem İhbar
  `,
  joinedColumns: { departmanadi: ['_key_sis_departman.aciklama'], personelkodu: ['sicilno'] },
};
