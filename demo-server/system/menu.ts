/** The main menu, with the entries that a user's role may open. */
import type { Row } from '../core.ts';
import { hasRight, rights } from './rights.ts';

/**
 * The menu as a tree: sections with their icon, entries as "Screen Title". A line without a screen opens a further
 * level. Areas add entries by their `menu`.
 */
const tree = `
Cari Hesaplar ico_cari
  Scf1100 Cari Kartlar ico_people
  Scf1300 Cari Hesap Fişleri ico_document_text
  Scf1700 Grup Şirketleri ico_business
  Dag1100 Günlük Rota ico_map
  Dag1400 Rota Ziyaretleri ico_walk
  Dag1300 Bölgeler ico_business
Belgeler ico_fatura
  Scf2220 Faturalar ico_receipt
  Scf2200 Siparişler ico_siparis
  Scf2210 İrsaliyeler ico_irsaliye
  Scf2500 Teklifler ico_pricetag
  Scf2250 Talepler ico_hand
  Scf2520 Teslimat Fişleri ico_irsaliye
  Belge Satırları
    Scf2290 Fatura Satırları
    Scf2270 Sipariş Satırları
    Scf2280 İrsaliye Satırları
    Scf2510 Teklif Satırları
    Scf2260 Talep Satırları
    Scf2530 Teslimat Satırları
Stok ico_stok
  Scf2100 Stok Kartları ico_cube
  Scf2103 Fiyat Gör ico_pricetag
  Scf2700 Malzeme Fişleri ico_document_text
  Scf2750 Üretim Fişleri ico_cube
  Scf2400 Seriler ico_barcode
  Scf2440 Lotlar ico_barcode
  Scf2401hizliSeriGuncelleme Hızlı Seri Güncelleme ico_sync
  Scf2401hizliLotGuncelleme Hızlı Lot Güncelleme ico_sync
  Stok Tanımları
    Scf2190 Markalar
    Scf5200 Ürün Ağacı Kategorileri
    Scf2140 Reçeteler
    Scf2370 İade Nedenleri
    Scf2420 Kare Barkodlar
    Scf2180 Sevk Araçları
Depo ico_depo
  Scf2350 Depo Sayımları ico_list
  Scf7100 Raf Yeri Fişleri ico_swap
  Scf7000 Raf Yerleri ico_grid
  Etk1202 Etiket Basımı ico_pricetag
  Etk1100 Etiket Tasarımları ico_pricetag
Kasa ico_kasa
  Scf3100 Kasa Fişleri ico_receipt
  Scf3000 Kasa Kartları ico_cash
  Scf3110 Toplu Kasa Fişleri ico_cash_multiple
  Scf3200 Döviz İşlemleri ico_sync
  Scf4300 Taksitler ico_receipt
  Scf4310 Toplu Taksit Fişleri ico_cash_multiple
  Scf4000 Ödeme Planları ico_calendar
  Scf4100 Banka Ödeme Planları ico_calendar
Satış ico_satis
  Scf2800 Hizmetler ico_tools
  Scf2610 Kampanyalar ico_pricetag
  Scf2650 Malzeme Bağlantıları ico_swap
  Scf2670 Fiyat Grupları ico_pricetag
  Scf2820 İndirim Kartları ico_calculator
  Scf2840 Masraf Kartları ico_calculator
  Scf6000 Satış Elemanları ico_person
Banka ico_banka
  Bcs1000 Banka Hesapları ico_bank
  Bcs1100 Banka Fişleri ico_document_text
  Bcs1110 Banka Fişi Satırları ico_list
  Bcs2000 Çek ve Senetler ico_card
  Bcs2100 Çek-Senet Bordroları ico_documents
  Bcs5000 E-Banka ico_bank
Muhasebe ico_muhasebe
  Muh1000 Hesap Planı ico_list
  Muh1200 Muhasebe Fişleri ico_document_text
  Muh1100 Masraf Merkezleri ico_cash
  Muh3000 Mali Tablolar ico_document_text
  Muh3010 Beyannameler ico_calculator
Personel ico_personel
  Per1000 Personel Kartları ico_business_card
  Per2000Functional Puantajlar ico_clock
  Per1060 İzinler ico_calendar
  Per1070 İzin Çizelgesi ico_list
  Per1300 Ek Ödeme ve Kesintiler ico_cash
  Per1030 Kıdem-İhbar ico_calculator
  Per1040 İzleme Kayıtları ico_eye
  Per1090 İcra ve Nafaka ico_alert_warning
  Per1100 Personel Yakınları ico_person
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
  Ote1000 Rezervasyon Listesi ico_calendar
  Ote1000 Konaklama Listesi ico_bed
  Ote1000 Bekleme Listesi ico_clock
  Ote1050 Görsel Oda Listesi ico_grid
  Ote1200 Folyo İşlemleri ico_document_text
  Ote1070 Depozito Fişleri ico_cash
  Ote1080 Sanal Oda Fişleri ico_cash_multiple
  Ote1100 Misafir Kartları ico_person
  Ote1120 Misafir Yorumları ico_chat
  Ote1700 Misafir Notları ico_note
  Ote1400 Grup Kartları ico_person_add
  Ote1900 Doluluk Grafikleri ico_chart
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
  Rst1000 Masalar ico_grid
  Rst1000KuryeIslem Kurye İşlem ico_walk
  Rst1010 Restoran Siparişleri ico_receipt
  Rst1100 Salonlar ico_store
  Rst1200 Garson ve Kuryeler ico_person
  Rst1300 Menü Başlıkları ico_list
  Rst1700 Ödenmez Kartları ico_card
Üretim ico_uretim
  Ure3000 Üretim Emirleri ico_siparis
  Ure3100 İş Emirleri ico_factory
  Ure3110 Operatör Hareketleri ico_clock
  Ure1400 Üretim Reçeteleri ico_cube
  Ure1000 Operatörler ico_person
  Ure1100 İş İstasyonları ico_tools
Projeler ico_proje
  Prj1000 Proje Kartları ico_map
  Prj3000 Proje Fişleri ico_document_text
  Prj2000 Dağıtım Şablonları ico_documents
Servis ico_servis
  Shy1000 Servis Formları ico_document_text
  Shy1900 Servis Form Tipleri ico_settings
  Shy1910 Sorun-Çözüm Türleri ico_tools
Müşteri İlişkileri ico_crm
  Gts1000 Görevler ico_clipboard
  Gts2000 Görüşme Notları ico_chat
  Miy1000 Potansiyel Müşteriler ico_person
  Miy1100 Fırsatlar ico_chart
  Gts1900 Görev Tipleri ico_settings
  Gts2100 Görüşme Kategorileri ico_folder
  Miy1200 Fırsat Tipleri ico_settings
  Crm1120 Müşteri Kaynakları ico_settings
E-Belgeler ico_edonusum
  Efa1030 E-Fatura Giden Kutusu ico_document_text
  Efa1010 E-Fatura Gelen Kutusu ico_enter
  Efa2000 E-Arşiv Giden Kutusu ico_documents
  Efa3000 E-İrsaliye Giden Kutusu ico_irsaliye
  Efa3010 E-İrsaliye Gelen Kutusu ico_enter
Raporlar ico_rapor
  Rpr2101scf1110a Cari Hesap Ekstresi ico_chart
  Rpr2101scf2110a Malzeme Ekstresi ico_chart
Sistem ico_sistem
  Sis4000 Takvim ico_calendar
  Sis5500 Sohbetler ico_chat
  Sis4800 Rehber ico_business_card
  Sis5100 Dosyalar ico_folder
  Krg1100 Kargo Gönderileri ico_irsaliye
  Krg1000 Kargo Firmaları ico_business
  Ith1000 İthalat Kart Tanımları ico_cube
  Dmr1100 Amortisman Tablosu ico_list
  Rez1100 Hizmet Talepleri ico_hand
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
  Nuv1000 Üyeler ico_store
  Nuv2250 Üye Teklifleri ico_clipboard
  Nuv1500 Paketler ico_folder
  Nuv0100 Üye Yönetimi ico_settings
  Nuv1001 Yeni Üye ico_person_add
`;

