import type { BankPaymentPlanRow, PaymentPlanRow } from '@/core/records/accounts';
import type { SalesAgreementRow } from '@/core/records/documents';
import type { CampaignRow, CostCardRow, DiscountCardRow, PriceGroupRow } from '@/core/records/sales';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction, removeAction, reportAction, standardRights } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** For records that documents and forms choose from. They have no form in the app, so a tap does nothing. */
const withoutForm = { tapAction: null, rowMenu: [designAction] };

/** Returns the report's parameter for the record in this row. */
const codeParameter = ({ _key, kodu }: CampaignRow | SalesAgreementRow) => ({ kodu: { _key, kodu } });

/** Sales campaigns, to look at and to print. */
export const CampaignList = defineList<CampaignRow>({
  ...withoutForm,
  code: 'Scf2610',
  title: 'Kampanyalar Listesi',
  method: 'scf_kampanya_listele',
  rights: standardRights('scf.scf2610'),
  searchFields: ['turu', 'kodu', 'aciklama'],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      ['kodu #FF6D00 14 left 1', 'turu black 14 center 1', 'aciklama black 14 right 1'],
      ['"Başlangıç: "+bastarih black 13 left 3', 'yok', '"Bitiş: "+bittarih black 13 right 3'],
    ),
  },
  reports: [reportAction('scf2611a', 'Kampanya Fişi', codeParameter, 'scf.scf2610.00')],
});

/** Agreed quantities and amounts, and what is left of them. */
export const SalesAgreementList = defineList<SalesAgreementRow>({
  ...withoutForm,
  code: 'Scf2650',
  title: 'Malzeme Bağlantı Listesi',
  method: 'scf_malzeme_baglantisi_listele',
  rights: standardRights('scf.scf2650'),
  searchFields: ['carikodu', 'cariunvan', 'aciklama'],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      ['kodu #FF6D00 14 left 1', 'carikodu black 14 center 1', 'cariunvan black 14 right 1'],
      [
        'baglantitipi_ack black 14 left 1',
        'baglantituru_ack black 14 center 1',
        'baglantitutari black 14 right 1',
      ],
      ['"Kullanılan: "+hareketdeger black 14 left 1', 'yok', '"Kalan: "+kalandeger black 14 right 1'],
    ),
  },
  reports: [reportAction('scf2650a', 'Malzeme Bağlantı Ekstresi', codeParameter, 'scf.scf2650.00')],
});

/** Groups of customers who pay the same of a product's prices. */
export const PriceGroupList = defineList<PriceGroupRow>({
  ...withoutForm,
  code: 'Scf2670',
  title: 'Fiyat Grubu Listesi',
  method: 'scf_fiyatgrup_listele',
  rights: standardRights('scf.scf2670'),
  searchFields: ['kodu', 'aciklama'],
  options: [statusOption('Aktif-Pasif')],
  row: {
    nameField: 'kodu',
    design: rowDesign(['kodu #FF6D00 14 left 1', 'aciklama black 14 center 1', 'fiyat black 14 center 1']),
  },
});

/**
 * Defines the list of the discounts or costs that documents can have below their lines. A tap does nothing. Everybody
 * who sees the list can try to delete one, after a question: the server decides.
 */
const footerCardList = (
  code: string,
  title: string,
  table: string,
  entityName: string,
  nameField: 'indirimkodu' | 'masrafkodu',
) =>
  defineList<DiscountCardRow & CostCardRow>({
    code,
    title,
    method: `${table}_listele`,
    rights: { ...standardRights(`scf.scf.${code.toLowerCase()}`), add: undefined, remove: true },
    row: { nameField, design: rowDesign([`${nameField} #FF6D00 14 left 1`], ['aciklama black 13 left 1']) },
    tapAction: null,
    rowMenu: [removeAction, designAction],
    remove: { method: `${table}_sil`, entityName },
  });

export const DiscountCardList = footerCardList(
  'Scf2820',
  'İndirim Kartları',
  'scf_indirim',
  'İndirim Kartı',
  'indirimkodu',
);
export const CostCardList = footerCardList(
  'Scf2840',
  'Masraf Kartları',
  'scf_masraf',
  'Masraf Kartı',
  'masrafkodu',
);

const planDesign = rowDesign(['kodu #FF6D00 14 left 1'], ['aciklama black 13 left 1']);

/** Payment plans for sales in this app. */
export const PaymentPlanList = defineList<PaymentPlanRow>({
  ...withoutForm,
  code: 'Scf4000',
  title: 'Ödeme Planı Listesi',
  method: 'scf_odeme_plani_listele',
  rights: { ...standardRights('gen.scf.scf4000'), add: undefined },
  // The office marks the plans for handheld devices. Others can't be used here.
  baseRequest: { filters: [['elt_txt', '=', 'Evet']] },
  searchFields: ['aciklama', 'kodu', 'fiyatgrupaciklamalari'],
  options: [statusOption('Aktif-Pasif')],
  row: { nameField: 'kodu', design: planDesign },
});

/** Numbers of instalments that banks offer for card payments. */
export const BankPaymentPlanList = defineList<BankPaymentPlanRow>({
  ...withoutForm,
  code: 'Scf4100',
  title: 'Banka Ödeme Planı Listesi',
  method: 'scf_banka_odeme_plani_listele',
  rights: { ...standardRights('gen.scf.scf4100'), add: undefined },
  row: { nameField: 'kodu', design: planDesign },
});
