/** Shelves of the two warehouses that have them, and the slips about what is put there. */
import { shelfPrinting, shelfSlipKinds, shelfSlipSources, shelfSlipStates } from '../../src/core/methods.ts';
import { type Area, type Db, decimal, type Row, refusal } from '../core.ts';
import { parameters } from '../system/parameters.ts';
import { documentLines, hasRemainingQuantity, MOVEMENTS, SLIPS, shelfLists } from './shelfContents.ts';
import { shelfSlips } from './shelfSlips.ts';

// Adds the shelf parameters to the shared set as soon as the module is loaded, then exports one
// area that joins the lists and methods of the two sibling modules. Seeding stores a warehouse's
// shelves first and then a finished entry slip, because each movement needs the key of its shelf.
// No stock level is kept with a shelf: the seeded movements are the opening stock that later
// computations add up. Warehouses, products and serial or lot numbers must exist before seeding,
// which reads them.
Object.assign(parameters, {
  'scf.rafyeri.siparis.fisyazdirma': shelfPrinting.ask,
  'scf.rafyeri.irsaliye.fisyazdirma': shelfPrinting.ask,
  'scf.rafyeri.belgekalemleri.siralama': 'sonrafyeri',
  'scf.rafyeri.belgekalemleri.siralama2': '',
  'scf.rafyeri.belgekalemleri.siralamaturu': 'asc',
  'scf.rafyeri.belgekalemleri.siralamaturu2': 'asc',
});

/** Stores six shelves for each corridor and returns them. "A-01-02" is corridor A, shelf 1, level 2. */
function addShelves(db: Db, warehouse: Row, corridors: string): Row[] {
  return [...corridors].flatMap(corridor =>
    Array.from({ length: 6 }, (_, n) => {
      // `n` runs through the levels of a shelf before it moves to the next one: n = 4 gives shelf
      // 2 and level 2, so corridor A gets "A-02-02".
      const [shelf, level] = [Math.floor(n / 3) + 1, (n % 3) + 1];
      return db.add('scf_rafyeri', {
        kod: `${corridor}-0${shelf}-0${level}`,
        aciklama: `${corridor} koridoru, ${shelf}. raf, ${level}. kat`,
        _key_sis_depo: warehouse._key,
        en: decimal(120),
        boy: decimal(80),
        maxnetagirlik: decimal(level === 1 ? 800 : 400),
        maxdesi: decimal(60),
        durum: 'A',
      });
    }),
  );
}

/**
 * Stores the slip that put all products onto the shelves of a warehouse. `quantities`: how many lie on a product's two
 * shelves.
 */
function fillShelves(db: Db, warehouse: Row, shelves: Row[], at: number, quantities: [number, number]) {
  // The slip is finished and names no documents, so `requireOpenSlip` refuses changes to it and it
  // doesn't block a document for a new slip.
  const slip = db.add(SLIPS, {
    fisno: `RF00000${at}`,
    aciklama: `${warehouse.depoadi} ilk yerleşim`,
    tarih: db.day(-90),
    saat: '08:30:00',
    turu: shelfSlipKinds.entry,
    belgeturu: shelfSlipSources.none,
    surec: shelfSlipStates.done,
    durum: 'A',
    _key_sis_depo: warehouse._key,
    _key_scf_belgeler: [],
  });
  // Key 0 as `_key_kalem` ties the movement to no document line, so the opening stock doesn't
  // reduce what documents still need.
  const put = (card: Row, place: Row, amount: number, numbers: Row[] = []) =>
    db.add(MOVEMENTS, {
      _key_scf_rafyeri_fisi: slip._key,
      _key_kalem: 0n,
      _key_scf_siparis_kalemi: 0n,
      _key_scf_stokkart: card._key,
      _key_scf_stokkart_birimleri: card.m_birimler[0]._key,
      _key_scf_rafyeri: place._key,
      _key_scf_rafyeri_dest: 0n,
      miktar: decimal(amount),
      m_numaralar: numbers,
    });
  const cards = db.table('scf_stokkart').filter(card => card.durum === 'A' && !card.m_varyantlar.length);
  for (const [i, card] of cards.entries()) {
    // Marks this product as not kept on shelves, which makes `hasRemainingQuantity` false for its
    // document lines.
    if (card.stokkartkodu === 'OZL-POSET') card.rafyeritakibi = 'f';
    else if (card.takip === '-') {
      put(card, shelves[i % shelves.length]!, quantities[0]);
      // The step of 7 gives two different shelves in both warehouses: with 18 shelves, product 12
      // lies on 12 and 1; with 6 shelves, product 5 lies on 5 and 0.
      put(card, shelves[(i + 7) % shelves.length]!, quantities[1]);
    } else if (at === 1) {
      // Numbered products are stored only for the first warehouse, so no serial lies in two
      // places. A serial counts as 1, a lot as 40.
      const many = card.takip === 'S' ? 1 : 40;
      const numbers = db.table('scf_serilot').filter(row => row._key_kalemturu === card._key);
      const rows = numbers.map(({ numarasi, turu }) => ({
        numarasi,
        turu,
        miktar: decimal(many),
        aciklama: card.aciklama,
      }));
      // The movement's quantity equals the sum of its number rows: three lots give 120.
      put(card, shelves[i % shelves.length]!, many * rows.length, rows);
    }
  }
}

