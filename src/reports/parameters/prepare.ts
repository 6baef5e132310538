/*
 * Turns the server's parameter pages into pages with choices and first values. `prepared` works
 * out the report's own values once, puts them over the template's defaults and passes each field
 * of a page without `tagname` to `filled`, which settles choices and default by widget type. Pages
 * and fields are copied, so the server's template stays as it came.
 */
import type { Depo, Sube } from '@/core/data';
import { formatTimeWithSeconds } from '@/core/days';
import { isYes } from '@/core/flags';
import { parseJson } from '@/core/json';
import { keyText } from '@/core/keys';
import { choicesOf, type FieldDefinition, type Page, valueName } from '@/framework/form/template';
import type { Values } from '@/framework/form/types';

export interface Surroundings {
  /** What the opener filled in. */
  opener: Values;
  branches: readonly Sube[];
  warehouses: readonly Depo[];
  period: { from: string; to: string };
  par(name: string): unknown;
  now: Date;
}

/** First values that the server's template leaves to the app. */
function defaults(report: string, { now, period, par }: Surroundings): Values {
  const time = formatTimeWithSeconds(now);
  const yes = (name: string) => (isYes(par(name)) ? 'True' : 'False');
  switch (report) {
    case 'ote9012a':
      return { yil: now.getFullYear(), ay2: 12 };
    case 'scf2361a':
      return { sayimsaati: time };
    case 'scf2611b':
      return { saat: '23:59:59' };
    case 'per9019a':
      return { baslangictarihi: period.from, bitistarihi: period.to };
    case 'per1070b':
      return { raportarihi: '2099-12-31' };
    case 'scf9021a':
      return { saatbaslangic: '00:00:00', saatbitis: '23:59:59' };
    case 'per9012a':
    case 'per9013a':
      return { izinbaslangicsaati: time, izinbitissaati: time };
    case 'ote9400a':
      return { saat: time };
    case 'muh1201a':
      return { ayrintilifisdokumu: yes('muh.muhasebefisi.yazdirmadetayliolsun') };
    case 'rst1001a':
      // Without a yes the name is absent, so the template's default stays; `muh1201a` instead
      // overrides it with 'False' too.
      return yes('rst.zraporu.urunanalizi') === 'True' ? { urunanalizigoster: 'True' } : {};
    default:
      return {};
  }
}

const BRANCH_FIELDS = [
  '_key_sis_sube',
  '_subekeys',
  '_key_sis_depo',
  'depo',
  '_key_sis_depo_kiyas',
  'depolar',
];
/**
 * An empty list counts as well, since `??` falls back only on undefined: scf9006a offers just the
 * warehouses, scf2170b puts '...' with key 0 before them.
 */
const WITHOUT_ALL: Record<string, [number, string][]> = { scf9006a: [], scf2170b: [[0, '...']] };

const branches = (at: Surroundings) => at.branches.map(one => [one._key, one.subeadi]);
const warehouses = (at: Surroundings) =>
  at.warehouses.map(one => [one._key, `${one.subeadi ?? ''} - ${one.depoadi}`]);

/** The user's branches and warehouses; a text of the template tells which field gets which. */
function ownChoices(report: string, name: string, functions: string, at: Surroundings): any[][] {
  // Has to be asked before the branches: `depo` is also in `BRANCH_FIELDS` and would get branches
  // even where the template assigns it warehouses.
  if (functions.includes(`self.cmb_${name}.zxInit(depolar)`))
    return [...(WITHOUT_ALL[report] ?? [[0, 'Tüm Depolar']]), ...warehouses(at)];
  if (functions.includes(`self.cmb_${name}.zxInit(subeler)`) || BRANCH_FIELDS.includes(name))
    return [[0, 'Yetkili Olduğum Şubeler'], ...branches(at)];
  return [];
}

/**
 * Undefined, unlike [], makes `filled` fall back on the field's own choices.
 */
function ownTicks(name: string, functions: string, at: Surroundings): any[][] | undefined {
  const rows = functions.includes(`${name}.zxInit(subeler)`)
    ? branches(at)
    : functions.includes(`${name}.zxInit(depolar)`)
      ? warehouses(at)
      : undefined;
  // `filled` relies on this layout: key at index 1, tick at index 3. The counter in front starts
  // at '1'.
  return rows?.map(([key, text], place) => [String(place + 1), keyText(key), text, false, 'mainitem']);
}

/** Some defaults are records or lists written as JSON. */
function read(value: unknown): unknown {
  // Only text that starts like a list, record or quoted string is parsed, so '2099-12-31' or '12'
  // remains text.
  if (typeof value !== 'string' || !/^[[{"]/.test(value)) return value;
  try {
    return parseJson(value);
  } catch {
    return value;
  }
}

function filled(
  report: string,
  field: FieldDefinition,
  functions: string,
  at: Surroundings,
): FieldDefinition {
  const name = valueName(field.fieldname);
  // An opener's value is found under the field's `targetresultkey`, and under the field's own name
  // only if it has none.
  const preset = at.opener[field.targetresultkey || name];
  switch (field.widgettype) {
    case 'mcombo': {
      const rows = ownTicks(name, functions, at) ?? choicesOf(field);
      // A tick may be true or 1. The row ['1', '5', 'A', 1] makes the default ['5'].
      const ticked = rows.filter(row => row[3] === true || row[3] === 1).map(row => row[1]);
      return { ...field, widgetinit: rows as unknown as string, default: ticked };
    }
    case 'combo': {
      const choices = choicesOf(field);
      const widgetinit = choices.length ? choices : ownChoices(report, name, functions, at);
      // With `??` an opener's 0 wins over the template's default; 0 is a real key here, that of
      // "all".
      return { ...field, widgetinit: widgetinit as unknown as string, default: preset ?? field.default };
    }
    case 'lookup': {
      // The name of the record that the report was opened for stands below its code.
      const names = Object.keys(preset ?? {}).filter(one => one !== '_key' && one !== field.targetresultkey);
      const infofields = field.infofields?.length ? field.infofields : names;
      return { ...field, infofields, default: read(field.default) };
    }
    case 'mlookup':
      // The value is a list in any case: one record becomes a list of one, a list stays flat, and
      // an empty default gives [].
      return { ...field, default: [read(field.default) || []].flat() };
    // A null from the opener has the type 'object' too and leaves the template's default in force.
    default:
      // What the opener knows of it, such as the days of a leave; records belong into lookups.
      return {
        ...field,
        default: typeof preset === 'object' ? read(field.default) : (preset ?? read(field.default)),
      };
  }
}

/** The server's parameter pages with all first values in them. */
export function prepared(report: string, pages: readonly Page[], at: Surroundings): Page[] {
  // The text on the first page serves the fields of all pages.
  const [first] = pages as (Page & { parametrefonksiyonlari?: string })[];
  const functions = first?.parametrefonksiyonlari ?? '';
  const own = defaults(report, at);
  const hidesTime = report === 'scf2361a' && !isYes(at.par('scf.sayimanalizi.saatalani'), true);
  return pages.map(page => ({
    ...page,
    alanlar: page.alanlar.map(field => {
      if (page.tagname) return field;
      const name = valueName(field.fieldname);
      const hidden = hidesTime && name === 'sayimsaati';
      // The report's own value becomes the default before `filled` runs, so that an opener's value
      // can still replace it in combos and plain fields. A hidden time keeps its value.
      return filled(
        report,
        { ...field, ...(name in own && { default: own[name] }), ...(hidden && { show: false }) },
        functions,
        at,
      );
    }),
  }));
}
