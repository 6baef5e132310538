import { keyOf } from '@/framework/form/template';
import type { Form, Io, Values } from '@/framework/form/types';

const NONE = 'Aktif parametre tanımlanmamış. Parametre setinden firma için aktif parametre tanımlayınız!';
const UNREAD = 'Personel parametreleri okunamadı. Tekrar deneyin.';

async function read(f: Form, io: Io): Promise<Values | string> {
  const _key_sis_sube = f.mode === 'Modify' ? keyOf(f.record._key_sis_sube) : f.my.branch;
  const reply = await io.reply('per_personel_parametre_getir', {
    key: f.opener.dataScreen?.params,
    params: { _key_sis_sube },
  });
  if (!reply) return UNREAD;
  const set = reply.result as Values | undefined;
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
