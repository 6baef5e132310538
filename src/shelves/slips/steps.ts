import { thisPeriod } from '@/core/data';
import { methods, shelfStates } from '@/core/methods';
import { showNumber } from '@/core/numbers';
import { mayRemove, outside } from '@/framework/io';
import { defineList } from '@/framework/list/define';
import { rowDesign } from '@/framework/list/entries';
import { launch } from '@/framework/list/open';
import type { Action, Ctx, ListDef, Row } from '@/framework/list/types';
import { design } from '@/framework/rows/design';

/** The server knows the lists of a slip by their numbers, not by the screen that they belong to. */
export const known = (code: string) => ({ template: code, designs: code, state: code });

/** Whoever opens these lists says in which state the slip is: of a closed one nothing is deleted. `removed` hears of it, with the operation that is gone. */
const isOpen = (c: Ctx): boolean => c.opening.props.surec === shelfStates.open;

const serials: Action = {
  key: 'serilot',
  text: 'Seriler/Lotlar',
  run: (row, c) =>
    launch(
      'Scf7101IslemlerSeriLot',
      {
        title: 'Seriler Lotlar',
        listFilter: [{ field: '_key_scf_rafyeri_fisi_kalemi', operator: '=', value: row._key }],
        fisKalemiKey: row._key,
        surec: c.opening.props.surec,
        removed: c.opening.props.removed,
      },
      c,
    ),
};

const remove: Action = {
  key: 'sil',
  text: 'Sil',
  async run(row, c) {
    // The same goods can have been put there several times.
    const work = `${row.stokkartkodu}: ${showNumber(row.miktar)} ${row.birimadi}, ${row.rafyerikodu}`;
    if (!(await mayRemove(outside, work))) return;
    const isGone = await c.send(row, methods.rafYeriFisiIslem, { islem: 'islemsil', _key: row._key });
    c.opening.props.removed?.(isGone ? row : undefined);
  },
};

const removeSerial: Action = {
  ...remove,
  async run(row, c) {
    const { miktar, numarasi } = row;
    const _key_scf_rafyeri_fisi_kalemi = c.opening.props.fisKalemiKey;
    if (!(await mayRemove(outside, numarasi))) return;
    await c.send(row, methods.rafYeriFisiIslem, {
      islem: 'serilotislemsil',
      rows: [[row._key, { miktar, _key_scf_rafyeri_fisi_kalemi }]],
    });
    c.opening.props.removed?.();
  },
};

/** What has been done on a slip. */
export const steps: ListDef<Row> = {
  code: 'Scf7106',
  ...known('scf7106'),
  title: 'İşlemler',
  method: 'scf_rafyeri_fisi_islemler_listele',
  rights: { list: true },
  base: () => ({ params: thisPeriod() }),
  search: ['stokkartkodu'],
  row: {
    name: 'stokkartkodu',
    types: { miktar: 'numeric' },
    design: design(
      ['stokkartkodu #FF6D00 14 left 1', 'miktar+birimadi #00994C 14 right 1 miktar'],
      ['rafyerikodu black 14 left 1', 'yok'],
    ),
  },
  tap: serials,
  menu: (_, c) => [serials, rowDesign, ...(isOpen(c) ? [remove] : [])],
};
export const Scf7106 = defineList(steps);

export const Scf7101IslemlerSeriLot = defineList({
  code: 'Scf7101IslemlerSeriLot',
  ...known('scf7110'),
  title: 'Seriler Lotlar',
  method: 'scf_rafyeri_fisi_islemler_serilot_listele',
  rights: { list: true },
  search: ['numarasi'],
  row: {
    name: 'numarasi',
    types: { miktar: 'numeric' },
    design: design(
      ['numarasi #FF6D00 14 left 1', 'miktar #00994C 14 right 1 miktar'],
      ['aciklama black 14 left 1', 'turu black 14 right 1'],
    ),
  },
  tap: { key: 'islemler', text: 'İşlemler', run: (row, c) => c.menu(row) },
  menu: (_, c) => [rowDesign, ...(isOpen(c) ? [removeSerial] : [])],
});

/** The places of the slip's warehouse that hold a stock. */
export const Scf7101Rafyerleri = defineList({
  code: 'Scf7101Rafyerleri',
  ...known('scf7108'),
  title: 'Mevcut Raf Yerleri',
  method: methods.rafYeriStokMiktar,
  rights: { list: true },
  search: ['rafyerikodu'],
  row: {
    name: 'rafyerikodu',
    types: { rafyerimiktar: 'numeric' },
    design: design(
      ['rafyerikodu #FF6D00 14 left 1', 'rafyerimiktar #00994C 14 right 1 miktar'],
      ['stokkartkodu black 14 left 1', 'birimadi black 14 right 1'],
    ),
  },
  menu: [rowDesign],
});
