/*
 * Holds sample props for screens, either fixed or built by a `props` function from a record of the
 * kind that `row` names.
 */
import { shelfSlipKinds, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Scf7000Stoklar: { row: 'scf_rafyeri', props: place => ({ data: place }) },
  Scf7101: {
    props: { mod: 'New', data: { surec: shelfSlipStates.open, turu: shelfSlipKinds.entry } },
    shows: 'Belge Türü',
  },
  Scf7101CikisFisi: {
    props: {
      parameters: {
        tur: 'Fatura',
        fisTuru: shelfSlipKinds.exit,
        belgeTuru: shelfSlipSources.IRS,
        fisKey: 1,
        belgeKeys: [],
        made: [],
        fetched: { amounts: {} },
      },
    },
  },
  Scf7101Kalemler: { row: 'scf_irsaliye', props: ({ _key }) => ({ paramsDefault: { belgeKeys: [_key] } }) },
  Scf7101Rafyerleri: {
    row: 'scf_stokkart',
    // The product's own key becomes the filter `_key_scf_stokkart`: a row with `_key` 5 gives `{
    // paramsDefault: { _key_scf_stokkart: 5 } }`.
    props: ({ _key }) => ({ paramsDefault: { _key_scf_stokkart: _key } }),
  },
};
