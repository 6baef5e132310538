import { isYes } from '@/core/flags';
import { infoPanel } from '@/core/info';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import type { ListBody, ListContext, Lock, OpenMode, Params, RecordForm, Row } from './types';

/** Opens another screen under its usual names. What is opened from a list keeps the list's period. */
export function launch(
  screen: string,
  props: Params,
  { fiscalPeriod }: Pick<ListContext, 'fiscalPeriod'>,
): void {
  navigation.push(screen, {
    screenName: screen,
    templateType: screen.toLowerCase(),
    ...(fiscalPeriod && { donem_kodu: fiscalPeriod }),
    ...props,
  });
}

/** How a record may be opened, and the messages that say why not otherwise. */
export function accessTo(row: Row, record: RecordForm, can: ListContext['hasRight']) {
  const access = { look: false, change: true, lines: true };
  const messages: string[] = [];
  const close = (found?: ReturnType<Lock>) => {
    if (!found) return;
    const [message, ...parts] = found;
    messages.push(...[message].flat().filter(Boolean));
    for (const part of parts) access[part] = part === 'look';
  };
  const { changeApprovedRight, changeLockedRight, locks = [] } = record;
  const may = {
    approve: can(changeApprovedRight),
    locked: Boolean(changeLockedRight) && can(changeLockedRight as string),
  };
  close(locks.map(lock => lock(row, may)).find(Boolean));
  // A lock that no right opens.
  if (row.kilitli === 'E') close(['Belge kilitlenmiştir. Değiştirilemez!', 'look', 'change', 'lines']);
  else if (changeLockedRight !== undefined && isYes(row.kilitli) && !may.locked && access.change)
    close(['scf02123', 'look', 'change', 'lines']);
  return { ...access, messages };
}

/** For places that only show what was booked: nobody changes it there, whatever his rights. */
export const onlySeen = (record: RecordForm): RecordForm =>
  record.rights ? { ...record, rights: { view: record.rights.view } } : record;

/** The kind of record behind a row, or of a new one. */
export const recordOf = ({ record }: ListBody<any, any>, row: Row | undefined, list: ListContext) =>
  typeof record === 'function' ? record(row, list) : record;

/** The same, where there is a form for it. */
const openable = (
  body: ListBody<any, any>,
  row: Row | undefined,
  list: ListContext,
): RecordForm | undefined => {
  const record = recordOf(body, row, list);
  return record && navigation.isRegistered(record.screen) ? record : undefined;
};

export const hasForm = (body: ListBody<any, any>, row: Row | undefined, list: ListContext): boolean =>
  Boolean(openable(body, row, list));

const rightTo = (
  { rights }: RecordForm,
  to: 'view' | 'change',
  c: Pick<ListContext, 'rights' | 'hasRight'>,
): boolean => (rights ? c.hasRight(rights[to]) : c.rights[to]);

/** Whether a list offers to change this row. */
export const mayChange = (body: ListBody<any, any>, row: Row, list: ListContext): boolean => {
  const record = list.rights.change && openable(body, row, list);
  return Boolean(record && rightTo(record, 'view', list) && rightTo(record, 'change', list));
};

type Opener = Pick<ListContext, 'rights' | 'hasRight' | 'fiscalPeriod'>;

/** What the form is told about the way it was opened. */
function modeOf(record: RecordForm, how: OpenMode, row: Row | undefined, c: Opener): Params {
  if (!row || how === 'New') return { mod: 'New' };
  const data = record.recordOfRow?.(row) ?? row;
  if (how === 'copy') return { mod: 'Modify', isDataCopy: true, data };
  const access = accessTo(row, record, c.hasRight);
  const change = rightTo(record, 'change', c);
  // A message that keeps nobody from changing the record is no warning.
  const type = access.change && access.lines ? 'Warning' : 'Error';
  if (how === 'Modify' && access.messages.length) infoPanel.updatePanel(access.messages, type);
  return {
    data,
    mod: how === 'View' || access.look || !change ? 'View' : 'Modify',
    isDataCopy: false,
    isAuthChange: change && access.change,
    isAuthListTabChange: access.lines,
  };
}

/** The one way to a record: tap, edit button, menu, add button and links from elsewhere obey the same rules. */
export function openRecord(
  record: RecordForm,
  how: OpenMode,
  row: Row | undefined,
  c: Opener,
  more?: Params,
): void {
  const { screen, title, template } = record;
  // A copy is a new record.
  const view = how === 'copy' || rightTo(record, 'view', c);
  const obstacle = !navigation.isRegistered(screen)
    ? `${translate._(title)}: ${translate._('Bu ekran mobil uygulamada henüz yok.')}`
    : row && !view
      ? `${translate._('Yetki ya da yetkileriniz yok')}, ${translate._(title)}`
      : undefined;
  if (obstacle) {
    infoPanel.updatePanel(obstacle, 'Warning');
    return;
  }
  const kind = row && how === 'copy' && record.addRight?.(row);
  if (kind && !c.hasRight(kind)) {
    infoPanel.updatePanel('Bu fişi kopyalama yetkiniz yoktur.', 'Error');
    return;
  }
  const parameters = { ...record.parameters?.(row, c as ListContext), ...more };
  const props = {
    title: record.kindTitle?.(parameters) ?? title,
    isAuthView: view,
    ...(template && { templateType: template }),
    parameters,
    ...modeOf(record, how, row, c),
  };
  launch(screen, props, c);
}
