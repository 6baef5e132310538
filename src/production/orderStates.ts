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

/** Returns the Turkish name of an order's state, such as "2 Devam Ediyor..." for 2; "" for an unknown one. */
export const stateName = (state: unknown): string => states.find(([key]) => key === String(state))?.[1] ?? '';

/**
 * Lets the user choose the state of the listed orders. A company parameter says which one is chosen at first; without
 * it all are listed.
 */
export const stateOption: ListOption = {
  key: 'durum',
  title: 'Durum',
  choices: [[NO_RESTRICTION, 'Hepsi'], ...states],
  initialValue: () => {
    const state = String(parameter('ure.ure.uretimemridurum') ?? '0');
    return state === '0' ? NO_RESTRICTION : state;
  },
};

/** State of a completed order. */
export const DONE = '3';
/**
 * What an order can become: the new state, the text of the button, and the present states in which it is offered ("34":
 * 3 and 4).
 */
const stateChanges: [to: string, text: string, from: string][] = [
  ['2', 'Başlat', '1'],
  ['2', 'Devam Ediyor', '34'],
  [DONE, 'Tamamlandı', '12'],
  ['4', 'İptal Et', '12'],
];
/**
 * Returns the states that an order can get from its present one, with the texts for the user: [['3', 'Tamamlandı'], …].
 * [] if the present one is missing or unknown.
 */
export const nextStates = (state: unknown): [to: string, text: string][] =>
  stateChanges.flatMap(([to, text, from]) =>
    state && from.includes(String(state)) ? [[to, text] as [string, string]] : [],
  );

const ACTION_PREFIX = 'changedurum_';

/**
 * Entries of an order's menu that change its state. Only those that the present state allows are shown; none if it
 * isn't known.
 */
export const stateActions: FormAction[] = stateChanges.map(([to, text, from]) => ({
  key: ACTION_PREFIX + to,
  text,
  isShown: form => from.includes(String(form.row.durum ?? form.record.durum ?? '-')),
}));

/** Returns the body of the call that gives an order another state. */
export const createStateChange = (_key: unknown, durum: string) => ({
  _key,
  _key_sis_doviz_raporlama: data.raporlamadovizkey,
  durum,
});

/**
 * Returns the rule that runs `stateActions`, the entries of an order's menu: sends the new state by `method`, lets
 * lists read their rows again and closes the form. "Completed" opens the completion screen instead. Asks before only
 * whether unsaved changes may get lost. If the server refuses, the user is told and the form stays open; without an
 * answer it also reads the order again.
 */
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
      // Quantities may have been saved there, even if the order wasn't completed.
      return isCompleted ? { closeForm: true } : { recordToLoad: form.row };
    }
    const outcome = await app.callServer(method, { kart: createStateChange(form.row._key, state) });
    // Without an answer the state may have changed all the same.
    savedChanges.reloadLists();
    if (outcome.state !== 'done')
      return mayBeCarriedOut(outcome) ? { recordToLoad: { ...form.row, durum: undefined } } : undefined;
    if (outcome.reply.msg) app.showMessage(outcome.reply.msg, 'Success');
    return { closeForm: true };
  },
});
