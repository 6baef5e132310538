/** Invents types of service forms and forms about boilers and air conditioners. */
import type Big from 'big.js';
import { type Db, decimal, type Row } from '../core.ts';
import { big, computeLine, toDecimal, unitFactor } from '../documents/amounts.ts';
import { unitOf } from '../documents/cards.ts';
import { itemInTurn, personName } from '../inventedNames.ts';
import { keyOf } from '../json.ts';
import { rateOf } from '../system/company.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

/**
 * Steps of each type of form: name, marks (b: first step, i: asks what was done, s: the customer signs, k: closes the
 * form), note.
 */
const processes: Record<string, [name: string, marks: string, note?: string][]> = {
  'ARZ Arıza': [
    ['Kayıt Alındı', 'b'],
    ['Yerinde İnceleme', '', 'Gaz vanasını kapatmadan kazana dokunmayın.'],
    ['Onarım', 'i'],
    ['Müşteriye Teslim', 's'],
    ['Kapandı', 'k'],
  ],
  'BKM Periyodik Bakım': [
    ['Planlandı', 'b'],
    ['Bakım Yapıldı', 'is'],
    ['Kapandı', 'k'],
  ],
  'KRL Kurulum': [
    ['Keşif', 'b'],
    ['Montaj', 'i'],
    ['Müşteriye Teslim', 's'],
  ],
  'ATL Atölye': [
    ['Teslim Alındı', 'bs'],
    ['Onarım', 'i'],
    ['Geri Verildi', 'sk'],
  ],
};

/** Returns a new line with a product or service and its price. */
export function createServiceLine(db: Db, card: Row, unit: unknown, amount: string, depot: unknown): Row {
  // Callers pass 0n or undefined when no unit was named, and rely on `unitOf` to find one even
  // then. The card must therefore have units, which `shy_malzemehizmet_ekle` checks before it adds
  // a line.
  const own = unitOf(card, unit)!;
  // A unit without a currency for its price counts as priced in lira. The rate below is taken for
  // the same currency, so the two fit together.
  const currency = keyOf(own._key_sis_doviz1) || db.lira;
  // The key 0n stands for a line that isn't stored yet; copied forms get it on their lines, too.
  // `kalemturu` depends on whether the card has a service code, and `sumAmounts` later separates
  // the totals by it. The two lists must be there even if empty, because `addMaterial` reads their
  // length.
  const line: Row = {
    _key: 0n,
    kalemturu: card.hizmetkartkodu ? 'HZMT' : 'MLZM',
    _key_kalemturu: card._key,
    _key_scf_kalem_birimleri: own._key,
    miktar: decimal(amount),
    birimfiyati: decimal(own.fiyat1 || 0),
    _key_sis_doviz: currency,
    dovizkuru: rateOf(db, currency),
    kdv: decimal(card.kdvsatis || 0),
    kdvdurumu: 'H',
    _key_sis_depo: depot,
    serikeys: [],
    serikeysnumaralar: '',
    aciklama: '',
    m_varyantlar: [],
  };
  // This comes last because the amounts depend on the quantity, price, rate and VAT set above. It
  // gives the line the `tutari` that `sumAmounts` adds up.
  return computeLine(line, 'miktar', unitFactor(own));
}

