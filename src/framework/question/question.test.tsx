/*
 * Runs SaveConfirmation against the rendered dialog, with rules that compute their lines from one
 * shared, mutable delivery. Pressing a warning's button changes that delivery, and the next
 * reading of the rules shows the effect. The steps build on each other: the later questions depend
 * on what was agreed to before.
 */
import { fireEvent, render, screen } from '@testing-library/react-native';
import { act } from 'react';
import { appServices } from '@/framework/appServices';
import { DialogHost } from '@/ui/dialogs/dialogs';
import { layers } from '@/ui/dialogs/layers';
import { type ConfirmationRule, collectConfirmationLines, large, warning } from './confirmationRules';
import { SaveConfirmation } from './saveConfirmation';

/** Drums that stand in a delivery, and those that were read. */
interface Delivery {
  lines: { name: string; many: number; read: number }[];
}
const rules: ConfirmationRule<Delivery>[] = [
  ({ lines }) =>
    lines
      .filter(({ many, read }) => many !== read)
      .map(line => {
        const apply = async () => {
          // Makes both numbers equal, so the next reading filters this line out and its warning
          // disappears.
          line.many = line.read;
          return `${line.name}: ${line.read} yazıldı`;
        };
        return warning(`${line.name}: ${line.many} kaydedilecek, ${line.read} okutuldu`, {
          text: 'Okutulanı Yaz',
          apply,
        });
      }),
  async ({ lines }) => large(String(lines.reduce((sum, { many }) => sum + many, 0)), 'Toplam'),
  () => [undefined, 'Sevk Adresi: Çayyolu'],
];

const press = (name: string) => fireEvent.press(screen.getByRole('button', { name }));

test('who has scanned less than stands there writes that with one touch, and reads what it comes to before he agrees', async () => {
  const of = {
    lines: [
      { name: 'NYM', many: 10, read: 7 },
      { name: 'NYA', many: 5, read: 4 },
      { name: 'TTR', many: 1, read: 1 },
    ],
  };
  await render(<DialogHost />);
  const consent = new SaveConfirmation(
    () => appServices,
    async () => ({ lines: await collectConfirmationLines(rules, of) }),
    () => undefined,
  );
  let given!: Promise<boolean>;
  // The answer is kept in `given` and not awaited here, since it settles only after a button is
  // pressed.
  const ask = () =>
    act(async () => {
      given = consent.confirm(['Kaydet', 'Kaydedilsin mi?']);
    });
  await ask();
  const heard = ['Kaydet', 'NYM: 10 kaydedilecek, 7 okutuldu', 'NYA: 5 kaydedilecek, 4 okutuldu'].join('. ');
  expect(screen.getByRole('heading', { name: heard })).toBeTruthy();
  expect(screen.getByText('Toplam: 16')).toBeTruthy();
  await press('Okutulanı Yaz');
  // Both warnings have the same button text, so one press applies both: 7 + 4 + 1 = 12.
  expect(screen.getByText('Toplam: 12')).toBeTruthy();
  expect(screen.queryByText(/okutuldu/)).toBeNull();
  expect(screen.getByText('NYM: 7 yazıldı')).toBeTruthy();
  await press('Tamam');
  expect(await given).toBe(true);

  // Nobody is asked again what he has agreed to.
  await ask();
  expect(await given).toBe(true);
  // The total stays 12; only the new TTR warning differs from what was agreed to, and that is
  // enough to ask again.
  of.lines[2]!.read = 0;
  await ask();
  expect(screen.getByText(/^Az önce okuduğunuzdan farklı/)).toBeTruthy();
  // Texts returned by `apply` last for one `confirm` call only.
  expect(screen.queryByText(/yazıldı/)).toBeNull();
  await act(async () => void layers.leaveTop());
  expect(await given).toBe(false);
});
