import { data } from '@/core/data';
import { keyOf, keyText, sameKey } from '@/core/keys';
import { amount, type Big, ownMoney, toBig } from '@/core/numbers';
import { translate } from '@/core/translate';
import { defineLineForm } from '@/framework/form/define';
import { workingDay } from '@/framework/form/hotelDay';
import { inMain, isMain, rateOf, SLIP_RATE } from '@/framework/form/rates';
import type { Form, Stop, Tie, Values } from '@/framework/form/types';
import { currencyBringsBox, currencyOfBox, heldIn } from '@/framework/records/cashBox';
import {
  isMore,
  type Payer,
  paidWith,
  payerChoices,
  RATES,
  ROOM_RATE,
  roomRate,
} from '@/framework/records/stay';
import { homeCurrency } from '../folio/money';
import { balances, openOf, PAYMENTS, paidBy } from './checkOut';

type Choice = [key: string, name: string];

/** All currencies of the company, the main one first. The day's rates name them, too, if there are any. */
export function currenciesOf(f: Form): Choice[] {
  const { currencies } = (f.up ?? f).record;
  const others: Values[] = currencies?.length ? currencies : data.dovizKurList;
  return [
    [keyText(data.anadovizkey), data.anadovizadi],
    ...others
      .filter(one => !sameKey(one._key, data.anadovizkey))
      .map(({ _key, adi }): Choice => [keyText(_key), adi]),
  ];
}

export const textOf = (choices: readonly (readonly [string, string])[], key: unknown) =>
  choices.find(([one]) => sameKey(one, key))?.[1];

export const payerName = (f: Form, payer: Payer) => textOf(payerChoices(f), payer);

export const ownBox = () => keyText(data.ontanimli__key_scf_kasakart);

/** A card's money goes to the bank, and nothing is given back of it. What nobody can see the plan of is cash. */
export function isCash(f: Form, plan: unknown): boolean {
  const plans: Values[] | undefined = (f.up ?? f).record.plans;
  const { ilksatirodemetipi = 'N' } = plans?.find(one => sameKey(one._key, keyOf(plan))) ?? {};
  return ilksatirodemetipi === 'N';
}

/** Without a plan a payment is cash: nothing else says that it isn't in the box. */
const CASH: Choice = ['0', 'Nakit (ödeme planı görünmüyor)'];

function planChoices(f: Form): Choice[] {
  const plans: Values[] | undefined = f.up?.record.plans;
  return plans?.length ? plans.map(row => [keyText(row._key), `${row.kodu} (${row.aciklama})`]) : [CASH];
}

/** What is taken at the desk beside the main currency. */
const TAKEN = ['TL', 'TRY', 'USD', 'EUR'];
/** Also what somebody owes, or what the chosen box holds. */
function currencyChoices(f: Form): Choice[] {
  const { extras, agency } = balances(f.up!);
  const owed = [...extras, agency].filter(one => !amount(one.amount).eq(0)).map(({ name }) => name);
  return currenciesOf(f).filter(
    ([key, name], at) => at === 0 || [...TAKEN, ...owed].includes(name) || sameKey(key, f.v._key_sis_doviz),
  );
}

/** The payments beside this one. */
const others = (f: Form): Values[] => f.up!.lines(PAYMENTS).filter((_, at) => at !== f.index);
const openBy = (f: Form, payer: Payer) => openOf(payer, others(f), balances(f.up!));

/** What this payment counts as: what others have paid of the same account isn't owed any more. */
function moneyOf(f: Form, given: readonly string[]) {
  const { accounts } = f.up!.record;
  const payer: Payer = f.v.odemeturu;
  const paid = paidBy(payer, others(f)).map(({ doviz, tutar, yereltutar }) => ({
    dovizadi: doviz,
    alt_alacak: tutar,
    alt_yerelbakiye: amount(yereltutar).times(-1),
  }));
  const account = [...(accounts?.[payer] ?? []), ...paid];
  return paidWith(f, given, account, textOf(currenciesOf(f), f.v._key_sis_doviz));
}

/** What is owed is owed in the main currency: until an amount is typed, another currency pays the same. */
const worth: Tie = {
  of: ['tutar', 'yereltutar', ...RATES],
  by: ['odemeturu'],
  base: ['yereltutar'],
  faces: { yereltutar: 'tutar' },
  follow(f, given) {
    const { v } = f;
    const last = given.find(name => !RATES.includes(name));
    const yereltutar = last ? v.yereltutar : proposed(f, v.odemeturu);
    const [from, other] = last === 'tutar' ? [v.tutar, 'yereltutar'] : [yereltutar, 'tutar'];
    const own = last ? {} : { yereltutar };
    if (!toBig(from) || !amount(v.dovizkuru).gt(0)) return { ...own, [other]: null };
    const money = moneyOf(f, given);
    const sum = amount(from);
    return last === 'tutar'
      ? { yereltutar: inMain(sum, money.rateOf(sum)) }
      : { ...own, tutar: money.sumOf(sum).toFixed(2) };
  },
};

