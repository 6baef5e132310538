/** Stocktakes and production slips. Serials and lots stand in stock/index.ts. */
import type { Area } from '../core.ts';
import { productionSlips, seedProductionSlips } from './productionSlips.ts';
import { seedCountedDetails, seedStocktakes, stocktakes } from './stocktakes.ts';
import { warehouseReports } from './warehouseReports.ts';

/**
 * Joins the parts of stocktakes and production slips into one area. Where both define the same
 * method or computed list, the production slips win, as they are spread last.
 */
export const area: Area = {
  lists: {
    scf2350: 'scf_sayimfisi',
    scf2360: 'scf_sayimfisi',
    scf2370: 'scf_iadenedeni',
    scf2400: 'scf_seri',
    scf2420: 'scf_karebarkod',
    scf2440: 'scf_lot',
    scf2700: 'scf_malzeme_fisi',
  },
  rights: `
    scf.scf Scf2370*:-
    scf scf2350*:- scf2400* scf2420* scf2700*:02.00-08,06 scf2750:01-04
  `,
  reports: warehouseReports,
  tables: [
    'scf_sayimfisi',
    'scf_sayimfisi_kalemi',
    'scf_sayimfisi_kalemi_varyant',
    'scf_sayimfisi_kalemi_serilot',
  ],
  // The slips' seed takes the first warehouse and the first user and looks up materials by code,
  // so those rows must exist before this runs. An area that stores them has to come earlier.
  seed(db) {
    seedStocktakes(db);
    seedProductionSlips(db);
    seedCountedDetails(db);
  },
  methods: { ...stocktakes.methods, ...productionSlips.methods },
  computedLists: { ...stocktakes.computedLists, ...productionSlips.computedLists },
  beforeStoring: stocktakes.beforeStoring,
  joinedColumns: stocktakes.joinedColumns,
  forms: productionSlips.forms,
  columnTitles: productionSlips.columnTitles,
};
