/** Describes the screens of documents to the app. */
import { companyOf } from '../companies.ts';
import type { CallContext, Row } from '../core.ts';
import { writeJson } from '../json.ts';
import { branchesOf } from '../system/company.ts';
import type { StoredKind } from './kinds.ts';

/**
 * The fields of the screen, one a line: `[kinds] name widget title`. "*" before the widget is mandatory, "!" read-only.
 * The number behind "num" is its decimals.
 */
const generalFields = `
  turu combo Türü
  fisno *keyedit Fiş No
  belgeno keyedit Belge No
  [FAT] belgeno2 keyedit Fatura No
  [IRS] belgeno2 keyedit İrsaliye No
  tarih *date Tarih
  saat *time Saat
  [TEK] sontarih date Geçerlilik Tarihi
  [TLP] ihtiyactarihi date İhtiyaç Tarihi
  [TEK SIP IRS FAT TSL MAL] _key_scf_carikart lookup Cari Kodu
  [TEK SIP IRS FAT TSL] _key_scf_carikart_adresleri lookup Sevk Adresi
  [TEK SIP IRS FAT] _key_scf_carikart_yetkili lookup Cari Yetkilisi
  [IRS] karsifirma combo Karşı Firma
  [TEK SIP IRS FAT TSL] _key_sis_sube_source combo Şube
  [TEK SIP IRS FAT TSL] _key_sis_depo_source combo Depo
  [IRS] _key_sis_sube_dest combo Karşı Şube
  [IRS] _key_sis_depo_dest combo Karşı Depo
  [MAL TLP] _key_sis_sube combo Şube
  [MAL TLP] _key_sis_depo combo Depo
  [MAL] _key_sis_sube_dest combo Karşı Şube
  [MAL] _key_sis_depo_dest combo Karşı Depo
  _key_sis_doviz combo Döviz
  dovizkuru num4 Döviz Kuru
  [TEK SIP IRS FAT] _key_scf_odeme_plani lookup Ödeme Planı
  [TEK SIP IRS FAT TSL] _key_scf_satiselemani lookup Satış Elemanı
  [TEK SIP TLP] onay combo Onay Durumu
  [FAT] _key_scf_kasa lookup Kasa
  [FAT] kasafisno keyedit Kasa Fiş No
  [FAT] _key_sis_ozelkod_kasafisi lookup Kasa Fişi Özel Kodu
  [FAT] _key_sis_seviyekodu_kasafisi lookup Kasa Fişi Yetki Kodu
  aciklama note Açıklama`;

/**
 * The rows of the second page, in the same notation. A row without brackets goes to every kind of
 * document, and the order here is the order on the screen. headerColumns puts them after the
 * general fields, so a row added here also becomes a column of a new header.
 */
const furtherFields = `
  [TEK SIP IRS FAT TSL] sevkadresi1 text Sevk Adresi 1
  [TEK SIP IRS FAT TSL] sevkadresi2 text Sevk Adresi 2
  [TEK SIP IRS FAT TSL] sevkadresi3 text Sevk Adresi 3
  [SIP IRS FAT TSL] _key_scf_sevkaraci lookup Sevk Aracı
  [SIP IRS FAT TSL] surucuad text Sürücü Adı
  [SIP IRS FAT TSL] surucutelefon telefon Sürücü Telefonu
  [SIP IRS FAT TSL] surucutckimlikno text Sürücü T.C. Kimlik No
  [SIP IRS FAT TSL] sevkaraciplaka text Plaka
  [SIP IRS FAT] _key_krg_firma lookup Kargo Firması
  [FAT] irsaliyeno text İrsaliye No
  _key_sis_ust_islem_turu lookup Üst İşlem
  _key_sis_seviyekodu lookup Yetki Kodu
  _key_sis_ozelkod1 lookup Özel Kod 1
  _key_sis_ozelkod2 lookup Özel Kod 2
  _key_muh_masrafmerkezi lookup Masraf Merkezi
  [TEK SIP] _key_miy_firsat lookup Fırsat
  [TEK SIP IRS FAT] _key_sis_doviz_raporlama combo Raporlama Dövizi
  [TEK SIP IRS FAT] raporlamadovizkuru num4 Raporlama Döviz Kuru
  [FAT] efaturasenaryosu combo E-Fatura Senaryosu
  [FAT] efaturatipkodu combo E-Fatura Tipi
  [FAT] efatalias combo E-Fatura Posta Kutusu
  [FAT] efaturavergimuafiyetkodu lookup Vergi Muafiyet Kodu
  [FAT] efaturavergimuafiyetsebebi text Vergi Muafiyet Sebebi
  [FAT] earsivgonderimsekli combo E-Arşiv Gönderim Şekli
  [FAT] earsivgonderimeposta text E-Arşiv E-Postası
  [FAT] earsivodemetarihi date E-Arşiv Ödeme Tarihi
  [FAT] _key_sis_data_earsivxslt lookup E-Arşiv Tasarımı
  [FAT] _key_sis_data_efaturaxslt lookup E-Fatura Tasarımı
  [IRS FAT] eirsalias combo E-İrsaliye Posta Kutusu
  [IRS] eirsaliyesenaryosu combo E-İrsaliye Senaryosu
  [IRS] eirsaliyetipkodu combo E-İrsaliye Tipi
  [IRS FAT] _key_sis_data_eirsaliyexslt lookup E-İrsaliye Tasarımı`;

