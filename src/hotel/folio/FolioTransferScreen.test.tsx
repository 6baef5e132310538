/*
 * Runs the transfer screen against a demo company to check that charges move only after the user
 * has seen their current sum. Each case posts 100 to the source stay, presses the button and
 * answers every dialog as it is added. Between the first question and its answer the case may
 * change what the server holds, so the screen has to read again before it moves anything. The
 * dialog texts and the number of transfer calls are then compared.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import { webservice } from '@/core/webservice';
import { layers } from '@/ui/dialogs/layers';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { FolioTransferScreen } from './FolioTransferScreen';

const demo = createDemoCompany();
const POSTINGS = 'ote_folyoislem_hareketleri_listele';

test.each<[what: string, over: (charge: () => void) => void, asked: RegExp[], moves: number]>([
  ['what was shown', () => {}, [/Spa: 100,00/], 1],
  ['nothing that nobody has seen', charge => charge(), [/Spa: 100,00/, /Spa: 175,00/], 1],
  [
    'nothing while the charges can’t be read',
    () => demo.addFault({ kind: 'silent', method: POSTINGS }),
    [/Spa: 100,00/, /okunamadı/],
    0,
  ],
])('a transfer between rooms takes along %s', async (_, over, expected, moves) => {
  demo.resetData();
  const [from, to] = ['10002', '10003'].map(no => demo.findRow('ote_rezervasyonkarti', 'rezno', no)) as [
    Row,
    Row,
  ];
  const department = demo.findRow('ote_departman', 'kodu', 'SPA');
  // Posted for the guest ("E") on the day of arrival, which are the payer and day that the screen
  // starts with, so the charge falls within its sum.
  const charge = (borc: string) => {
    const kart = {
      turu: 'F',
      odemeturu: 'E',
      borc,
      dovizkuru: '1',
      fisno: `X${borc}`,
      tarih: from.gelistarihi,
    };
    const of = { _key_ote_rezervasyonkarti: from._key, _key_ote_departman: department._key };
    demo.callAsColleague('ote_folyoislem_ekle', { kart: { ...kart, ...of } }, 'onburo');
  };
  charge('100');
  const calls = jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (method, args) => demo.callServer(method, args));
  // Spying again on a method that is still mocked returns the same spy, whose earlier calls would
  // count towards moves.
  calls.mockClear();
  const asked: string[] = [];
  jest.spyOn(layers, 'add').mockImplementation(layer => {
    const { props } = layer.render() as any;
    asked.push(props.text);
    // Only the first question triggers the change: 100 becomes 175, the second question shows
    // that, and its answer goes through.
    if (asked.length === 1) over(() => charge('75'));
    // Answered in a microtask, after add has returned to the screen.
    void Promise.resolve().then(() => props.onChoice('Transfer Et'));
    return 0;
  });
  const day = from.gelistarihi;
  // Must be set before rendering, since the screen takes its last day from here once, as initial
  // state.
  data.donem_bitis_tarihi = day;
  const props = { odano: '105', hedefFolyo: [[String(to._key), '101']] as [string, string][] };
  await render(
    <FolioTransferScreen componentId="1" _key={from._key} {...props} programtarihi={day} baslangic={day} />,
  );
  await fireEvent.press(screen.getByRole('button', { name: 'Transfer Et' }));
  // The button doesn't wait for the transfer it starts, so the test gives it time to finish.
  await act(() => new Promise(resolve => setTimeout(resolve, 20)));
  expect(asked).toEqual(expected.map(text => expect.stringMatching(text)));
  expect(calls.mock.calls.filter(([method]) => method === 'ote_folyotransfer_islemi')).toHaveLength(moves);
});
