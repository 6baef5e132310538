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

/** What a row is called: rows are narrow, and a code alone is easily another one's. */
function namesOf({ body }: ListModel, row: Row): string[] {
  const { nameField = '', titleField = nameField } = body.row;
  return [row[titleField], ownerName(row, row[titleField])].filter(Boolean).map(String);
}
export const nameOfRow = (model: ListModel, row: Row): string => namesOf(model, row).join(' · ');

const AMOUNT_FIELD = /^(net(tutar)?|(toplam)?tutari?|toplam|(doviz)?(borc|alacak))$/;

/** A cell as it is drawn. */
const cellTextOf = ({ body, state }: ListModel, cell: RowDesignCell, row: Row): string =>
  cellText(cell, rowWithTexts(row, state.valueTexts), state.types, {
    currencyOf: currencySymbolsIn(body.method, row),
  }).trim();

/** What a slip comes to, as its row says it; a balance belongs to an account and moves on. */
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
  // Without what stands before it: "B: 730,50".
  return text?.replace(/^[^\d-]+/, '') ?? '';
}

async function confirmAndRemove(model: ListModel, row: Row, list = model.context): Promise<void> {
  const { remove: how } = model.body;
  if (!how || !model.rights.remove) return;
  const entity = typeof how.entityName === 'function' ? how.entityName(row) : how.entityName;
  const holds = async () => ({ held: await how.describeContents?.(row) });
  const before = await waitWithProgress('Sil', holds());
  if (!before) return;
  const about = [...namesOf(model, row), amountOfRow(model, row), before.held].filter(Boolean).join('\n');
  if (!(await confirmRemoval(appServices, [translate._(entity), about].filter(Boolean).join(': ')))) return;
  const params = how.askParams ? await how.askParams(row, list) : '';
  const now = params !== undefined && (await waitWithProgress('Sil', holds()));
  if (!now) return;
  // What has come in over the question would go, too.
  if (now.held && now.held !== before.held) return confirmAndRemove(model, row, list);
  const name = nameOfRow(model, row);
  const key = how.keyOf ? how.keyOf(row) : row._key;
  const told = name && `${name}: ${translate._('silindi')}`;
  if (key !== undefined) await list.sendRowChange(row, how.method, { key, params }, undefined, told);
}

/** The designer stores the design itself and answers with it. */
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

/** Gives a definition's functions what needs a screen. */
export function connectToScreen(model: ListModel): ListModel {
  const list = model.context;
  list.confirmAndRemove = row => confirmAndRemove(model, row);
  list.describeRow = row => [ownerName(row, undefined), amountOfRow(model, row)].filter(Boolean).join(' · ');
  list.openRowDesigner = row => void openRowDesigner(model, row);
  list.openRowMenu = row => void openRowMenu(model, row);
  list.canOpenRecord = row => hasForm(model.body, row, model.context);
  list.openRecord = (how, row, parameters) => {
    // What the user has chosen since then, such as the period, counts.
    const now = model.context;
    const record = recordFormOf(model.body, row, now);
    const given = how === 'New' ? { ...now.screenParams.newRecordParameters, ...parameters } : parameters;
    if (record) openRecord(record, how, row, now, given);
    else if (model.body.record) infoPanel.updatePanel('Bu hareketin açılacak bir belgesi yok.', 'Info');
  };
  return model;
}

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

export async function pickAndRunReport(model: ListModel, row: Row): Promise<void> {
  const title = [nameOfRow(model, row), translate._('Raporlar')].filter(Boolean).join(': ');
  const entry = await pickMenuEntry(title, allowedActions(model.body.reports, row, model.context));
  await entry?.run(row, model.context);
}

/**
 * A row's menu. Also what else stands behind a swipe, which not everybody finds, and not everybody can make: the reports,
 * and the way to change a record where a tap leads elsewhere.
 */
