import { data } from '@/core/data';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { Big, divideOrZero, sumField, toBigOrZero } from '@/core/numbers';
import type { Form, Values } from '@/framework/form/types';
import type { Payer } from '@/framework/records/hotelStay';

/** What a stay owes when it comes to the desk. */
export interface Balances {
  /** By currency, what the guest has consumed; below 0 what he is owed. So with the agency. */
  extras: { name: string; amount: string }[];
  /** In the main currency. */
  extra: string;
  agency: { name: string; amount: string };
  /** Both together, in the main currency. */
  total: string;
}

export const PAYMENTS = 'm_odemeler';
export const balances = (form: Form): Balances => form.record.balances;

/** What there is to settle, in words: it is another one when somebody has posted to the room, or has taken money for it. */
export const accountOf = ({ extra, agency }: Balances): string =>
  [extra, agency.amount, toBigOrZero(agency.amount).eq(0) ? '' : agency.name].join(' ').trim();

/** Both balances go with the check-out: those that somebody has seen when he agreed to that. */
export const isClosed = (form: Form): boolean =>
  (form.values.$closes ?? form.record.closes) === form.values.hesap;
export const paidIn = (form: Form): Big => sumField(form.lines(PAYMENTS), 'yereltutar');

export const PAYERS = ['E', 'A'] as const;
/** The payments of one of them; a guest's own don't say so in older copies. */
export const paidBy = (payer: Payer, payments: Values[]): Values[] =>
  payments.filter(({ odemeturu = 'E' }) => odemeturu === payer);

const positive = (sum: Big): Big => (sum.gt(0) ? sum : new Big(0));
const owedBy = (payer: Payer, { extra, total }: Balances): Big =>
  payer === 'E' ? toBigOrZero(extra) : toBigOrZero(total).minus(toBigOrZero(extra));

/** What the payments leave open of the guest's balance, or of his agency's. Nobody pays for the other. */
export function openOf(payer: Payer, payments: Values[], all: Balances): Big {
  const owed = owedBy(payer, all);
  return owed.gt(0) ? positive(owed.minus(sumField(paidBy(payer, payments), 'yereltutar'))) : owed;
}
/** The same of the agency's, in its own currency: what it owes in euros is worth what they were charged at. */
export const agencyOpen = (payments: Values[], all: Balances): Big =>
  divideOrZero(toBigOrZero(all.agency.amount).times(openOf('A', payments, all)), owedBy('A', all)).round(3);
export function remaining(form: Form): Big {
  if (isClosed(form)) return new Big(0);
  const open = PAYERS.map(payer => openOf(payer, form.lines(PAYMENTS), balances(form)));
  const owed = open.filter(sum => sum.gt(0));
  return (owed.length ? owed : open).reduce((all, sum) => all.plus(sum));
}

/** What is given back of the payments. Credit that was there before isn't change. */
export const changeOf = (form: Form, payers: readonly Payer[] = PAYERS): Big =>
  payers.reduce((all, payer) => {
    const paid = sumField(paidBy(payer, form.lines(PAYMENTS)), 'yereltutar');
    return all.plus(positive(paid.minus(positive(owedBy(payer, balances(form))))));
  }, new Big(0));

const open = (row: Values | undefined): Big => toBigOrZero(row?.alt_borc).minus(toBigOrZero(row?.alt_alacak));

/** Nothing while a summary says nothing: an unread balance is not a balance of 0. */
export function balancesOf(extras: unknown, totals: unknown, agency: unknown): Balances | undefined {
  if (!Array.isArray(extras) || !Array.isArray(agency)) return undefined;
  const sum = Array.isArray(totals) ? totals[0] : undefined;
  if (sum?.ekstrabakiyesi === undefined || sum.acentabakiyesi === undefined) return undefined;
  // Only one balance can be closed: what is open in several currencies is closed in the main one.
  const [owed = agency[0], ...more] = agency.filter(row => !open(row).eq(0));
  return {
    extras: extras.map(row => ({ name: String(row.dovizadi ?? ''), amount: open(row).toFixed() })),
    extra: toBigOrZero(sum.ekstrabakiyesi).toFixed(),
    agency: more.length
      ? { name: data.anadovizadi, amount: toBigOrZero(sum.acentabakiyesi).toFixed() }
      : { name: owed?.dovizadi || data.anadovizadi, amount: open(owed).toFixed() },
    total: toBigOrZero(sum.ekstrabakiyesi).plus(toBigOrZero(sum.acentabakiyesi)).toFixed(),
  };
}

