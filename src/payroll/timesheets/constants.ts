import { keyOf } from '@/core/keys';
import type { Form, Values } from '@/framework/form/types';
import type { Io } from '@/framework/io';

const NONE = 'Aktif parametre tanımlanmamış. Parametre setinden firma için aktif parametre tanımlayınız!';
const UNREAD = 'Personel parametreleri okunamadı. Tekrar deneyin.';

async function read(f: Form, io: Io): Promise<Values | string> {
  const _key_sis_sube = f.mode === 'Modify' ? keyOf(f.record._key_sis_sube) : f.my.branch;
  const outcome = await io.call<Values>('per_personel_parametre_getir', {
    key: f.opener.dataScreen?.params,
    params: { _key_sis_sube },
  });
  if (outcome.state !== 'done') return UNREAD;
  const set = outcome.reply.result;
  return set && Object.keys(set).length ? set : NONE;
}

const known = new WeakMap<Form, Promise<Values | string>>();

/** What the company has laid down for payroll, read once for each opened timesheet; or why there is nothing. */
export async function constantsOf(f: Form, io: Io): Promise<Values | string> {
  const asked = known.get(f) ?? read(f, io);
  known.set(f, asked);
  const set = await asked;
  if (typeof set === 'string') known.delete(f);
  return set;
}
