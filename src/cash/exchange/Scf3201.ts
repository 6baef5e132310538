import { hasKey, keyOf } from '@/core/keys';
import { defineForm } from '@/framework/form/define';
import { dayRate, headRate, isMain, voucherDay } from '@/framework/form/rates';
import type { Form, Rule, Values } from '@/framework/form/types';
import { each } from '@/framework/form/vouchers';
import { converted, follow, given, type Sides } from './exchange';

const sidesOf = (f: Form): Sides => ({
  mainIn: isMain(f, '_key_sis_doviz'),
  mainOut: isMain(f, '_key_sis_doviz2'),
  decimals: Number(f.par('sis.ondalik.listepara') ?? 2),
  rateDecimals: Number(f.par('sis.ondalik.doviz') ?? 4),
});

/** Currency and day bring a rate, and with it the amount that belongs to it. */
const rate = (
  currency: string,
  name: string,
  amounts: (v: Values, f: Form, byDay: boolean) => Values,
): Rule => ({
  on: [currency, 'tarih'],
  by: 'form',
  async run(f, io, { by, field }) {
    const byDay = field === 'tarih';
    if ((byDay && by !== 'user') || !hasKey(keyOf(f.v[currency]))) return undefined;
    const now = await dayRate(f, io, f.v[currency], voucherDay(f));
    return { set: now ? { ...amounts({ ...f.v, [name]: now }, f, byDay), [name]: now } : { [name]: null } };
  },
});

/** The rights of cash slips guard what is stored here. */
const needs = (right: string, name: string) => (f: Form) =>
  f.may(right) ? undefined : `Yetki ya da yetkileriniz yok, ${name} (${right})`;
const mayAdd = needs('scf.scf3100.02', 'Kasa Fişi Ekleme');
const mayChange = needs('scf.scf3100.01', 'Kasa Fişi Görüntüleme');

export const Scf3201 = defineForm({
  code: 'Scf3201',
  title: 'Döviz İşlemi',
  template: ['scf3201', 'SHS'],
  api: 'scf_doviz_islem',
  clears: ['fisno', 'belgeno'],
  first: f => ({ tarih: f.my.today, aciklama: 'Döviz İşlemi' }),
  look: f => ({
    ...each('tarih saat', { clear: false }),
    ...each('_key_scf_kasa _key_scf_carikart tutari2', { must: true }),
    dovizkuru: { must: true, lock: isMain(f) },
    dovizkuru2: { must: true, lock: isMain(f, '_key_sis_doviz2') },
    raporlamadovizkuru: { lock: isMain(f, '_key_sis_doviz_raporlama') },
  }),
  rules: [
    rate('_key_sis_doviz', 'dovizkuru', (v, f, byDay) =>
      byDay ? given(v, sidesOf(f)) : follow(v, 'dovizkuru', sidesOf(f)),
    ),
    rate('_key_sis_doviz2', 'dovizkuru2', (v, f, byDay) =>
      byDay ? given(v, sidesOf(f)) : converted(f.v, v.dovizkuru2, sidesOf(f)),
    ),
    headRate('_key_sis_doviz_raporlama', 'raporlamadovizkuru', 'sis.doviz.raporlama'),
    {
      on: ['tutari', 'tutari2', 'dovizkuru', 'dovizkuru2'],
      run: (f, _, { field }) => ({ set: follow(f.v, field, sidesOf(f)) }),
    },
  ],
  checks: ['must', f => (f.mode === 'New' || f.copy ? mayAdd(f) : mayChange(f))],
});
