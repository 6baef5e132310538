import type { Examples } from '@/core/registry';

export const examples: Examples = {
  NuvSortsPage: { from: 'Scf2190', steps: ['Sıralama'] },
  NuvFilterPage: { from: 'Scf2190', steps: ['Filtreler'] },
  NuvParamsPage: { from: 'Scf2190', steps: ['Diğer'] },
  NuvListDesigner: { from: 'Scf2190', steps: [{ hold: 'Ovakesen' }, 'Liste Tasarımı'] },
};
