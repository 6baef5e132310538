import { hasKey, sameKey } from '@/core/keys';
import { Big, toBigOrZero } from '@/core/numbers';
import type { InvoiceLineRow, InvoiceRow } from '@/core/records/documents';
import type {
  ProblemSolutionType,
  PurchasedService,
  ServiceFormProblem,
  ServiceFormWork,
} from '@/core/records/service';
import type { ServiceItemRow } from '@/core/records/stock';
import type { Decimal } from '@/core/records/values';
import { listArguments, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { defineLineForm } from '@/framework/form/defineForm';
import { clearWhenChanged } from '@/framework/form/optionEntries';
import { fetchDayRate, toMainCurrency } from '@/framework/form/rates';
import type { FieldRule, Form, FormPatch, FormValues, Maybe, NewValues } from '@/framework/form/types';
import { toFilterEntry } from '@/framework/list/listRequest';
import type { ServiceFormValues } from '../fields';
import { NotInTotalNotice } from './NotInTotalNotice';

/**
 * Copies the name of the chosen type of problem or solution into the line's description, in place of what stands there.
 * The user can change it afterwards.
 */
const copyTypeDescription: FieldRule<ServiceFormProblem> = {
  on: '_key_shy_soruncozumturu',
  run: (_form, _io, { value, row }) => {
    const type: Partial<ProblemSolutionType> | undefined = row ?? value;
    return { set: { aciklama: type?.aciklama ?? '' } };
  },
};

/** Users enter a problem that the customer has reported here. */
export const ProblemLineForm = defineLineForm<ServiceFormProblem, ServiceFormValues>({
  code: 'Shy1001Sorunlar',
  initialValues: form => ({ _key_sis_kullanici: form.defaults.user }),
  fieldStates: () => ({
    _key_shy_soruncozumturu: { title: 'Sorun Kodu', lookupFilter: [['turu', '=', 'S']] },
  }),
  rules: [copyTypeDescription],
  saveChecks: [],
});

/** Users enter work that was done and its time here. */
export const WorkLineForm = defineLineForm<ServiceFormWork, ServiceFormValues>({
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
 * Returns what the customer pays for a purchased service, in the main currency and not rounded: its cost plus or minus
 * a percentage. Without a percentage that is the cost. Undefined until the user has chosen plus or minus.
 */
export function amountToCharge({
  tutaralinan,
  artieksi,
  artieksiorani,
}: FormValues<PurchasedService>): Decimal | undefined {
  if (artieksi !== '+' && artieksi !== '-') return undefined;
  const rate = toBigOrZero(artieksiorani);
  const percentage = artieksi === '+' ? new Big(100).plus(rate) : new Big(100).minus(rate);
  return toBigOrZero(tutaralinan).times(percentage).div(100).toFixed();
}

/**
 * An exchange rate to lira. Missing, 0 or 1: the amount is in lira already. Null: it is in a foreign currency whose
 * rate isn't known.
 */
interface WithRate {
  dovizkuru?: Decimal | null;
}

/**
 * Converts an amount of an invoice into lira, rounded to two decimals. An amount in lira stays as it is. Null if the
 * rate isn't known.
 */
const toLira = (amount: Big, { dovizkuru }: WithRate): Decimal | null => {
  if (dovizkuru === null) return null;
  return [0, 1].some(rate => toBigOrZero(dovizkuru).eq(rate))
    ? amount.toFixed()
    : toMainCurrency(amount, dovizkuru);
};

/**
 * Returns a listed invoice, or line of an invoice, with its exchange rate (`dovizkuru`). If it is in a foreign currency
 * without a rate, asks the server for that of its day; the rate is null if there is none, or no answer. Else returns it
 * unchanged, without a call.
 */
async function withExchangeRate<R extends InvoiceRow | InvoiceLineRow>(
  form: Form<PurchasedService, ServiceFormValues>,
  app: AppServices,
  invoice: R,
): Promise<Omit<R, 'dovizkuru'> & WithRate> {
  if (toBigOrZero(invoice.dovizkuru).gt(0) || !hasKey(invoice._key_sis_doviz)) return invoice;
  return {
    ...invoice,
    dovizkuru: (await fetchDayRate(form, app, invoice._key_sis_doviz, invoice.tarih)) ?? null,
  };
}

/**
 * Returns what the form takes from a chosen invoice line: its invoice, date, description, and what the whole line costs
 * in lira; null, an empty field, if its exchange rate (`dovizkuru`) is null. The description is the line's note, else
 * its text, else the name of its product or service.
 */
export const valuesFromInvoiceLine = (
  invoiceLine: Partial<Omit<InvoiceLineRow, 'dovizkuru'>> & WithRate,
): NewValues<PurchasedService> => ({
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
 * Asks the server for the service of an invoice line, and returns a patch that sets it as the service that the customer
 * is charged for. The patch empties that field if the line is no service, or one that isn't sold, or the server doesn't
 * answer. Undefined if the user has chosen a service himself: then his stays.
 */
async function fetchServiceOfLine(
  form: Form<PurchasedService, ServiceFormValues>,
  app: AppServices,
  { kalemturu, _key_kalemturu: key }: Partial<InvoiceLineRow>,
): Promise<Maybe<FormPatch<PurchasedService>>> {
  if (form.lastSetByUser('_key_scf_hizmetkart')) return undefined;
  const setCard = (card: ServiceItemRow | null): FormPatch<PurchasedService> => ({
    set: { _key_scf_hizmetkart: card },
  });
  if (kalemturu !== 'HZMT' || !hasKey(key)) return setCard(null);
  const filters = [['_key', '=', key] as const, IS_SOLD_SERVICE].map(toFilterEntry);
  const query = listArguments({ filters, limit: 10, offset: 0 });
  const cards = resultOf(await app.callServer<ServiceItemRow[]>('scf_hizmetkart_listele', query));
  return setCard(cards?.find(one => sameKey(one._key, key)) ?? null);
}

/** Users enter a service here that the company has bought for the customer, by the invoice of whoever has done it. */
export const PurchasedServiceLineForm = defineLineForm<PurchasedService, ServiceFormValues>({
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
        const { aciklama = '', tarih, ...invoice } = await withExchangeRate(form, app, row as InvoiceRow);
        return {
          set: { aciklama, tarih, tutaralinan: toLira(toBigOrZero(invoice.net), invoice) },
          // Empties the service card, which may come from a line of the invoice that was chosen before.
          later: fetchServiceOfLine(form, app, {}),
        };
      },
    },
    {
      on: '_key_scf_fatura_kalemi',
      run: async (form, app, { row }) =>
        row && {
          set: valuesFromInvoiceLine(await withExchangeRate(form, app, row as InvoiceLineRow)),
          later: fetchServiceOfLine(form, app, row),
        },
    },
  ],
});
