/**
 * What columns are called and what they hold. A line is "name  Title  kind". Without a kind it follows from the name (see `kindFromName`).
 * Kinds are choices ("A=Aktif|P=Pasif") and the widgets of form fields, such as "telefon", "eposta", "note", "check" or "numeric:0" with its
 * number of decimals.
 */
import type { ColumnSource, Row } from './core.ts';

const commonTitles = `
_cdate             Eklenme Tarihi
aciklama           Açıklama
adi                Adı
adsoyad            Adı Soyadı
aktifpasif         Durumu
aliscariunvan      Alınan Cari
anabarkod          Barkod
anabirimadi        Ana Birim
anamiktar          Ana Miktar
anamiktar_gercek   Gerçekleşen Miktar
anamiktar_plan     Planlanan Miktar
b2bgoster          B2B
b2cgoster          B2C
ba                 B/A
bakiye             Bakiye
bankakodu          Banka Kodu
bekleyenmiktarhesaplanan  Bekleyen Miktar
belgeno            Belge No
belgeno2           Fatura-İrsaliye No
birimfiyatidovizi  Birim Fiyat Dövizi
carieposta         Cari E-Posta
carifirma          Cari Ünvanı
carikartkodu       Cari Kart Kodu
carikartunvani     Cari Ünvanı
carikodu           Cari Kodu
cariunvan          Cari Ünvanı
ceptelefonu        Cep Telefonu
depo               Depo
depoadi            Depo
doviz              Döviz
dovizadi           Döviz
dovizalacak        Alacak
dovizborc          Borç
dovizkuru          Döviz Kuru                numeric:4
dovizturu          Döviz
durum              Durum                     A=Aktif|P=Pasif
durumack           Durumu
earsivgonderimsekli_txt  Gönderim Şekli
efaturasenaryosu_txt  Senaryo
ekleyenkullaniciadi Ekleyen Kullanıcı
entegrator_txt     Entegratör
eposta             E-Posta                   eposta
farkmiktarturuack  Fark Türü
fatbirimi          Birim
faturabelgeno2     Fatura No
faturaedilenmiktar  Faturalanan Miktar
firsattipiaciklama  Fırsat Tipi
fisaciklamasi      Fiş Açıklaması
fisno              Fiş No
fisturu            Fiş Türü
gorev              Görevi
gorusmesekli_txt   Görüşme Şekli
harcananzamanturu_txt  Süre Birimi
hesapaciklama      Hesap Adı
hesapaciklamasi    Hesap Adı
iptal              İptal                     -=Hayır|X=İptal
izinturu           İzin Tipi
kalantutar         Kalan Tutar
kalemdovizi        Döviz
kargofirmasiaciklama  Kargo Firması
kasaadi            Kasa
kasacaribanka      Cari / Kasa / Banka
kasacaribankakodu  Cari / Kasa / Banka Kodu
kasakodu           Kasa Kodu
kayittipi          Kayıt Tipi
kayitturu          Kayıt Türü
kdv                KDV Oranı                 numeric:0
kilitli            Kilitli                   f=Hayır|t=Evet
kod                Kod
kodu               Kodu
koodemeplaniack    Ödeme Planı
kullaniciadi       Kullanıcı Adı
marka              Marka
masrafkodu         Masraf Kodu
meslekadi          Meslek
meslekkodu         Meslek Kodu
miktar             Miktar
misafirbilgisi     Misafir
muhasebelesme      Muhasebeleşme             -=Hayır|M=Muhasebeleşti
net                Net Tutar
note               Not                       note
onaybilgi          Onay
onaylananmiktar    Onaylanan Miktar
oncelik            Öncelik                   numeric:0
operatoradi        Operatör
ortalamavade       Ortalama Vade
ozelkod            Özel Kod
proje_aciklama     Proje
projekodu          Proje Kodu
saat               Saat
satiscariunvan     Satılan Cari
siparisbilgi       Sipariş
siparisdurum       Sipariş Durumu
sipbirimi          Birim
sonrakiaylardapuantajvarmi  Sonraki Ay Puantajı
sonrezdurum        Son Rezervasyon
sourcedepoadi      Depo
sourcesubeadi      Şube
stokadi            Stok Adı
stokkartmarka      Marka
sube               Şube
subeadi            Şube
talepbirimi        Birim
tarih              Tarih
tckimlikno         TC Kimlik No
tekbirimi          Birim
toplam             Toplam
toplamindirim      Toplam İndirim
toplamkdv          Toplam KDV
toplammasraf       Toplam Masraf
turu               Türü
turu_txt           Türü
turuack            Türü
turukisa           Türü
turuuzun           Türü
tutari             Tutarı
ulkeadi_en         İngilizce Adı
unvan              Ünvanı
uyrukkodu          Uyruk Kodu
vadegun            Vade Günü                 numeric:0
vbirimfiyati       Varyant Fiyatı
vdegeri1           1. Değer
vdegeri2           2. Değer
vergiden           Vergiden
verginumarasi      Vergi Numarası
vmiktar            Varyant Miktarı
`;