export function rowMenuActions(model: ListModel, row: Row): ListAction<any, any>[] {
  const { body, context: list } = model;
  const changes =
    body.tapAction !== undefined && list.screenParams.mode === 'list' && canChangeRow(body, row, list);
  const edit: ListMenu = [{ key: 'duzenle', text: 'Düzenle', run: () => list.openRecord('Modify', row) }];
  const reports: ListMenu = [
    { key: 'raporlar', text: 'Raporlar', icon: 'newspaper-outline', run: () => pickAndRunReport(model, row) },
  ];
  const all = [
    changes ? edit : [],
    rowMenuOf(model),
    allowedActions(body.reports, row, list).length ? reports : [],
  ];
  return all.flatMap(menu => allowedActions(menu, row, list));
}

const ROW_CHANGED_TEXT = 'Kayıt bu arada değişmiş ya da silinmiş.';

/** What the user has seen of a row, and reads differently by now. */
const changedTexts = (model: ListModel, before: Row, after: Row): string[] =>
  cellsByLine(model.state.design)
    .flat()
    .map(cell => [before, after].map(row => cellTextOf(model, cell, row) || '-'))
    .filter(([before, after]) => before !== after)
    .map(texts => texts.join(' → '));

const changesRecordAtOnce = ({ right, screen, opensRecord, reportCode }: ListAction): boolean =>
  right !== undefined && !screen && !opensRecord && !reportCode;

/**
 * A row as it is by now, and the entry for that one, once the user has agreed to what reads differently. Where nobody can say
 * it goes on with what is known.
 */
async function confirmCurrentRow(
  model: ListModel,
  action: ListAction<any, any>,
  seenRow: Row,
): Promise<{ now: Row; same: ListAction<any, any> } | undefined> {
  const read = await waitWithProgress(
    action.text,
    model.refreshRow(seenRow).then(now => ({ now })),
  );
  if (!read) return undefined;
  const now = read.now ?? model.currentRow(seenRow);
  const same = read.now !== null && rowMenuActions(model, now).find(({ key }) => key === action.key);
  if (!same) return void infoPanel.updatePanel(ROW_CHANGED_TEXT, 'Warning');
  const changes = action.rowState ? [] : changedTexts(model, seenRow, now);
  if (!changes.length) return { now, same };
  const text = [nameOfRow(model, now), ...changes].join('\n');
  const answer = await appServices.askUser('Bu Arada Değişmiş', text, ['Vazgeç', 'Devam Et'], 'Warning');
  return answer === 'Devam Et' ? confirmCurrentRow(model, action, now) : undefined;
}

/** Colleagues work on the same rows: what is chosen is done to the row as it is then, and as the user has read it. */
export async function openRowMenu(model: ListModel, row: Row): Promise<void> {
  const entries = rowMenuActions(model, row);
  const entry = entries.length
    ? await pickMenuEntry(nameOfRow(model, row) || 'İşlemler', entries)
    : undefined;
  if (!entry) return;
  const { rowState: given = changesRecordAtOnce(entry) ? undefined : 'listed' } = entry;
  if (given === 'listed') return void (await entry.run(model.currentRow(row), model.context));
  const found = await confirmCurrentRow(model, entry, row);
  if (!found) return;
  const list: ListContext = {
    ...model.context,
    // The entry's own questions have stood meanwhile.
    sendRowChange: async (...change) =>
      !!(await confirmCurrentRow(model, entry, found.now)) && model.context.sendRowChange(...change),
    confirmAndRemove: removed => confirmAndRemove(model, removed, list),
  };
  await found.same.run(found.now, list);
}

export function handleRowPress(model: ListModel, row: Row): void {
  const { body, context: list } = model;
  if (list.screenParams.mode === 'list' || body.pick?.quantityOfEveryRow) {
    // What isn't there yet says so here, and is left out of menus.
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

/** Goods in variants are ticked with the quantities of each; leaving those takes the tick away again. */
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

/** What the round button offers; nothing hides it. */
export function addActions({ body, rights }: ListModel, list: ListContext): ListAction<void, any>[] {
  if (body.addMenu) return allowedActions(body.addMenu, undefined, list);
  return rights.add && list.canOpenRecord()
    ? [{ key: 'ekle', text: 'Ekle', run: () => list.openRecord('New') }]
    : [];
}
