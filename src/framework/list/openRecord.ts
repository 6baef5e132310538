import { isYes } from '@/core/flags';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import type { ListBody, ListContext, OpenMode, Params, RecordForm, RecordLock, Row } from './types';

/**
 * Opens another screen and doesn't wait until it is closed. The screen gets `props`, and the list's fiscal period if
 * that isn't the user's own. If the app has no such screen, the user is told.
 */
export function pushScreen(
  screen: string,
  props: Params,
  { fiscalPeriod }: Pick<ListContext, 'fiscalPeriod'>,
  options?: Parameters<typeof navigation.push>[2],
): void {
  const allProps = {
    screenName: screen,
    templateType: screen.toLowerCase(),
    ...(fiscalPeriod && { donem_kodu: fiscalPeriod }),
    ...props,
  };
  navigation.push(screen, allProps, options);
}

/**
 * Returns how far a record's state lets it be changed, such as a locked, approved or closed one. Users with the rights
 * to locked or approved records may change them. The right to change records at all isn't checked here. The caller
 * shows the `messages`.
 */
export function recordAccess(
  row: Row,
  record: RecordForm,
  hasRight: ListContext['hasRight'],
): {
  /** The form opens read-only. */
  look: boolean;
  /** Fields can be changed. */
  change: boolean;
  /** Lines can be changed. */
  lines: boolean;
  /** Why not, as texts for the user. [] if nothing is locked. */
  messages: string[];
} {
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
  // No right allows to change these.
  if (row.kilitli === 'E') applyLock(['Belge kilitlenmiştir. Değiştirilemez!', 'look', 'change', 'lines']);
  else if (changeLockedRight !== undefined && isYes(row.kilitli) && !rights.canChangeLocked && access.change)
    applyLock(['scf02123', 'look', 'change', 'lines']);
  return { ...access, messages };
}

/**
 * Returns the form without its own right to change records, for lists that only show what was booked. A form without
 * rights of its own stays as it is: it has the list's.
 */
export const viewOnlyForm = (record: RecordForm): RecordForm =>
  record.rights ? { ...record, rights: { view: record.rights.view } } : record;

/** Returns the form for a row's record or, without a row, for a new one. Undefined if the list has none. */
export const recordFormOf = (
  { record }: ListBody<any, any>,
  row: Row | undefined,
  list: ListContext,
): RecordForm | undefined => (typeof record === 'function' ? record(row, list) : record);

/** Does the same as `recordFormOf`, but returns undefined also if the app doesn't have the form's screen. */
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

/** Whether the user may view or change this kind of record, by the form's own rights or else by the list's. */
const hasRecordRight = (
  { rights }: RecordForm,
  action: 'view' | 'change',
  list: Pick<ListContext, 'rights' | 'hasRight'>,
): boolean => (rights ? list.hasRight(rights[action]) : list.rights[action]);

/** Whether the list offers to change this row. The record itself may still be locked. */
export const canChangeRow = (body: ListBody<any, any>, row: Row, list: ListContext): boolean => {
  const record = list.rights.change && availableFormOf(body, row, list);
  return Boolean(record && hasRecordRight(record, 'view', list) && hasRecordRight(record, 'change', list));
};

type OpeningList = Pick<ListContext, 'rights' | 'hasRight' | 'fiscalPeriod'>;

/**
 * Returns what a form is opened with: its mode, the record, and whether fields and lines can be changed. Without a row
 * it is a new record. `Modify` becomes `View` without the right to change, or if the record is locked. Of the two only
 * a lock is shown to the user.
 */
function formParams(record: RecordForm, mode: OpenMode, row: Row | undefined, list: OpeningList): Params {
  if (!row || mode === 'New') return { mod: 'New' };
  const data = record.recordOfRow?.(row) ?? row;
  if (mode === 'copy') return { mod: 'Modify', isDataCopy: true, data };
  const access = recordAccess(row, record, list.hasRight);
  const change = hasRecordRight(record, 'change', list);
  // If the record can be changed all the same, the message is only a warning.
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

/**
 * Opens a record's form and doesn't wait until it is closed. The form is read-only if the user may not change the
 * record or it is locked. Tells him why the record that he wants to change is locked, why the form can't be opened, or
 * that he may not copy this record. The caller checks the right to add.
 */
export function openRecord(
  record: RecordForm,
  mode: OpenMode,
  row: Row | undefined,
  list: OpeningList,
  moreParameters?: Params,
): void {
  const { screen, title, template } = record;
  // A copy is a new record, so the right to view isn't needed.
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
  const copyRight = row && mode === 'copy' && record.addRight?.(row);
  if (copyRight && !list.hasRight(copyRight)) {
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
  // A copy that was saved just before a reload would be made a second time.
  pushScreen(screen, props, list, { isReloadable: mode !== 'copy' });
}
