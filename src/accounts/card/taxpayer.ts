import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import type { Form, Io, Maybe, Patch, Values } from '@/framework/form/types';

export const isCompany = (f: Form): boolean => f.v.carikayitturu === 'KRLS';

const addressOf = (found: Values): Values => ({
  adres1: found.MahalleSemt ?? '',
  adres2: `${found.CaddeSokak ?? ''} Kapı No:${found.KapiNO ?? ''} ${found.DaireNO ? `Daire No:${found.DaireNO}` : ' '}`,
  ilce: found.IlceAdi ?? '',
  _key_sis_sehirler: { _key: keyText(found._key_sis_sehir), sehiradi: String(found.SehirAdi ?? '') },
});

/** Title, tax office and main address from the taxpayer registry, by national id or tax number. */
export async function askRegistry(f: Form, io: Io): Promise<Maybe<Patch>> {
  const [numara, sorgu, tur] = isCompany(f)
    ? [f.v.verginumarasi, 'TuzelSahisMukellefMerkezBilgiSorgu', 'vkn']
    : [f.v.tckimlikno, 'GercekSahisMukellefMerkezBilgiSorgu', 'tckn'];
  const typed = String(numara ?? '').trim();
  if (!typed) return io.say('Önce sorgulanacak numarayı yazın.');
  const answer = await io.call(methods.mukellef, { numara: typed, sorgu, tur }, 'sis');
  if (!answer) return;
  const found: Values | undefined = answer.__data;
  if (!found?.success) return io.say(['Sorgu yapılırken hata oluştu!', `Numarayı kontrol edin: ${typed}`]);
  const gone = found.FaalTerkBilgisi === 'Terk';
  io.say(gone ? 'Mükellefin faaliyet durumu: Terk' : 'Mükellef sorgulama işlemi yapılmıştır.');

  const address = addressOf(found);
  const office = keyText(found._key_sis_vergidairesi);
  const name = String(found.VergiDairesi ?? '');
  return {
    set: {
      ...(found.Unvan && { unvan: found.Unvan }),
      ...(office && { _key_sis_vergidairesi: { _key: office, kod: name, aciklama: name } }),
    },
    // Into the line as it stands now: a phone number typed a moment ago stays with it.
    lines: {
      m_adresler: f.lines('m_adresler').length
        ? (_, index) => (index === 0 ? address : undefined)
        : [address],
    },
  };
}