/**
 * The mark "!" makes all five read-only on the screen. headerColumns doesn't read this list, so
 * these sums aren't among the columns that it returns.
 */
const totalFields = `
  toplamindirim !num2 Toplam İndirim
  toplammasraf !num2 Toplam Masraf
  toplam !num2 Toplam
  toplamkdv !num2 KDV
  net !num2 Genel Toplam`;

/**
 * The percentage can be typed while the amount is read-only. Unlike the totals, both are returned
 * by headerColumns, although they stand on a page of their own.
 */
const withholdingFields = `
  stopajyuzde num2 Stopaj %
  stopajtutari !num2 Stopaj Tutarı`;

/**
 * MAL and TLP name their product and unit columns differently from the other kinds. The brackets
 * must agree with cardField, unitField and warehouseField in kinds.ts, or the screen shows a
 * column that the line doesn't have. A name with a dot, such as __private.anabirimfiyati, keeps
 * its own prefix instead of getting the model's.
 */
const lineFields = `
  [TEK SIP IRS FAT TSL] kalemturu combo Kalem Türü
  [TEK SIP IRS FAT TSL] _key_kalemturu lookup Stok Kodu
  [TEK SIP IRS FAT TSL] _key_scf_kalem_birimleri combo Birim
  [MAL TLP] _key_scf_stokkart lookup Stok Kodu
  [MAL TLP] _key_scf_stokkart_birimleri combo Birim
  miktar num2 Miktar
  birimfiyati num4 Birim Fiyatı
  yerelbirimfiyati num4 Yerel Birim Fiyatı
  __private.anabirimfiyati !num4 Ana Birim Fiyatı
  _key_sis_doviz combo Döviz
  dovizkuru num4 Döviz Kuru
  tutari num2 Tutarı
  [TEK SIP IRS FAT TSL] indirim1 num2 İndirim 1 %
  [TEK SIP IRS FAT TSL] indirim2 num2 İndirim 2 %
  [TEK SIP IRS FAT TSL] indirim3 num2 İndirim 3 %
  [TEK SIP IRS FAT TSL] indirim4 num2 İndirim 4 %
  [TEK SIP IRS FAT TSL] indirim5 num2 İndirim 5 %
  [TEK SIP IRS FAT TSL] indirimtoplam num2 Toplam İndirim %
  [TEK SIP IRS FAT TSL] indirimtutari num2 İndirim Tutarı
  [TEK SIP IRS FAT TSL] kdv num0 KDV %
  [TEK SIP IRS FAT TSL] kdvdurumu combo KDV Durumu
  [TEK SIP IRS FAT TSL] kdvtutari !num2 KDV Tutarı
  [TEK SIP IRS FAT] kdvtevkifatkodu lookup Tevkifat Kodu
  [TEK SIP IRS FAT] kdvtevkifatorani num2 Tevkifat Oranı
  __private.sontutaryerel !num2 Son Tutar (Yerel)
  __private.sontutardovizli !num2 Son Tutar (Dövizli)
  [TEK SIP IRS FAT TSL] _key_sis_depo_source combo Depo
  [IRS] _key_sis_depo_dest combo Karşı Depo
  [MAL TLP] _key_sis_depo combo Depo
  [TEK SIP IRS FAT] _key_scf_odeme_plani lookup Ödeme Planı
  [TEK SIP IRS FAT TSL] _key_scf_satiselemani lookup Satış Elemanı
  [SIP TEK] teslimattarihi date Teslimat Tarihi
  [TLP] ihtiyactarihi date İhtiyaç Tarihi
  [SIP] rezervasyon combo Rezervasyon
  _key_sis_ozelkod lookup Özel Kod
  ozelalan1 text Özel Alan 1
  ozelalan2 text Özel Alan 2
  ozelalan3 text Özel Alan 3
  ozelalan4 text Özel Alan 4
  ozelalan5 text Özel Alan 5
  note note Not
  note2 note Not 2`;

