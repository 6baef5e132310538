import { hasKey, sameKey } from '@/core/keys';
import type { Right } from '@/core/rights';
import { isScreenAvailable } from '@/core/screenRegistry';
import { maySeeReport } from '@/framework/records/amountRights';
import { askUser } from '@/ui/dialogs/dialogs';
import type { IconName } from '@/utils/images/icons';
import { pushScreen } from './openRecord';
import type { ListAction, ListContext, ListMenu, Params, RecordForm, Rights, Row } from './types';

/**
 * Returns the rights to list, view, add, change and delete, which are named after a list's code: `scf.scf2200.00` to
 * `.04`.
 */
export const standardRights = (code: string): Required<Rights> => ({
  list: `${code}.00`,
  view: `${code}.01`,
  add: `${code}.02`,
  change: `${code}.03`,
  remove: `${code}.04`,
});

/** Returns the description of a record's form: its screen, its title and whatever `options` add. */
export const recordForm = <R extends Row = Row>(
  screen: string,
  title: string,
  options: Partial<RecordForm<R>> = {},
): RecordForm<R> => ({
  screen,
  title,
  ...options,
});

/** Opens the record read-only. */
export const viewAction: ListAction = {
  key: 'incele',
  text: 'Görüntüle',
  right: 'view',
  opensRecord: true,
  run: (row, list) => list.openRecord('View', row),
};
/** Opens the form for a new record with the values of this one. */
export const copyAction: ListAction = {
  key: 'kopyala',
  text: 'Kopyala',
  right: 'add',
  opensRecord: true,
  run: (row, list) => list.openRecord('copy', row),
};
/** Asks the user, and deletes the record. */
export const removeAction: ListAction = {
  key: 'sil',
  text: 'Sil',
  right: 'remove',
  run: (row, list) => list.confirmAndRemove(row),
};
/** Lets the user design the list's rows. */
export const designAction: ListAction = {
  key: 'liste_tasarimi',
  text: 'Liste Tasarımı',
  run: (row, list) => list.openRowDesigner(row),
};

/**
 * Returns a row's menu: copy, view and delete, then `moreActions`, then the design of rows. The list leaves out what
 * the user has no right to.
 */
export const defaultMenu = <R extends Row>(...moreActions: ListAction<R>[]): ListAction<R>[] => [
  copyAction,
  viewAction,
  removeAction,
  ...moreActions,
  designAction,
];

/** For `tapAction`: opens the record read-only, by the form's own rights. */
export const viewOnTap: ListAction = { ...viewAction, right: true };
/** For `tapAction`: opens the row's menu. */
export const openMenuOnTap: ListAction = {
  key: 'islemler',
  text: 'İşlemler',
  run: (row, list) => list.openRowMenu(row),
};

/**
 * Returns an action that opens the form for a new record, which gets `parameters`. For the add button of a list that
 * adds several kinds of records. By default it needs the list's right to add.
 */
export const newRecordAction = (
  key: string,
  text: string,
  parameters: Params,
  { right = 'add', icon }: { right?: ListAction['right']; icon?: IconName } = {},
): ListAction<void> => ({
  key,
  text,
  icon,
  right,
  opensRecord: true,
  run: (_, list) => list.openRecord('New', undefined, parameters),
});

/**
 * Returns an action that calls a method of the server for one row, shows the outcome and reads the rows again. If there
 * is a `question`, or the row has changed since it was listed, it calls nothing unless the user agrees. By default it
 * needs the list's right to change.
 */
export const changeAction = <R extends Row>(
  key: string,
  text: string,
  method: string,
  options: {
    right?: ListAction['right'];
    icon?: IconName;
    /** Returns what the user is asked first. Without it he isn't. */
    question?: (row: R) => string;
    /** Returns the arguments of the call; undefined to give up. By default the row's key. */
    createArgs?: (row: R, list: ListContext) => Params | undefined | Promise<Params | undefined>;
    /**
     * Tells from the record whether a call without an answer was carried out, where the record doesn't show what was
     * sent.
     */
    isDone?: (now: Row, args: Params) => boolean;
  } = {},
): ListAction<R> => ({
  key,
  text,
  icon: options.icon,
  right: options.right ?? 'change',
  async run(row, list) {
    if (options.question) {
      const answer = await askUser({
        type: 'Warning',
        title: text,
        text: options.question(row),
        choices: ['Tamam', 'Vazgeç'],
      });
      if (answer !== 'Tamam') return;
    }
    const args = options.createArgs ? await options.createArgs(row, list) : { key: row._key, params: '' };
    const { isDone } = options;
    if (args)
      await list.sendRowChange(row as Row, method, args, {
        isDone: isDone && (now => !!now && isDone(now, args)),
      });
  },
});

/**
 * Returns an action that opens the list of files attached to a row, for users with the right to such files.
 * `recordKind` is the server's name for the kind of record, such as `scf2400`.
 */
export const filesAction = (recordKind: string): ListAction => ({
  key: 'ekdosyalar',
  text: 'Ek Dosyalar',
  right: 'gen.sis.sis5100',
  screen: 'Sis5100',
  run: (row, list) =>
    pushScreen(
      'Sis5100',
      {
        listFilter: [{ field: '_key_list', operator: '=', value: row._key }],
        parameters: { _key_list: row._key, m_kayittipi: recordKind },
      },
      list,
    ),
});

/** The fields with a record's code, which is stored with its photos, and its name, by kind of record. */
const CODE_AND_NAME_FIELDS: Record<string, [code: string, name: string]> = {
  gts_gorev: ['gorevno', 'aciklama'],
  per_personel: ['carikartkodu', 'adisoyadi'],
  scf_carikart: ['carikartkodu', 'unvan'],
  scf_stokkart: ['stokkartkodu', 'aciklama'],
  shy_servisformu: ['fisno', 'cariunvan'],
};

