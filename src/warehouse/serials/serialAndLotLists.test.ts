/*
 * Runs the serial form in quick mode against canned server replies and picks two numbers in a row,
 * with an unsaved note in between. The scripted answer decides the end: "Vazgeç" keeps A-1 with
 * its note, "Geç" opens A-2 with an empty one.
 */
import { OpenForm } from '@/framework/form/openForm';
import { createTestServices } from '@/framework/form/testing';
import { SerialOrLotForm } from './serialOrLot';

/** A busy machine takes longer to open the next number. */
const settle = async (open: OpenForm) => {
  // Waits before the first check, as a form that is already there would otherwise end the loop at
  // once.
  do await new Promise(resolve => setTimeout(resolve, 5));
  while (!open.form);
};
const field = (name: string) => ({
  fieldname: `scf_serilot.${name}`,
  widgettype: 'text',
  title: name,
  show: true,
});

test.each([
  ['Vazgeç', 'A-1', 'çizik'],
  ['Geç', 'A-2', ''],
])(
  'another number is scanned before the first one is saved, and the user says %s',
  async (said, number, note) => {
    const app = createTestServices({
      answers: { 'Değişiklik Kaydedilmedi': said },
      replies: {
        sis_dinamik_ekran_getir: [
          { pagename: 'Seri', pagetype: 'Normal', alanlar: ['turu', 'numarasi', 'aciklama'].map(field) },
        ],
        scf_serilot_getir: ({ key }: { key: number }) => ({
          _key: key,
          turu: 'S',
          numarasi: `A-${key}`,
          aciklama: '',
        }),
      },
    });
    const open = new OpenForm(
      SerialOrLotForm.def,
      { mod: 'New', parameters: { hizliSeriGuncelleme: true } },
      app,
      () => {},
    );
    const scan = async (_key: number) => {
      open.form!.setAsUser('$secilen', { _key }, { _key, numarasi: `A-${_key}` });
      await settle(open);
    };
    await open.load();
    await scan(1);
    // The first pick starts from a new form, which never counts as changed, so no question may
    // appear.
    expect(app.questionTitles).toEqual([]);
    open.form!.setAsUser('aciklama', 'çizik');
    await scan(2);
    // `$secilen` is checked too: after "Vazgeç" the lookup must have gone back from A-2 to A-1.
    expect(open.form!.values).toMatchObject({
      numarasi: number,
      aciklama: note,
      $secilen: { numarasi: number },
    });
  },
);