/** What is left when the guest's balance ("E") or the agency's ("A") was closed. */
export const without = (all: Balances, kind: 'E' | 'A'): Balances =>
  kind === 'E'
    ? {
        ...all,
        extras: [],
        extra: '0',
        total: toBigOrZero(all.total).minus(toBigOrZero(all.extra)).toFixed(),
      }
    : { ...all, agency: { ...all.agency, amount: '0' }, total: all.extra };

const grow = (all: unknown, before: unknown, now: unknown): string =>
  toBigOrZero(all).plus(toBigOrZero(now)).minus(toBigOrZero(before)).toFixed();

/** All that was owed, with what has come since the server told `before` of it. */
export function grown(all: Balances, before: Balances, now: Balances): Balances {
  const of = ({ extras }: Balances, name: string) => extras.find(extra => extra.name === name)?.amount;
  const extra = grow(all.extra, before.extra, now.extra);
  const total = grow(all.total, before.total, now.total);
  const owing = [all, before, now].map(({ agency }) => agency).filter(one => !toBigOrZero(one.amount).eq(0));
  const [first = now.agency] = owing;
  return {
    extras: [...new Set([...all.extras, ...now.extras].map(({ name }) => name))].map(name => ({
      name,
      amount: grow(of(all, name), of(before, name), of(now, name)),
    })),
    extra,
    total,
    // Only one balance can be closed: what is open in several currencies is closed in the main one.
    agency: owing.every(({ name }) => name === first.name)
      ? { name: first.name, amount: grow(all.agency.amount, before.agency.amount, now.agency.amount) }
      : { name: data.anadovizadi, amount: toBigOrZero(total).minus(toBigOrZero(extra)).toFixed() },
  };
}

/** A collection, as a cash slip calls it. */
export const PAID = 'OTAH';
const movement = (values: Values): Values => ({
  _key: 0,
  _key_ote_rezervasyonkarti_misafir: 0,
  _key_scf_banka_odeme_plani: null,
  _key_scf_odeme_plani: null,
  ...values,
});

interface Closing {
  /** The currency of the agency's balance. Where nobody knows its key, that is closed in the main one. */
  agency: string;
  /** The guest's own balance is closed, too. */
  closed: boolean;
  /** The cash box for what is closed. */
  _key_scf_kasa: unknown;
}

/** All that a check-out books: the payments as they were entered, then what closes the rest of the two balances. */
export function movementsOf(
  payments: Values[],
  all: Balances,
  { agency: currency, closed, _key_scf_kasa }: Closing,
): Values[] {
  const rest = openOf('E', payments, all).toFixed();
  const worth = openOf('A', payments, all).abs();
  const due = agencyOpen(payments, all).abs();
  const main = { _key_sis_doviz: keyText(data.anadovizkey), dovizkuru: '1.0000000000' };
  const isForeign = hasKey(currency) && !sameKey(currency, data.anadovizkey) && due.gt(0);
  return [
    ...payments.map(({ _key_scf_kasa, _key_scf_odeme_plani, _key_sis_doviz, aciklama, dovizkuru, ...paid }) =>
      movement({
        _key_scf_kasa: keyOf(_key_scf_kasa),
        _key_scf_odeme_plani,
        _key_sis_doviz: keyText(keyOf(_key_sis_doviz)),
        aciklama: aciklama ?? '',
        dovizkuru,
        fisturu: PAID,
        odemeturu: paid.odemeturu ?? 'E',
        tutar: paid.tutar,
        yereltutar: paid.yereltutar,
      }),
    ),
    movement({
      _key_scf_kasa,
      _key_scf_odeme_plani: 0,
      ...(isForeign ? { _key_sis_doviz: currency, dovizkuru: worth.div(due).toFixed(10) } : main),
      aciklama: 'Acenta Bakiye Kapatma',
      fisturu: 'K',
      odemeturu: 'A',
      tutar: (isForeign ? due : worth).toFixed(),
      yereltutar: worth.toFixed(),
    }),
    ...(closed
      ? [
          movement({
            ...main,
            _key_scf_kasa,
            aciklama: 'Ekstra Bakiye Kapatma',
            fisturu: PAID,
            odemeturu: 'E',
            tutar: rest,
            yereltutar: rest,
          }),
        ]
      : []),
  ];
}
