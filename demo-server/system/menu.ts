import type { Row } from '../core.ts';
import { holds, rights } from './rights.ts';

/**
 * The menu as a tree: sections with their picture, entries as "Screen Title", a group without a screen opens a level.
 * Like a real server's it names every screen there is; an area adds what is missing by its own `menu`.
 */
const tree = `
Cari Hesaplar ico_cari
  Scf1100 Cari Kartlar
  Scf1300 Cari Hesap Fişleri
  Scf1700 Grup Şirketleri
  Dag1100 Günlük Rota
  Dag1400 Rota Ziyaretleri
  Dag1300 Bölgeler
Belgeler ico_fatura
  Scf2220 Faturalar
  Scf2200 Siparişler
  Scf2210 İrsaliyeler
  Scf2500 Teklifler
  Scf2250 Talepler
  Scf2520 Teslimat Fişleri
  Belge Satırları
    Scf2290 Fatura Satırları
    Scf2270 Sipariş Satırları
    Scf2280 İrsaliye Satırları
    Scf2510 Teklif Satırları
    Scf2260 Talep Satırları
    Scf2530 Teslimat Satırları
Stok ico_stok
  Scf2100 Stok Kartları
  Scf2103 Fiyat Gör
  Scf2700 Malzeme Fişleri
  Scf2750 Üretim Fişleri
  Scf2400 Seriler
  Scf2440 Lotlar
  Scf2401hizliSeriGuncelleme Hızlı Seri Güncelleme
  Scf2401hizliLotGuncelleme Hızlı Lot Güncelleme
  Stok Tanımları
    Scf2190 Markalar
    Scf5200 Ürün Ağacı Kategorileri
    Scf2140 Reçeteler
    Scf2370 İade Nedenleri
    Scf2420 Kare Barkodlar
    Scf2180 Sevk Araçları
Depo ico_depo
  Scf2350 Depo Sayımları
  Scf7100 Raf Yeri Fişleri
  Scf7000 Raf Yerleri
  Etk1202 Etiket Basımı
  Etk1100 Etiket Tasarımları
Kasa ico_kasa
  Scf3100 Kasa Fişleri
  Scf3000 Kasa Kartları
  Scf3110 Toplu Kasa Fişleri
  Scf3200 Döviz İşlemleri
  Scf4300 Taksitler
  Scf4310 Toplu Taksit Fişleri
  Scf4000 Ödeme Planları
  Scf4100 Banka Ödeme Planları
Satış ico_satis
  Scf2800 Hizmetler
  Scf2610 Kampanyalar
  Scf2650 Malzeme Bağlantıları
  Scf2670 Fiyat Grupları
  Scf2820 İndirim Kartları
  Scf2840 Masraf Kartları
  Scf6000 Satış Elemanları
Banka ico_banka
  Bcs1000 Banka Hesapları
  Bcs1100 Banka Fişleri
  Bcs1110 Banka Fişi Satırları
  Bcs2000 Çek ve Senetler
  Bcs2100 Çek-Senet Bordroları
  Bcs5000 E-Banka
Muhasebe ico_muhasebe
  Muh1000 Hesap Planı
  Muh1200 Muhasebe Fişleri
  Muh1100 Masraf Merkezleri
  Muh3000 Mali Tablolar
  Muh3010 Beyannameler
Personel ico_personel
  Per1000 Personel Kartları
  Per2000Functional Puantajlar
  Per1060 İzinler
  Per1070 İzin Çizelgesi
  Per1300 Ek Ödeme ve Kesintiler
  Per1030 Kıdem-İhbar
  Per1040 İzleme Kayıtları
  Per1090 İcra ve Nafaka
  Per1100 Personel Yakınları
  Personel Tanımları
    Per3000 Personel Parametreleri
    Per3400 İşten Ayrılma Nedenleri
    Per3500 Ek Kazançlar
    Per3510 Kesintiler
    Per3520 Sosyal Yardımlar
    Per3600 Eksik Gün Nedenleri
    Per4000 İzin Tanımları
    Per4010 İzin Grupları
    Per4100 Mesai Günleri
    Per9120 Meslek Kodları
Otel ico_otel
  Ote1000 Rezervasyon Listesi
  Ote1000 Konaklama Listesi
  Ote1000 Bekleme Listesi
  Ote1050 Görsel Oda Listesi
  Ote1200 Folyo İşlemleri
  Ote1070 Depozito Fişleri
  Ote1080 Sanal Oda Fişleri
  Ote1100 Misafir Kartları
  Ote1120 Misafir Yorumları
  Ote1700 Misafir Notları
  Ote1400 Grup Kartları
  Ote1900 Doluluk Grafikleri
  Kat Hizmetleri
    Ote3010 Oda Durumları
    Ote3020 Kontrol Formları
    Ote3100 Kayıp Eşya
    Ote3200 Arıza Formları
    Ote3400 Periyodik İşlemler
    Ote3500 Otel Personeli
  Otel Tanımları
    Ote2000 Acenteler
    Ote2100 Acente Kontratları
    Ote2200 Satış Durdurma
    Ote1060 Pos Kartları
    Ote1300 Paketler
    Ote9000 Odalar
    Ote9040 Oda Tipleri
    Ote9050 Oda Blokları
    Ote9020 Oda Konumları
    Ote9030 Oda Manzaraları
    Ote9090 Oda Özellikleri
    Ote9070 Pansiyonlar
    Ote9080 Pazarlar
    Ote9130 Kaynaklar
    Ote9100 Otel Departmanları
    Ote9140 VIP Kartları
    Ote9150 Gazeteler
    Ote9160 Depozito Kartları
    Ote3210 Arıza Kodları
    Ote4010 Hizmet Rezervasyonları
Restoran ico_restoran
  Rst1000 Masalar
  Rst1000KuryeIslem Kurye İşlem
  Rst1010 Restoran Siparişleri
  Rst1100 Salonlar
  Rst1200 Garson ve Kuryeler
  Rst1300 Menü Başlıkları
  Rst1700 Ödenmez Kartları
Üretim ico_uretim
  Ure3000 Üretim Emirleri
  Ure3100 İş Emirleri
  Ure3110 Operatör Hareketleri
  Ure1400 Üretim Reçeteleri
  Ure1000 Operatörler
  Ure1100 İş İstasyonları
Projeler ico_proje
  Prj1000 Proje Kartları
  Prj3000 Proje Fişleri
  Prj2000 Dağıtım Şablonları
Servis ico_servis
  Shy1000 Servis Formları
  Shy1900 Servis Form Tipleri
  Shy1910 Sorun-Çözüm Türleri
Müşteri İlişkileri ico_crm
  Gts1000 Görevler
  Gts2000 Görüşme Notları
  Miy1000 Potansiyel Müşteriler
  Miy1100 Fırsatlar
  Gts1900 Görev Tipleri
  Gts2100 Görüşme Kategorileri
  Miy1200 Fırsat Tipleri
  Crm1120 Müşteri Kaynakları
E-Belgeler ico_edonusum
  Efa1030 E-Fatura Giden Kutusu
  Efa1010 E-Fatura Gelen Kutusu
  Efa2000 E-Arşiv Giden Kutusu
  Efa3000 E-İrsaliye Giden Kutusu
  Efa3010 E-İrsaliye Gelen Kutusu
Raporlar ico_rapor
  Rpr2101scf1110a Cari Hesap Ekstresi
  Rpr2101scf2110a Malzeme Ekstresi
Sistem ico_sistem
  Sis4000 Takvim
  Sis5500 Sohbetler
  Sis4800 Rehber
  Sis5100 Dosyalar
  Krg1100 Kargo Gönderileri
  Krg1000 Kargo Firmaları
  Ith1000 İthalat Kart Tanımları
  Dmr1100 Amortisman Tablosu
  Rez1100 Hizmet Talepleri
  Sistem Tanımları
    Sis3100 Kullanıcılar
    Sis1250 Dövizler
    Sis3200 Depo Grupları
    Sis3400 Yetki Kodları
    Sis3500 Özel-Grup Kodları
    Sis3600 Şehirler
    Sis3610 Ülkeler
    Sis3620 Bankalar
    Sis3630 Birimler
    Sis4500 Uyruklar
    Sis4700 Departmanlar
    Sis6100 Üst İşlem Türleri
    Sis9100 Vergi Daireleri
Bayi ico_bayi
  Nuv1000 Üyeler
  Nuv2250 Üye Teklifleri
  Nuv1500 Paketler
  Nuv0100 Üye Yönetimi
  Nuv1001 Yeni Üye
`;