/** Stores types of forms, complaints, remedies and 14 forms about customers' devices. */
export function seedService(db: Db) {
  const user = db.table('sis_kullanici')[0]!;
  const by = { _user: user._key };
  const department = db.add('sis_departman', { kodu: 'SRV', aciklama: 'Servis', durum: 'A' })._key;
  // The first word of the key is the code and the rest is the name: "BKM Periyodik Bakım" gives
  // "BKM" and "Periyodik Bakım".
  const types = Object.entries(processes).map(([text, steps]) => {
    const [kodu, ...name] = text.split(' ');
    const type = db.add('shy_servisformu_tipi', { kodu, aciklama: name.join(' '), durum: 'A', ...by });
    // A step can have several marks: "is" sets both the question about the work and the signature.
    // The steps must be stored in this order, since the forms below take the last one as the end
    // of the process.
    for (const [aciklama, marks, note = ''] of steps)
      db.add('shy_servisformu_tipi_sureci', {
        _key_shy_servisformu_tipi: type._key,
        aciklama,
        note,
        baslangicsureci: marks.includes('b') ? 't' : 'f',
        yapilanislempenceresiac: marks.includes('i') ? 't' : 'f',
        mobilimzapenceresiac: marks.includes('s') ? 't' : 'f',
        kapanissureci: marks.includes('k') ? 't' : 'f',
        _key_sis_departman: marks.includes('k') ? 0 : department,
      });
    return type;
  });
  const complaints = addRowsFromText(
    db,
    'shy_soruncozumturu',
    'kodu aciklama',
    `S001 Kazan yanmıyor|S002 Su kaçırıyor|S003 Basınç düşüyor|S004 Ses yapıyor|S005 Isıtmıyor`,
    { turu: 'S', ...by },
  );
  // Complaints and remedies share a table and differ in `turu`. They are paired by position: the
  // forms use the same index for both, so S002 about a leak goes with C002 about a new seal.
  const remedies = addRowsFromText(
    db,
    'shy_soruncozumturu',
    'kodu aciklama',
    `C001 Ateşleme elektrodu değişti|C002 Conta yenilendi|C003 Genleşme tankı basıldı|C004 Fan temizlendi|C005 Yıllık bakım yapıldı`,
    { turu: 'C', ...by },
  );
  const accounts = db.table('scf_carikart');
  const serials = db.table('scf_serilot').filter(row => row.turu === 'S');
  const stocks = db.table('scf_stokkart');
  const services = db.table('scf_hizmetkart');
  const depot = db.table('sis_depo')[0]!;
  // The account at `i * 2` is also the customer of form `i` below, which takes the serials in the
  // same order. That way a device's last service customer fits its form.
  for (const [i, serial] of serials.entries()) {
    const account = itemInTurn(accounts, i * 2);
    Object.assign(serial, {
      sonteknikserviscarisi: account._key,
      sonteknikserviscariunvan: account.unvan,
      sonsatiscarisi: itemInTurn(accounts, i * 2 + 1)._key,
      sonsatiscarikod: itemInTurn(accounts, i * 2 + 1).carikartkodu,
    });
  }
  for (let i = 0; i < 14; i++) {
    // Only the first three types are used, so ATL has steps but no forms.
    const type = itemInTurn(types, i % 3);
    const steps = db
      .table('shy_servisformu_tipi_sureci')
      .filter(row => row._key_shy_servisformu_tipi === type._key);
    const isClosed = i < 3;
    // A closed form is at the last step of its type, an open one at an earlier step. Form 3 has
    // the type ARZ and is open, so it gets the step at index 3, "Müşteriye Teslim".
    const process = isClosed ? steps.at(-1)! : itemInTurn(steps.slice(0, -1), i);
    const account = itemInTurn(accounts, i * 2);
    const address = account.m_adresler?.[0];
    const complaint = itemInTurn(complaints, i);
    const remedy = itemInTurn(remedies, i);
    // Later forms came in later but have a warranty that ends earlier. For form 6 the values are
    // -10 and 20, for form 7 they are -9 and -10, so from there on the warranty had ended before
    // the device came in. As only every third form can be covered, forms 0, 3 and 6 are.
    const [came, warrantyEnd] = [db.day(i - 16), db.day(200 - 30 * i)];
    const line = (values: Row): Row => ({ _key_sis_kullanici: user._key, ...values });
    // Forms 0 to 2 are closed, form 5 is reserved and the others are open. Each has one product,
    // and those with an odd index also have a service, so both totals occur.
    db.add('shy_servisformu', {
      fisno: `SRV${String(i + 1).padStart(6, '0')}`,
      belgeno: '',
      giristarihi: came,
      girissaati: `${String(8 + (i % 9)).padStart(2, '0')}:30:00`,
      bitistarihi: warrantyEnd,
      durum: isClosed ? 'K' : i === 5 ? 'R' : 'A',
      oncelik: i % 4 === 1 ? '2' : '1',
      kilitli: i === 4 ? 'E' : 'H',
      garantikapsaminda: i % 3 || warrantyEnd < came ? 'f' : 't',
      _key_shy_servisformu_tipi: type._key,
      _key_shy_servisformu_tipi_sureci: process._key,
      _key_scf_carikart: account._key,
      adres1: address?._key ?? 0n,
      adres2: address?.adres2 ?? '',
      adres3: '',
      ilce: address?.ilce ?? '',
      _key_sis_sehirler: address?._key_sis_sehirler ?? 0n,
      ilgilikisi: personName(i + 3),
      ceptel: `0500 000 07 ${String(i).padStart(2, '0')}`,
      telefon: '',
      telefon1: '',
      telefon2: '',
      eposta: account.eposta ?? '',
      fax: '',
      aciklama: '',
      seribilgi: '',
      teslimalanpersonel: '',
      teslimedenpersonel: '',
      takipcikullanicikeys: String(user._key),
      ilgilikullanicikeys: String(user._key),
      _key_scf_serilot: itemInTurn(serials, i)._key,
      _key_scf_serilot_karsi: 0n,
      _key_scf_stokkart_karsi: 0n,
      _key_sis_departman: i % 5 === 3 ? db.table('sis_departman')[1]!._key : department,
      _key_sis_sube: depot._key_sis_sube,
      _key_sis_depo: depot._key,
      _key_sis_depo_kullanilan: depot._key,
      _key_prj_proje: 0n,
      _key_scf_satiselemani: 0n,
      _key_sis_ust_islem_turu: 0n,
      irsaliye_cikis_fisturu: '1',
      ...Object.fromEntries([1, 2, 3, 4, 5].map(n => [`degerokuma${n}`, ''])),
      m_sorunlar: [line({ _key_shy_soruncozumturu: complaint._key, aciklama: complaint.aciklama })],
      m_yapilanislemler: isClosed
        ? [
            line({
              _key_shy_soruncozumturu: remedy._key,
              aciklama: remedy.aciklama,
              harcananzaman: decimal(1),
              harcananzamanturu: 'S',
            }),
          ]
        : [],
      m_malzemehizmet: [itemInTurn(stocks, i), ...(i % 2 ? [itemInTurn(services, i)] : [])].map(card =>
        createServiceLine(db, card, 0n, '1', depot._key),
      ),
      m_alinanhizmetler: [],
      ...by,
    });
  }
  // This must follow the loop, because it links each complaint note to the last form of the same
  // customer. A note whose customer has no form gets 0.
  for (const note of db.table('gts_notlar').filter(({ konu }) => konu === 'Şikâyet'))
    note._key_shy_servisformu =
      db.table('shy_servisformu').findLast(row => row._key_scf_carikart === note._key_scf_carikart)?._key ??
      0;
}

/** Returns the sum of the lines of one kind: "MLZM" products, "HZMT" services. */
export const sumAmounts = (lines: Row[], kind: string): string =>
  toDecimal(
    lines
      .filter(line => line.kalemturu === kind)
      .reduce<Big>((sum, line) => sum.plus(big(line.tutari)), big(0)),
  );
