/** Turkish texts that were reworded, with their old wording, which is still the key in the server's dictionaries. */
export const FORMER_TEXTS: Record<string, string> = {
  Yeşil: 'Yesil',
  'İptal Edildi': 'Iptal Edildi',
  'Filtreyi Temizle': 'Filitreyi Temizle',
  'Fiş Toplamı ile Ödemeler Toplamı arasında fark var!': 'Fiş Toplamı ile Ödemler Toplamı arasında fark var!',
  'Bir ödeme sonucu oluşan cari hesap fişleri değiştirilemez!':
    'Bir ödeme sonucu oluşan oluşan cari hesap fişleri Değiştirilemez!',
  'Siparişe aktarılmış. Değiştirilemez!': 'Siparişe aktarılmış. Değiştirlemez!',
  'Teklife aktarılmış. Değiştirilemez!': 'Teklife aktarılmış. Değiştirlemez!',
  'Satır bir irsaliyeye bağlı. Satır silinirse irsaliye satırı da silinecek. Yine de satırı silmek istiyor musunuz?':
    'Satır bir irsaliyeye bağlı. Satır silinirse irsaliye satırı da silenecek. Yine de satırı silmek istiyor musunuz?',
  'Rezervasyon Fişi': 'Rezarvasyon Fişi',
  'Dönem Kontrolü': 'Dönem Kontrolu',
  'Görüşme Notları Listesi Raporu': 'Görüşme Notlari Listesi Raporu',
  'Direkt Tahsilat': 'Direk Tahsilat',
  'Maksimum kalem sayısına ulaşılmıştır.': 'Maximum kalem sayısına ulaşılmıştır.',
  'E-irsaliye arşive kaldırıldı!': 'E-irsaliye arşive kaldırıldı!.',
  'NUV Mobile’a hoş geldiniz': 'NUV Mobile hoşgeldiniz',
  'Bu etkinlik bu günde artık yok: silinmiş ya da başka bir güne alınmış.': 'Bu etkinlik artık takvimde yok.',
  'Henüz fotoğraf yok.': 'Kayıt bulunamadı.',
  'Bu kodda seçilebilecek kayıt yok. Adıyla aramak için büyütece dokunun.': 'Kayıt bulunamadı.',
  'Seri-Lot Girişi': 'Hammadde Seri-Lot Girişi',
  'Şimdi Ödenen': 'Ödenen',
  'Barkodu okutun. Birden çoksa miktarını yazın: hep barkoddan önce ya da hep sonra.':
    'Barkodu okutun. Birden çoksa sonra miktarını yazın, ya da önce: 3 8690123456789',
  'Lot numarasını okutun. Miktarını yazın: hep lottan önce ya da hep sonra.':
    'Lot numarasını okutun, sonra miktarını yazın.',
  'kaldı: ödeme türü seçin': 'kaldı: başka ödeme türü seçin',
  'Hesap okunamadı, tahsilat kaydedilmedi. Girdikleriniz duruyor, tekrar deneyin.':
    'Hesap okunamadı, tahsilat yapılmadı. Girdikleriniz duruyor, tekrar deneyin.',
  'Ödeme cihazı bilgisi okunamadı, tahsilat kaydedilmedi. Girdikleriniz duruyor, tekrar deneyin.':
    'Ödeme cihazı bilgisi okunamadı, tahsilat yapılmadı. Girdikleriniz duruyor, tekrar deneyin.',
  'Bu hesap bu arada kapatılmış, tahsilat kaydedilmedi.': 'Bu hesap bu arada kapatılmış, tahsilat yapılmadı.',
  'Hesap bu arada değişti, tahsilat kaydedilmedi. Yeni tutar:':
    'Hesap bu arada değişti, tahsilat yapılmadı. Yeni tutar:',
  'Tahsilat kaydedilmemiş, yeniden kaydedilmeli.': 'Tahsilat kaydedilmemiş, yeniden alınmalı.',
  'Aynı misafirden yeniden para almayın: ödediği ürünlerin hesabını "Pavo\'ya Fiş Gönder" açıkken tahsil edin. Şimdi ödeyen başka misafir mi?':
    'Aynı misafirden yeniden para almayın: ödenmiş hesabı "Pavo\'ya Fiş Gönder" açıkken tahsil edin. Şimdi ödeyen başka misafir mi?',
  'Yeni raporlama kuru yok, eski kur kaldı.': 'Raporlama dövizinin yeni kuru bulunamadı, eski kur kaldı.',
};
