import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { appServices, confirmRemoval } from '@/framework/appServices';
import { currencySymbolsIn } from '@/framework/records/amountCurrency';
import { cellText } from '@/framework/rows/cellText';
import { columnOf, queryFields } from '@/framework/rows/listFields';
import { cellsByLine, type RowDesign, type RowDesignCell, SLOTS } from '@/framework/rows/rowDesign';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import type { ListModel } from './listModel';
import { canChangeRow, hasForm, openRecord, recordFormOf } from './openRecord';
import { pickMenuEntry } from './pickMenuEntry';
import { hasVariants } from './rowSelection';
import {
  allowedActions,
  copyAction,
  designAction,
  ownerName,
  removeAction,
  viewAction,
} from './standardActions';
import { type ListAction, type ListContext, type ListMenu, type Row, rowWithTexts } from './types';

/** Returns the row's title and, if that is another one, the name of its owner: a code alone is easily mistaken. */
function namesOf({ body }: ListModel, row: Row): string[] {
  const { nameField = '', titleField = nameField, shownValues } = body.row;
  const title = { ...row, ...shownValues?.(row) }[titleField];
  return [title, ownerName(row, row[titleField])].filter(Boolean).map(String);
}
/** Returns what the user calls a row: "FT000012 · Yılmaz Ltd". "" if it has no name. */
export const nameOfRow = (model: ListModel, row: Row): string => namesOf(model, row).join(' · ');

/** Fields that hold the total of a slip. */
const AMOUNT_FIELD = /^(net(tutar)?|(toplam)?tutari?|toplam|(doviz)?(borc|alacak))$/;

/** Returns the text of one cell, as the list shows it. */
const cellTextOf = ({ body, state }: ListModel, cell: RowDesignCell, row: Row): string =>
  cellText(cell, rowWithTexts(row, state.valueTexts, body.row), state.types, {
    currencyOf: currencySymbolsIn(body.method, row),
  }).trim();

/**
 * Returns the first amount other than 0 that a slip's row shows, formatted, without its label: "730,50". "" if the row
 * shows none, and for accounts, whose balance changes by itself.
 */
function amountOfRow(model: ListModel, row: Row): string {
  if ('bakiye' in row) return '';
  const cell = cellsByLine(model.body.row.design)
    .flat()
    .find(({ field }) =>
      SLOTS.map(slot => field[`label${slot}`]).some(
        name => AMOUNT_FIELD.test(name) && !toBigOrZero(row[name]).eq(0),
      ),
    );
  const text = cell && cellTextOf(model, cell, row);
  // Without the text before the amount: "B: 730,50".
  return text?.replace(/^[^\d-]+/, '') ?? '';
}

/**
 * Asks the user whether to delete the record, naming what would be deleted along with it. If he agrees, deletes it on
 * the server, shows the outcome and reads the rows again. Asks again if something was added meanwhile. Does nothing
 * without the right to delete.
 */
async function confirmAndRemove(model: ListModel, row: Row, list = model.context): Promise<void> {
  const { remove: removal } = model.body;
  if (!removal || !model.rights.remove) return;
  const entity = typeof removal.entityName === 'function' ? removal.entityName(row) : removal.entityName;
  const describeContents = async () => ({ held: await removal.describeContents?.(row) });
  const before = await waitWithProgress('Sil', describeContents());
  if (!before) return;
  const recordText = [...namesOf(model, row), amountOfRow(model, row), before.held]
    .filter(Boolean)
    .join('\n');
  if (!(await confirmRemoval(appServices, [translate._(entity), recordText].filter(Boolean).join(': '))))
    return;
  const params = removal.askParams ? await removal.askParams(row, list) : '';
  const now = params !== undefined && (await waitWithProgress('Sil', describeContents()));
  if (!now) return;
  if (now.held && now.held !== before.held) return confirmAndRemove(model, row, list);
  const name = nameOfRow(model, row);
  const key = removal.keyOf ? removal.keyOf(row) : row._key;
  const successText = name && `${name}: ${translate._('silindi')}`;
  if (key !== undefined) await list.sendRowChange(row, removal.method, { key, params }, { successText });
}

/**
 * Opens the screen in which the user designs the rows and stores the design on the server; then shows the rows in it.
 * If he leaves that screen, they stay as they are. If the server's field list hasn't been read, opens nothing and tells
 * him.
 */