/**
 * The seven launch values of an entry. All reports share one screen; their code stands behind its name, as does what
 * else a screen is told.
 */
function launch(entry: string, title: string) {
  const [, screen, more] = /^(Rpr2101|Scf2401|\w+)(\w*)$/.exec(entry)!;
  const template = screen!.toLowerCase().replace('functional', '');
  const parameters = screen === 'Rpr2101' ? { report_code: more } : more ? { [more]: true } : {};
  return [screen, template, screen!.slice(0, 3).toLowerCase(), 'New', 'Normal', title, parameters];
}

interface Entry {
  caption: string;
  icon: string;
  screen?: string;
  below: Entry[];
}

/** Joins sections of the same name; a screen that stands there already isn't added again. */
function addEntries(text: string, top: Entry[]): void {
  const lines = text.split('\n').filter(line => line.trim());
  const indent = lines[0]?.search(/\S/) ?? 0;
  const levels: Entry[][] = [top];
  for (const line of lines) {
    const depth = (line.search(/\S/) - indent) / 2;
    const [, screen, rest] = /^\s*(?:([A-Z][a-z]{2}\d{4}\w*) )?(.+)$/.exec(line)!;
    const [, caption, icon = ''] = /^(.+?)(?: (ico_\w+))?$/.exec(rest!)!;
    const level = levels[depth];
    if (!level) throw new Error(`Menu: "${line.trim()}" stands two levels below the line before it`);
    let entry = level.find(one => one.caption === caption && one.screen === screen);
    if (!entry) {
      entry = { caption: caption!, icon, screen, below: [] };
      if (!screen || !standsIn(top, screen, caption!)) level.push(entry);
    }
    levels.length = depth + 1;
    if (!screen) levels.push(entry.below);
  }
}
const standsIn = (entries: Entry[], screen: string, caption: string): boolean =>
  entries.some(
    one => (one.screen === screen && one.caption === caption) || standsIn(one.below, screen, caption),
  );

