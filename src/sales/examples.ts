/*
 * Opens `Scf2810` with a `scf_hizmetkart` row as its `hizmet` parameter.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Scf2810: { row: 'scf_hizmetkart', props: hizmet => ({ parameters: { hizmet } }) },
};
