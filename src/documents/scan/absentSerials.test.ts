/*
 * Checks which serial numbers the question before a save warns about, against demo company data.
 * Each test first sells one serial and stores that invoice, then opens a document, scans serials
 * and compares the warning texts. The cases cover outgoing and returning goods, a change of
 * warehouse, the correction of a stored sale and a server that doesn't answer.
 */
import type { Row } from '@/core/keys';
import { grantRights } from '@/core/testing';
import { recordConfirmationTexts } from '@/framework/question/testing';
import type { OpenDocument } from '../form/openDocument';
import { demoCompany, openInCompany } from '../form/testing';

const [FIRST, SECOND] = ['BO20261002', 'BO20261003'];
/**
 * Given a stored row it opens that document for correction, otherwise a new one.
 */
const open = async (sifType: string, sifTur: string, data?: Row) => {
  const parameters = { sifType, sifTur };
  return (await openInCompany({ mod: data ? 'Modify' : 'New', data, parameters })).document;
};
const scan = (document: OpenDocument, ...codes: string[]) =>
  document.enterCodes(
    'multi_serial',
    codes.map(no => ({ no, turu: 'S', miktar: '1' })),
  );
/**
 * Keeps just the texts that name one of these serials, so an empty list doesn't mean that there
 * was no other warning.
 */
const saysOfSerials = async (document: OpenDocument) =>
  (await recordConfirmationTexts(document)).filter(text => text.includes(' BO2026'));

/** Sells the first serial to another customer, and returns the stored invoice. */
async function sellFirst(): Promise<Row> {
  // The reset comes first, so that every test starts with the first serial unsold and finds a
  // single invoice A-1.
  grantRights();
  demoCompany.resetData();
  const sale = await open('FAT', '3');
  const account = demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003')._key;
  await sale.session.changeHeader('_key_scf_carikart', account);
  await sale.session.changeHeader('fisno', 'A-1');
  await scan(sale, FIRST!);
  // Shows that the serial is in stock before the sale, so a later warning must come from the sale.
  expect(await saysOfSerials(sale)).toEqual([]);
  await sale.save();
  return demoCompany.findRow('scf_fatura', 'fisno', 'A-1');
}

const GONE = `Barkod Okuyucu: ${FIRST} bu depoda görünmüyor`;
const chooseShop = ({ session }: OpenDocument) =>
  session.changeHeader('_key_sis_depo_source', demoCompany.findRow('sis_depo', 'depoadi', 'Mağaza')._key, {
    kalemdepo: true,
  });
test.each<[string, type: string, turu: string, (document: OpenDocument) => unknown, string[]]>([
  ['is named in the next invoice', 'FAT', '3', document => scan(document, FIRST!, SECOND!), [GONE]],
  ['is named in a dispatch note', 'IRS', '3', document => scan(document, FIRST!), [GONE]],
  ['comes back without a word', 'FAT', '8', document => scan(document, FIRST!), []],
  [
    'is named together with one that is in another warehouse',
    'FAT',
    '3',
    async document => {
      // Scanned before the warehouse changes, so the check has to go by the warehouse at the time
      // of the question. Both serials share a line and therefore one warning.
      await scan(document, FIRST!, SECOND!);
      await chooseShop(document);
    },
    [`Barkod Okuyucu: ${FIRST}, ${SECOND} bu depoda görünmüyor`],
  ],
])('a serial that was sold %s', async (_, type, turu, enter, expected) => {
  await sellFirst();
  const document = await open(type, turu);
  await enter(document);
  expect(await saysOfSerials(document)).toEqual(expected);
  await document.leave();
});

// The stored document's serials are left out of the check, so even the change of warehouse brings
// no warning for the first one.
test('whoever corrects a sale reads nothing of the serial that left with it, only of one that is added', async () => {
  const again = await open('FAT', '3', await sellFirst());
  expect(await saysOfSerials(again)).toEqual([]);
  await chooseShop(again);
  await scan(again, SECOND!);
  expect(await saysOfSerials(again)).toEqual([`Barkod Okuyucu: ${SECOND} bu depoda görünmüyor`]);
  await again.leave();
});

test('a serial is added although nobody says where it is, and the question before the save says that', async () => {
  await sellFirst();
  const sale = await open('FAT', '3');
  // Must follow sellFirst, which expects no warning itself and would get the unread one if the
  // list were already silent.
  demoCompany.addFault({ kind: 'silent', method: 'scf_seri_listele' });
  expect(await scan(sale, FIRST!)).toBe(true);
  expect(await saysOfSerials(sale)).toEqual([`Barkod Okuyucu: ${FIRST} depoda mı, okunamadı, kontrol edin`]);
  await sale.leave();
});
