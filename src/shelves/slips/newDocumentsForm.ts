import { type Key, keyOf, sameKey } from '@/core/keys';
import { batchNumbers, methods, shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import type { ShelfSlipOperations, ShelfSlipOrderQuantity } from '@/core/records/stock';
import type { Day, Time } from '@/core/records/values';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import { field, page } from '@/framework/form/template';
import type { Form } from '@/framework/form/types';
import { failedSearch } from '@/framework/sending/findSentRecord';
import { type OrderQuantities, sumByOrderLine } from './slipDocuments';
import { currentTimeWithSeconds } from './slipHeader';

type MadeDocument = ShelfSlipOperations['yazdirilacakbelgeler'];
type Choices = [key: string, label: string][];

/** Kinds of electronic documents that can be chosen; "" is one on paper. */
const ELECTRONIC_KINDS: Record<string, Choices> = {
  Fatura: [
    ['', '-'],
    ['2', 'E Arşiv Normal'],
    ['3', 'E Arşiv İnternet'],
  ],
  İrsaliye: [
    ['', '-'],
    ['0', 'E İrsaliye Temel'],
    ['1', 'E İrsaliye Sanal'],
    ['2', 'E İrsaliye Muhtelif'],
    ['3', 'E İrsaliye HKS'],
  ],
};
const DOCUMENT_TYPES: Record<string, Choices> = {
  Fatura: [
    ['', '-'],
    ['SATIS', 'Satış'],
    ['IADE', 'İade'],
    ['TEVKIFAT', 'Tevkifat'],
    ['ISTISNA', 'İstisna'],
    ['OZELMATRAH', 'Özel Matrah'],
    ['IHRACKAYITLI', 'İhraç Kayıtlı'],
    ['SGK', 'SGK'],
    ['KOMISYONCU', 'Komisyoncu'],
  ],
  İrsaliye: [
    ['', '-'],
    ['SEVK', 'Sevk'],
    ['MATBUDAN', 'Matbudan'],
  ],
};
/** The list of exemption codes for each type of invoice. */
const EXEMPTION_LISTS: Record<string, string> = {
  ISTISNA: 'tr_sis9151',
  OZELMATRAH: 'tr_sis9152',
  IHRACKAYITLI: 'tr_sis9154',
};
/** Returns the parameters for the list of exemption codes that fits a type of invoice; {} if none is chosen. */
const exemptionLookupParams = (type: unknown) =>
  type ? { trx_id: EXEMPTION_LISTS[String(type)] ?? 'tr_sis9153' } : {};

/** Returns a field in which one of these choices is selected, at first `first`. */
const comboField = (name: string, title: string, choices: Choices, first = choices[0]![0]) =>
  field(`fis.${name}`, title, 'combo', { widgetinit: choices as any, default: first });

/** What the user enters for the new documents. Each of them gets all of it. */
interface NewDocumentsHeader {
  tarih: Day;
  saat: Time;
  aciklama1: string;
  aciklama2: string;
  aciklama3: string;
  /** S: each document gets a number from the server, F: the one in `faturano`. */
  faturaNoSecim: string;
  faturano: string;
  /** Kind of electronic document; "" for one on paper. */
  _earsivsenaryosu: string;
  /** How an electronic invoice is sent. E: by e-mail, K: on paper. */
  _earsivgonderimsekli: string;
  /** Type of invoice or dispatch note, such as SATIS for a sale. */
  _efaturatipkodu: string;
  /** The reason why no VAT is due. */
  _efaturavergimuafiyetkodu: { kodu: string; aciklama: string };
  /** The same reason, in words. */
  _efaturavergimuafiyetsebebi: string;
  /** Day on which the goods are handed to the carrier. */
  kargogonderimtarihi: Day;
}

/** What the form is opened with. */
export interface NewDocumentsParameters {
  /** What is made of the slip's documents. */
  tur: 'Fatura' | 'İrsaliye';
  /** Name of the operation on the server. */
  islem: string;
  /** Kind of the slip's documents. */
  belgeTuru: string;
  /** Key of the slip. */
  fisKey: Key | undefined;
  /** Kind of the slip. */
  fisTuru: string;
  /** Keys of the slip's documents. */
  belgeKeys: readonly Key[];
  /** Keys of the documents that were made of the slip before. */
  made: readonly Key[];
  /** What is on those documents, by order line. */
  onDocuments?: OrderQuantities;
  /** Gets in `amounts` what was moved for each order line when the new documents were made. */
  fetched: { amounts: OrderQuantities };
}
const parametersOf = ({ screenParams }: Pick<Form, 'screenParams'>) => screenParams as NewDocumentsParameters;

const isInvoice = (form: Form<NewDocumentsHeader>) => parametersOf(form).tur === 'Fatura';
const isElectronicInvoice = (form: Form<NewDocumentsHeader>) =>
  isInvoice(form) && !!form.values._earsivsenaryosu;

/**
 * When a shelf slip is closed, users enter what its new invoices or dispatch notes have in common, and save them all at
 * once.
 */
export const NewDocumentsForm = defineForm<NewDocumentsHeader>({
  code: 'Scf7101CikisFisi',
  title: 'Belge Oluştur',
  // Both kinds share this key: invoices without an answer are looked for before the same products go onto dispatch
  // notes.
  recordKey: (_, { fisKey }) => fisKey,
  isOnce: true,
  listScreen: 'Scf2220',
  template: target => {
    const { tur } = parametersOf(target);
    return [
      page('Genel', [
        field('fis.tarih', 'Tarih', 'date'),
        field('fis.saat', 'Saat', 'time'),
        field('fis.aciklama1', 'Açıklama 1'),
        field('fis.aciklama2', 'Açıklama 2'),
        field('fis.aciklama3', 'Açıklama 3'),
        comboField('faturaNoSecim', `${tur} No`, [
          [batchNumbers.drawn, 'Sistemden Al'],
          [batchNumbers.typed, 'Sabitten Al'],
        ]),
        field('fis.faturano', `${tur} No`),
        comboField(
          '_earsivsenaryosu',
          tur === 'Fatura' ? 'E Arşiv Senaryo' : 'E İrsaliye Senaryo',
          ELECTRONIC_KINDS[tur]!,
        ),
        comboField('_earsivgonderimsekli', 'Gönderim Şekli', [
          ['E', 'E-Posta'],
          ['K', 'Kağıt'],
        ]),
        comboField('_efaturatipkodu', 'Tipi', DOCUMENT_TYPES[tur]!),
        field('fis._efaturavergimuafiyetkodu', 'Muafiyet', 'lookup', {
          targetscreenid: 'sis9150i',
          targetresultkey: 'kodu',
          infofields: ['aciklama'],
        }),
        field('fis._efaturavergimuafiyetsebebi', 'Sebebi'),
        field('fis.kargogonderimtarihi', 'Kargo Gönderim Tarihi', 'date'),
      ]),
    ];
  },
  initialValues: form => ({
    tarih: form.defaults.bookingDay,
    saat: currentTimeWithSeconds(),
    kargogonderimtarihi: form.defaults.today,
  }),
  fieldStates: form => {
    const isEntry = parametersOf(form).fisTuru === shelfSlipKinds.entry;
    const extra = { shown: isElectronicInvoice(form) };
    return {
      tarih: { clearable: false },
      saat: { clearable: false },
      faturano: { shown: form.values.faturaNoSecim === batchNumbers.typed },
      _earsivsenaryosu: { shown: !isEntry },
      _efaturatipkodu: { shown: !isEntry },
      _earsivgonderimsekli: extra,
      _efaturavergimuafiyetkodu: {
        ...extra,
        lookupParams: exemptionLookupParams(form.values._efaturatipkodu),
      },
      _efaturavergimuafiyetsebebi: extra,
      kargogonderimtarihi: { ...extra, clearable: false },
    };
  },
  rules: [
    // A code of another type, or of no electronic invoice, must not go into this one.
    {
      on: ['_efaturatipkodu', '_earsivsenaryosu'],
      run: () => ({ set: { _efaturavergimuafiyetkodu: null, _efaturavergimuafiyetsebebi: '' } }),
    },
    {
      on: '_efaturavergimuafiyetkodu',
      run: (_f, _io, { value }) => ({ set: { _efaturavergimuafiyetsebebi: value?.aciklama ?? '' } }),
    },
  ],
  saveQuestion: false,
  api: {
    /**
     * The slip knows what has been made of it: whoever had no answer needn't guess, and nothing is made twice. Where it names
     * nothing, it may do so only once it is closed: then its user has to tell.
     */
    async findSent(target, call) {
      const { fisKey, made: earlier } = parametersOf(target);
      const asked = { islem: 'yazdirilacakbelgeler', _key: fisKey };
      const answer = await call<MadeDocument[]>(methods.rafYeriFisiIslem, asked, { silent: true });
      const made = rowsOf(answer);
      const isNew = ({ _key }: MadeDocument) => !earlier.some(key => sameKey(key, _key));
      // Several documents are no mistake: each customer gets his own.
      return made?.length ? { matches: made.filter(isNew).slice(0, 1) } : failedSearch(answer);
    },
    add: async (_, form, send) => {
      const { values }: Form<NewDocumentsHeader> = form;
      const parameters = parametersOf(form);
      const isNotes = parameters.belgeTuru === shelfSlipSources.IRS;
      // Read right before, as a colleague may have moved more meanwhile.
      const asked = { islem: 'sipariskalemisevk', rafyerifisi: parameters.fisKey };
      const worked = isNotes
        ? undefined
        : await send<ShelfSlipOrderQuantity[]>(methods.rafYeriFisiIslem, asked);
      if (worked?.state === 'unknown') return { state: 'unknown', unsent: true };
      if (worked?.state === 'refused') return worked;
      const fetched = worked?.reply.result ?? [];
      const sipKalDetay = sumByOrderLine(fetched, parameters.onDocuments);
      // Without quantities the server would take the whole order.
      if (worked && !Object.keys(sipKalDetay).length)
        return { state: 'refused', reply: { code: 202 }, reasons: [translate._('scf03201')] };
      parameters.fetched.amounts = sumByOrderLine(fetched);
      const kart = {
        islem: parameters.islem,
        tarih: values.tarih,
        saat: values.saat,
        aciklama1: values.aciklama1 ?? '',
        aciklama2: values.aciklama2 ?? '',
        aciklama3: values.aciklama3 ?? '',
        _earsivgonderimsekli: values._earsivgonderimsekli,
        _earsivsenaryosu: values._earsivsenaryosu ?? '',
        _efaturatipkodu: values._efaturatipkodu ?? '',
        _efaturavergimuafiyetkodu: values._efaturavergimuafiyetkodu?.kodu ?? 0,
        _efaturavergimuafiyetsebebi: values._efaturavergimuafiyetsebebi ?? '',
        kargogonderimtarihi: values.kargogonderimtarihi,
        faturano: values.faturaNoSecim === batchNumbers.typed ? (values.faturano ?? '') : '',
        faturaNoSecim: values.faturaNoSecim,
        gruplama: 'FATURALANDIRMA_GRUP_CARI',
        _key_scf_rafyeri_fisi: parameters.fisKey,
        sipKalDetay,
        [isNotes ? 'aktarilanIrsaliye' : 'aktarilanSiparis']: parameters.belgeKeys.map(keyOf),
      };
      return send(isNotes ? methods.irsaliyeFaturalandir : methods.siparisDonustur, { kart });
    },
  },
});
