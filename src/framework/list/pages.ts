import { navigation } from '@/core/navigation';
import type { ListModel } from './model';

/** Each page works on the list that opened it, whichever other openings of the same list there are. */
const open = (page: string) => (model: ListModel) => navigation.push(page, { screenCode: model.code, model });

export const openSorts = open('NuvSortsPage');
export const openFilters = open('NuvFilterPage');
export const openOptions = open('NuvParamsPage');
