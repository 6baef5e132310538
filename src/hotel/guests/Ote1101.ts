import { infoPanel } from '@/core/info';
import { hasKey } from '@/core/keys';
import { defineForm } from '@/framework/form/define';
import { homeCountry } from '@/framework/form/home';
import { cityOf, inquiry, taxpayer } from '@/framework/form/taxpayer';
import { keyOf } from '@/framework/form/template';
import type { Form, Values } from '@/framework/form/types';
import { each } from '@/framework/form/vouchers';
import { namedKeys } from './keys';

/** The registry's answer, as the card has its fields. What it doesn't say stays out. */
export function cardOf(found: Values): Values {
  const text = (...parts: unknown[]) => parts.filter(Boolean).join(' ').trim();
  return {
    _key_sis_sehirler: cityOf(found),
    aciklama: text(found.Unvan),
    adres1: text(found.MahalleSemt, found.CaddeSokak),
    adres2: text(found.KapiNO && `Kapı No:${found.KapiNO}`, `Daire No:${found.DaireNO || 'yok'}`),
    ilce: text(found.IlceAdi),
    adi: text(found.Adi),
    soyadi: text(found.Soyadi),
    babaadi: text(found.BabaAdi),
  };
}

const same = (whole: unknown, part: unknown) =>
  String(whole ?? '')
    .toLocaleLowerCase('tr')
    .includes(String(part ?? '').toLocaleLowerCase('tr'));

const isKnown = ({ opener, v }: Form): boolean =>
  (opener.misafirListesi ?? []).some((one: Values) => same(one.adi, v.adi) && same(one.soyadi, v.soyadi));

export const Ote1101 = defineForm({
  code: 'Ote1101',
  title: 'Misafir Kartı',
  module: 'ote',
  template: ['ote1101', 'SHS'],
  api: 'ote_misafirkarti',
  first: () => ({ _key_sis_ulkeler: homeCountry() }),
  fit: async (card, io) => ({
    ...card,
    begendigiodalar: await namedKeys(card.begendigiodalar, 'odano', key =>
      io.call('ote_oda_getir', { key }, 'ote'),
    ),
    gazetekeys: await namedKeys(card.gazetekeys, 'aciklama', key =>
      io.call('ote_gazete_getir', { key }, 'ote'),
    ),
  }),
  look(f) {
    const country = keyOf(f.v._key_sis_ulkeler);
    const [invoice, banned] = [f.v.faturaadresikullan === 'H', f.v.karaliste === 'H'];
    return {
      kodu: { lock: f.par('ote.misafirkartikodu.enabled') === 'H' || undefined },
      ...each('faturaadres1 faturaadres2 faturaunvani _key_sis_vergidairesi', { lock: invoice }),
      ...each('karalistetarihi karalistenedeni', { lock: banned }),
      ...each('begendigiodalar gazetekeys', { kind: 'mlookup' }),
      tckimlikno: { press: inquiry(f) },
      verginumarasi: { lock: invoice, press: invoice ? undefined : inquiry(f) },
      _key_sis_sehirler: hasKey(country) ? { filter: [['_key_sis_ulkeler', '=', country]] } : undefined,
    };
  },
  rules: [
    taxpayer(found => ({ set: cardOf(found) })),
    {
      on: 'soyadi',
      run(f) {
        const asked = f.par('ote.misafirkarti.eklemedebenzermisafirkontrolu') === 'E';
        if (asked && f.mode === 'New' && isKnown(f))
          infoPanel.updatePanel('Sistemde benzer misafir kartları bulunmaktadır!', 'Warning');
      },
    },
  ],
});