/**
 * The first three rows must stay first and in this order, and without brackets:
 * createDocumentTemplate takes them by position and replaces their choices and their lookup.
 */
const footerFields = `
  kalemturu combo Kalem Türü
  turu combo İşlem
  _key_kalemturu lookup Kart
  oran num2 Oran / Tutar
  _key_sis_doviz combo Döviz
  dovizkuru num4 Döviz Kuru
  kdv num0 KDV %
  tutar num2 Hesaplanan Tutar
  aciklama text Açıklama`;

const serialFields = `
  numarasi text Numarası
  miktar num2 Miktar`;
const variantFields = `
  varyant text Varyant
  miktar num2 Miktar
  birimfiyati num4 Birim Fiyatı`;

/**
 * For each lookup field: the screen that opens, the column there that holds the code, then the
 * columns shown as information. Ordinary special codes and the XSLT designs have no entry, because
 * createFields has a fallback for them.
 */
const lookupLists: Record<string, [screen: string, code: string, ...info: string[]]> = {
  _key_scf_carikart: ['scf1100', 'carikartkodu', 'unvan'],
  _key_scf_carikart_adresleri: ['scf1130', 'adresadi', 'adres1'],
  _key_scf_carikart_yetkili: ['scf1200', 'kodu', 'adsoyad'],
  _key_scf_odeme_plani: ['scf4000', 'kodu', 'aciklama'],
  _key_scf_satiselemani: ['scf6000', 'kodu', 'aciklama'],
  _key_scf_kasa: ['scf3000', 'kasakartkodu', 'adi'],
  _key_scf_sevkaraci: ['scf2180', 'kodu', 'plaka'],
  _key_krg_firma: ['krg1000', 'kodu', 'aciklama'],
  _key_sis_ust_islem_turu: ['sis6100', 'kodu', 'aciklama'],
  _key_sis_seviyekodu: ['sis3400', 'kod', 'aciklama'],
  _key_sis_seviyekodu_kasafisi: ['sis3400', 'kod', 'aciklama'],
  _key_muh_masrafmerkezi: ['muh1100', 'kodu', 'aciklama'],
  _key_miy_firsat: ['miy1100', 'kodu', 'aciklama'],
  _key_kalemturu: ['scf2300', 'stokkartkodu', 'aciklama'],
  _key_scf_stokkart: ['scf2300', 'stokkartkodu', 'aciklama'],
  efaturavergimuafiyetkodu: ['sis9150i', 'kodu', 'aciklama'],
  kdvtevkifatkodu: ['sis9150t', 'kodu', 'aciklama'],
};

/**
 * Pairs of stored value and text. The first pair is also the default of the combo, so a new
 * document starts with '-1' until something else sets it.
 */
export const eInvoiceScenarios: [string, string][] = [
  ['-1', '-'],
  ['0', 'E Fatura Temel'],
  ['1', 'E Fatura Ticari'],
  ['2', 'E Arşiv Normal'],
  ['3', 'E Arşiv İnternet'],
];
export const eDispatchScenarios: [string, string][] = [
  ['-1', '-'],
  ['0', 'E İrsaliye Temel'],
];
const yesNo = [
  ['E', 'Evet'],
  ['H', 'Hayır'],
];
/**
 * Screen and code column of the card behind a footer item. The template starts with INDR, which
 * must match the default of the item's first field.
 */
const footerCards: Row = { INDR: ['scf2820', 'indirimkodu'], MSRF: ['scf2840', 'masrafkodu'] };

