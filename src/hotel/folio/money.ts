import { data } from '@/core/data';
import { hasKey, keyText } from '@/core/keys';
import { amount } from '@/core/numbers';
import { resultOf } from '@/core/webservice';
import { atPar, atRate, inMain, rateOf } from '@/framework/form/rates';
import { field, type Page } from '@/framework/form/template';
import type { Form, FormDef, Looks, Rule, Values } from '@/framework/form/types';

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

export const currencyLooks = (f: Form): Looks => ({ dovizkuru: { must: true, lock: atPar(f) } });

/** The slip's currency brings its rate of the hotel's day; whichever of the amount and its worth in lira is typed gives the other. */
export const inLira = (name: string): Pick<FormDef, 'fit' | 'ties'> & { rate: Rule } => ({
  fit: ({ toplamtutar, ...slip }) => ({
    ...slip,
    toplamtutar: toplamtutar || inMain(amount(slip[name]), slip.dovizkuru),
  }),
  ties: [atRate(name, 'toplamtutar')],
  rate: rateOf('_key_sis_doviz', 'dovizkuru', { day: programDay }),
});

/** A new slip is in the company's currency, at its rate. */
export const homeCurrency = (f: Form): Values => ({ _key_sis_doviz: f.my.currency, dovizkuru: '1' });

export const branches = (): [unknown, string][] => data.subeler.map(row => [keyText(row._key), row.subeadi]);