/** The rights under which a list offers the same report of its row; the e-bank board shows nothing but balances. */
const entryRights: Record<string, string[]> = {
  Rpr2101scf1110a: ['scf.scf1100.05', 'gen.scf.scf1100.01'],
  Rpr2101scf2110a: ['scf.scf2100.06', 'gen.scf.scf1100.05'],
  Bcs5000: ['gen.scf.scf1100.03'],
};

/** Everybody is shown what he may open. */
function sees(role: string, screen: string): boolean {
  if (screen in entryRights) return entryRights[screen]!.every(right => holds(role, right));
  const key = `${screen.slice(0, 3)}.${screen.replace('Functional', '')}`.toLowerCase();
  const right = [`${key}.00`, key, `gen.${key}.00`, `gen.${key}`].find(one => rights.has(one));
  return holds(role, right ?? `${key}.00`);
}

export function menuOf(role: string, more: string[]): Row[] {
  const top: Entry[] = [];
  for (const text of [tree, ...more]) addEntries(text, top);
  const shown = (entries: Entry[]): Row[] =>
    entries.flatMap(({ caption, icon, screen, below }): Row[] => {
      if (screen) return sees(role, screen) ? [{ caption, icon, prms: launch(screen, caption) }] : [];
      const submenu = shown(below);
      return submenu.length ? [{ caption, icon, submenu }] : [];
    });
  return shown(top);
}
