import { navigation } from '@/core/navigation';
import type { ListModel } from './listModel';

/** Each page works on the list that opened it, whichever other openings of the same list there are. */
const openPage = (page: string) => (model: ListModel) =>
  navigation.push(page, { screenCode: model.code, model });

export const openSortsPage = openPage('NuvSortsPage');
export const openFiltersPage = openPage('NuvFilterPage');
export const openOptionsPage = openPage('NuvParamsPage');
