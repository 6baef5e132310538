/*
 * Lists the employees, with filters by branch, department and state of work, and leads from a row
 * to that person's card, relatives, leaves and severance pay. The departments are read by load;
 * the department option takes both its choices and its starting value from what that left in
 * c.loaded. The papers offered as reports come ready-made from papers.ts, and the wage, identity
 * number, birthday and marital status are tied to the CARDS right.
 */
import { colors } from '@/core/colors';
import { keyText } from '@/core/keys';
import { listArgs } from '@/core/webservice';
import { defineList } from '@/framework/list/define';
import { copy, five, form, photos, remove, rowDesign, to, view } from '@/framework/list/entries';
import { branches } from '@/framework/list/options';
import { readBeside } from '@/framework/list/service';
import type { Choice, Ctx, Option, Row } from '@/framework/list/types';
import { CARDS } from '@/framework/records/amounts';
import { ofRow, personIn } from '@/framework/records/person';
import { design } from '@/framework/rows/design';
import { allPapers } from '../papers';

/**
 * Shared by the entries for leaves, the yearly leave chart and the tracking records, so a change
 * here reaches all three.
 */
const LEAVES = 'per.per1060';

interface Departments {
  departments?: Choice[];
}

/** All of them, and who belongs to none. */
async function readDepartments(): Promise<Departments> {
  // Without an answer the option has no choices and no starting value. With departments 3 and 8
  // the first choice is '3,8,0', where 0 stands for people without a department. The keys keep the
  // order of the rows, since the choices pair them by position.
  const rows = await readBeside<Row[]>('sis_departman_listele', listArgs());
  if (!rows) return {};
  const keys = rows.map(row => keyText(row._key));
  return {
    departments: [
      [`${keys.join(',')},0`, 'Tüm Departmanlar'],
      ...rows.map((row, at): Choice => [keys[at], row.aciklama]),
    ],
  };
}

const department: Option<Departments> = {
  key: '_key_sis_departman',
  title: 'Departman',
  choices: (c: Ctx<Departments>) => c.loaded.departments ?? [],
  start: (c: Ctx<Departments>) => c.loaded.departments?.[0]?.[0],
};

/** Whoever restricts the list looks for people who have left. */
const state: Option = {
  key: 'durum',
  title: 'Çalışma Durumu',
  choices: [
    ['A,P', 'Tümü'],
    ['A', 'Çalışıyor'],
    ['P', 'Çalışmıyor'],
  ],
  // An empty list of filters counts as none: the list then starts with 'A', and a single filter
  // makes it 'P'.
  start: (c: Ctx) => (c.opening.part.filters?.length ? 'P' : 'A'),
};

/** What would be owed to this employee; saving it adds a record. */
const severance = to(
  'Per1031',
  'Kıdem-İhbar Hesapla',
  row => ({ mod: 'New', parameters: { _key_per_personel: personIn(row) } }),
  { key: 'personelkidemihbarlistesi', right: 'per.per1030.02' },
);

export const Per1000 = defineList<Row, Departments>({
  code: 'Per1000',
  title: 'Personel Listesi',
  method: 'per_personel_listele',
  rights: five('per.per1000'),
  load: readDepartments,
  options: [branches('_key_sis_sube', { none: true }), department, state],
  search: ['sicilno', 'adisoyadi', 'ceptel'],
  row: {
    name: 'sicilno',
    called: 'adisoyadi',
    picture: 'per_personel',
    // What only the card tells can't be had by a row design, a filter or a sort either.
    hidden: { [CARDS]: ['maas', 'tckimlikno', 'dogumtarihi', 'medenihali'] },
    design: design(
      [`adisoyadi ${colors.PERSONELORANGE} 14 bold left 3`, `sicilno ${colors.TEXTDARK} 14 right 1`],
      [`gorevi ${colors.TEXTDARK} 14 left 3`, `ceptel ${colors.PERSONELBLUE} 14 right 2`],
      [`departmanadi ${colors.PERSONELPURPLE} 14 left 3`, `sube ${colors.PERSONELGREEN} 14 right 2`],
    ),
  },
  record: form('Per1001', 'Personel Kart Bilgileri'),
  menu: [
    remove,
    copy,
    view,
    ofRow('Per1100', 'Personel Yakınları', 'personelyakinlari', 'per.per1100.00'),
    ofRow('Per1060', 'Personel İzinleri', 'yillikizinlistesi', LEAVES),
    ofRow('Per1070', 'Personel Yıllık İzin Çizelgesi', 'yillikizincizelgesi', LEAVES),
    ofRow('Per1040', 'Personel İzleme Kayıtları', 'personelizlemelistesi', LEAVES),
    severance,
    rowDesign,
    photos('per_personel', 'Personel Resimleri'),
  ],
  reports: allPapers,
  remove: { method: 'per_personel_sil', entity: 'Personel Kart' },
}).functional;
