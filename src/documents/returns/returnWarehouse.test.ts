/*
 * Checks which warehouse returned goods leave from, on the header, on the lines and in the texts
 * shown before a save. Each case first books purchases or sales in the demo company, then opens a
 * return for the same account and feeds it the booked lines as if they had been picked in the
 * list. The bookings have to be stored first, as their list rows are what the return starts from.
 * The company's data is reset before each case, so no booking is carried over into the next.
 */
import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import { grantRights } from '@/core/testing';
import { appServices } from '@/framework/appServices';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { demoCompany, openInCompany } from '../form/testing';

const WAREHOUSE = '_key_sis_depo_source';
const warehouse = (name: string) => demoCompany.findRow('sis_depo', 'depoadi', name);
/**
 * The account is set here because the list of sold lines can't be opened without one; bookings and
 * returns share it.
 */
const open = async (sifType: string, sifTur: string) => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType, sifTur } });
  const account = demoCompany.findRow('scf_carikart', 'carikartkodu', '120.010')._key;
  await document.session.changeHeader('_key_scf_carikart', account);
  return document;
};

/** Stores a purchase or sale of 5 pieces in a warehouse, and returns its line as the list shows it. */
async function book(sifType: string, sifTur: string, stokkartkodu: string, place: string): Promise<Row> {
  const document = await open(sifType, sifTur);
  // Warehouse and product together make the number unique within a case, such as "Mağaza-KRT-001",
  // so the search in the list below finds this very booking.
  const fisno = `${place}-${stokkartkodu}`;
  await document.session.changeHeader(WAREHOUSE, warehouse(place)._key);
  await document.session.changeHeader('fisno', fisno);
  const key = demoCompany.findRow('scf_stokkart', 'stokkartkodu', stokkartkodu)._key;
  await document.session.addLines([{ kalem_turu: 'MLZM', key, miktar: '5' }]);
  await document.session.save({ earsivrapor: true });
  await document.leave();
  const list = `${document.setup.kind.table}_listele_ayrintili`;
  const row = demoCompany.fetchResult(list).find((one: Row) => one.fisno === fisno);
  // Adds what the user would enter in the list: 2 of the 5 pieces, so the return stays below what
  // was booked.
  return { ...row, selectedBirim: 'satir', selectedMiktar: '2' };
}

beforeEach(() => {
  grantRights();
  demoCompany.resetData();
  // `nameOfWarehouse` looks names up here and gives "-" for a key that it doesn't find, so the
  // list must hold the demo company's warehouses.
  jest.replaceProperty(data, 'depolar', demoCompany.fetchResult('sis_depo_listele'));
});

interface Case {
  /** Type, kind of the purchase or sale, and kind of its return. */
  kinds?: [type: string, turu: string, returnTuru: string];
  /** Where the goods of each selected line were booked. */
  booked: string[];
  /** The only warehouse in which the user may book. */
  only?: string;
  /** The warehouse that he chooses himself. */
  chosen?: string;
  /** What the return's header and lines leave from, and what the question before the save says of it. */
  header: string;
  lines: string[];
  says: string[];
}
const OWN = 'Merkez Depo';
const SHOP = 'Mağaza';
/**
 * Start of the warning for a line that leaves from elsewhere than it was received; each case
 * appends the warehouse that it leaves. The product is the one booked first.
 */
const ELSEWHERE = `Defter Çizgili 60 Yaprak: alındığı depo Merkez - ${SHOP}, çıkacağı depo`;
test.each<[string, Case]>([
  [
    'leave the warehouse in which they were received',
    { booked: [SHOP, SHOP], header: SHOP, lines: [SHOP, SHOP], says: [`Depo: Merkez - ${SHOP}`] },
  ],
  [
    'do so on a dispatch note',
    {
      kinds: ['IRS', '1', '6'],
      booked: [SHOP],
      header: SHOP,
      lines: [SHOP],
      says: [`Depo: Merkez - ${SHOP}`],
    },
  ],
  [
    'leave several warehouses if they were received in several',
    {
      booked: [SHOP, OWN],
      header: OWN,
      lines: [SHOP, OWN],
      says: [`Depo: Merkez - ${SHOP}, Merkez - ${OWN}`],
    },
  ],
  [
    'leave the user’s own if he may not book in theirs, and he reads that',
    {
      booked: [SHOP],
      only: OWN,
      header: OWN,
      lines: [OWN],
      says: [`Depo: Merkez - ${OWN}`, `${ELSEWHERE} Merkez - ${OWN}`],
    },
  ],
  [
    'leave the one that he has chosen',
    {
      booked: [SHOP],
      chosen: 'Sahil Depo',
      header: 'Sahil Depo',
      lines: ['Sahil Depo'],
      says: ['Depo: Sahil - Sahil Depo', `${ELSEWHERE} Sahil - Sahil Depo`],
    },
  ],
  [
    'come into the user’s own if a customer returns them',
    { kinds: ['FAT', '3', '8'], booked: [SHOP], header: OWN, lines: [OWN], says: [] },
  ],
])(
  'returned goods %s',
  async (_, { kinds = ['FAT', '1', '6'], booked, only, chosen, header, lines, says }) => {
    const [type, turu, returnTuru] = kinds;
    const rows: Row[] = [];
    // Each booking gets its own product; there are two, so a case can name two places at most.
    for (const [at, place] of booked.entries())
      rows.push(await book(type, turu, ['KRT-001', 'KRT-004'][at]!, place));
    // Restricted only after the bookings, which may be in a warehouse that is closed to the user
    // from here on.
    if (only) jest.replaceProperty(data, 'depoListIslem', [warehouse(only) as never]);
    const document = await open(type, returnTuru);
    // Has to come before the lines are selected: `warehouseToReturnFrom` looks for this change in
    // the edit log and then lets the document's own warehouse count.
    if (chosen) await document.session.changeHeader(WAREHOUSE, warehouse(chosen)._key);
    jest.spyOn(appServices, 'openScreen').mockResolvedValue(rows);
    await document.returns.selectLines();

    const { session } = document;
    // With goods from both `SHOP` and `OWN` the header keeps `OWN`, as `takeOverWarehouse` changes
    // it only if all lines agree.
    expect(session.document![WAREHOUSE]?.depoadi).toBe(header);
    expect(session.lines.map(line => line[WAREHOUSE]?.depoadi)).toEqual(lines);
    expect((await recordConfirmationTexts(document)).filter(text => /depo/i.test(text))).toEqual(says);
    await document.leave();
  },
);
