/*
 * Checks that goods delivered beyond an order get the price agreed in it, or that the user is told
 * where they don't. Each test stores an order, takes it over into a dispatch note, scans more
 * goods and compares the lines. All share demoCompany, which order() resets, so it has to run
 * before the other documents are opened.
 */
import { toBigOrZero } from '@/core/numbers';
import { grantRights } from '@/core/testing';
import { runDocumentAction } from '@/documents/form/documentActions';
import type { OpenDocument } from '@/documents/form/openDocument';
import { demoCompany, openInCompany } from '@/documents/form/testing';
import { appServices } from '@/framework/appServices';
import type { Row } from '@/framework/session/editingSession';

const product = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'KRT-004');
const units: Row[] = demoCompany.fetchResult('scf_stokkart_getir', { key: product._key }).m_birimler;
const [piece, box] = units.map(unit => unit.m_barkodlar[0].barkod) as [string, string];

/** Opens a new document for a customer. `seesPrices`: whether the user may see and change them. */
async function open(sifType: string, sifTur: string, seesPrices = true) {
  const cariData = demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003');
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType, sifTur, cariData } });
  // Without `seesPrices`, refuses the rights that begin with gen.scf.scf2000 or gen.scf.scf2100
  // and grants the others.
  jest
    .spyOn(document.setup, 'hasRight')
    .mockImplementation(right => seesPrices || !/^gen\.scf\.scf2[01]00/.test(right));
  // Answers by the question's title. For the order's price it takes the second choice, the cheaper
  // of two, as they are offered dearest first.
  jest
    .mocked(appServices.askUser)
    .mockImplementation(async (title, _, choices: any) =>
      title === 'Siparişte Var' ? 'Ekle' : title === 'Sipariş Fiyatı' ? choices[1] : 'Tamam',
    );
  return document;
}
const scan = (document: OpenDocument, no: string, miktar: string) =>
  document.enterCodes('multi_barcode', [{ no, miktar }]);
function transfer(document: OpenDocument, action: 'siparisfisi' | 'irsaliye', row: Row) {
  // Stands in for the list where the user picks the document to take over, so it must be set
  // before the action runs.
  jest.spyOn(appServices, 'openScreen').mockResolvedValue([row]);
  return runDocumentAction(document, action);
}
async function store(document: OpenDocument): Promise<Row> {
  await document.session.changeHeader('fisno', 'A-1');
  await document.save();
  return demoCompany.findRow(document.setup.kind.table, 'fisno', 'A-1');
}
/** Stores an order with ten pieces on each of these terms. */
async function order(...terms: Row[]): Promise<Row> {
  grantRights();
  demoCompany.resetData();
  const document = await open('SIP', '2');
  const { session } = document;
  for (const agreed of terms) {
    await session.addLines([{ kalem_turu: 'MLZM', key: product._key, miktar: '10' }]);
    // Enters the terms in the order they are written: a new currency changes the rate, so it has
    // to come before `dovizkuru`.
    for (const [name, value] of Object.entries(agreed))
      await session.changeLine(session.state.lineIds.at(-1)!, name, value);
  }
  return store(document);
}
/** What a piece on each line comes to in the end, as the server has computed it. */
const costs = ({ session }: OpenDocument) =>
  session.lines.map(line => toBigOrZero(line.sontutaryerel).div(toBigOrZero(line.anamiktar)).toFixed(3));
const pricesNamed = async (document: OpenDocument) =>
  (await document.confirmationLines()).filter(({ text }) => text.includes('siparişten fazla olan'));

// In the main currency, 2 dollars at 20.5 come to 41, and 7 with 1% VAT in it to 700 / 101 =
// 6.9307 net.
test.each([
  ['a price', { birimfiyati: '6.85' }],
  [
    'a price in dollars, at a rate of its own',
    { _key_sis_doviz: '1837', dovizkuru: '20.5', birimfiyati: '2' },
  ],
  ['a discount', { indirim2: '12.5' }],
  ['a price with another VAT in it', { kdvdurumu: 'D', kdv: '1', birimfiyati: '7' }],
])('what is delivered beyond an order costs what was agreed there, also by the box: %s', async (_, terms) => {
  const stored = await order(terms);
  const note = await open('IRS', '3');
  await transfer(note, 'siparisfisi', stored);
  await scan(note, piece, '3');
  await scan(note, box, '2');
  // The order's line comes first, then those for the surplus pieces and boxes. costs() divides by
  // the main quantity, so a box compares with a piece.
  const [agreed, ...beyond] = costs(note);
  expect(beyond).toEqual([agreed, agreed]);
  expect(await pricesNamed(note)).toEqual([]);
  await note.leave();
});

test('an order with two prices for a product leaves the choice to the user, before the save; a free sample is none', async () => {
  const stored = await order({ birimfiyati: '9' }, { birimfiyati: '7' }, { birimfiyati: '0' });
  const note = await open('IRS', '3');
  await transfer(note, 'siparisfisi', stored);
  await scan(note, piece, '3');
  // The line at 0 is left out, so 9 and 7 remain. With two prices nothing is copied on scanning;
  // the button asks, and the second answer gives 7.
  const [named] = await pricesNamed(note);
  expect(named!.text).toMatch(/olan 3 Adet için fiyat .+, siparişte 9,00 TL\/Adet · 7,00 TL\/Adet$/);
  await named!.alternative!.apply();
  expect(Number(note.session.lines.at(-1)!.birimfiyati)).toBe(7);
  expect(await pricesNamed(note)).toEqual([]);
  await note.leave();
});

test('a box has the price of the ordered boxes, not of the pieces beside them', async () => {
  const boxes = { _key_scf_kalem_birimleri: units[1]!._key, birimfiyati: '90' };
  const stored = await order({ birimfiyati: '9' }, boxes);
  const note = await open('IRS', '3');
  await transfer(note, 'siparisfisi', stored);
  await scan(note, box, '1');
  // Ordered lines in the scanned unit are preferred, so 90 is copied instead of 9 times the pieces
  // in a box.
  expect(Number(note.session.lines.at(-1)!.birimfiyati)).toBe(90);
  await note.leave();
});

test('a storekeeper’s surplus has the list’s price, and whoever bills his note is told and can correct it', async () => {
  const stored = await order({ birimfiyati: '6.85' });
  const note = await open('IRS', '3', false);
  await transfer(note, 'siparisfisi', stored);
  await scan(note, piece, '3');
  expect(await pricesNamed(note)).toEqual([]);
  const [agreed, listed] = costs(note);
  expect(listed).not.toBe(agreed);
  const row = await store(note);

  const invoice = await open('FAT', '3');
  await transfer(invoice, 'irsaliye', row);
  // This user sees amounts, so the difference that raised no warning on the storekeeper's note
  // does so here, and the button copies the 6.85.
  const [named] = await pricesNamed(invoice);
  expect(named!.text).toMatch(/3 Adet için fiyat .+, siparişte 6,85 TL\/Adet$/);
  await named!.alternative!.apply();
  expect(costs(invoice)).toEqual([agreed, agreed]);
  expect(await pricesNamed(invoice)).toEqual([]);
  await invoice.leave();
});
