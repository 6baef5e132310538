import { hasKey, sameKey } from '@/core/keys';
import { isScreenAvailable } from '@/core/screenRegistry';
import { maySeeReport } from '@/framework/records/amountRights';
import { askUser } from '@/ui/dialogs/dialogs';
import { pushScreen } from './openRecord';
import type { ListAction, ListContext, ListMenu, Params, RecordForm, Right, Row } from './types';

/** Rights named after the list's code: `.00` list, `.01` view, `.02` add, `.03` change, `.04` delete. */
export const standardRights = (code: string) => ({
  list: `${code}.00`,
  view: `${code}.01`,
  add: `${code}.02`,
  change: `${code}.03`,
  remove: `${code}.04`,
});

export const recordForm = <R extends Row = Row>(
  screen: string,
  title: string,
  options: Partial<RecordForm<R>> = {},
): RecordForm<R> => ({
  screen,
  title,
  ...options,
});

// The captions and keys of these four are the same in every list.
export const viewAction: ListAction = {
  key: 'incele',
  text: 'Görüntüle',
  right: 'view',
  opensRecord: true,
  run: (row, list) => list.openRecord('View', row),
};
export const copyAction: ListAction = {
  key: 'kopyala',
  text: 'Kopyala',
  right: 'add',
  opensRecord: true,
  run: (row, list) => list.openRecord('copy', row),
};
export const removeAction: ListAction = {
  key: 'sil',
  text: 'Sil',
  right: 'remove',
  run: (row, list) => list.confirmAndRemove(row),
};
export const designAction: ListAction = {
  key: 'liste_tasarimi',
  text: 'Liste Tasarımı',
  run: (row, list) => list.openRowDesigner(row),
};

/** For `menu`: what a list offers by itself, and more. */
export const defaultMenu = <R extends Row>(...moreActions: ListAction<R>[]): ListAction<R>[] => [
  copyAction,
  viewAction,
  removeAction,
  ...moreActions,
  designAction,
];

/** For `tap`: the record is only looked at, under its own rights. */
export const viewOnTap: ListAction = { ...viewAction, right: true };
/** For `tap`: the row's menu, where no entry is the usual one. */
export const openMenuOnTap: ListAction = {
  key: 'islemler',
  text: 'İşlemler',
  run: (row, list) => list.openRowMenu(row),
};

/** One entry of an add button that offers several kinds of the list's record. */
export const newRecordAction = (
  key: string,
  text: string,
  parameters: Params,
  { right = 'add', icon }: { right?: ListAction['right']; icon?: string } = {},
): ListAction<void> => ({
  key,
  text,
  icon,
  right,
  opensRecord: true,
  run: (_, list) => list.openRecord('New', undefined, parameters),
});

/**
 * A change of one row by a call of its own: asks, calls, shows the server's text and reads the list again.
 * `args` is what the call carries, by default the row's key; without an answer it gives up.
 */
export const changeAction = <R extends Row>(
  key: string,
  text: string,
  method: string,
  options: {
    right?: ListAction['right'];
    icon?: string;
    question?: (row: R) => string;
    createArgs?: (row: R, list: ListContext) => Params | undefined | Promise<Params | undefined>;
    /** How its record shows that it was done, where that isn't what was sent. */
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
      await list.sendRowChange(row as Row, method, args, isDone && (now => !!now && isDone(now, args)));
  },
});

/** The files attached to a row. */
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

/** A record's code, which is kept with its photos, and its name, by its kind. */
const CODE_AND_NAME_FIELDS: Record<string, [code: string, name: string]> = {
  gts_gorev: ['gorevno', 'aciklama'],
  per_personel: ['carikartkodu', 'adisoyadi'],
  scf_carikart: ['carikartkodu', 'unvan'],
  scf_stokkart: ['stokkartkodu', 'aciklama'],
  shy_servisformu: ['fisno', 'cariunvan'],
};

/** The photos of a record; the list reads again when it comes back, since a row shows its first picture. */
export function showPhotos(recordKind: string, row: Row, list: ListContext, isEnlarged = false): void {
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

export const photosAction = (recordKind: string, text = 'Fotoğraf Yöneticisi'): ListAction => ({
  key: 'image_manager',
  text,
  rowState: 'listed',
  run: (row, list) => showPhotos(recordKind, row, list),
});

/** Opens another list or screen for a row, under its usual names; `props` adds to them. */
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

/** For `report`: the slip that it is about. */
export const slipParameter = ({ _key, fisno }: Row): Params => ({ fisno: { _key, fisno } });

/** How lists name a record to people; the first column that is filled counts. */
const NAME_FIELDS = (
  'unvan cariunvan __cariunvan __carifirma kasacaribanka adsoyad adisoyadi personeladisoyadi ' +
  'misafiradisoyadi misafiradsoyadlari misafirsoyadiadi rezmisafiradi aciklama stokaciklama adi hesapadi marka'
).split(' ');

/** Whose or what a row is, unless that is what it is called by anyway. */
export function ownerName(row: Row, shownName: unknown): string {
  const name = NAME_FIELDS.find(one => row[one] && row[one] !== shownName);
  return name ? String(row[name]) : '';
}

/** The row's record with its name: who gets a report sees whose it is, not only a code. */
function withName(value: any, row: Row): unknown {
  if (!hasKey(value?._key) || !sameKey(value._key, row._key) || NAME_FIELDS.some(name => name in value))
    return value;
  const name = NAME_FIELDS.find(one => row[one]);
  return name ? { ...value, [name]: row[name] } : value;
}
const withNames = (parameters: Params, row: Row = {}): Params =>
  Object.fromEntries(Object.entries(parameters).map(([name, value]) => [name, withName(value, row)]));

/** Asks for a report's parameters, filled in from the row. */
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

/** For the add button of a list that belongs to one record: entries about that record. */
export const actionsOnRecord = <R, L>(
  actions: ListAction<R, L>[],
  record: R,
  icon: string,
): ListAction<void, L>[] =>
  actions.map(entry => ({ ...entry, icon, run: (_, list) => entry.run(record, list) }));

const LIST_RIGHTS = ['list', 'view', 'add', 'change', 'remove'] as const;

/** The entries that this user may use on this row. */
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
