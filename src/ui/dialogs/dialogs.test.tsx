/*
 * Opens dialogs inside a real `DialogHost`, uses them as a user would, by the names of buttons and
 * fields, and checks what their promises return. A test starts a dialog with `open`, presses or
 * types, and only then awaits the answer. The open dialogs are kept in `layers`, outside the drawn
 * tree, so a test that others follow answers or leaves its dialogs before it ends.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { useState } from 'react';
import { Text } from 'react-native';
import { NuvQuantityInput } from '../fields/NuvQuantityInput';
import { MONEY_RULES } from '../fields/numberTyping';
import {
  askForNumber,
  askForText,
  askUser,
  DialogBox,
  DialogHost,
  openDialog,
  pickOption,
  pickOptions,
} from './dialogs';
import { layers } from './layers';
import { askForNumberOnKeypad } from './numberKeypad';
import { waitWithProgress } from './waitWithProgress';

/**
 * Fails if no button has this name, or more than one, so it also checks that the choice is clear.
 */
const press = (name: string) => fireEvent.press(screen.getByRole('button', { name }));
/** True: handled, so the screen below stays. */
const back = () => act(async () => expect(layers.leaveTop()).toBe(true));

/** The dialog is on the screen, its answer still open. */
async function open<T>(question: () => Promise<T>): Promise<{ answer: Promise<T> }> {
  // The promise is returned inside an object: an async function that returned it directly would
  // wait for it, and `await open(...)` would hang until an answer that the test has yet to give.
  let answer!: Promise<T>;
  await act(async () => {
    answer = question();
  });
  return { answer };
}

beforeEach(async () => {
  await render(
    <DialogHost>
      <Text>Ekran</Text>
    </DialogHost>,
  );
});

test('a question returns the pressed button, or undefined if the user leaves', async () => {
  // A function, because the same question is asked twice: once answered, once left.
  const question = () =>
    askUser({ type: 'Warning', title: 'Uyarı', text: 'Silinsin mi?', choices: ['Evet', 'Vazgeç'] });
  const agreed = await open(question);
  await press('Evet');
  expect(await agreed.answer).toBe('Evet');

  const left = await open(question);
  await back();
  expect(await left.answer).toBeUndefined();
  expect(screen.queryByText('Silinsin mi?')).toBeNull();
});

// Both `open` calls return at once, though the second question isn't drawn until the first is
// answered. `openDialog` without `isQuestion` holds nothing back.
test('a question waits for the one before, but appears above an open dialog that is none', async () => {
  await open(() => askUser({ text: 'Bir' }));
  await open(() => askUser({ text: 'İki' }));
  expect(screen.queryByText('İki')).toBeNull();
  await press('Tamam');
  expect(screen.queryByText('Bir')).toBeNull();
  expect(screen.getByText('İki')).toBeTruthy();
  await press('Tamam');

  await open(() => openDialog('Kutu', () => <Text>İçerik</Text>));
  // Must not wait for the box below: that one stays open until the end of the test.
  const inner = await open(() => askUser({ text: 'Üç' }));
  await press('Tamam');
  expect(await inner.answer).toBe('Tamam');
  expect(screen.getByText('İçerik')).toBeTruthy();
  await back();
  expect(screen.queryByText('İçerik')).toBeNull();
});

// The first entry of a row only completes the test's name; the second opens the dialog. Both have
// a value already, so the message must show beside an entry.
test.each([
  ['a text', () => askForText({ title: 'Not', text: 'Neden?', value: 'Hasarlı' })],
  ['a number', () => askForNumber({ title: 'Adet', text: 'Neden?', value: 5 })],
])('a dialog that asks for %s shows its message above what is entered', async (_, question) => {
  await open(question);
  expect(screen.getByText('Neden?')).toBeTruthy();
  await back();
});

test('long work shows a dialog, and the user can cancel it', async () => {
  let end!: (result: string) => void;
  // Each call puts the resolver of its new promise into `end`, so the test decides when the work
  // is over.
  const work = () => new Promise<string>(resolve => (end = resolve));
  const kept = await open(() => waitWithProgress('Yazdırılıyor', work()));
  // `findByText` waits for the dialog, which needn't be there as soon as the work starts.
  expect(await screen.findByText('Yazdırılıyor')).toBeTruthy();
  await act(async () => end('PDF'));
  expect(await kept.answer).toBe('PDF');
  expect(screen.queryByText('Yazdırılıyor')).toBeNull();

  // This work never ends, so the undefined below can come only from the cancel button.
  const left = await open(() => waitWithProgress('Yazdırılıyor', work()));
  await screen.findByText('Yazdırılıyor');
  await press('Vazgeç');
  expect(await left.answer).toBeUndefined();
});

test('a text is returned as typed, a number with a decimal point', async () => {
  const reason = await open(() => askForText({ title: 'İptal', label: 'Neden', required: true }));
  // Empty at first, and `required` keeps it from being confirmed.
  expect(screen.getByRole('button', { name: 'Tamam' })).toBeDisabled();
  await fireEvent.changeText(screen.getByLabelText('Neden'), 'yanlış');
  await press('Tamam');
  expect(await reason.answer).toBe('yanlış');

  const amount = await open(() => askForNumber({ title: 'Sayım', label: 'Miktar', decimals: 2 }));
  await fireEvent.changeText(screen.getByLabelText('Miktar'), '12,5');
  await press('Tamam');
  expect(await amount.answer).toBe('12.5');

  // The same "12,5" that two decimals allowed is refused with none, and the button comes back once
  // the entry is whole.
  const pages = await open(() => askForNumber({ title: 'Sayfa', label: 'Adet', decimals: 0 }));
  await fireEvent.changeText(screen.getByLabelText('Adet'), '12,5');
  expect(screen.getByRole('button', { name: 'Tamam' })).toBeDisabled();
  await fireEvent.changeText(screen.getByLabelText('Adet'), '12');
  await press('Tamam');
  expect(await pages.answer).toBe('12');
});

