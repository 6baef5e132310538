import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { defineForm } from '@/framework/form/define';
import { followsDay, OF_REPORTS, ownRates } from '@/framework/form/otherDay';
import { headRate, isMain, REPORTING_RATE, rateOf, SLIP_RATE } from '@/framework/form/rates';
import type { Form, Maybe, Patch } from '@/framework/form/types';
import { each } from '@/framework/form/vouchers';
import { boxOfCurrency, heldIn, inOtherBox } from '@/framework/records/cashBox';
import { balanced } from './exchange';

/** The rights of cash slips guard what is stored here. */
const needs = (right: string, name: string) => (f: Form) =>
  f.may(right) ? undefined : `Yetki ya da yetkileriniz yok, ${name} (${right})`;
const mayAdd = needs('scf.scf3100.02', 'Kasa Fişi Ekleme');
const mayChange = needs('scf.scf3100.01', 'Kasa Fişi Görüntüleme');

const BOX = '_key_scf_kasa';
const BOTH = { dovizkuru: '_key_sis_doviz', dovizkuru2: '_key_sis_doviz2' };

/** Both sides go through one box: that of the foreign money. */
const moneyOf = (f: Form): unknown => {
  const sides = Object.values(BOTH).filter(name => hasKey(keyOf(f.v[name])));
  const side = sides.find(name => !isMain(f, name)) ?? sides[0];
  return side && keyOf(f.v[side]);
};

/** A drawer of foreign money brings its currency: that comes in, or goes out where somebody has chosen it there. */
function comesIn(f: Form): Maybe<Patch> {
  const { $kasadovizi: held, _key_sis_doviz2: goesOut } = f.v;
  const main = f.my.currency;
  if (f.mode !== 'New' || !f.typed(BOX) || f.typed(BOTH.dovizkuru) || !hasKey(held) || sameKey(held, main))
    return;
  return { set: { [BOTH.dovizkuru]: keyText(sameKey(keyOf(goesOut), held) ? main : held) } };
}

export const Scf3201 = defineForm({
  code: 'Scf3201',
  lead: ['_key_scf_carikart', 'tutari', 'tutari2', '_key_scf_kasa'],
  facts: [ownRates(undefined, BOTH), f => inOtherBox(moneyOf(f), f.v.$kasadovizi, f.v[BOX]?.adi)],
  title: 'Döviz İşlemi',
  template: ['scf3201', 'SHS'],
  api: 'scf_doviz_islem',
  clears: ['fisno', 'belgeno'],
  first: f => ({ tarih: f.my.day, aciklama: 'Döviz İşlemi' }),
  look: f => ({
    ...each('tarih saat', { clear: false }),
    ...each('_key_scf_kasa _key_scf_carikart', { must: true }),
    ...each('tutari tutari2', { must: 'amount' }),
    dovizkuru: { must: true, lock: isMain(f) },
    dovizkuru2: { must: true, lock: isMain(f, '_key_sis_doviz2') },
    raporlamadovizkuru: { lock: isMain(f, '_key_sis_doviz_raporlama') },
  }),
  ties: [balanced],
  whole: [SLIP_RATE, '_key_sis_doviz2 dovizkuru2', REPORTING_RATE],
  rules: [
    {
      on: ['open', ...Object.values(BOTH)],
      fills: [BOX],
      run: (f, io) => (f.mode === 'New' ? boxOfCurrency(f, io, moneyOf(f), BOX) : undefined),
    },
    { on: BOX, by: 'form', run: (_, __, { row, value }) => ({ set: heldIn(row ?? value) }) },
    { on: ['$kasadovizi', BOTH.dovizkuru2], by: 'form', run: comesIn },
    rateOf('_key_sis_doviz', 'dovizkuru', { dated: true }),
    rateOf('_key_sis_doviz2', 'dovizkuru2', { dated: true }),
    followsDay({ currencies: BOTH, ties: [balanced] }),
    headRate('_key_sis_doviz_raporlama', 'raporlamadovizkuru', 'sis.doviz.raporlama'),
    followsDay({ currencies: OF_REPORTS, parameter: 'sis.doviz.raporlama' }),
  ],
  checks: ['must', f => (f.mode === 'New' || f.copy ? mayAdd(f) : mayChange(f))],
});
