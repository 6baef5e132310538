import { hasKey, sameKey } from '@/core/keys';
import { isOffered } from '@/core/registry';
import { ask } from '@/ui/dialogs/dialogs';
import { mayRead } from '../records/amounts';
import { launch } from './open';
import type { Action, Ctx, Menu, Params, RecordForm, Right, Row } from './types';

/** Rights named after the list's code: `.00` list, `.01` view, `.02` add, `.03` change, `.04` delete. */
export const five = (code: string) => ({
  list: `${code}.00`,
  view: `${code}.01`,
  add: `${code}.02`,
  change: `${code}.03`,
  remove: `${code}.04`,
});

export const form = <R extends Row = Row>(
  screen: string,
  title: string,
  more: Partial<RecordForm<R>> = {},
): RecordForm<R> => ({
  screen,
  title,
  ...more,
});

// The captions and keys of these four are the same in every list.
export const view: Action = {
  key: 'incele',
  text: 'Görüntüle',
  right: 'view',
  record: true,
  run: (row, c) => c.open('View', row),
};
export const copy: Action = {
  key: 'kopyala',
  text: 'Kopyala',
  right: 'add',
  record: true,
  run: (row, c) => c.open('copy', row),
};
export const remove: Action = { key: 'sil', text: 'Sil', right: 'remove', run: (row, c) => c.remove(row) };
export const rowDesign: Action = {
  key: 'liste_tasarimi',
  text: 'Liste Tasarımı',
  run: (row, c) => c.designRows(row),
};

/** For `menu`: what a list offers by itself, and more. */
export const usual = <R extends Row>(...more: Action<R>[]): Action<R>[] => [
  copy,
  view,
  remove,
  ...more,
  rowDesign,
];

/** For `tap`: the record is only looked at, under its own rights. */
export const look: Action = { ...view, right: true };
/** For `tap`: the row's menu, where no entry is the usual one. */
export const rowMenu: Action = { key: 'islemler', text: 'İşlemler', run: (row, c) => c.menu(row) };

/** One entry of an add button that offers several kinds of the list's record. */
export const add = (
  key: string,
  text: string,
  parameters: Params,
  { right = 'add', icon }: { right?: Action['right']; icon?: string } = {},
): Action<void> => ({
  key,
  text,
  icon,
  right,
  record: true,
  run: (_, c) => c.open('New', undefined, parameters),
});

/**
 * A change of one row by a call of its own: asks, calls, shows the server's text and reads the list again.
 * `args` is what the call carries, by default the row's key; without an answer it gives up.
 */
export const change = <R extends Row>(
  key: string,
  text: string,
  method: string,
  p: {
    right?: Action['right'];
    icon?: string;
    ask?: (row: R) => string;
    args?: (row: R, c: Ctx) => Params | undefined | Promise<Params | undefined>;
    /** How its record shows that it was done, where that isn't what was sent. */
    is?: (now: Row, args: Params) => boolean;
  } = {},
): Action<R> => ({
  key,
  text,
  icon: p.icon,
  right: p.right ?? 'change',
  async run(row, c) {
    if (p.ask) {
      const answer = await ask({
        type: 'Warning',
        title: text,
        text: p.ask(row),
        choices: ['Tamam', 'Vazgeç'],
      });
      if (answer !== 'Tamam') return;
    }
    const args = p.args ? await p.args(row, c) : { key: row._key, params: '' };
    const { is } = p;
    if (args) await c.send(row as Row, method, args, is && (now => !!now && is(now, args)));
  },
});

/** The files attached to a row. */
export const files = (kind: string): Action => ({
  key: 'ekdosyalar',
  text: 'Ek Dosyalar',
  right: 'gen.sis.sis5100',
  screen: 'Sis5100',
  run: (row, c) =>
    launch(
      'Sis5100',
      {
        listFilter: [{ field: '_key_list', operator: '=', value: row._key }],
        parameters: { _key_list: row._key, m_kayittipi: kind },
      },
      c,
    ),
});

/** A record's code, which is kept with its photos, and its name, by its kind. */
const OWNERS: Record<string, [code: string, name: string]> = {
  gts_gorev: ['gorevno', 'aciklama'],
  per_personel: ['carikartkodu', 'adisoyadi'],
  scf_carikart: ['carikartkodu', 'unvan'],
  scf_stokkart: ['stokkartkodu', 'aciklama'],
  shy_servisformu: ['fisno', 'cariunvan'],
};