/** What stands for a record in a lookup: "table  Title  shown column  further columns". */
const commonLookups = `
scf_carikart             Cari Kart             carikartkodu unvan
scf_stokkart             Stok Kart             stokkartkodu aciklama
scf_hizmetkart           Hizmet Kartı          hizmetkartkodu aciklama
scf_marka                Marka                 kod marka
scf_satiselemani         Satış Elemanı         kodu aciklama
scf_odeme_plani          Ödeme Planı           kodu aciklama
scf_kasakart             Kasa                  kodu aciklama
sis_departman            Departman             kodu aciklama
sis_ulkeler              Ülke                  ulkeadi
sis_sehirler             Şehir                 sehiradi
sis_vergidairesi         Vergi Dairesi         kod aciklama
sis_seviyekodu           Yetki Kodu            kod aciklama
sis_ozelkod              Özel Kod              kod aciklama
sis_banka                Banka                 bankakodu aciklama
sis_kullanici            Kullanıcı             kullaniciadi
sis_stok_birim_listesi   Birim                 birimadi
sis_ust_islem_turu       Üst İşlem Türü        kodu aciklama
dag_bolge                Bölge                 kodu aciklama
muh_masrafmerkezi        Masraf Merkezi        kodu aciklama
prj_proje                Proje                 kodu aciklama
scf_sevkaraci            Sevk Aracı            kodu plaka
scf_rafyeri              Raf Yeri              kodu aciklama
scf_fatura               Fatura                fisno belgeno2
scf_irsaliye             İrsaliye              fisno belgeno2
scf_siparis              Sipariş               fisno belgeno
scf_teklif               Teklif                fisno belgeno
scf_talep                Talep                 fisno belgeno
sis_rehber_karti         Rehber Kartı          adsoyad ceptelno
sis_uyruk                Uyruk                 uyrukkodu aciklama
sis_takvim               Takvim                kodu aciklama
muh_hesapkarti           Muhasebe Hesabı       hesapkodu aciklama
per_personel             Personel              sicilno adisoyadi
per_izinkarti            İzin Tanımı           kodu aciklama
ote_oda                  Oda                   odano
ote_oda_tipi             Oda Tipi              kodu aciklama
ote_pansiyon             Pansiyon              kodu aciklama
ote_acente               Acente                kodu aciklama
ote_departman            Otel Departmanı       kodu aciklama
ote_poskarti             Pos Kartı             kartno misafiradisoyadi
ote_misafirkarti         Misafir               adisoyadi
ote_rezervasyonkarti     Rezervasyon           rezno misafiradisoyadi
rst_salon                Salon                 kodu aciklama
rst_masa                 Masa                  kodu aciklama
rst_garson               Garson                kodu aciklama
rst_odenmez              Ödenmez Kartı         kodu aciklama
ure_operator             Operatör              kodu adi
ure_is_istasyonu         İş İstasyonu          kodu aciklama
ure_is_emri              İş Emri               fisno
ure_recete               Üretim Reçetesi       kodu aciklama
shy_servisformu          Servis Formu          fisno cariunvan
shy_servisformu_tipi     Servis Form Tipi      kodu aciklama
shy_soruncozumturu       Sorun-Çözüm Türü      kodu aciklama
gts_gorev                Görev                 fisno
gts_gorev_tipi           Görev Tipi            kodu aciklama
nuv_uye                  Üye                   uyekodu unvan
nuv_bayi                 Bayi                  kodu unvan
`;

