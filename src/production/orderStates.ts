import { data } from '@/core/data';
import { parameter } from '@/core/parameters';
import { savedChanges } from '@/core/savedChanges';
import { mayBeCarriedOut } from '@/core/webservice';
import type { FieldRule, FormAction } from '@/framework/form/types';
import { type ListOption, NO_RESTRICTION } from '@/framework/list/types';

const states: [state: string, text: string][] = [
  ['1', '1 Planlanıyor...'],
  ['2', '2 Devam Ediyor...'],
  ['3', '3 Tamamlandı.'],
  ['4', '4 İptal Edildi.'],
];

export const stateName = (state: unknown): string => states.find(([key]) => key === String(state))?.[1] ?? '';

/** The company says which state the lists begin with; "0" is all of them. */
export const stateOption: ListOption = {
  key: 'durum',
  title: 'Durum',
  choices: [[NO_RESTRICTION, 'Hepsi'], ...states],
  initialValue: () => {
    const state = String(parameter('ure.ure.uretimemridurum') ?? '0');
    return state === '0' ? NO_RESTRICTION : state;
  },
};

export const DONE = '3';
/** What an order may become next. Nothing becomes planned again. */
const stateChanges: [to: string, text: string, from: string][] = [
  ['2', 'Başlat', '1'],
  ['2', 'Devam Ediyor', '34'],
  [DONE, 'Tamamlandı', '12'],
  ['4', 'İptal Et', '12'],
];
export const nextStates = (state: unknown): [to: string, text: string][] =>
  stateChanges.flatMap(([to, text, from]) =>
    state && from.includes(String(state)) ? [[to, text] as [string, string]] : [],
  );

const ACTION_PREFIX = 'changedurum_';

/** They follow the state that the list has shown; a link from elsewhere may not know it. */
export const stateActions: FormAction[] = stateChanges.map(([to, text, from]) => ({
  key: ACTION_PREFIX + to,
  text,
  isShown: form => from.includes(String(form.row.durum ?? form.record.durum ?? '-')),
}));

/** What is sent to move an order on. */
export const createStateChange = (_key: unknown, durum: string) => ({
  _key,
  _key_sis_doviz_raporlama: data.raporlamadovizkey,
  durum,
});

/** An order is completed on a screen of its own, which knows what was really made. */
export const createStateRule = (method: string, orderKind: 'ISEMRI' | 'URETIMEMRI'): FieldRule => ({
  on: [...new Set(stateActions.map(action => `press:${action.key}`))],
  async run(form, app, { field }) {
    const mayLeaveChanges =
      !form.hasUnsavedChanges ||
      (await app.askUser('Değişiklik Kaydedilmedi', 'sis00250', ['Tamam', 'Vazgeç'])) === 'Tamam';
    if (!mayLeaveChanges) return;
    const state = field.at(-1)!;
    if (state === DONE) {
      const isCompleted = await app.openScreen('Ure3201', {
        title: 'Tamamlama Ekranı',
        turu: orderKind,
        _key: form.row._key,
      });
      // Quantities may have been saved there all the same.
      return isCompleted ? { closeForm: true } : { recordToLoad: form.row };
    }
    const outcome = await app.callServer(method, { kart: createStateChange(form.row._key, state) });
    // Without an answer it may have been done all the same: the list and the form show what is true.
    savedChanges.reloadLists();
    if (outcome.state !== 'done')
      return mayBeCarriedOut(outcome) ? { recordToLoad: { ...form.row, durum: undefined } } : undefined;
    if (outcome.reply.msg) app.showMessage(outcome.reply.msg, 'Success');
    return { closeForm: true };
  },
});
