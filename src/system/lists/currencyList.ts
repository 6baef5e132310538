/*
 * Declares the list of currencies, named by their short name adi with uzunadi beside it.
 */
import { methods } from '@/core/methods';
import type { CurrencyRow } from '@/core/records/system';
import { defineList } from '@/framework/list/defineList';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * The rights cover view, change and remove; no list or add right is named here.
 */
export const CurrencyList = defineList<CurrencyRow>({
  code: 'Sis1250',
  title: 'Döviz Listesi',
  method: methods.dovizListele,
  rights: { view: 'gen.sis.sis1250.01', change: 'gen.sis.sis1250.02', remove: 'gen.sis.sis1250.04' },
  row: { nameField: 'adi', design: rowDesign(['adi #FF6D00 13 left 1', 'uzunadi black 14 right 1']) },
});
