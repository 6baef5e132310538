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

/** Copies the description of the chosen problem or solution type into the line, where the user can change it. */
const copyTypeDescription: FieldRule = {
  on: '_key_shy_soruncozumturu',
  run: (_form, _io, { value, row }) => ({ set: { aciklama: (row ?? value)?.aciklama ?? '' } }),
};

/** Users enter a problem that the customer has reported here. */
export const ProblemLineForm = defineLineForm({
  code: 'Shy1001Sorunlar',
  initialValues: form => ({ _key_sis_kullanici: form.defaults.user }),
  fieldStates: () => ({
    _key_shy_soruncozumturu: { title: 'Sorun Kodu', lookupFilter: [['turu', '=', 'S']] },
  }),
  rules: [copyTypeDescription],
  saveChecks: [],
});

/** Users enter work that was done and its time here. */
export const WorkLineForm = defineLineForm({
  code: 'Shy1001YapilanIslemler',
  initialValues: form => ({ _key_sis_kullanici: form.defaults.user }),
  fieldStates: () => ({
    _key_shy_soruncozumturu: { title: 'Çözüm Kodu', lookupFilter: [['turu', '=', 'C']] },
    aciklama: { required: true },
    harcananzaman: { decimals: 2 },
  }),
  // The time and its unit only mean something together.
  mergeTogether: ['harcananzaman harcananzamanturu'],
  rules: [copyTypeDescription],
});

/**
 * Returns what the customer pays for a purchased service: its cost plus or minus a percentage. Undefined until the user
 * has chosen plus or minus.
 */
export function amountToCharge({ tutaralinan, artieksi, artieksiorani }: Values): string | undefined {
  if (artieksi !== '+' && artieksi !== '-') return undefined;
  const rate = toBigOrZero(artieksiorani);
  const percentage = artieksi === '+' ? new Big(100).plus(rate) : new Big(100).minus(rate);
  return toBigOrZero(tutaralinan).times(percentage).div(100).toFixed();
}

/**
 * Converts an amount of an invoice into lira, rounded to two decimals. Without a rate, or with 0 or 1, it is in lira
 * already and stays as it is. Null if `dovizkuru` is null: the rate isn't known.
 */
const toLira = (amount: Big, { dovizkuru }: Values): string | null => {
  if (dovizkuru === null) return null;
  return [0, 1].some(rate => toBigOrZero(dovizkuru).eq(rate))
    ? amount.toFixed()
    : toMainCurrency(amount, dovizkuru);
};

/**
 * Returns the invoice, or invoice line, with an exchange rate. If it is in a foreign currency without a rate, asks the
 * server for that of its day; null if there is none.
 */
async function withExchangeRate(form: Form, app: AppServices, invoice: Values): Promise<Values> {
  if (toBigOrZero(invoice.dovizkuru).gt(0) || !hasKey(invoice._key_sis_doviz)) return invoice;
  return {
    ...invoice,
    dovizkuru: (await fetchDayRate(form, app, invoice._key_sis_doviz, invoice.tarih)) ?? null,
  };
}

/** Returns what the form takes from a chosen invoice line: its invoice, cost in lira, description and day. */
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

/** Restricts a list of service cards to services that the company sells. */
const IS_SOLD_SERVICE = ['hizmetkartturu', '=', 'V'] as const;

/**
 * Returns a patch that sets the service card to the service of the invoice line. Empties it if the line is no service,
 * one that isn't sold, or the server doesn't answer. Undefined if the user has chosen a card himself.
 */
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

/** Users enter a service here that the company has bought for the customer, by the invoice of whoever has done it. */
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
          // Empties the service card, which may come from a line of the invoice that was chosen before.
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