/**
 * Returns the seven values with which the app opens an entry. All reports share one screen and have their code after
 * its name, as have other parameters of a screen.
 */
function launch(entry: string, title: string) {
  // The two special names must stand before \w+, which would otherwise take the whole entry.
  // "Rpr2101scf1110a" splits into "Rpr2101" and "scf1110a", but "Rst1000KuryeIslem" stays whole
  // and has no further part.
  const [, screen, more] = /^(Rpr2101|Scf2401|\w+)(\w*)$/.exec(entry)!;
  // "Per2000Functional" keeps its name as the screen but gets the template "per2000". The suffix
  // is removed after lowering the case, so it is written in small letters here.
  const template = screen!.toLowerCase().replace('functional', '');
  // A report gets its code as a value, {report_code: "scf1110a"}; for other screens the rest is a
  // switch, {hizliSeriGuncelleme: true}.
  const parameters = screen === 'Rpr2101' ? { report_code: more } : more ? { [more]: true } : {};
  // The app reads these values by position, so their order must stay. The third is the module,
  // such as "scf" for "Scf1100".
  return [screen, template, screen!.slice(0, 3).toLowerCase(), 'New', 'Normal', title, parameters];
}

/**
 * An entry is either a screen or a section.
 */
interface Entry {
  caption: string;
  icon: string;
  /**
   * Undefined for a section. This is what tells the two kinds apart when entries are joined,
   * filtered and sent.
   */
  screen?: string;
  /**
   * Filled for sections only; it stays empty for a screen.
   */
  below: Entry[];
}

