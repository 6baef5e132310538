import type { UserBranch, UserWarehouse } from '@/core/data';
import { formatTimeWithSeconds } from '@/core/days';
import { isYes } from '@/core/flags';
import { parseJson } from '@/core/json';
import { keyText } from '@/core/keys';
import { choicesOf, type FieldDefinition, type Page, valueName } from '@/framework/form/template';
import type { Values } from '@/framework/form/types';

/** What a report's first values depend on. */
export interface ReportContext {
  /** What the form was opened with: values by the names of the report's parameters. */
  screenParams: Values;
  branches: readonly UserBranch[];
  warehouses: readonly UserWarehouse[];
  /** First and last day of the fiscal period. */
  fiscalPeriod: { from: string; to: string };
  /** Returns a setting of the company by its name. */
  parameter(name: string): unknown;
  now: Date;
}

/**
 * Returns first values for a report's parameters that replace those of the server's template: { saat: '23:59:59' }. {}
 * for most reports.
 */
function initialValues(report: string, { now, fiscalPeriod, parameter }: ReportContext): Values {
  const time = formatTimeWithSeconds(now);
  /** Returns a yes-or-no setting of the company as reports expect it: 'True' or 'False'. */
  const yes = (name: string) => (isYes(parameter(name)) ? 'True' : 'False');
  switch (report) {
    case 'ote9012a':
      return { yil: now.getFullYear(), ay2: 12 };
    case 'scf2361a':
      return { sayimsaati: time };
    case 'scf2611b':
      return { saat: '23:59:59' };
    case 'per9019a':
      return { baslangictarihi: fiscalPeriod.from, bitistarihi: fiscalPeriod.to };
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
/** Reports in which "all warehouses" can't be chosen, with what is offered in its place. */
const WITHOUT_ALL: Record<string, [number, string][]> = { scf9006a: [], scf2170b: [[0, '...']] };

/** Returns the key and name of each branch of the user. */
const branchChoices = (context: ReportContext) => context.branches.map(one => [one._key, one.subeadi]);
/** Returns the key of each warehouse of the user with its branch and name: "Merkez - Ana Depo". */
const warehouseChoices = (context: ReportContext) =>
  context.warehouses.map(one => [one._key, `${one.subeadi ?? ''} - ${one.depoadi}`]);

/**
 * Returns the choices of a combo box for branches or warehouses, with one for all of them. [] if the field is for
 * neither. `functions`: a text of the template that says which field shows which.
 */
function branchOrWarehouseChoices(
  report: string,
  name: string,
  functions: string,
  context: ReportContext,
): any[][] {
  if (functions.includes(`self.cmb_${name}.zxInit(depolar)`))
    return [...(WITHOUT_ALL[report] ?? [[0, 'Tüm Depolar']]), ...warehouseChoices(context)];
  if (functions.includes(`self.cmb_${name}.zxInit(subeler)`) || BRANCH_FIELDS.includes(name))
    return [[0, 'Yetkili Olduğum Şubeler'], ...branchChoices(context)];
  return [];
}

/**
 * Returns the choices of a field in which several branches or warehouses can be ticked, as the server writes them; none
 * is ticked. Undefined if the field is for neither. `functions`: see `branchOrWarehouseChoices`.
 */
function branchOrWarehouseCheckboxes(
  name: string,
  functions: string,
  context: ReportContext,
): any[][] | undefined {
  const rows = functions.includes(`${name}.zxInit(subeler)`)
    ? branchChoices(context)
    : functions.includes(`${name}.zxInit(depolar)`)
      ? warehouseChoices(context)
      : undefined;
  return rows?.map(([key, text], place) => [String(place + 1), keyText(key), text, false, 'mainitem']);
}

/**
 * Returns the record or list that a default value contains as JSON. Returns any other value as it is, also damaged
 * JSON.
 */
function parseDefault(value: unknown): unknown {
  if (typeof value !== 'string' || !/^[[{"]/.test(value)) return value;
  try {
    return parseJson(value);
  } catch {
    return value;
  }
}

/**
 * Returns a report's field with its choices and first value. For choices, texts and days a value in `screenParams` wins
 * over the template's default; a lookup gets its record from there later, by the form itself.
 */
function prepareField(
  report: string,
  field: FieldDefinition,
  functions: string,
  context: ReportContext,
): FieldDefinition {
  const name = valueName(field.fieldname);
  const preset = context.screenParams[field.targetresultkey || name];
  switch (field.widgettype) {
    case 'mcombo': {
      const rows = branchOrWarehouseCheckboxes(name, functions, context) ?? choicesOf(field);
      const ticked = rows.filter(row => row[3] === true || row[3] === 1).map(row => row[1]);
      return { ...field, widgetinit: rows as unknown as string, default: ticked };
    }
    case 'combo': {
      const choices = choicesOf(field);
      const widgetinit = choices.length
        ? choices
        : branchOrWarehouseChoices(report, name, functions, context);
      return { ...field, widgetinit: widgetinit as unknown as string, default: preset ?? field.default };
    }
    case 'lookup': {
      // Below the code, the field shows the name of the record that the report was opened for.
      const names = Object.keys(preset ?? {}).filter(one => one !== '_key' && one !== field.targetresultkey);
      const infofields = field.infofields?.length ? field.infofields : names;
      return { ...field, infofields, default: parseDefault(field.default) };
    }
    case 'mlookup':
      return { ...field, default: [parseDefault(field.default) || []].flat() };
    default:
      // Only simple values are taken from `screenParams`, such as the days of a leave: records belong into lookups.
      return {
        ...field,
        default:
          typeof preset === 'object' ? parseDefault(field.default) : (preset ?? parseDefault(field.default)),
      };
  }
}

/**
 * Returns the server's pages for a report with all choices and first values filled in, as new objects. Pages with lines
 * stay as they are.
 */
export function preparePages(report: string, pages: readonly Page[], context: ReportContext): Page[] {
  const [first] = pages as (Page & { parametrefonksiyonlari?: string })[];
  const functions = first?.parametrefonksiyonlari ?? '';
  const initial = initialValues(report, context);
  const hidesTime = report === 'scf2361a' && !isYes(context.parameter('scf.sayimanalizi.saatalani'), true);
  return pages.map(page => ({
    ...page,
    alanlar: page.alanlar.map(field => {
      if (page.tagname) return field;
      const name = valueName(field.fieldname);
      const hidden = hidesTime && name === 'sayimsaati';
      return prepareField(
        report,
        { ...field, ...(name in initial && { default: initial[name] }), ...(hidden && { show: false }) },
        functions,
        context,
      );
    }),
  }));
}
