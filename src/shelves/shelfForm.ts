/*
 * Defines the form with which a shelf is added or changed. The template is built from two server
 * reads and isn't given at all unless both succeed. The size limit is applied twice: as a length
 * on the input fields and as a check of the values on saving.
 */
import type { Shelf } from '@/core/records/stock';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import { type Page, valueName } from '@/framework/form/template';
import { fetchWarehousesWithShelves } from './warehousesWithShelves';

/**
 * Both the input limit and the save check go through these names, so a size added here gets both.
 * The check looks only at the part before the point: "1234567890.25" passes with 10 characters,
 * "12345678901" is refused with 11.
 */
const SIZE_FIELDS: readonly (keyof Shelf)[] = ['en', 'boy', 'maxdesi', 'maxnetagirlik'];
/** Digits before the decimal point that the server can store. */
const MAX_DIGITS = 10;

/** Users add and change shelves. */
export const ShelfForm = defineForm<Shelf>({
  code: 'Scf7001',
  title: 'Raf Yeri',
  /** Only warehouses that keep shelf places are offered, whatever others the user may work in. */
  async template(_, app) {
    const asked = { screen_name: 'scf7001', screen_type: 'SHS', params: {} };
    const [pages, tracked] = await Promise.all([
      app.callServer('sis_dinamik_ekran_getir', asked).then(resultOf) as Promise<Page[] | undefined>,
      fetchWarehousesWithShelves().catch(() => undefined),
    ]);
    // An empty array of warehouses passes this test; only a failed or missing answer stops the
    // form.
    if (!pages || !tracked) return undefined;
    const fields = pages.flatMap(page => page.alanlar);
    const warehouse = fields.find(field => field.fieldname === 'scf_rafyeri._key_sis_depo');
    // The field is changed inside pages, which is why pages can be returned as it is. If the field
    // isn't there, the values go to a throwaway object. Clearing default removes a preset
    // warehouse, which needn't be among the tracked ones.
    Object.assign(warehouse ?? {}, { widgetinit: tracked, default: undefined });
    return pages;
  },
  adaptPages(pages) {
    for (const { alanlar } of pages)
      for (const one of alanlar)
        if (SIZE_FIELDS.some(name => name === valueName(one.fieldname))) one.maxlen = MAX_DIGITS;
  },
  api: 'scf_rafyeri',
  emptiedInCopy: ['kod'],
  saveChecks: [
    'requiredFields',
    form =>
      SIZE_FIELDS.some(name => String(form.values[name] ?? '').split('.')[0]!.length > MAX_DIGITS)
        ? 'scf03462.1'
        : undefined,
  ],
});
