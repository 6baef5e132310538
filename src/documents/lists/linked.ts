import { documentKinds, type SifType } from '@/core/documentKinds';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { translate } from '@/core/translate';
import type { Io } from '@/framework/io';
import { type Cond, type Ctx, type Row, Unread } from '@/framework/list/types';

/** In the order in which one becomes the next. */
const ROAD: SifType[] = ['TLP', 'TEK', 'SIP', 'TSL', 'IRS', 'FAT'];

/**
 * The lines of kind `own` that belong to those of another document: made from them where that one comes earlier on the
 * road, their origin where it comes later. A document without such lines has none, not all.
 */
function linkedCondition(own: SifType, from: SifType, lines: Row[]): Cond {
  const earlier = ROAD.indexOf(from) < ROAD.indexOf(own);
  const source = `_key_${documentKinds[earlier ? from : own].tag}_kalemi`;
  const keys = lines.map(line => keyOf(earlier ? line._key : line[source])).filter(hasKey);
  const field = earlier ? source : '_key';
  return keys.length ? [field, 'IN', keys.map(keyText).join(',')] : [field, '=', '0'];
}

/** What a list of lines is restricted to when it was opened for one document. */
export async function linkedTo(own: SifType, c: Ctx, call: Io['call']): Promise<Cond[]> {
  const { defaultParam: key, parameters } = c.opening.props;
  const from: SifType | undefined = parameters?.sifType;
  if (!from || from === own || !hasKey(key) || typeof key === 'object') return [];
  if (from === 'TLP' && own === 'TEK') return [['_key_scf_talep', '=', key]];
  const fields = { key, sifType: from, sifTur: parameters.sifTur };
  const opened = await call(methods.tsifmGetir, fields);
  if (opened.state === 'unknown') throw new Unread(translate._('Kayıt okunamadı.'));
  return [linkedCondition(own, from, (opened.state === 'done' && opened.reply.result?.m_kalemler) || [])];
}