test('a number above the limit can’t be confirmed on the keypad', async () => {
  const paid = await open(() => askForNumberOnKeypad({ value: '480', limit: '480.00', ...MONEY_RULES }));
  // The first key replaces the proposed 480, so the display shows 2000 and not 4802000. Each press
  // is awaited, so that the next key finds the number already changed.
  for (const key of '2000') await press(key);
  expect(screen.getByTestId('numarator')).toHaveTextContent('2000');
  expect(screen.getByText('En fazla 480,00')).toBeTruthy();
  expect(screen.getByRole('button', { name: 'Tamam' })).toBeDisabled();
  // Deletes the last digit: 2000 becomes 200, which is below the limit of 480, so the message goes
  // and the button works again.
  await press('Sil');
  expect(screen.queryByText('En fazla 480,00')).toBeNull();
  await press('Tamam');
  expect(await paid.answer).toBe('200');
});

test('the question which quantity was meant appears above the dialog with the quantity', async () => {
  // Keeps the quantity in its own state, as a page would, and answers with what that state holds
  // when the button's action runs.
  function Sold({ close }: { close: (many?: string) => void }) {
    const [many, setMany] = useState<string | null>('1');
    return (
      <DialogBox buttons={[{ text: 'Ekle', onPress: () => close(many!) }, { text: 'İptal' }]}>
        <NuvQuantityInput label="Miktar" decimals={3} value={many} onChange={setMany} />
      </DialogBox>
    );
  }
  // The dialog is itself a question, yet the one about the meaning must appear above it and not
  // wait for it, or neither could ever be answered.
  const sold = await open(() =>
    openDialog<string>('Stok', close => <Sold close={close} />, { isQuestion: true }),
  );
  await fireEvent(screen.getByLabelText('Miktar'), 'focus');
  // Can be read as 12.5 or, with the point between thousands, as 12500.
  await fireEvent.changeText(screen.getByLabelText('Miktar'), '12.500');
  await press('Ekle');
  // Answers both at once: the chosen meaning reaches the field and the dialog closes with it,
  // without a second press of "Ekle".
  await press('12 500 Tam sayı');
  expect(await sold.answer).toBe('12500');
});

test('while a text is checked on the server, it can’t be confirmed again', async () => {
  let answer!: (wrong?: string) => void;
  // The check stays open until the test calls `answer`: with a text it reports a problem, with
  // nothing it accepts the entry.
  const findProblem = jest.fn(() => new Promise<string | undefined>(resolve => (answer = resolve)));
  const asked = await open(() => askForText({ title: 'Giriş', label: 'Kod', required: true, findProblem }));
  await fireEvent.changeText(screen.getByLabelText('Kod'), '123456');
  await press('Tamam');
  expect(screen.getByRole('button', { name: 'Kontrol ediliyor ...' })).toBeDisabled();
  await act(async () => answer('Kod hatalı'));
  expect(screen.getByText('Kod hatalı')).toBeTruthy();
  // The refused text is still in the field and may be sent again unchanged, which makes the second
  // call counted below.
  await press('Tamam');
  await act(async () => answer());
  expect(await asked.answer).toBe('123456');
  expect(findProblem).toHaveBeenCalledTimes(2);
});

test('two options with one label are told apart by their key', async () => {
  // The keys are 2^53 + 1 and 2^53. As a `Number` both would be 9007199254740992, so the test
  // fails if a key is converted on its way.
  const options = [
    [9007199254740993n, 'Merkez'],
    [9007199254740992n, 'Merkez'],
  ] as const;
  const one = await open(() => pickOption({ title: 'Depo', options }));
  await fireEvent.press(screen.getAllByRole('radio', { name: 'Merkez' })[1]!);
  expect(await one.answer).toBe(9007199254740992n);

  // The chosen values go in as text, but the answer has the keys as they stand in `options`, as
  // bigints.
  const many = await open(() => pickOptions({ title: 'Depo', options, values: ['9007199254740993'] }));
  expect(screen.getAllByRole('checkbox')[0]).toBeChecked();
  await press('Hepsini seç');
  await press('TAMAM');
  expect(await many.answer).toEqual([9007199254740993n, 9007199254740992n]);
});

test('an amount in a question isn’t broken over two lines', async () => {
  await open(() => askUser({ title: 'Kaydet', text: 'Dağserpen A.Ş.: 1 234 800,00 TL' }));
  // Reads the raw `children`, because text queries treat a non-breaking space like any other. The
  // space before the 1 stays an ordinary one, as no digit stands before it: the line may break
  // there, but not within the amount or before TL.
  expect(screen.getByText(/Dağserpen/).props.children).toBe('Dağserpen A.Ş.: 1\u00a0234\u00a0800,00\u00a0TL');
});
