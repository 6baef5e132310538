import { amount, Big } from '@/core/numbers';
import { defineLineForm } from '@/framework/form/define';
import { inMain } from '@/framework/form/rates';
import type { Rule, Values } from '@/framework/form/types';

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
  rules: [described],
});

/** What the customer pays for a service that was bought for him. */
export function givenAmount({ tutaralinan, artieksi, artieksiorani }: Values): string | undefined {
  if (artieksi !== '+' && artieksi !== '-') return undefined;
  const rate = amount(artieksiorani);
  const share = artieksi === '+' ? new Big(100).plus(rate) : new Big(100).minus(rate);
  return amount(tutaralinan).times(share).div(100).toFixed();
}

/** Invoices are in any currency, the customer pays in lira. */
const inLira = (own: Big, { dovizkuru }: Values): string =>
  [0, 1].some(rate => amount(dovizkuru).eq(rate)) ? own.toFixed() : inMain(own, dovizkuru);

/** An invoice line knows its invoice, and what it cost. */
export const fromInvoiceLine = (line: Values): Values => ({
  _key_scf_fatura: { _key: line._key_scf_fatura, fisno: line.fisno, belgeno2: line.belgeno2 },
  tutaralinan: inLira(amount(line.anamiktar).times(amount(line.sonbirimfiyati)), line),
  aciklama: line.note || line.aciklama || '',
  tarih: line.tarih,
});

export const Shy1001AlinanHizmetler = defineLineForm({
  code: 'Shy1001AlinanHizmetler',
  look: f => {
    const invoice = f.v._key_scf_fatura?._key;
    return {
      _key_scf_fatura: { must: true, clear: false, filter: [['turu', 'IN', '1,4']] },
      _key_scf_fatura_kalemi: {
        filter: invoice ? [['_key_scf_fatura', '=', invoice]] : [['turu', 'IN', '1,4']],
      },
      _key_scf_hizmetkart: { filter: [['hizmetkartturu', '=', 'V']] },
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
    {
      on: '_key_scf_fatura',
      run: (_form, _io, { row }) =>
        row && {
          set: { aciklama: row.aciklama ?? '', tutaralinan: inLira(amount(row.net), row), tarih: row.tarih },
        },
    },
    { on: '_key_scf_fatura_kalemi', run: (_form, _io, { row }) => row && { set: fromInvoiceLine(row) } },
  ],
});
