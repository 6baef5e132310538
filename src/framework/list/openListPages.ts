import { navigation } from '@/core/navigation';
import type { ListModel } from './listModel';

/** Returns a function that opens one of the pages for a list's sorts, filters and options. */
const openPage = (page: string) => (model: ListModel) => navigation.push(page, { model });

export const openSortsPage = openPage('NuvSortsPage');
export const openFiltersPage = openPage('NuvFilterPage');
export const openOptionsPage = openPage('NuvParamsPage');
