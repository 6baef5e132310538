/*
 * Checks the text a user gets when a scan with a negative quantity takes nothing off, in documents
 * made from an accepted offer or order. A source document is filled by scanning, accepted and
 * saved; a new document is then opened from its row, and its lines are reduced by further scans.
 * The reason depends on whether the code is in the document, whether its line is locked, and
 * whether the server says what the barcode is.
 */
import { data } from '@/core/data';
import { grantRights } from '@/core/testing';
import type { OpenDocument } from '@/documents/form/openDocument';
import { demoCompany, openInCompany } from '@/documents/form/testing';
import { createLineEditor } from '@/documents/lines/lineEditor';
import { appServices } from '@/framework/appServices';

const [ordered, added, missing] = ['2000042000011', '2000042000066', '2000042000028'] as const;
const scan = (document: OpenDocument, no: string, miktar: string) =>
  document.enterCodes('multi_barcode', [{ no, miktar }]);

/** Opens what is made from an accepted offer or order of five pieces. */
async function openMadeFrom(from: 'TEK' | 'SIP', [sifType, sifTur]: [string, string]) {
  // Starting from fresh data makes sure that the search for A-1 below finds the source saved here
  // and not one of an earlier test.
  grantRights();
  demoCompany.resetData();
  const parameters = { sifType: from, sifTur: from === 'TEK' ? '1' : '2' };
  const { document: source } = await openInCompany({ mod: 'New', parameters });
  await scan(source, ordered, '5');
  await source.session.changeHeader('fisno', 'A-1');
  await source.session.changeHeader('onay', 'KABUL');
  await source.save();
  const row = demoCompany.findRow(source.setup.kind.table, 'fisno', 'A-1');
  const fisTur = from === 'TEK' ? 'tekliffisi' : 'siparisfisi';
  // The saved row together with aktarType and fisTur makes the new document take over the source's
  // lines.
  const made = { mod: 'New', data: row, parameters: { sifType, sifTur, aktarType: from, fisTur } };
  return (await openInCompany(made)).document;
}

test('in an order made from an offer, what is said of a line is true for it, whether it is tapped or scanned out', async () => {
  const document = await openMadeFrom('TEK', ['SIP', '2']);
  await scan(document, added, '2');
  const reasons = document.session.state.lineIds.map(id => {
    // Opening the editor shows a message about the line, which is read at once, before the next
    // line's message replaces it.
    createLineEditor('line', document, id, {});
    return jest.mocked(appServices.showMessage).mock.lastCall![0];
  });
  const fromOffer = 'Tekliften gelen satır değiştirilemez.';
  expect(reasons).toEqual([fromOffer, expect.stringMatching(/^Tekliften yapılan belgede/)]);
  expect(await scan(document, ordered, '-1')).toMatchObject({ reason: fromOffer });
  // Only the line scanned in afterwards can be reduced, from 2 to 1; the one from the offer keeps
  // its 5.
  expect(await scan(document, added, '-1')).toBe(true);
  expect(await scan(document, missing, '-1')).toMatchObject({ reason: 'Belgede yok.' });
  expect(document.session.lines.map(({ miktar }) => Number(miktar))).toEqual([5, 1]);
  await document.leave();
});

test.each([
  ['that can’t be changed', 'H', false, 'Siparişten gelen satır değiştirilemez.'],
  ['that can be changed by hand', 'E', false, 'Okutarak azaltılamaz: satırı açıp miktarını değiştirin.'],
  ['while nobody knows what the code is', 'E', true, 'Çıkarılamadı, satırlara bakın.'],
])('nobody is told that ordered goods aren’t there: %s', async (_, mayChange, isSilent, reason) => {
  // Set before the document is opened; it decides whether lines taken over from an order may be
  // changed.
  jest.replaceProperty(data, 'parameters', { '32767.scf.siparis.aktarilansatirlaridegistirme': mayChange });
  const document = await openMadeFrom('SIP', ['IRS', '3']);
  // Added only now, because opening the document scans the goods into the source and needs real
  // answers.
  if (isSilent) demoCompany.addFault({ kind: 'silent', method: 'scf_barkod_okut' });
  expect(await scan(document, ordered, '-1')).toMatchObject({ reason });
  await document.leave();
});
