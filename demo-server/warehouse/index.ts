/** The warehouse: counts, production slips. Serials and lots stand with the stock cards. */
import type { Area } from '../core.ts';
import { addReports } from '../reports/reports.ts';
import { counts, seedCounts } from './counts.ts';
import { papers } from './papers.ts';
import { production, seedProduction } from './production.ts';

addReports(papers);

export const area: Area = {
  tables: [
    'scf_sayimfisi',
    'scf_sayimfisi_kalemi',
    'scf_sayimfisi_kalemi_varyant',
    'scf_sayimfisi_kalemi_serilot',
  ],
  seed(db) {
    seedCounts(db);
    seedProduction(db);
  },
  methods: { ...counts.methods, ...production.methods },
  views: { ...counts.views, ...production.views },
  before: counts.before,
  joins: counts.joins,
  forms: production.forms,
  words: production.words,
};