/**
 * Adds entries to the menu. Sections with the same name are joined, and a screen that is already there isn't added
 * again.
 */
function addEntries(text: string, top: Entry[]): void {
  // Blank lines are dropped first, so the line breaks around a template text don't matter.
  const lines = text.split('\n').filter(line => line.trim());
  // Depth is counted from the first line, so an area may indent its whole text as it likes. The
  // first line must therefore be one of the outermost.
  const indent = lines[0]?.search(/\S/) ?? 0;
  // levels[n] is the list that receives lines of depth n. It always begins with the top of the
  // menu, and sections open the deeper ones.
  const levels: Entry[][] = [top];
  for (const line of lines) {
    // Two spaces make one level: with no indent at the start, four spaces give depth 2. An odd
    // number of spaces gives a fraction, finds no list and ends in the error below.
    const depth = (line.search(/\S/) - indent) / 2;
    // A screen is recognised by its code, one capital, two small letters and four digits, followed
    // by a space. "Scf1100 Cari Kartlar ico_people" yields the screen "Scf1100"; "Belge Satırları"
    // has no code and is a section.
    const [, screen, rest] = /^\s*(?:([A-Z][a-z]{2}\d{4}\w*) )?(.+)$/.exec(line)!;
    // The caption is matched as briefly as possible, or it would swallow the icon. "Cari Kartlar
    // ico_people" gives both parts; "Markalar" gets an empty icon.
    const [, caption, icon = ''] = /^(.+?)(?: (ico_\w+))?$/.exec(rest!)!;
    const level = levels[depth];
    // This also happens to a line indented below a screen, because screens open no level.
    if (!level) throw new Error(`Menu: "${line.trim()}" stands two levels below the line before it`);
    // Caption and screen must both match, since one screen can serve several entries: Ote1000
    // stands in the menu three times with different captions. A joined section keeps the icon it
    // had first.
    let entry = level.find(one => one.caption === caption && one.screen === screen);
    if (!entry) {
      entry = { caption: caption!, icon, screen, below: [] };
      // The search covers the whole menu, so an area can't repeat a screen in another section
      // either. Sections are added in any case, as the same caption may be wanted on another
      // level.
      if (!screen || !standsIn(top, screen, caption!)) level.push(entry);
    }
    // Deeper lists belong to the section before and are closed here. Without this the push below
    // would put the new section's list at the wrong depth, and later lines would land in an old
    // section.
    levels.length = depth + 1;
    if (!screen) levels.push(entry.below);
  }
}
/**
 * Searches all levels, going down into each section.
 */
const standsIn = (entries: Entry[], screen: string, caption: string): boolean =>
  entries.some(
    one => (one.screen === screen && one.caption === caption) || standsIn(one.below, screen, caption),
  );

/** Rights that an entry needs if they don't follow from its screen's code. */
const entryRights: Record<string, string[]> = {
  Rpr2101scf1110a: ['scf.scf1100.05', 'gen.scf.scf1100.01'],
  Rpr2101scf2110a: ['scf.scf2100.06', 'gen.scf.scf1100.05'],
  Bcs5000: ['gen.scf.scf1100.03'],
};

/** A role sees a menu entry if it may open its screen. */
function sees(role: string, screen: string): boolean {
  // All listed rights are needed here, not just one of them.
  if (screen in entryRights) return entryRights[screen]!.every(right => hasRight(role, right));
  // "Per2000Functional" becomes "per.per2000", and "Scf1100" becomes "scf.scf1100".
  const key = `${screen.slice(0, 3)}.${screen.replace('Functional', '')}`.toLowerCase();
  // The first spelling that exists among the rights decides, even if the role has one of the later
  // ones. The form with ".00" comes first and the general one after it.
  const right = [`${key}.00`, key, `gen.${key}.00`, `gen.${key}`].find(one => rights.has(one));
  return hasRight(role, right ?? `${key}.00`);
}

/**
 * The tree is built anew for each call, so nothing is shared between roles. The main menu is read
 * first; what areas add in `more` is joined to it or follows it.
 */
export function menuOf(role: string, more: string[]): Row[] {
  const top: Entry[] = [];
  for (const text of [tree, ...more]) addEntries(text, top);
  // Works from the inside out: a section's own entries are filtered before it is decided whether
  // the section is shown.
  const shown = (entries: Entry[]): Row[] =>
    entries.flatMap(({ caption, icon, screen, below }): Row[] => {
      if (screen) return sees(role, screen) ? [{ caption, icon, prms: launch(screen, caption) }] : [];
      const submenu = shown(below);
      // A section in which the role may open nothing disappears, and so does one that holds only
      // such sections.
      return submenu.length ? [{ caption, icon, submenu }] : [];
    });
  return shown(top);
}