/** The photos of a record; the list reads again when it comes back, since a row shows its first picture. */
export function showPhotos(kind: string, row: Row, c: Ctx, large = false): void {
  const [code, name] = OWNERS[kind]!;
  launch(
    'NuvImageManager',
    {
      screenName: c.opening.props.screenName,
      _key_kayit: row._key,
      kayitturu: kind,
      extraInfo: row[code],
      name: row[name],
      isVisibleImageModal: large,
    },
    c,
  );
}

export const photos = (kind: string, text = 'Fotoğraf Yöneticisi'): Action => ({
  key: 'image_manager',
  text,
  row: 'listed',
  run: (row, c) => showPhotos(kind, row, c),
});

/** Opens another list or screen for a row, under its usual names; `props` adds to them. */
export const to = <R extends Row>(
  screen: string,
  text: string,
  props: (row: R, c: Ctx) => Params = () => ({}),
  { key = screen.toLowerCase(), right }: { key?: string; right?: Right } = {},
): Action<R> => ({
  key,
  text,
  right: right ?? true,
  screen,
  run: (row, c) => launch(screen, { title: text, ...props(row, c) }, c),
});

/** For `report`: the slip that it is about. */
export const ofSlip = ({ _key, fisno }: Row): Params => ({ fisno: { _key, fisno } });

/** How lists name a record to people; the first column that is filled counts. */
const NAMES = (
  'unvan cariunvan __cariunvan __carifirma kasacaribanka adsoyad adisoyadi personeladisoyadi ' +
  'misafiradisoyadi misafiradsoyadlari misafirsoyadiadi rezmisafiradi aciklama stokaciklama adi hesapadi marka'
).split(' ');

/** Whose or what a row is, unless that is what it is called by anyway. */
export function whoIn(row: Row, called: unknown): string {
  const name = NAMES.find(one => row[one] && row[one] !== called);
  return name ? String(row[name]) : '';
}

/** The row's record with its name: who gets a report sees whose it is, not only a code. */
function named(value: any, row: Row): unknown {
  if (!hasKey(value?._key) || !sameKey(value._key, row._key) || NAMES.some(name => name in value))
    return value;
  const name = NAMES.find(one => row[one]);
  return name ? { ...value, [name]: row[name] } : value;
}
const allNamed = (given: Params, row: Row = {}): Params =>
  Object.fromEntries(Object.entries(given).map(([name, value]) => [name, named(value, row)]));

/** Asks for a report's parameters, filled in from the row. */
export const report = <R extends Row>(
  report_code: string,
  text: string,
  parameters: (row: R, c: Ctx) => Params = () => ({}),
  right: Right = true,
): Action<R> => ({
  key: report_code,
  text,
  right,
  report: report_code,
  screen: 'Rpr2101',
  run: (row, c) =>
    launch(
      'Rpr2101',
      {
        screenName: 'rpr2101',
        mod: 'New',
        pageType: 'Normal',
        title: text,
        parameters: { report_code, mailToParams: {}, ...allNamed(parameters(row, c), row) },
      },
      c,
    ),
});

/** For the add button of a list that belongs to one record: entries about that record. */
export const onRecord = <R, L>(entries: Action<R, L>[], record: R, icon: string): Action<void, L>[] =>
  entries.map(entry => ({ ...entry, icon, run: (_, c) => entry.run(record, c) }));

const RIGHTS = ['list', 'view', 'add', 'change', 'remove'] as const;

/** The entries that this user may use on this row. */
export function allowed<R, L>(menu: Menu<R, L> | undefined, row: R, c: Ctx<L>): Action<R, L>[] {
  const entries = typeof menu === 'function' ? menu(row, c) : (menu ?? []);
  const offered = entries.filter(
    entry =>
      isOffered(entry) &&
      (!entry.report || mayRead(entry.report, c.can)) &&
      (!entry.record || c.opens(row as Row)),
  );
  return offered.filter(({ right = true }) => {
    const own = RIGHTS.find(name => name === right);
    return own ? c.rights[own] : c.can(right as Right);
  });
}
