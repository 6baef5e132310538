/*
 * Defines the form for one shelf. Its template joins the server's pages with the tracked
 * warehouses, which become the choices of the warehouse field, while adaptPages and the last save
 * check both hold the size fields to LONGEST.
 */
import type { Shelf } from '@/core/records/stock';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import { type Page, valueName } from '@/framework/form/template';
import { readTracked } from '../tracked';

/**
 * The save check counts the characters before the point: "1234567890.5" has 10 and passes,
 * "12345678901" has 11 and is refused. An empty size counts as 0.
 */
const SIZES: readonly (keyof Shelf)[] = ['en', 'boy', 'maxdesi', 'maxnetagirlik'];
/** Digits before the decimal point. */
const LONGEST = 10;

export const Scf7001 = defineForm<Shelf>({
  code: 'Scf7001',
  title: 'Raf Yeri',
  /** Only warehouses that keep shelf places are offered, whatever others the user may work in. */
  async template(_, app) {
    const asked = { screen_name: 'scf7001', screen_type: 'SHS', params: {} };
    // Both reads run at the same time. A failed readTracked ends as undefined and so in no
    // template, whereas a rejected server call is passed on to the caller.
    const [pages, tracked] = await Promise.all([
      app.callServer('sis_dinamik_ekran_getir', asked).then(resultOf) as Promise<Page[] | undefined>,
      readTracked().catch(() => undefined),
    ]);
    if (!pages || !tracked) return undefined;
    const fields = pages.flatMap(page => page.alanlar);
    const warehouse = fields.find(field => field.fieldname === 'scf_rafyeri._key_sis_depo');
    Object.assign(warehouse ?? {}, { widgetinit: tracked, default: undefined });
    return pages;
  },
  adaptPages(pages) {
    for (const { alanlar } of pages)
      for (const one of alanlar)
        if (SIZES.some(name => name === valueName(one.fieldname))) one.maxlen = LONGEST;
  },
  api: 'scf_rafyeri',
  emptiedInCopy: ['kod'],
  saveChecks: [
    'requiredFields',
    form =>
      SIZES.some(name => String(form.values[name] ?? '').split('.')[0]!.length > LONGEST)
        ? 'scf03462.1'
        : undefined,
  ],
});
