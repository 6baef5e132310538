/** Invoices, dispatch notes, orders, offers, requests, delivery slips and material slips: their screen, lists, reports, bookings and calls. */
import './parameters.ts';
import type { Area } from '../core.ts';
import { accountBookings, cashBookings, detailBookings, stockBookings } from './bookings.ts';
import { convertOrders, invoiceDispatchNotes } from './conversions.ts';
import {
  addLines,
  changeFooterItem,
  changeLine,
  changeLineDetail,
  handleFooterAction,
  handleLineAction,
} from './documentLines.ts';
import { documentLists } from './documentLists.ts';
import { documentReports } from './documentReports.ts';
import { createDocumentTemplate } from './documentTemplate.ts';
import { changeHeader } from './headerChanges.ts';
import { kinds } from './kinds.ts';
import { openSession } from './openDocuments.ts';
import { applyPromotion, listPromotions, removePromotion } from './promotions.ts';
import { saveOrDiscard } from './saveDocument.ts';
import { addExtraMaterials, addScannedCodes } from './scannedCodes.ts';
import { seedDocuments } from './seedDocuments.ts';
import { transferLines } from './transferLines.ts';

/**
 * Registers this area with the server. The order of the properties matters: the later methods
 * property replaces the one that documentLists spreads in, so its methods are spread again inside.
 * The tables and the forms are derived from kinds, so a new kind gets both without a change here.
 * Each form is built when it is asked for, because its choices depend on the user and on the data.
 * The tsifm_ methods work on an open document that tsifm_getir has started, and tsifm_islem ends
 * that work by saving or discarding it.
 */
export const area: Area = {
  dependsOn: ['cash'],
  lists: {
    scf2200: 'scf_siparis',
    scf2210: 'scf_irsaliye',
    scf2220: 'scf_fatura',
    scf2250: 'scf_talep',
    scf2260: 'scf_talep_listele_ayrintili',
    scf2270: 'scf_siparis_listele_ayrintili',
    scf2280: 'scf_irsaliye_listele_ayrintili',
    scf2290: 'scf_fatura_listele_ayrintili',
    scf2510: 'scf_teklif_listele_ayrintili',
    scf2530: 'scf_teslimat_fisi_listele_ayrintili',
    scf2710: 'scf_malzeme_fisi_listele_ayrintili',
    scf6610: 'scf_fatura_listele_ayrintili_varyantli',
    scf6620: 'scf_irsaliye_listele_ayrintili_varyantli',
    scf6630: 'scf_siparis_listele_ayrintili_varyantli',
    scf6640: 'scf_teklif_listele_ayrintili_varyantli',
    scf6650: 'scf_talep_listele_ayrintili_varyantli',
    scf6660: 'scf_malzeme_fisi_listele_ayrintili_varyantli',
    scf2520: 'scf_teslimat_fisi',
  },
  rights: `
    gen.scf scf2000:01-05,11-13,15-16 scf22010:-
    scf scf2200*:02.00-01,05-08 scf2210*:02.00.00-05,02.01.00-06,05-07
      scf2220*:02.00,02.00.00-04,02.01,02.01.00-05,05-06 scf2250*:06 scf2260:- scf2520* scf2620:05
  `,
  reports: documentReports,
  ...documentLists,
  seed: seedDocuments,
  tables: [...Object.values(kinds).map(kind => kind.table), 'scf_promosyon', 'scf_serilot'],
  ledgers: {
    stok: stockBookings,
    // Serials and lots share this ledger, as both are kept in the m_seriler list of a line. The
    // wrapper is needed because detailBookings also wants the name of that list, while a ledger is
    // given the database alone. The stock ledger above is separate, so a change to how lines are
    // booked may have to be made in both.
    serilot: db => detailBookings(db, 'm_seriler'),
    // The same function reads the variants of a line. The name must be the tag of the subpage in
    // the document template, m_varyantlar, since the details are found by it.
    varyant: db => detailBookings(db, 'm_varyantlar'),
    cari: accountBookings,
    kasa: cashBookings,
  },
  forms: Object.fromEntries(
    Object.values(kinds).map(kind => [`scf2201.${kind.template}`, ctx => createDocumentTemplate(kind, ctx)]),
  ),
  menu: `
    Belgeler ico_fatura
      Belge Satırları
        Scf2710 Malzeme Fişi Satırları
        Scf6610 Varyantlı Fatura Satırları
        Scf6620 Varyantlı İrsaliye Satırları
        Scf6630 Varyantlı Sipariş Satırları
        Scf6640 Varyantlı Teklif Satırları
        Scf6650 Varyantlı Talep Satırları
        Scf6660 Varyantlı Malzeme Satırları
  `,
  methods: {
    ...documentLists.methods,
    scf_irsaliye_faturalandir: invoiceDispatchNotes,
    scf_siparis_donustur: convertOrders,
    tsifm_getir: openSession,
    tsifm_degistir: changeHeader,
    tsifm_islem: saveOrDiscard,
    tsifm_kalem_islem: handleLineAction,
    tsifm_kalem_degistir: changeLine,
    tsifm_kalem_detay_islem: changeLineDetail,
    tsifm_kalem_ekle: addLines,
    tsifm_alt_islem: handleFooterAction,
    tsifm_alt_degistir: changeFooterItem,
    tsifm_barkod_islem: addScannedCodes,
    tsifm_fis_aktar: transferLines,
    tsifm_ek_malzeme_ekle: addExtraMaterials,
    tsifm_promosyon_listele: listPromotions,
    tsifm_promosyon_uygula: applyPromotion,
    tsifm_promosyon_kaldir: removePromotion,
  },
};
