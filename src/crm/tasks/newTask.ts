import { to } from '@/framework/list/entries';
import type { Action, Params, Row } from '@/framework/list/types';

/** For the menu of a row that a task may be about; `about` names the account to the task's form. */
export const newTask = <R extends Row>(about: (row: R) => Params): Action<R> =>
  to('Gts1001', 'Görev Ekle', row => ({ mod: 'New', title: 'Görev Tanımı', parameters: about(row) }), {
    key: 'gorev_ekle',
    right: 'gts.gts1000.02',
  });