/**
 * Opens the screen with the photos of a record, and doesn't wait. With `isEnlarged` the first one is shown large at
 * once. `recordKind` is the server's name for the kind of record, such as `scf_stokkart`.
 */
export function showPhotos(
  recordKind: string,
  row: Row,
  list: ListContext,
  { isEnlarged = false } = {},
): void {
  const [code, name] = CODE_AND_NAME_FIELDS[recordKind]!;
  pushScreen(
    'NuvImageManager',
    {
      screenName: list.screenParams.props.screenName,
      _key_kayit: row._key,
      kayitturu: recordKind,
      extraInfo: row[code],
      name: row[name],
      isVisibleImageModal: isEnlarged,
    },
    list,
  );
}

/**
 * Returns an action that opens the screen with the photos of a row's record; everybody may use it. `recordKind` is the
 * server's name for the kind of record, such as `scf_stokkart`.
 */
export const photosAction = (recordKind: string, text = 'Fotoğraf Yöneticisi'): ListAction => ({
  key: 'image_manager',
  text,
  rowState: 'listed',
  run: (row, list) => showPhotos(recordKind, row, list),
});

/**
 * Returns an action that opens another screen for a row, and doesn't wait for it. The screen gets what `props` returns.
 * By default everybody may use the action.
 */
export const screenAction = <R extends Row>(
  screen: string,
  text: string,
  props: (row: R, list: ListContext) => Params = () => ({}),
  { key = screen.toLowerCase(), right }: { key?: string; right?: Right } = {},
): ListAction<R> => ({
  key,
  text,
  right: right ?? true,
  screen,
  run: (row, list) => pushScreen(screen, { title: text, ...props(row, list) }, list),
});

/** For `reportAction`: returns the report's parameter for the slip in this row. */
export const slipParameter = ({ _key, fisno }: Row): Params => ({ fisno: { _key, fisno } });

/**
 * Fields that hold the name of a record or of its owner, in the server's various tables. The first filled one counts.
 */
const NAME_FIELDS = (
  'unvan cariunvan __cariunvan __carifirma kasacaribanka adsoyad adisoyadi personeladisoyadi ' +
  'misafiradisoyadi misafiradsoyadlari misafirsoyadiadi rezmisafiradi aciklama stokaciklama adi hesapadi marka'
).split(' ');

/** Returns the first name in the row that differs from `shownName`, mostly whose record it is; "" if there is none. */
export function ownerName(row: Row, shownName: unknown): string {
  const name = NAME_FIELDS.find(one => row[one] && row[one] !== shownName);
  return name ? String(row[name]) : '';
}

/**
 * Returns a copy of the value with the row's name added, if the value is the row's own record and has no name: whoever
 * gets a report then sees whose it is. Other values are returned as they are.
 */
function withName(value: any, row: Row): unknown {
  if (!hasKey(value?._key) || !sameKey(value._key, row._key) || NAME_FIELDS.some(name => name in value))
    return value;
  const name = NAME_FIELDS.find(one => row[one]);
  return name ? { ...value, [name]: row[name] } : value;
}
/** Returns the report's parameters, with the row's name added where they hold its record. */
const withNames = (parameters: Params, row: Row = {}): Params =>
  Object.fromEntries(Object.entries(parameters).map(([name, value]) => [name, withName(value, row)]));

/**
 * Returns an action that opens the page of a report, with parameters filled in from the row. The user can still change
 * them there before he runs the report. Who may not see the report doesn't get the action.
 */
export const reportAction = <R extends Row>(
  report_code: string,
  text: string,
  parameters: (row: R, list: ListContext) => Params = () => ({}),
  right: Right = true,
): ListAction<R> => ({
  key: report_code,
  text,
  right,
  reportCode: report_code,
  screen: 'Rpr2101',
  run: (row, list) =>
    pushScreen(
      'Rpr2101',
      {
        screenName: 'rpr2101',
        mod: 'New',
        pageType: 'Normal',
        title: text,
        parameters: { report_code, mailToParams: {}, ...withNames(parameters(row, list), row) },
      },
      list,
    ),
});

/** Returns the same actions for the add button of a list that belongs to one record: they run for that record. */
export const actionsOnRecord = <R, L>(
  actions: ListAction<R, L>[],
  record: R,
  icon: IconName,
): ListAction<void, L>[] =>
  actions.map(entry => ({ ...entry, icon, run: (_, list) => entry.run(record, list) }));

const LIST_RIGHTS = ['list', 'view', 'add', 'change', 'remove'] as const;

/**
 * Returns the actions of a menu that the user has the right to, and whose screen, form or report he can open. `[]`
 * without a menu. Whether the record is locked isn't checked here.
 */
export function allowedActions<R, L>(
  menu: ListMenu<R, L> | undefined,
  row: R,
  list: ListContext<L>,
): ListAction<R, L>[] {
  const entries = typeof menu === 'function' ? menu(row, list) : (menu ?? []);
  const available = entries.filter(
    entry =>
      isScreenAvailable(entry) &&
      (!entry.reportCode || maySeeReport(entry.reportCode, list.hasRight)) &&
      (!entry.opensRecord || list.canOpenRecord(row as Row)),
  );
  return available.filter(({ right = true }) => {
    const listRight = LIST_RIGHTS.find(name => name === right);
    return listRight ? list.rights[listRight] : list.hasRight(right as Right);
  });
}
