import { infoPanel } from '@/core/info';
import { navigation } from '@/core/navigation';
import { amount } from '@/core/numbers';
import { translate } from '@/core/translate';
import { during } from '@/ui/dialogs/during';
import { mayRemove, outside } from '../io';
import { currencyIn } from '../records/currencies';
import { linesOf, type RowDesign, type RowDesignCell, SLOTS } from '../rows/design';
import { columnOf, plainFields } from '../rows/fields';
import { cellText } from '../rows/text';
import { allowed, copy, remove, rowDesign, view, whoIn } from './entries';
import { chooseEntry } from './menu';
import type { ListModel } from './model';
import { hasForm, mayChange, openRecord, recordOf } from './open';
import { hasVariants } from './ticks';
import { type Action, type Ctx, type Menu, type Row, rowInWords } from './types';

/** What a row is called: rows are narrow, and a code alone is easily another one's. */
function namesOf({ body }: ListModel, row: Row): string[] {
  const { name = '', called = name } = body.row;
  return [row[called], whoIn(row, row[called])].filter(Boolean).map(String);
}
export const nameOfRow = (model: ListModel, row: Row): string => namesOf(model, row).join(' · ');

const AMOUNT = /^(net(tutar)?|(toplam)?tutari?|toplam|(doviz)?(borc|alacak))$/;

/** A cell as it is drawn. */
const textIn = ({ body, state }: ListModel, cell: RowDesignCell, row: Row): string =>
  cellText(cell, rowInWords(row, state.words), state.types, {
    currency: currencyIn(body.method, row),
  }).trim();

/** What a slip comes to, as its row says it; a balance belongs to an account and moves on. */
function amountOfRow(model: ListModel, row: Row): string {
  if ('bakiye' in row) return '';
  const cell = linesOf(model.body.row.design)
    .flat()
    .find(({ field }) =>
      SLOTS.map(slot => field[`label${slot}`]).some(name => AMOUNT.test(name) && !amount(row[name]).eq(0)),
    );
  const text = cell && textIn(model, cell, row);
  // Without what stands before it: "B: 730,50".
  return text?.replace(/^[^\d-]+/, '') ?? '';
}

async function removeRow(model: ListModel, row: Row, c = model.context): Promise<void> {
  const { remove: how } = model.body;
  if (!how || !model.rights.remove) return;
  const entity = typeof how.entity === 'function' ? how.entity(row) : how.entity;
  const holds = async () => ({ held: await how.holds?.(row) });
  const before = await during('Sil', holds());
  if (!before) return;
  const about = [...namesOf(model, row), amountOfRow(model, row), before.held].filter(Boolean).join('\n');
  if (!(await mayRemove(outside, [translate._(entity), about].filter(Boolean).join(': ')))) return;
  const params = how.ask ? await how.ask(row, c) : '';
  const now = params !== undefined && (await during('Sil', holds()));
  if (!now) return;
  // What has come in over the question would go, too.
  if (now.held && now.held !== before.held) return removeRow(model, row, c);
  const name = nameOfRow(model, row);
  const key = how.key ? how.key(row) : row._key;
  const told = name && `${name}: ${translate._('silindi')}`;
  if (key !== undefined) await c.send(row, how.method, { key, params }, undefined, told);
}

/** The designer stores the design itself and answers with it. */
async function designRows(model: ListModel, row: Row | undefined): Promise<void> {
  const { fields, types, design } = model.state;
  if (!fields) return infoPanel.updatePanel('Liste alanları okunamadı.', 'Warning');
  const saved = await navigation.open<RowDesign>('NuvListDesigner', {
    screenName: model.designs.rowsKey,
    labels: plainFields(fields).map(field => ({ [columnOf(field)]: field.title })),
    prototypeData: row,
    fieldTypeDict: types,
    currentDesign: design,
    defaultDesign: model.body.row.design,
  });
  if (saved) model.takeDesign(saved);
}

/** Gives a definition's functions what needs a screen. */
export function withScreen(model: ListModel): ListModel {
  const c = model.context;
  c.remove = row => removeRow(model, row);
  c.about = row => [whoIn(row, undefined), amountOfRow(model, row)].filter(Boolean).join(' · ');
  c.designRows = row => void designRows(model, row);
  c.menu = row => void showMenu(model, row);
  c.opens = row => hasForm(model.body, row, model.context);
  c.open = (how, row, parameters) => {
    // What the user has chosen since then, such as the period, counts.
    const now = model.context;
    const record = recordOf(model.body, row, now);
    const given = how === 'New' ? { ...now.opening.newParameters, ...parameters } : parameters;
    if (record) openRecord(record, how, row, now, given);
    else if (model.body.record) infoPanel.updatePanel('Bu hareketin açılacak bir belgesi yok.', 'Info');
  };
  return model;
}

function menuOf(model: ListModel): Menu<any, any> {
  const { body } = model;
  return body.menu ?? [...(body.record ? [copy, view] : []), ...(body.remove ? [remove] : []), rowDesign];
}

