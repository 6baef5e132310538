import { navigation } from '@/core/navigation';
import { isOffered } from '@/core/registry';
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
  run: (row, c) => c.open('View', row),
};
export const copy: Action = {
  key: 'kopyala',
  text: 'Kopyala',
  right: 'add',
  run: (row, c) => c.open('copy', row),
};
export const remove: Action = { key: 'sil', text: 'Sil', right: 'remove', run: (row, c) => c.remove(row) };
export const rowDesign: Action = {
  key: 'liste_tasarimi',
  text: 'Liste Tasarımı',
  run: (row, c) => c.designRows(row),
};

/** The files attached to a row. */
export const files = (kind: string): Action => ({
  key: 'ekdosyalar',
  text: 'Ek Dosyalar',
  right: 'gen.sis.sis5100.00',
  screen: 'Sis5100',
  run: row =>
    navigation.push('Sis5100', {
      screenName: 'Sis5100',
      listFilter: [{ field: '_key_list', operator: '=', value: row._key }],
      parameters: { _key_list: row._key, m_kayittipi: kind },
    }),
});

/** The photos of a record; the list reads again when it comes back, since a row shows its first picture. */
export const showPhotos = (kind: string, row: Row, c: Ctx, large = false): void =>
  navigation.push('NuvImageManager', {
    screenName: c.opening.props.screenName,
    _key_kayit: row._key,
    kayitturu: kind,
    isVisibleImageModal: large,
  });

export const photos = (kind: string, text = 'Fotoğraf Yöneticisi'): Action => ({
  key: 'image_manager',
  text,
  run: (row, c) => showPhotos(kind, row, c),
});

/** Opens another list or screen for a row. */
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
  run: (row, c) => navigation.push(screen, { screenName: screen, ...props(row, c) }),
});

/** Asks for a report's parameters, filled in from the row. */
export const report = <R extends Row>(
  report_code: string,
  text: string,
  parameters: (row: R) => Params = () => ({}),
  right: Right = true,
): Action<R> => ({
  key: report_code,
  text,
  right,
  screen: 'Rpr2101',
  run: row =>
    navigation.push('Rpr2101', {
      screenName: 'rpr2101',
      templateType: 'rpr2101',
      moduleName: 'rpr',
      mod: 'New',
      pageType: 'Normal',
      title: text,
      parameters: { report_code, mailToParams: {}, ...parameters(row) },
    }),
});

const RIGHTS = ['list', 'view', 'add', 'change', 'remove'] as const;

/** The entries that this user may use on this row. */
export function allowed<R, L>(menu: Menu<R, L> | undefined, row: R, c: Ctx<L>): Action<R, L>[] {
  const entries = typeof menu === 'function' ? menu(row, c) : (menu ?? []);
  return entries.filter(isOffered).filter(({ right = true }) => {
    const own = RIGHTS.find(name => name === right);
    return own ? c.rights[own] : c.can(right as Right);
  });
}
