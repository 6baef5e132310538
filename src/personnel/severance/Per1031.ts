import { hasKey, keyOf } from '@/core/keys';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/define';
import type { Values } from '@/framework/form/types';
import { each } from '@/framework/form/vouchers';
import { hasPerson } from '@/framework/records/person';

/** What the server's computation fills; the rates only where it says them. */
const COMPUTED = `
  maas isebaslamatarihi istenayrilmatarihi kumulatifgelirvergisimatrahi
  kidemdamgavergisiorani kidemdamgavergisi
  ihbartazminattutari ihbargelirvergisiorani ihbargelirvergisi ihbardamgavergisiorani ihbardamgavergisi
`
  .trim()
  .split(/\s+/);
/** Those that it calls otherwise. */
const RENAMED: Record<string, string> = {
  kidemtazminatitutari: 'hakedilenkidemtutari',
  netodenenkidemtazminattutari: 'kidemnetodenen',
  netodenenihbartazminattutari: 'ihbarnetodenen',
  ucretsizizingun: 'ucretsizizinligun',
};

/** Without a computation nothing of the person before may stay. */
const filledFrom = (computed: Values = {}): Values =>
  Object.fromEntries(
    [...COMPUTED.map(name => [name, name]), ...Object.entries(RENAMED)].map(([name, from]) => [
      name!,
      computed[from!] ?? null,
    ]),
  );

const COMPUTE = 'per_tazminat_hesapla';
const SEVERANCE =
  'kidemtazminatitutari kidemdamgavergisiorani kidemdamgavergisi netodenenkidemtazminattutari';
const NOTICE =
  'ihbartazminattutari ihbargelirvergisiorani ihbardamgavergisiorani ihbardamgavergisi ihbargelirvergisi ' +
  'netodenenihbartazminattutari';

export const Per1031 = defineForm({
  code: 'Per1031',
  title: 'Kıdem-İhbar Hesapla',
  template: ['per1031', 'SHS'],
  // The computing call also reads a stored record, by its key.
  api: { get: COMPUTE, add: 'per_kidem_ihbar_ekle', change: 'per_kidem_ihbar_guncelle' },
  clears: ['_key_per_personel'],
  first: () => ({ _key_sis_sube: 0 }),
  look: f => ({
    ...each(SEVERANCE, { show: f.v.kidemhesapla === 'E' }),
    ...each(NOTICE, { show: f.v.ihbarhesapla === 'E' }),
  }),
  rules: [
    {
      on: '_key_per_personel',
      by: 'form',
      async run(_, io, { value }) {
        const key = keyOf(value);
        return { set: filledFrom(hasKey(key) ? resultOf(await io.call(COMPUTE, { key })) : undefined) };
      },
    },
  ],
  checks: [hasPerson, 'must'],
});