async function openRowDesigner(model: ListModel, row: Row | undefined): Promise<void> {
  const { fields, types, design } = model.state;
  if (!fields) return infoPanel.updatePanel('Liste alanları okunamadı.', 'Warning');
  const saved = await navigation.openScreen<RowDesign>('NuvListDesigner', {
    screenName: model.preferences.designName,
    labels: queryFields(fields).map(field => ({ [columnOf(field)]: field.title })),
    prototypeData: row,
    fieldTypeDict: types,
    currentDesign: design,
    defaultDesign: model.body.row.design,
  });
  if (saved) model.setDesign(saved);
}

/**
 * Gives the model's context the functions that open screens and dialogs, such as `openRecord`; before, they do nothing.
 * Opens nothing itself. Returns the same model.
 */
export function connectToScreen(model: ListModel): ListModel {
  const list = model.context;
  list.confirmAndRemove = row => confirmAndRemove(model, row);
  list.describeRow = row => [ownerName(row, undefined), amountOfRow(model, row)].filter(Boolean).join(' · ');
  list.openRowDesigner = row => void openRowDesigner(model, row);
  list.openRowMenu = row => void openRowMenu(model, row);
  list.canOpenRecord = row => hasForm(model.body, row, model.context);
  list.openRecord = (mode, row, parameters) => {
    // Uses the present options: the user may have chosen another period since the screen was opened.
    const now = model.context;
    const record = recordFormOf(model.body, row, now);
    const given = mode === 'New' ? { ...now.screenParams.newRecordParameters, ...parameters } : parameters;
    if (record) openRecord(record, mode, row, now, given);
    else if (model.body.record) infoPanel.updatePanel('Bu hareketin açılacak bir belgesi yok.', 'Info');
  };
  return model;
}

/**
 * Returns the list's row menu or, without one, copy, view, delete and the design of rows. Includes what the user may
 * not use: `allowedActions` leaves that out.
 */
function rowMenuOf(model: ListModel): ListMenu<any, any> {
  const { body } = model;
  return (
    body.rowMenu ?? [
      ...(body.record ? [copyAction, viewAction] : []),
      ...(body.remove ? [removeAction] : []),
      designAction,
    ]
  );
}

/** Lets the user choose one of the row's reports, and opens it. */
export async function pickAndRunReport(model: ListModel, row: Row): Promise<void> {
  const title = [nameOfRow(model, row), translate._('Raporlar')].filter(Boolean).join(': ');
  const entry = await pickMenuEntry(title, allowedActions(model.body.reports, row, model.context));
  await entry?.run(row, model.context);
}

/**
 * Returns the actions of a row's menu that the user has the right to: the list's own, and the choice of reports. Where
 * a tap does something else than opening the record to change it, also an action for that. Whether the record is locked
 * isn't checked.
 */
export function rowMenuActions(model: ListModel, row: Row): ListAction<any, any>[] {
  const { body, context: list } = model;
  const changes =
    body.tapAction !== undefined && list.screenParams.mode === 'list' && canChangeRow(body, row, list);
  const edit: ListMenu = [{ key: 'duzenle', text: 'Düzenle', run: () => list.openRecord('Modify', row) }];
  const reports: ListMenu = [
    { key: 'raporlar', text: 'Raporlar', icon: 'newspaper', run: () => pickAndRunReport(model, row) },
  ];
  const all = [
    changes ? edit : [],
    rowMenuOf(model),
    allowedActions(body.reports, row, list).length ? reports : [],
  ];
  return all.flatMap(menu => allowedActions(menu, row, list));
}

const ROW_CHANGED_TEXT = 'Kayıt bu arada değişmiş ya da silinmiş.';

/** Returns what the list would show differently now: "Açık → Kapalı" for each changed cell. */
const changedTexts = (model: ListModel, before: Row, after: Row): string[] =>
  cellsByLine(model.state.design)
    .flat()
    .map(cell => [before, after].map(row => cellTextOf(model, cell, row) || '-'))
    .filter(([before, after]) => before !== after)
    .map(texts => texts.join(' → '));

/** Whether an action changes the record without opening a screen for it. */
const changesRecordAtOnce = ({ right, screen, opensRecord, reportCode }: ListAction): boolean =>
  right !== undefined && !screen && !opensRecord && !reportCode;

/**
 * Asks the server for the row as it is now and, if the list would show it differently, asks the user whether to go on.
 * Returns that row and its action; the row as listed if the server doesn't answer. Undefined if the user stops, or
 * after telling him that the action is no longer possible.
 */