/** Returns all branches or warehouses, because goods can also be sent where the user doesn't work. */
function destinations({ db }: CallContext, name: string): unknown[] {
  if (name.startsWith('_key_sis_sube')) return db.table('sis_sube').map(row => [row._key, row.subeadi]);
  // The branch stands before the warehouse, as in "Sahil - Sahil Depo", because this list mixes
  // the warehouses of all branches. Each warehouse must have an existing branch: the lookup has no
  // fallback and would throw.
  const nameOf = (row: Row) => `${db.find(row._key_sis_sube)!.subeadi} - ${row.depoadi}`;
  return db.table('sis_depo').map(row => [row._key, nameOf(row)]);
}

/** Returns value and text of each choice of a field; [] if it has none. */
function choicesOf(kind: StoredKind, name: string, ctx: CallContext): unknown[] {
  // This test must come before the ones by prefix. A name like _key_sis_depo_dest also begins with
  // _key_sis_depo and would otherwise get just the user's own warehouses, which is what it does
  // get if the company can't send to any branch.
  if (name.endsWith('_dest') && companyOf(ctx.db).canSendToAnyBranch) return destinations(ctx, name);
  const branches = branchesOf(ctx.db, ctx.user);
  if (name.startsWith('_key_sis_doviz')) return ctx.db.table('sis_doviz').map(row => [row._key, row.adi]);
  if (name.startsWith('_key_sis_sube')) return branches.map(row => [row._key, row.subeadi]);
  if (name.startsWith('_key_sis_depo'))
    return branches.flatMap(({ depolar }) => depolar.map((row: Row) => [row._key, row.depoadi]));
  const lists: Record<string, unknown[]> = {
    turu: kind.subKinds.length ? kind.subKinds.map(({ turu, name: text }) => [turu, text]) : [['', 'Talep']],
    onay: [
      ['TEKLIF', 'Teklif Durumunda'],
      ['ANALIZ', 'Analiz Aşamasında'],
      ['KABUL', 'Kabul Edildi'],
      ['RET', 'Reddedildi'],
    ],
    kalemturu: [
      ['MLZM', 'Malzeme'],
      ['HZMT', 'Hizmet'],
    ],
    kdvdurumu: [
      ['H', 'Hariç'],
      ['D', 'Dahil'],
    ],
    karsifirma: [
      ['C', 'Cari Hesap'],
      ['K', 'Kendi Şubemiz'],
    ],
    rezervasyon: yesNo,
    efaturasenaryosu: eInvoiceScenarios,
    efaturatipkodu: [
      ['SATIS', 'Satış'],
      ['IADE', 'İade'],
      ['ISTISNA', 'İstisna'],
      ['TEVKIFAT', 'Tevkifat'],
    ],
    earsivgonderimsekli: [
      ['0', 'Kağıt'],
      ['1', 'Elektronik'],
    ],
    eirsaliyesenaryosu: eDispatchScenarios,
    eirsaliyetipkodu: [
      ['SEVK', 'Sevk'],
      ['MATBUDAN', 'Matbudan'],
    ],
  };
  // Units and the e-document mailboxes have no list here, so their combos start with no choices
  // and an empty default.
  return lists[name] ?? [];
}

/**
 * The groups are kinds, name, mark, widget, decimals and title. "[FAT] kasafisno keyedit Kasa Fiş
 * No" gives FAT, kasafisno, no mark, keyedit, no decimals and the rest as title. In "num4" the
 * widget takes letters only, so the 4 falls into the group for decimals, which holds one digit at
 * most.
 */
const fieldPattern = /^\s*(?:\[([A-Z ]+)\] )?(\S+) ([*!]?)([a-z]+)(\d?) (.+)$/;

