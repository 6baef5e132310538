/** The company's people, and what is kept of each: leaves, relatives, payments, files. */
import { type Area, refuse } from '../core.ts';
import { seedDefinitions } from './definitions.ts';
import { seedPeople } from './people.ts';

export const area: Area = {
  forms: {
    per1001: [
      'per_personel',
      {
        Genel: `*sicilno# *adisoyadi ceptel eposta gorevi _key_sis_departman *_key_sis_sube durum *isebaslamatarihi
          istenayrilmatarihi _key_per_istenayrilmanedenleri _key_per_istenayrilmanedenleri_iskur _key_prj_proje`,
        Ücret: `ucretturu odemeturu asgariucretli maas sigortagrubu _key_per_izingrubu _key_per_mesaigunleri
          iskurmeslekkodu csgbiskolu kidemtarihi sozlesmebitistarihi gvmatrahmuafiyetibaslangic _key_sis_seviyekodu`,
        Kimlik: 'tckimlikno dogumtarihi cinsiyet medenihali _key_sis_uyruk mezuniyettarihi verilistarihi',
        'm_sabit_odemekesintiler:per_sabit_odemekesinti Sabit Ödeme ve Kesintiler': `turu _key_per_odemekesinti
          _key_per_kesinti _key_per_sosyalyardim baslangictarihi bitistarihi *tutar netbrut birim`,
      },
    ],
  },
  seed(db) {
    seedDefinitions(db);
    seedPeople(db);
  },
  before: {
    per_personel(row, { db }, old) {
      if (db.table('per_personel').some(one => one !== old && one.sicilno === row.sicilno))
        throw refuse(`${row.sicilno} sicil numarası başka bir personelde kullanılıyor.`);
      if (row.durum === 'P' && !row.istenayrilmatarihi) throw refuse('İşten ayrılma tarihi girilmelidir.');
    },
  },
  records: `
    per_istenayrilmanedenleri  Ayrılma Nedeni         kodu aciklama
    per_ekkazanc_kartlari      Ek Kazanç              kodu aciklama
    per_kesinti_kalemi         Kesinti                kodu aciklama
    per_sosyalyardim_kalemi    Sosyal Yardım          kodu aciklama
    per_izingrubu              İzin Grubu             kodu aciklama
    per_mesaigunleri           Mesai Günleri          kodu aciklama
    per_iskur_meslekkodu       Meslek                 meslekkodu meslekadi
  `,
  words: `
    sicilno                    Sicil No
    adisoyadi                  Adı Soyadı
    ceptel                     Cep Telefonu           telefon
    gorevi                     Görevi
    departmanadi               Departman
    per_personel.durum         Çalışma Durumu         A=Çalışıyor|P=Çalışmıyor
    isebaslamatarihi           İşe Başlama Tarihi
    istenayrilmatarihi         İşten Ayrılma Tarihi
    _key_per_istenayrilmanedenleri        Ayrılma Nedeni
    _key_per_istenayrilmanedenleri_iskur  Ayrılma Nedeni (İşkur)  lookup:per_istenayrilmanedenleri
    ucretturu                  Ücret Türü             A=Aylık|G=Günlük|S=Saatlik
    odemeturu                  Ödeme Türü             B=Banka|N=Nakit
    asgariucretli              Asgari Ücretli         H=Hayır|E=Evet
    maas                       Maaş                   numeric
    sigortagrubu               Sigorta Grubu          N=Normal|E=Emekli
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
  `,
  joins: { departmanadi: ['_key_sis_departman.aciklama'] },
};
