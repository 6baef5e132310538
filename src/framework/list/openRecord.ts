import { isYes } from '@/core/flags';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import type { ListBody, ListContext, OpenMode, Params, RecordForm, RecordLock, Row } from './types';

/** Opens another screen under its usual names. What is opened from a list keeps the list's period. */
export function pushScreen(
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
export function recordAccess(row: Row, record: RecordForm, hasRight: ListContext['hasRight']) {
  const access = { look: false, change: true, lines: true };
  const messages: string[] = [];
  const applyLock = (found?: ReturnType<RecordLock>) => {
    if (!found) return;
    const [message, ...parts] = found;
    messages.push(...[message].flat().filter(Boolean));
    for (const part of parts) access[part] = part === 'look';
  };
  const { changeApprovedRight, changeLockedRight, locks = [] } = record;
  const rights = {
    canChangeApproved: hasRight(changeApprovedRight),
    canChangeLocked: Boolean(changeLockedRight) && hasRight(changeLockedRight as string),
  };
  applyLock(locks.map(lock => lock(row, rights)).find(Boolean));
  // A lock that no right opens.
  if (row.kilitli === 'E') applyLock(['Belge kilitlenmiştir. Değiştirilemez!', 'look', 'change', 'lines']);
  else if (changeLockedRight !== undefined && isYes(row.kilitli) && !rights.canChangeLocked && access.change)
    applyLock(['scf02123', 'look', 'change', 'lines']);
  return { ...access, messages };
}

/** For places that only show what was booked: nobody changes it there, whatever his rights. */
export const viewOnlyForm = (record: RecordForm): RecordForm =>
  record.rights ? { ...record, rights: { view: record.rights.view } } : record;

/** The kind of record behind a row, or of a new one. */
export const recordFormOf = ({ record }: ListBody<any, any>, row: Row | undefined, list: ListContext) =>
  typeof record === 'function' ? record(row, list) : record;

/** The same, where there is a form for it. */
const availableFormOf = (
  body: ListBody<any, any>,
  row: Row | undefined,
  list: ListContext,
): RecordForm | undefined => {
  const record = recordFormOf(body, row, list);
  return record && navigation.isRegistered(record.screen) ? record : undefined;
};

export const hasForm = (body: ListBody<any, any>, row: Row | undefined, list: ListContext): boolean =>
  Boolean(availableFormOf(body, row, list));

const hasRecordRight = (
  { rights }: RecordForm,
  action: 'view' | 'change',
  list: Pick<ListContext, 'rights' | 'hasRight'>,
): boolean => (rights ? list.hasRight(rights[action]) : list.rights[action]);

/** Whether a list offers to change this row. */
export const canChangeRow = (body: ListBody<any, any>, row: Row, list: ListContext): boolean => {
  const record = list.rights.change && availableFormOf(body, row, list);
  return Boolean(record && hasRecordRight(record, 'view', list) && hasRecordRight(record, 'change', list));
};

type OpeningList = Pick<ListContext, 'rights' | 'hasRight' | 'fiscalPeriod'>;

/** What the form is told about the way it was opened. */
function formParams(record: RecordForm, mode: OpenMode, row: Row | undefined, list: OpeningList): Params {
  if (!row || mode === 'New') return { mod: 'New' };
  const data = record.recordOfRow?.(row) ?? row;
  if (mode === 'copy') return { mod: 'Modify', isDataCopy: true, data };
  const access = recordAccess(row, record, list.hasRight);
  const change = hasRecordRight(record, 'change', list);
  // A message that keeps nobody from changing the record is no warning.
  const type = access.change && access.lines ? 'Warning' : 'Error';
  if (mode === 'Modify' && access.messages.length) infoPanel.updatePanel(access.messages, type);
  return {
    data,
    mod: mode === 'View' || access.look || !change ? 'View' : 'Modify',
    isDataCopy: false,
    isAuthChange: change && access.change,
    isAuthListTabChange: access.lines,
  };
}

/** The one way to a record: tap, edit button, menu, add button and links from elsewhere obey the same rules. */
export function openRecord(
  record: RecordForm,
  mode: OpenMode,
  row: Row | undefined,
  list: OpeningList,
  moreParameters?: Params,
): void {
  const { screen, title, template } = record;
  // A copy is a new record.
  const view = mode === 'copy' || hasRecordRight(record, 'view', list);
  const obstacle = !navigation.isRegistered(screen)
    ? `${translate._(title)}: ${translate._('Bu ekran mobil uygulamada henüz yok.')}`
    : row && !view
      ? `${translate._('Yetki ya da yetkileriniz yok')}, ${translate._(title)}`
      : undefined;
  if (obstacle) {
    infoPanel.updatePanel(obstacle, 'Warning');
    return;
  }
  const kind = row && mode === 'copy' && record.addRight?.(row);
  if (kind && !list.hasRight(kind)) {
    infoPanel.updatePanel('Bu fişi kopyalama yetkiniz yoktur.', 'Error');
    return;
  }
  const parameters = { ...record.parameters?.(row, list as ListContext), ...moreParameters };
  const props = {
    title: record.kindTitle?.(parameters) ?? title,
    isAuthView: view,
    ...(template && { templateType: template }),
    parameters,
    ...formParams(record, mode, row, list),
  };
  pushScreen(screen, props, list);
}