/** Returns the fields of a page as the server describes them, only those that this kind of document has. */
function createFields(text: string, kind: StoredKind, model: string, ctx: CallContext): Row[] {
  // Each list begins with a line break, so its first row is empty. It doesn't match the pattern,
  // and the filter drops it together with the rows of other kinds. A mistyped row would vanish the
  // same way, without an error.
  return text
    .split('\n')
    .map(row => fieldPattern.exec(row))
    .filter(found => found && (!found[1] || found[1].split(' ').includes(kind.type)))
    .map(found => {
      const [, , name, mark, widget, decimals, title] = found!;
      // The model goes before the name, so tarih in a model scf_fatura becomes scf_fatura.tarih.
      // The app can then tell the dovizkuru of the header from that of a line.
      const field: Row = {
        fieldname: name!.includes('.') ? name : `${model}.${name}`,
        title,
        widgettype: widget === 'num' ? 'numeric' : widget,
        show: true,
        mandatory: mark === '*',
        readonly: mark === '!',
      };
      if (widget === 'num') Object.assign(field, { precision: Number(decimals), default: '0' });
      if (widget === 'combo') {
        const choices = choicesOf(kind, name!, ctx);
        field.widgetinit = writeJson(choices);
        // The value of the first choice is the default, so the order of the choices matters:
        // kdvdurumu starts with H and onay with TEKLIF.
        field.default = (choices[0] as unknown[] | undefined)?.[0] ?? '';
      }
      if (widget === 'lookup') {
        // A lookup without an entry of its own opens sis5300 if its name contains "xslt",
        // otherwise sis3500, the screen that fields such as _key_sis_ozelkod1 get.
        const [targetscreenid, targetresultkey, ...infofields] =
          lookupLists[name!] ??
          (name!.includes('xslt') ? ['sis5300', 'kodu', 'aciklama'] : ['sis3500', 'kodu', 'aciklama']);
        Object.assign(field, { targetscreenid, targetresultkey, infofields, filter: [] });
      }
      return field;
    });
}

/** Returns the fields of a new document's header, in the order of the screen. */
export function headerColumns(kind: StoredKind): { name: string; widget: string }[] {
  // Uses the same pattern and filter as createFields, so the columns of a header and the fields of
  // its screen can't drift apart. The widget comes without its decimals: "num4" is returned as
  // "num".
  return [generalFields, furtherFields, withholdingFields]
    .flatMap(text => text.split('\n'))
    .map(row => fieldPattern.exec(row))
    .filter(found => found && (!found[1] || found[1].split(' ').includes(kind.type)))
    .map(found => ({ name: found![2]!, widget: found![4]! }));
}

/** Returns the pages of a document's screen, as the server describes them. */
export function createDocumentTemplate(kind: StoredKind, ctx: CallContext): Row[] {
  const { table } = kind;
  // The model's name is needed before the fields are made, as it becomes their prefix. The extra
  // properties are spread last, so a list page can replace the type, tag and subpages set here.
  const page = (pagename: string, text: string, more: Row = {}): Row => {
    const modelname = more.modelname ?? table;
    const alanlar = createFields(text, kind, modelname, ctx);
    return { pagename, pagetype: 'Normal', tagname: '', modelname, alanlar, subpages: [], ...more };
  };
  // Cuts "m_" off the tag to name the model: with the table scf_fatura, m_varyantlar becomes
  // scf_fatura_varyantlar.
  const detail = (pagename: string, text: string, tagname: string) =>
    page(pagename, text, { pagetype: 'Liste', tagname, modelname: `${table}_${tagname.slice(2)}` });
  const variants = detail('Varyantlar', variantFields, 'm_varyantlar');
  const serials = detail('Seri / Lot', serialFields, 'm_seriler');
  const items = page('İndirim ve Masraflar', footerFields, {
    pagetype: 'Liste',
    tagname: 'm_altlar',
    modelname: `${table}_alti`,
  });
  // createFields has filled these fields as if they belonged to a product line: kalemturu with
  // goods and services, turu with the sub-kinds of the document, and the lookup with the stock
  // cards. A footer item is a discount or an expense, so all three are overwritten.
  const [first, action, card] = items.alanlar as [Row, Row, Row];
  first.widgetinit = writeJson([
    ['INDR', 'İndirim'],
    ['MSRF', 'Masraf'],
  ]);
  first.default = 'INDR';
  // The app fills in these two fields when the user has chosen discount or expense.
  Object.assign(action, { widgetinit: '[]', default: 'TDY' });
  Object.assign(card, {
    targetscreenid: footerCards.INDR[0],
    targetresultkey: footerCards.INDR[1],
    infofields: ['aciklama'],
  });
  // The order of the pages is their order in the reply. Serials and variants hang below the lines
  // as subpages; a request (TLP) has variants but no serials.
  return [
    page('Genel Bilgiler', generalFields),
    page('Diğer Bilgiler', furtherFields),
    page('Kalemler', lineFields, {
      pagetype: 'Liste',
      tagname: 'm_kalemler',
      modelname: `${table}_kalemi`,
      subpages: kind.type === 'TLP' ? [variants] : [serials, variants],
    }),
    items,
    page('Alt Toplamlar', totalFields),
    page('Stopaj', withholdingFields),
  ];
}
