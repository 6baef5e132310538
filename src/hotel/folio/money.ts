import { data } from '@/core/data';
import { hasKey, keyText } from '@/core/keys';
import { amount } from '@/core/numbers';
import { resultOf } from '@/core/webservice';
import { field, type Page } from '@/framework/form/template';
import type { Form, Looks, Rule, Values } from '@/framework/form/types';
import { atPar, rateOf } from '@/framework/form/vouchers';

/** The hotel's working day: it ends when the night auditor says so. Openers that know it hand it over. */
export const programDay = (f: Form): string => f.opener.programtarihi || f.v.$day || f.my.today;

export const workingDay: Rule = {
  on: 'open',
  async run(f, io) {
    if (f.opener.programtarihi) return;
    const day = resultOf(await io.call('ote_programtarihi_getir'));
    return day ? { set: { $day: String(day) } } : undefined;
  },
};

/** The reservation that the opener stands on: `keyNo` and its number. */
export const openedStay = ({ opener }: Form): Values =>
  hasKey(opener.keyNo)
    ? {
        _key_ote_rezervasyonkarti: {
          _key: keyText(opener.keyNo),
          rezno: opener.rezLookupBilgi ?? opener.rezNo,
        },
      }
    : {};

/** An amount in some currency, its rate, and what it is in lira. The server's form has no field for the last. */
export const total = (page: string, table: string) => (pages: Page[]) => {
  for (const one of pages.filter(({ pagename }) => pagename === page))
    one.alanlar.push(field(`${table}.toplamtutar`, 'Toplam Tutar', 'numeric', { precision: 3 }));
};

const product = (f: Form, name: string): Values =>
  amount(f.v.dovizkuru).gt(0) ? { toplamtutar: amount(f.v[name]).times(f.v.dovizkuru).toFixed(3) } : {};

export const currencyLooks = (f: Form): Looks => ({ dovizkuru: { must: true, lock: atPar(f) } });

/** Whichever of the two is typed gives the other; nothing is computed without a rate. */
export const inLira = (name: string): Rule[] => [
  rateOf('_key_sis_doviz', 'dovizkuru', { day: programDay }),
  { on: 'open', run: f => (f.mode === 'New' || f.v.toplamtutar ? undefined : { set: product(f, name) }) },
  { on: name, run: f => ({ set: product(f, name) }) },
  { on: 'dovizkuru', by: 'form', run: f => ({ set: product(f, name) }) },
  {
    on: 'toplamtutar',
    run: (f, _, { value }) =>
      amount(f.v.dovizkuru).gt(0)
        ? { set: { [name]: amount(value).div(f.v.dovizkuru).toFixed(3) } }
        : undefined,
  },
];

/** A new slip is in the company's currency, at its rate. */
export const homeCurrency = (f: Form): Values => ({ _key_sis_doviz: f.my.currency, dovizkuru: '1' });

export const branches = (): [unknown, string][] => data.subeler.map(row => [keyText(row._key), row.subeadi]);
