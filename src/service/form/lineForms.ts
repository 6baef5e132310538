import { hasKey, sameKey } from '@/core/keys';
import { Big, toBigOrZero } from '@/core/numbers';
import { listArguments, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { defineLineForm } from '@/framework/form/defineForm';
import { clearWhenChanged } from '@/framework/form/optionEntries';
import { fetchDayRate, toMainCurrency } from '@/framework/form/rates';
import type { FieldRule, Form, FormPatch, Maybe, Values } from '@/framework/form/types';
import { toFilterEntry } from '@/framework/list/listRequest';
import { NotInTotalNotice } from './NotInTotalNotice';

/** The type says in short what was wrong or done; the user makes it more exact. */
const copyTypeDescription: FieldRule = {
  on: '_key_shy_soruncozumturu',
  run: (_form, _io, { value, row }) => ({ set: { aciklama: (row ?? value)?.aciklama ?? '' } }),
};

export const ProblemLineForm = defineLineForm({
  code: 'Shy1001Sorunlar',
  initialValues: form => ({ _key_sis_kullanici: form.defaults.user }),
  fieldStates: () => ({
    _key_shy_soruncozumturu: { title: 'Sorun Kodu', lookupFilter: [['turu', '=', 'S']] },
  }),
  rules: [copyTypeDescription],
  saveChecks: [],
});

export const WorkLineForm = defineLineForm({
  code: 'Shy1001YapilanIslemler',
  initialValues: form => ({ _key_sis_kullanici: form.defaults.user }),
  fieldStates: () => ({
    _key_shy_soruncozumturu: { title: 'Çözüm Kodu', lookupFilter: [['turu', '=', 'C']] },
    aciklama: { required: true },
    harcananzaman: { decimals: 2 },
  }),
  // Two hours aren't two minutes.
  mergeTogether: ['harcananzaman harcananzamanturu'],
  rules: [copyTypeDescription],
});

/** What the customer pays for a service that was bought for him. */
export function amountToCharge({ tutaralinan, artieksi, artieksiorani }: Values): string | undefined {
  if (artieksi !== '+' && artieksi !== '-') return undefined;
  const rate = toBigOrZero(artieksiorani);
  const percentage = artieksi === '+' ? new Big(100).plus(rate) : new Big(100).minus(rate);
  return toBigOrZero(tutaralinan).times(percentage).div(100).toFixed();
}

/**
 * Invoices are in any currency, the customer pays in lira. Empty when nobody knows the rate: the amount of another
 * currency is none in lira.
 */
const toLira = (amount: Big, { dovizkuru }: Values): string | null => {
  if (dovizkuru === null) return null;
  return [0, 1].some(rate => toBigOrZero(dovizkuru).eq(rate))
    ? amount.toFixed()
    : toMainCurrency(amount, dovizkuru);
};

/** Where a row doesn't say the invoice's rate, it is that of the invoice's day. */
async function withExchangeRate(form: Form, app: AppServices, invoice: Values): Promise<Values> {
  if (toBigOrZero(invoice.dovizkuru).gt(0) || !hasKey(invoice._key_sis_doviz)) return invoice;
  return {
    ...invoice,
    dovizkuru: (await fetchDayRate(form, app, invoice._key_sis_doviz, invoice.tarih)) ?? null,
  };
}

/** An invoice line knows its invoice, and what it cost. */
export const valuesFromInvoiceLine = (invoiceLine: Values): Values => ({
  _key_scf_fatura: {
    _key: invoiceLine._key_scf_fatura,
    fisno: invoiceLine.fisno,
    belgeno2: invoiceLine.belgeno2,
  },
  tutaralinan: toLira(
    toBigOrZero(invoiceLine.anamiktar).times(toBigOrZero(invoiceLine.sonbirimfiyati)),
    invoiceLine,
  ),
  aciklama: invoiceLine.note || invoiceLine.aciklama || invoiceLine.kartaciklama || '',
  tarih: invoiceLine.tarih,
});

const IS_SOLD_SERVICE = ['hizmetkartturu', '=', 'V'] as const;

/** The service that was invoiced is what the customer pays for, if it is one that is sold and he chose no other. */
async function findServiceCard(
  form: Form,
  app: AppServices,
  { kalemturu, _key_kalemturu: key }: Values,
): Promise<Maybe<FormPatch>> {
  if (form.lastSetByUser('_key_scf_hizmetkart')) return undefined;
  const setCard = (card: Values | null): FormPatch => ({ set: { _key_scf_hizmetkart: card } });
  if (kalemturu !== 'HZMT' || !hasKey(key)) return setCard(null);
  const filters = [['_key', '=', key] as const, IS_SOLD_SERVICE].map(toFilterEntry);
  const query = listArguments({ filters, limit: 10, offset: 0 });
  const cards = resultOf(await app.callServer<Values[]>('scf_hizmetkart_listele', query));
  return setCard(cards?.find(one => sameKey(one._key, key)) ?? null);
}

export const PurchasedServiceLineForm = defineLineForm({
  code: 'Shy1001AlinanHizmetler',
  components: { bar: NotInTotalNotice },
  fieldStates: form => {
    const invoice = form.values._key_scf_fatura?._key;
    return {
      _key_scf_fatura: { required: true, clearable: false, lookupFilter: [['turu', 'IN', '1,4']] },
      _key_scf_fatura_kalemi: {
        lookupFilter: invoice ? [['_key_scf_fatura', '=', invoice]] : [['turu', 'IN', '1,4']],
      },
      _key_scf_hizmetkart: { lookupFilter: [[...IS_SOLD_SERVICE]] },
    };
  },
  linkedFields: [
    {
      fields: ['tutarverilen'],
      dependsOn: ['tutaralinan', 'artieksi', 'artieksiorani'],
      compute: ({ values }) => ({ tutarverilen: amountToCharge(values) ?? null }),
    },
  ],
  rules: [
    clearWhenChanged('_key_scf_fatura', '_key_scf_fatura_kalemi'),
    {
      on: '_key_scf_fatura',
      async run(form, app, { row }) {
        if (!row) return undefined;
        const { aciklama = '', tarih, ...invoice } = await withExchangeRate(form, app, row);
        return {
          set: { aciklama, tarih, tutaralinan: toLira(toBigOrZero(invoice.net), invoice) },
          // An invoice as a whole is no service: what a line of the one before was sold as goes with that line.
          later: findServiceCard(form, app, {}),
        };
      },
    },
    {
      on: '_key_scf_fatura_kalemi',
      run: async (form, app, { row }) =>
        row && {
          set: valuesFromInvoiceLine(await withExchangeRate(form, app, row)),
          later: findServiceCard(form, app, row),
        },
    },
  ],
});
