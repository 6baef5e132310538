import { hasKey, keyOf } from '@/core/keys';
import { defineLineForm } from '@/framework/form/define';
import { homeCountry } from '@/framework/form/home';

export const Scf1101Adresler = defineLineForm({
  code: 'Scf1101Adresler',
  look(f) {
    const main = f.mode !== 'New' && f.index === 0;
    const country = keyOf(f.v._key_sis_ulkeler);
    return {
      adresadi: { lock: main },
      // A number that has confirmed the consent stays the one that did.
      ceptel: main && f.up?.v.$iys ? { lock: true } : undefined,
      _key_sis_sehirler: hasKey(country) ? { filter: [['_key_sis_ulkeler', '=', country]] } : undefined,
    };
  },
  rules: [
    {
      on: 'open',
      run(f) {
        const home = homeCountry();
        if (home && !hasKey(keyOf(f.v._key_sis_ulkeler))) return { set: { _key_sis_ulkeler: home } };
      },
    },
  ],
  checks: [],
  send: (body, f) => ({ ...body, anaadres: f.mode !== 'New' && f.index === 0 ? '1' : '0' }),
});

export const Scf1101Yetkililer = defineLineForm({ code: 'Scf1101Yetkililer', checks: [] });

export const Scf1101Bankalar = defineLineForm({ code: 'Scf1101Bankalar', title: 'Banka Hesabı', checks: [] });
