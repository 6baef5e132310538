import { data } from '@/core/data';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { type Call, type CallOptions, resultOf } from '@/core/webservice';
import type { Form, Values } from '../form/types';

/** The user's own cash box, as a lookup keeps it. */
export async function readOwnBox(call: Call, options?: CallOptions): Promise<Values | undefined> {
  const key = data.ontanimli__key_scf_kasakart;
  const box = hasKey(key) && resultOf<Values>(await call('scf_kasakart_getir', { key }, options));
  if (!box) return undefined;
  const { kasakartkodu, adi, _key_sis_sube, _key_sis_doviz } = box;
  return { _key: keyText(key), kasakartkodu, adi, _key_sis_sube, _key_sis_doviz };
}

/** A box holds one currency, and brings it along. Whoever has chosen another knows better. */
export function currencyOfBox(f: Form, box: Values | undefined): Values {
  const currency = keyOf(box?._key_sis_doviz);
  return hasKey(currency) && !f.typed('_key_sis_doviz') ? { _key_sis_doviz: currency } : {};
}