/**
 * What a list row takes from linked records: the first path that begins with a column of the row, or a function. Only
 * rows that are shown, and columns that are filtered or sorted by, are worked out.
 */
export const joinedColumns: Record<string, ColumnSource[]> = {
  carikartkodu: ['_key_scf_carikart.carikartkodu'],
  __carikartkodu: ['_key_scf_carikart.carikartkodu'],
  __carikodu: ['_key_scf_carikart.carikartkodu'],
  carikodu: ['_key_scf_carikart.carikartkodu'],
  cariunvan: ['_key_scf_carikart.unvan'],
  __cariunvan: ['_key_scf_carikart.unvan'],
  carikartunvani: ['_key_scf_carikart.unvan'],
  __carifirma: ['_key_scf_carikart.unvan'],
  __carieposta: ['_key_scf_carikart.eposta'],
  sube: ['_key_sis_sube.subeadi', '_key_sis_sube_source.subeadi'],
  subeadi: ['_key_sis_sube.subeadi', '_key_sis_sube_source.subeadi'],
  __sourcesubeadi: ['_key_sis_sube_source.subeadi'],
  depo: ['_key_sis_depo.depoadi', '_key_sis_depo_source.depoadi'],
  depoadi: ['_key_sis_depo.depoadi', '_key_sis_depo_source.depoadi'],
  __sourcedepoadi: ['_key_sis_depo_source.depoadi'],
  doviz: ['_key_sis_doviz.adi'],
  dovizadi: ['_key_sis_doviz.adi'],
  dovizturu: ['_key_sis_doviz.adi'],
  ekleyenkullaniciadi: ['_user.kullaniciadi'],
  ...Object.fromEntries(
    Array.from({ length: 10 }, (_, i) => [`ozelkod${i + 1}`, [`_key_sis_ozelkod${i + 1}.kod`]]),
  ),
};

/** Adds sources of columns. They are tried before those that were there, as areas use the same names. */
export const addJoinedColumns = (more: Record<string, ColumnSource[]>) => {
  for (const [name, ways] of Object.entries(more))
    joinedColumns[name] = [...ways, ...(joinedColumns[name] ?? [])];
};

type ColumnInfo = { title: string; kind?: string };
type LookupInfo = {
  title: string;
  /** The column that a lookup shows in its field. */
  codeColumn: string;
  /** Columns that it shows beside that. */
  furtherColumns: string[];
};

/** Returns the cells of each line; two spaces or more separate them. */
const parseTable = (text: string) =>
  text
    .trim()
    .split('\n')
    .map(line => line.trim().split(/\s{2,}|(?<=^\S+)\s/));

const columnInfos = new Map<string, ColumnInfo>();
const lookupInfos = new Map<string, LookupInfo>();
/**
 * Adds titles and kinds of columns, a line for each. They count in these modules first ("scf", "ote"), as modules give
 * one name different meanings.
 */
export const addColumnTitles = (text: string, modules: string[] = []) => {
  for (const [name, title, kind] of parseTable(text))
    for (const scope of ['', ...modules.map(module => `${module}.`)])
      columnInfos.set(scope + name, { title: title!, kind });
};
/** Adds how tables are looked up, a line for each: table, title, columns. */
export const addLookups = (text: string) => {
  for (const [table, title, fields] of parseTable(text)) {
    const [shown, ...furtherColumns] = fields!.split(' ');
    lookupInfos.set(table!, { title: title!, codeColumn: shown!, furtherColumns });
  }
};
addColumnTitles(commonTitles);
addLookups(commonLookups);

