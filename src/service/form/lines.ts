import { hasKey, sameKey } from '@/core/keys';
import { amount, Big } from '@/core/numbers';
import { listArgs, resultOf } from '@/core/webservice';
import { defineLineForm } from '@/framework/form/define';
import { emptiedBy } from '@/framework/form/offered';
import { dayRate, inMain } from '@/framework/form/rates';
import type { Form, Maybe, Patch, Rule, Values } from '@/framework/form/types';
import type { Io } from '@/framework/io';
import { entryOf } from '@/framework/list/request';
import { LeftOut } from './LeftOut';

/** The type says in short what was wrong or done; the user makes it more exact. */
const described: Rule = {
  on: '_key_shy_soruncozumturu',
  run: (_form, _io, { value, row }) => ({ set: { aciklama: (row ?? value)?.aciklama ?? '' } }),
};

export const Shy1001Sorunlar = defineLineForm({
  code: 'Shy1001Sorunlar',
  first: f => ({ _key_sis_kullanici: f.my.user }),
  look: () => ({ _key_shy_soruncozumturu: { title: 'Sorun Kodu', filter: [['turu', '=', 'S']] } }),
  rules: [described],
  checks: [],
});

export const Shy1001YapilanIslemler = defineLineForm({
  code: 'Shy1001YapilanIslemler',
  first: f => ({ _key_sis_kullanici: f.my.user }),
  look: () => ({
    _key_shy_soruncozumturu: { title: 'Çözüm Kodu', filter: [['turu', '=', 'C']] },
    aciklama: { must: true },
    harcananzaman: { decimals: 2 },
  }),
  // Two hours aren't two minutes.
  whole: ['harcananzaman harcananzamanturu'],
  rules: [described],
});

/** What the customer pays for a service that was bought for him. */
export function givenAmount({ tutaralinan, artieksi, artieksiorani }: Values): string | undefined {
  if (artieksi !== '+' && artieksi !== '-') return undefined;
  const rate = amount(artieksiorani);
  const share = artieksi === '+' ? new Big(100).plus(rate) : new Big(100).minus(rate);
  return amount(tutaralinan).times(share).div(100).toFixed();
}

/**
 * Invoices are in any currency, the customer pays in lira. Empty when nobody knows the rate: the amount of another
 * currency is none in lira.
 */
const inLira = (own: Big, { dovizkuru }: Values): string | null => {
  if (dovizkuru === null) return null;
  return [0, 1].some(rate => amount(dovizkuru).eq(rate)) ? own.toFixed() : inMain(own, dovizkuru);
};

/** Where a row doesn't say the invoice's rate, it is that of the invoice's day. */
async function rated(f: Form, io: Io, row: Values): Promise<Values> {
  if (amount(row.dovizkuru).gt(0) || !hasKey(row._key_sis_doviz)) return row;
  return { ...row, dovizkuru: (await dayRate(f, io, row._key_sis_doviz, row.tarih)) ?? null };
}

/** An invoice line knows its invoice, and what it cost. */
export const fromInvoiceLine = (line: Values): Values => ({
  _key_scf_fatura: { _key: line._key_scf_fatura, fisno: line.fisno, belgeno2: line.belgeno2 },
  tutaralinan: inLira(amount(line.anamiktar).times(amount(line.sonbirimfiyati)), line),
  aciklama: line.note || line.aciklama || line.kartaciklama || '',
  tarih: line.tarih,
});

const SOLD = ['hizmetkartturu', '=', 'V'] as const;

/** The service that was invoiced is what the customer pays for, if it is one that is sold and he chose no other. */
async function soldAs(f: Form, io: Io, { kalemturu, _key_kalemturu: key }: Values): Promise<Maybe<Patch>> {
  if (f.typed('_key_scf_hizmetkart')) return undefined;
  const to = (card: Values | null): Patch => ({ set: { _key_scf_hizmetkart: card } });
  if (kalemturu !== 'HZMT' || !hasKey(key)) return to(null);
  const filters = [['_key', '=', key] as const, SOLD].map(entryOf);
  const query = listArgs({ filters, limit: 10, offset: 0 });
  const cards = resultOf(await io.call<Values[]>('scf_hizmetkart_listele', query));
  return to(cards?.find(one => sameKey(one._key, key)) ?? null);
}

export const Shy1001AlinanHizmetler = defineLineForm({
  code: 'Shy1001AlinanHizmetler',
  parts: { bar: LeftOut },
  look: f => {
    const invoice = f.v._key_scf_fatura?._key;
    return {
      _key_scf_fatura: { must: true, clear: false, filter: [['turu', 'IN', '1,4']] },
      _key_scf_fatura_kalemi: {
        filter: invoice ? [['_key_scf_fatura', '=', invoice]] : [['turu', 'IN', '1,4']],
      },
      _key_scf_hizmetkart: { filter: [[...SOLD]] },
    };
  },
  ties: [
    {
      of: ['tutarverilen'],
      by: ['tutaralinan', 'artieksi', 'artieksiorani'],
      follow: ({ v }) => ({ tutarverilen: givenAmount(v) ?? null }),
    },
  ],
  rules: [
    emptiedBy('_key_scf_fatura', '_key_scf_fatura_kalemi'),
    {
      on: '_key_scf_fatura',
      async run(f, io, { row }) {
        if (!row) return undefined;
        const { aciklama = '', tarih, ...invoice } = await rated(f, io, row);
        return {
          set: { aciklama, tarih, tutaralinan: inLira(amount(invoice.net), invoice) },
          // An invoice as a whole is no service: what a line of the one before was sold as goes with that line.
          later: soldAs(f, io, {}),
        };
      },
    },
    {
      on: '_key_scf_fatura_kalemi',
      run: async (f, io, { row }) =>
        row && { set: fromInvoiceLine(await rated(f, io, row)), later: soldAs(f, io, row) },
    },
  ],
});
