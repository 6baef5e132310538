/*
 * Tests the tables of lots and variants with an editor that records what it is sent and answers
 * only when the test says so. That makes the time between sending and answer visible. The record
 * is an observable state, which the first test changes as a server would and the second leaves
 * alone.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { data } from '@/core/data';
import { Observable } from '@/core/observable';
import type { FormModel } from '@/framework/form/formModel';
import { LotTable, VariantTable } from './DetailTables';
import type { OpenRecord } from './editContext';
import type { LineEditor } from './lineEditor';
import type { SessionState } from './localRecord';

type ChangeDetail = LineEditor['changeDetail'];

/** An editor whose changes the test answers. */
function editorWith(changeDetail: ChangeDetail): LineEditor {
  // The declared type lets the compiler check these two members. The cast below covers the rest,
  // so a table that reads another member of the editor finds undefined.
  const editor: { form: Pick<FormModel, 'isReadOnly'>; changeDetail: ChangeDetail } = {
    form: { isReadOnly: new Observable(false) },
    changeDetail,
  };
  return editor as LineEditor;
}

/** A record whose lines are in this state. */
function recordWith(observableState: Observable<SessionState>): OpenRecord {
  // `linesField` names the property of the document in which both tests put their lines.
  const session: Pick<OpenRecord['session'], 'observableState'> & { protocol: { linesField: string } } = {
    observableState,
    protocol: { linesField: 'm_kalemler' },
  };
  return { session } as OpenRecord;
}

test('three taps on a slow line are three pieces', async () => {
  const lineWith = (miktar: string) => ({ m_seriler: [{ _key: 5, miktar, numarasi: 'L1' }] });
  const shown = new Observable<SessionState>({
    document: { _key: 1, m_kalemler: [lineWith('1')] },
    lineIds: [7],
    saved: false,
    pendingCalls: 0,
  });
  const sent: string[] = [];
  const answers: (() => void)[] = [];
  const editor = editorWith(
    ({ value }) =>
      new Promise<void>(resolve => {
        // The value is optional because a deletion has none; this test only makes changes.
        const { miktar } = value!;
        sent.push(miktar);
        // Changes the session before it resolves, so the new quantity is already there when the
        // table stops showing the sent one.
        answers.push(() => {
          shown.change({ document: { _key: 1, m_kalemler: [lineWith(miktar)] } });
          resolve();
        });
      }),
  );
  await render(<LotTable record={recordWith(shown)} id={7} editor={editor} />);
  const more = () => fireEvent.press(screen.getByLabelText('Miktar L1 +1'));
  // No answer has come yet, so the taps must count 2, 3, 4 from what was sent, not 2 three times
  // from the session's 1.
  for (let tap = 0; tap < 3; tap++) await more();
  for (const answer of answers) await act(async () => answer());
  expect(sent.at(-1)).toBe('4');
  // With all answers in, the count goes on from the session's 4.
  await more();
  expect(sent.at(-1)).toBe('5');
});

test('where only whole pieces are counted and lists show whole lira, a variant still costs 49,90', async () => {
  data.parameters = { '32767.sis.ondalik.miktar': '0', '32767.sis.ondalik.listepara': '0' };
  const size = { _key: 5, miktar: '3', birimfiyati: '49.9', _key_scf_stokkart_ozellik1: { aciklama: 'XL' } };
  const document = { _key: 1, m_kalemler: [{ m_varyantlar: [size] }] };
  const shown = new Observable<SessionState>({ document, lineIds: [7], saved: false, pendingCalls: 0 });
  const sent: unknown[] = [];
  let answer = () => {};
  const editor = editorWith(change => {
    sent.push(change);
    return new Promise<void>(resolve => {
      answer = resolve;
    });
  });
  await render(<VariantTable record={recordWith(shown)} id={7} editor={editor} />);
  const price = screen.getByLabelText('Birim Fiyat XL');
  expect([screen.getByLabelText('Miktar XL').props.value, price.props.value]).toEqual(['3', '49,90']);
  // Typing alone sends nothing; leaving the field does, with the comma turned into a point.
  await fireEvent(price, 'focus');
  await fireEvent.changeText(price, '54,9');
  await fireEvent(price, 'blur');
  expect(sent).toEqual([{ list: 'm_varyantlar', name: 'XL', value: { birimfiyati: '54.9' } }]);
  // The field shows what was typed until the server has answered, then the server's value.
  expect(price.props.value).toBe('54,90');
  // Resolves without changing the session, as if the change had not been accepted, so the old
  // price must come back.
  await act(async () => answer());
  expect(price.props.value).toBe('49,90');
});