/** Returns how a table is looked up. Undefined if no area says so. */
export const lookupInfoOf = (table: string): LookupInfo | undefined => lookupInfos.get(table);

/** Tables whose links have another name. */
const irregularTables: Record<string, string> = {
  scf_kasa: 'scf_kasakart',
  ote_acenta: 'ote_acente',
  scf_cari: 'scf_carikart',
  sis_ulke: 'sis_ulkeler',
  sis_sehir: 'sis_sehirler',
};

/**
 * Returns the table that a column links to: the longest existing one with which its name begins. "_key_sis_depo_source"
 * gives "sis_depo".
 */
export function tableOfReference(reference: string, exists: (table: string) => boolean): string {
  const name = reference.replace(/^_key_/, '').replace(/\d+$/, '');
  const parts = name.split('_');
  for (let length = parts.length; length > 1; length--) {
    const table = parts.slice(0, length).join('_');
    if (irregularTables[table]) return irregularTables[table];
    if (exists(table)) return table;
  }
  return name;
}

const amountNames =
  /(tutar|tutari|fiyat\d*|fiyati|miktar|miktari|oran|orani|kuru?\d?|borc|alacak|bakiye|toplam|net|indirim\d?|stok|limiti?|gun|sure)$/;

/**
 * Returns a column's title and kind. What is said of a single table wins ("scf_serilot.turu"), "fiyat3" is the third
 * "fiyat", and an unknown column gets both from its name.
 */
export function columnInfoOf(column: string, table = ''): Required<ColumnInfo> {
  // Lines have the columns of a contact person with "m_" before them, and some joined columns begin with "__".
  const name = column.replace(/^(m_|__)/, '');
  const [, stem, number] = /^(.*?)(\d*)$/.exec(name)!;
  const word =
    columnInfos.get(`${table}.${name}`) ??
    columnInfos.get(`${table.slice(0, 3)}.${name}`) ??
    columnInfos.get(name);
  const general = word ?? columnInfos.get(stem!);
  const title = word?.title ?? (general ? `${general.title} ${number}` : readableName(name));
  return { title, kind: general?.kind ?? kindFromName(name) };
}

/** Returns a title made from a column's name: "son_tarih" gives "Son tarih". */
const readableName = (name: string) =>
  (name.startsWith('_key_') ? name.slice(1) : name.replace(/_+/g, ' ').trim()).replace(/^./, c =>
    c.toLocaleUpperCase('tr'),
  );

/** Returns a column's kind by its name: 'lookup', 'date', 'time', 'telefon', 'numeric' or 'text'. */
function kindFromName(name: string): string {
  if (name.startsWith('_key_')) return 'lookup';
  if (/tarihi?\d?$/.test(name)) return 'date';
  if (/saati?\d?$/.test(name)) return 'time';
  if (/^(telefon|ceptel|fax)/.test(name)) return 'telefon';
  return amountNames.test(name) ? 'numeric' : 'text';
}

/** Returns value and text of each choice in a kind such as "A=Açık|K=Kapalı"; [] for other kinds. */
export const parseChoices = (kind: string): [value: string, text: string][] =>
  kind.includes('=')
    ? kind.split('|').map(choice => {
        const at = choice.indexOf('=');
        return [choice.slice(0, at), choice.slice(at + 1)];
      })
    : [];

/** Returns the text of the choice that a row's column holds; '' if it is none. */
export const choiceTextOf = (table: string, column: string, row: Row): string =>
  parseChoices(columnInfoOf(column, table).kind).find(([letter]) => letter === row[column])?.[1] ?? '';

/** Returns value and text of the choices that a column has in this table only; [] if they are the usual ones. */
export const choicesOfColumn = (table: string, column: string) =>
  parseChoices(columnInfos.get(`${table}.${column}`)?.kind ?? '');
