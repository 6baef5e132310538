/*
 * Maps screens to examples of how to open them: one from a row's props, the others by steps from
 * `Scf2190`.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  NuvImageManager: {
    row: 'scf_stokkart',
    // A card with `_key` 7 gives `_key_kayit` 7; `kayitturu` has to match `row` above.
    props: card => ({ _key_kayit: card._key, kayitturu: 'scf_stokkart' }),
    shows: 'Fotoğraf Listeleme',
  },
  NuvSortsPage: { from: 'Scf2190', steps: ['Sıralama'] },
  NuvFilterPage: { from: 'Scf2190', steps: ['Filtreler'] },
  NuvParamsPage: { from: 'Scf2190', steps: ['Diğer'] },
  NuvListDesigner: { from: 'Scf2190', steps: [{ hold: 'Ovakesen' }, 'Liste Tasarımı'] },
};