export const area: Area = {
  lists: {
    scf7100: 'scf_rafyeri_fisi',
    scf7105: 'scf_rafyeri_fisi_belge_kalemleri',
    scf7106: 'scf_rafyeri_fisi_islemler',
    scf7108: 'scf_rafyeri_stok_miktar',
    scf7110: 'scf_rafyeri_fisi_islemler_serilot',
  },
  rights: 'scf scf7000* scf7100*:05-06',
  tables: [SLIPS, MOVEMENTS],
  seed(db) {
    const [main, coast] = db.table('sis_depo').filter(row => row.rafyeritakibi === 't') as [Row, Row];
    fillShelves(db, main, addShelves(db, main, 'ABC'), 1, [60, 40]);
    fillShelves(db, coast, addShelves(db, coast, 'S'), 2, [10, 5]);
  },
  forms: {
    scf7001: [
      'scf_rafyeri',
      { 'Raf Yeri': '*kod *aciklama *_key_sis_depo en boy maxnetagirlik maxdesi durum' },
    ],
  },
  columnTitles: `
    en                       En (cm)                   numeric:2
    boy                      Boy (cm)                  numeric:2
    maxnetagirlik            En Çok Net Ağırlık (kg)   numeric:2
    maxdesi                  En Çok Desi               numeric:2
    rafyerikodu              Raf Yeri
    rafyerimiktar            Miktar                    numeric:2
    kalanmiktar              Kalan Miktar              numeric:2
    stokkartaciklama         Stok Adı
    sonrafyeri               Son Raf Yeri
    surecack                 Süreç
  `,
  joinedColumns: {
    // Documents have their warehouse in another field.
    _key_sis_depo: ['_key_sis_depo_source'],
    rafyerisevkedildi: [
      (row, db) =>
        row.m_kalemler && '_key_sis_depo_dest' in row
          ? documentLines(row._key, { db }).some(hasRemainingQuantity)
            ? 'H'
            : 'E'
          : undefined,
    ],
  },
  computedLists: { ...shelfLists, ...shelfSlips.computedLists },
  methods: shelfSlips.methods,
  beforeStoring: {
    scf_rafyeri(row, { db }, old) {
      // An unknown warehouse fails this test as well, because `?.` then gives undefined.
      if (db.find(row._key_sis_depo)?.rafyeritakibi !== 't')
        throw refusal('Bu depoda raf yeri takibi yapılmıyor.');
      // Codes are unique across all warehouses, because a scanned shelf is looked up by `kod`
      // alone. `old` is left out so that a shelf can be saved again under its own code.
      if (db.table('scf_rafyeri').some(other => other !== old && other.kod === row.kod))
        throw refusal(`${row.kod} kodlu raf yeri zaten var.`);
    },
  },
};