/** All that is open of the payer's share. */
function proposed(f: Form, payer: Payer | null): string | null {
  const open = payer && openBy(f, payer);
  return open?.gt(0) ? open.toFixed(2) : null;
}

/**
 * Whose bill is paid. Notes for a guest's own can come to a little more: nearer to it than to two of them, to his agency's, or to both.
 * All else only the desk can tell.
 */
function evidentPayer(f: Form, given: Big): Payer | null {
  const { _key_scf_odeme_plani, dovizkuru } = f.v;
  const [own, agencys] = [openBy(f, 'E'), openBy(f, 'A')];
  if (!agencys.gt(0)) return 'E';
  if (!own.gt(0)) return 'A';
  const isNearest = [own.times(2), agencys, own.plus(agencys)].every(due =>
    due.minus(given).abs().gte(given.minus(own)),
  );
  const isHis = isCash(f, _key_scf_odeme_plani) ? isNearest : !isMore(given, own, dovizkuru);
  return isHis ? 'E' : null;
}

const payer: Tie = {
  of: ['odemeturu'],
  by: ['yereltutar', '_key_scf_odeme_plani'],
  follow: (f, [said]) => (said ? undefined : { odemeturu: evidentPayer(f, amount(f.v.yereltutar)) }),
};

/** What one has paid too much is neither the other's, nor does a card give it back. */
function noChange(f: Form): Stop {
  const { _key_scf_odeme_plani, yereltutar, dovizkuru, odemeturu } = f.v;
  const open = openBy(f, odemeturu);
  if (isCash(f, _key_scf_odeme_plani) || !isMore(amount(yereltutar), open, dovizkuru)) return undefined;
  const most = ownMoney(open.gt(0) ? open.toFixed() : 0);
  return `${translate._('Nakit dışında para üstü verilmez. En çok:')} ${most} (${payerName(f, odemeturu)})`;
}

/** A payment starts as what is still open. */
export const Ote1000CoutOdeme = defineLineForm({
  code: 'Ote1000CoutOdeme',
  title: 'Ödeme',
  remember: ['_key_scf_odeme_plani'],
  first(f) {
    const odemeturu = evidentPayer(f, openBy(f, 'E'));
    const owed = proposed(f, odemeturu) ?? undefined;
    return {
      tutar: owed,
      yereltutar: owed,
      odemeturu,
      ...homeCurrency(f),
      ...(planChoices(f)[0] === CASH && { _key_scf_odeme_plani: CASH[0] }),
      _key_scf_kasa: f.up!.record.box ?? (ownBox() || undefined),
    };
  },
  look: f => ({
    _key_sis_doviz: { choices: currencyChoices(f) },
    dovizkuru: { must: true, lock: isMain(f) || amount(f.v.$dovizkuru).eq(1) },
    yereltutar: { title: `${translate._('Toplam')} ${data.anadovizadi}` },
    // Where the agency owes nothing there is nothing to say.
    odemeturu: { choices: payerChoices(f), show: openBy(f, 'A').gt(0) || f.v.odemeturu === 'A' },
    _key_scf_odeme_plani: { choices: planChoices(f) },
  }),
  ties: [worth, payer, roomRate('tutar', ['odemeturu'], moneyOf)],
  whole: [SLIP_RATE],
  rules: [
    rateOf('_key_sis_doviz', 'dovizkuru', { day: workingDay, parameter: ROOM_RATE }),
    currencyBringsBox('_key_scf_kasa'),
    {
      on: '_key_scf_kasa',
      by: 'form',
      run: (f, _, { row, value }) => ({
        set: { ...heldIn(row ?? value), ...currencyOfBox(f, row ?? value) },
      }),
    },
  ],
  // What is paid is what is shown; for the card, the choices are the company's, not the template's.
  send: (body, f) => ({
    ...body,
    tutar: amount(body.tutar).toFixed(2),
    yereltutar: amount(body.yereltutar).toFixed(2),
    doviz: textOf(currenciesOf(f), body._key_sis_doviz),
    kasadovizi: f.v.$kasadovizi ?? f.record.kasadovizi,
    odemeplani: [
      textOf(planChoices(f), body._key_scf_odeme_plani),
      ...(f.v.odemeturu === 'A' ? [payerName(f, 'A')] : []),
    ].join(' · '),
  }),
  checks: [
    'must',
    ({ v }) => (amount(v.tutar).gt(0) ? undefined : 'Tutar sıfırdan büyük olmalıdır.'),
    noChange,
  ],
});