export async function showReports(model: ListModel, row: Row): Promise<void> {
  const title = [nameOfRow(model, row), translate._('Raporlar')].filter(Boolean).join(': ');
  const entry = await chooseEntry(title, allowed(model.body.reports, row, model.context));
  await entry?.run(row, model.context);
}

/**
 * A row's menu. Also what else stands behind a swipe, which not everybody finds, and not everybody can make: the reports,
 * and the way to change a record where a tap leads elsewhere.
 */
export function menuEntries(model: ListModel, row: Row): Action<any, any>[] {
  const { body, context: c } = model;
  const changes = body.tap !== undefined && c.opening.mode === 'list' && mayChange(body, row, c);
  const edit: Menu = [{ key: 'duzenle', text: 'Düzenle', run: () => c.open('Modify', row) }];
  const reports: Menu = [
    { key: 'raporlar', text: 'Raporlar', icon: 'newspaper-outline', run: () => showReports(model, row) },
  ];
  const all = [changes ? edit : [], menuOf(model), allowed(body.reports, row, c).length ? reports : []];
  return all.flatMap(menu => allowed(menu, row, c));
}

const CHANGED = 'Kayıt bu arada değişmiş ya da silinmiş.';

/** What the user has seen of a row, and reads differently by now. */
const differences = (model: ListModel, seen: Row, now: Row): string[] =>
  linesOf(model.state.design)
    .flat()
    .map(cell => [seen, now].map(row => textIn(model, cell, row) || '-'))
    .filter(([before, after]) => before !== after)
    .map(texts => texts.join(' → '));

const actsAtOnce = ({ right, screen, record, report }: Action): boolean =>
  right !== undefined && !screen && !record && !report;

/**
 * A row as it is by now, and the entry for that one, once the user has agreed to what reads differently. Where nobody can say
 * it goes on with what is known.
 */
async function asAgreed(
  model: ListModel,
  entry: Action<any, any>,
  seen: Row,
): Promise<{ now: Row; same: Action<any, any> } | undefined> {
  const read = await during(
    entry.text,
    model.latest(seen).then(now => ({ now })),
  );
  if (!read) return undefined;
  const now = read.now ?? model.asNow(seen);
  const same = read.now !== null && menuEntries(model, now).find(({ key }) => key === entry.key);
  if (!same) return void infoPanel.updatePanel(CHANGED, 'Warning');
  const changes = entry.row ? [] : differences(model, seen, now);
  if (!changes.length) return { now, same };
  const text = [nameOfRow(model, now), ...changes].join('\n');
  const answer = await outside.ask('Bu Arada Değişmiş', text, ['Vazgeç', 'Devam Et'], 'Warning');
  return answer === 'Devam Et' ? asAgreed(model, entry, now) : undefined;
}

/** Colleagues work on the same rows: what is chosen is done to the row as it is then, and as the user has read it. */
export async function showMenu(model: ListModel, row: Row): Promise<void> {
  const entries = menuEntries(model, row);
  const entry = entries.length ? await chooseEntry(nameOfRow(model, row) || 'İşlemler', entries) : undefined;
  if (!entry) return;
  const { row: given = actsAtOnce(entry) ? undefined : 'listed' } = entry;
  if (given === 'listed') return void (await entry.run(model.asNow(row), model.context));
  const found = await asAgreed(model, entry, row);
  if (!found) return;
  const c: Ctx = {
    ...model.context,
    // The entry's own questions have stood meanwhile.
    send: async (...change) => !!(await asAgreed(model, entry, found.now)) && model.context.send(...change),
    remove: removed => removeRow(model, removed, c),
  };
  await found.same.run(found.now, c);
}

export function pressRow(model: ListModel, row: Row): void {
  const { body, context: c } = model;
  if (c.opening.mode === 'list' || body.pick?.fill) {
    // What isn't there yet says so here, and is left out of menus.
    if (body.tap) void allowed([{ ...body.tap, screen: undefined, record: false }], row, c)[0]?.run(row, c);
    else if (body.tap !== null) c.open('Modify', row);
    return;
  }
  const reason = model.ticks.has(row) ? undefined : body.pick?.refuse?.(row, c);
  if (reason) infoPanel.updatePanel(reason, 'Warning');
  else if (c.opening.mode === 'pick') navigation.answer(c.componentId, model.whole(row));
  else void pickRow(model, row);
}

/** Goods in variants are ticked with the quantities of each; leaving those takes the tick away again. */
async function pickRow(model: ListModel, row: Row): Promise<void> {
  model.ticks.toggle(row);
  if (!model.ticks.has(row) || !hasVariants(row) || !model.shared.opening.props.isRowChange) return;
  const variants = await navigation.open<unknown[]>('Scf2300Varyant', {
    rowKey: row._key,
    title: row.aciklama,
  });
  if (variants?.length) model.ticks.adjust(row, { m_varyantlar: variants });
  else model.ticks.toggle(row);
}

/** What the round button offers; nothing hides it. */
export function addEntries({ body, rights }: ListModel, c: Ctx): Action<void, any>[] {
  if (body.add) return allowed(body.add, undefined, c);
  return rights.add && c.opens() ? [{ key: 'ekle', text: 'Ekle', run: () => c.open('New') }] : [];
}