async function confirmCurrentRow(
  model: ListModel,
  action: ListAction<any, any>,
  seenRow: Row,
): Promise<{ currentRow: Row; currentAction: ListAction<any, any> } | undefined> {
  const read = await waitWithProgress(
    action.text,
    model.refreshRow(seenRow).then(now => ({ now })),
  );
  if (!read) return undefined;
  const now = read.now ?? model.currentRow(seenRow);
  const same = read.now !== null && rowMenuActions(model, now).find(({ key }) => key === action.key);
  if (!same) return void infoPanel.updatePanel(ROW_CHANGED_TEXT, 'Warning');
  const changes = action.rowState ? [] : changedTexts(model, seenRow, now);
  if (!changes.length) return { currentRow: now, currentAction: same };
  const text = [nameOfRow(model, now), ...changes].join('\n');
  const answer = await appServices.askUser('Bu Arada Değişmiş', text, ['Vazgeç', 'Devam Et'], 'Warning');
  return answer === 'Devam Et' ? confirmCurrentRow(model, action, now) : undefined;
}

/**
 * Lets the user choose an action for the row, and runs it. For an action that changes the record, reads the row again
 * from the server before, and asks the user whether to go on if it has changed. Does nothing if he closes the menu or
 * may use no action.
 */
export async function openRowMenu(model: ListModel, row: Row): Promise<void> {
  const entries = rowMenuActions(model, row);
  const entry = entries.length
    ? await pickMenuEntry(nameOfRow(model, row) || 'İşlemler', entries)
    : undefined;
  if (!entry) return;
  const { rowState = changesRecordAtOnce(entry) ? undefined : 'listed' } = entry;
  if (rowState === 'listed') return void (await entry.run(model.currentRow(row), model.context));
  const found = await confirmCurrentRow(model, entry, row);
  if (!found) return;
  const list: ListContext = {
    ...model.context,
    // The action has asked its own questions meanwhile, so the row may have changed again.
    sendRowChange: async (...change) =>
      !!(await confirmCurrentRow(model, entry, found.currentRow)) && model.context.sendRowChange(...change),
    confirmAndRemove: removed => confirmAndRemove(model, removed, list),
  };
  await found.currentAction.run(found.currentRow, list);
}

/**
 * Does what a tap on a row does. In an ordinary list, and where every row has a field for its quantity, it runs
 * `tapAction` or opens the record. Where one row is picked, hands it to the opening screen and closes the list; where
 * several are, selects or deselects it. If the row can't be picked, tells the user why.
 */
export function handleRowPress(model: ListModel, row: Row): void {
  const { body, context: list } = model;
  if (list.screenParams.mode === 'list' || body.pick?.quantityOfEveryRow) {
    // A missing screen is reported after a tap; menus just leave the action out.
    if (body.tapAction)
      void allowedActions([{ ...body.tapAction, screen: undefined, opensRecord: false }], row, list)[0]?.run(
        row,
        list,
      );
    else if (body.tapAction !== null) list.openRecord('Modify', row);
    return;
  }
  const reason = model.selection.has(row) ? undefined : body.pick?.refusalReason?.(row, list);
  if (reason) infoPanel.updatePanel(reason, 'Warning');
  else if (list.screenParams.mode === 'pick')
    navigation.closeWithAnswer(list.componentId, model.withHiddenValues(row));
  else void toggleRow(model, row);
}

/**
 * Takes a selected row out of the selection, without a question, or selects it. For a product with variants in a list
 * that takes quantities, opens a screen for the quantity of each variant; if the user enters none there, the row isn't
 * selected.
 */
async function toggleRow(model: ListModel, row: Row): Promise<void> {
  model.selection.toggle(row);
  if (!model.selection.has(row) || !hasVariants(row) || !model.openedList.screenParams.props.isRowChange)
    return;
  const variants = await navigation.openScreen<unknown[]>('Scf2300Varyant', {
    rowKey: row._key,
    title: row.aciklama,
  });
  if (variants?.length) model.selection.updateRow(row, { m_varyantlar: variants });
  else model.selection.toggle(row);
}

/**
 * Returns what the add button offers: the list's `addMenu` as far as the user may use it, else one action that opens
 * the form for a new record. `[]` if he may add nothing or the app has no form for it.
 */
export function addActions({ body, rights }: ListModel, list: ListContext): ListAction<void, any>[] {
  if (body.addMenu) return allowedActions(body.addMenu, undefined, list);
  return rights.add && list.canOpenRecord()
    ? [{ key: 'ekle', text: 'Ekle', run: () => list.openRecord('New') }]
    : [];
}
