/*
 * Checks which design a quick print takes, what it sends and what the user is told, with canned
 * answers in place of the server. printQuickly makes up to three calls in turn: for the company's
 * own report code, for the report's fields and for the PDF. The first table varies the designs,
 * the second the answers that bring no PDF.
 */
import type { ServerCall } from '@/core/webservice';
import { printouts } from '@/ui/files/printouts';
import { printQuickly } from './quickPrint';
import { createTestServices } from './testing';

const NONE_ACTIVE = 'Sipariş Fişi Raporu için aktif tasarım bulunmamaktadır!';
const NONE = 'Sipariş Fişi için tasarım bulunmamaktadır!';

// A default of '0' or 0 counts as no key. With `allowsAnyDesign` the first choice takes its place,
// '7' of ['7', '8']; with no choices nothing is printed.
test.each([
  ['its usual design', '7', ['7', '8'], false, '7', undefined],
  ['no usual design', '0', ['7', '8'], false, undefined, NONE_ACTIVE],
  ['no usual design, and any will do', '0', ['7', '8'], true, '7', undefined],
  ['no design at all', 0, [], true, undefined, NONE],
])('a report with %s', async (_, usual, designs, allowsAnyDesign, printed, said) => {
  const print = jest.spyOn(printouts, 'print').mockResolvedValue(undefined as never);
  const calls: any[] = [];
  const words: unknown[] = [];
  const widgetinit = designs.map(key => [key, `Tasarım ${key}`]);
  const result = (method: string): any => {
    if (method === 'rpr_raporsonuc_getir') return 'JVBERi0=';
    // The company has a report of its own in place of this one.
    if (method === 'rpr_ozelrapor_listele') return [{ raporkodu: 'ozel7' }];
    const design = { fieldname: 'rpr2101.tasarim_key', default: usual, widgettype: 'combo', widgetinit };
    return [{ alanlar: [design, { fieldname: 'rpr2101.kopya', default: '1' }] }];
  };
  const callServer: ServerCall = async (method, args) => {
    calls.push([method, args]);
    return { state: 'done', reply: { code: 200, result: result(method) } };
  };
  const askUser = async (_title: string, text: string) => void words.push(text);
  const done = await printQuickly(
    { ...createTestServices(), callServer, askUser },
    { reportCode: 'scf2201b', title: 'Sipariş Fişi', reportParams: { _key: 5 }, allowsAnyDesign },
  );
  expect([done, words[0]]).toEqual([!!printed, said]);
  // The first two calls fetch code and fields, so what remains is the request for the PDF. `kopya`
  // is a field's default sent along, `_key` comes from the caller.
  expect(calls.slice(2).map(([, args]) => args)).toEqual(
    printed
      ? [
          {
            report_code: 'ozel7',
            tasarim_key: printed,
            param: { tasarim_key: printed, kopya: '1', _key: 5, yazdir: true },
            format_type: 'pdf',
          },
        ]
      : [],
  );
  expect(print).toHaveBeenCalledTimes(printed ? 1 : 0);
  print.mockRestore();
});

// The first two answers are successful calls without content, so printQuickly has to speak itself.
// A call in state 'unknown' has already been reported, and a second message would repeat it.
test.each<[string, Record<string, unknown>, string[]]>([
  ['without report fields', { rpr_dinamik_raporparametreleri_getir: [] }, ['Fiş: Dosya alınamadı']],
  ['without a PDF', { rpr_raporsonuc_getir: null }, ['Fiş: Dosya alınamadı']],
  ['that fails, of which the call itself tells', { rpr_raporsonuc_getir: { state: 'unknown' } }, []],
])('who prints is told of an answer %s', async (_, replies, told) => {
  const design = { fieldname: 'rpr2101.tasarim_key', default: '7' };
  const app = createTestServices({
    replies: {
      rpr_ozelrapor_listele: [],
      rpr_dinamik_raporparametreleri_getir: [{ alanlar: [design] }],
      ...replies,
    },
  });
  expect(await printQuickly(app, { reportCode: 'scf2201b', title: 'Fiş', reportParams: {} })).toBe(false);
  expect(app.messages).toEqual(told.map(text => expect.stringContaining(text)));
});
