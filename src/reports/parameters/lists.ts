import { defineLineForm } from '@/framework/form/define';
import type { Form, LineDef, Looks } from '@/framework/form/types';
import { shownEntry } from './entries';

const pageOf = (form: Form, tag: string) =>
  (form.up as unknown as { linePage(tag: string): Parameters<typeof shownEntry>[1] }).linePage(tag);

/** What the row shows goes along with the entry; it isn't sent. */
const listForm = (code: string, tag: string, more: Partial<LineDef> = {}) =>
  defineLineForm({
    code,
    send: (body, form) => ({ ...body, ...shownEntry(body, pageOf(form, tag)) }),
    ...more,
  });

const FREE: Looks = {
  ilkdeger: { show: false },
  sondeger: { show: false },
  serbest: { show: true, must: true },
};
const single = (title: string): Looks => ({
  ilkdeger: { show: true, must: true, title },
  sondeger: { show: false },
  serbest: { show: false },
});

/** A filter shows the values that its type compares with. */
export function filterLooks(type: unknown): Looks {
  if (type === 'serbest') return FREE;
  if (type === 'denbuyuk') return single('İlk Değer');
  if (type === 'denkucuk') return single('Son Değer');
  return { ...single('İlk Değer'), sondeger: { show: true, must: true } };
}

export const Rpr2101Filtreler = listForm('Rpr2101Filtreler', 'filtreler', {
  look: form => filterLooks(form.v.filtreturu),
});
export const Rpr2101Gruplama = listForm('Rpr2101Gruplama', 'gruplama');
export const Rpr2101Siralama = listForm('Rpr2101Siralama', 'siralama');
