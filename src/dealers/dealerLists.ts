import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { hasKey, keyText } from '@/core/keys';
import type { MemberRow, MembershipOfferRow, PackageRow } from '@/core/records/dealers';
import { defineList } from '@/framework/list/defineList';
import { designAction, openMenuOnTap, reportAction, screenAction } from '@/framework/list/standardActions';
import type { RequestPart } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * Returns the condition for records of the user's dealer. {}, which restricts nothing, if he works for the maker of the
 * ERP.
 */
export const dealerRequest = (): RequestPart =>
  hasKey(data.tanimli__key_nuv_bayi)
    ? { filters: [['_key_nuv_bayi', '=', keyText(data.tanimli__key_nuv_bayi)]] }
    : {};

/** The server decides who sees something in these lists. */
const OPEN_TO_ALL = { list: true, view: true } as const;

/** Companies that use the ERP. A dealer sees his own. A tap opens what he can do for one. */
export const MemberList = defineList<MemberRow>({
  code: 'Nuv1000',
  title: 'Üye Listesi',
  method: 'nuv_uye_listele',
  rights: OPEN_TO_ALL,
  baseRequest: dealerRequest,
  searchFields: ['turu', 'uyekodu', 'firmaunvani'],
  row: {
    nameField: 'uyekodu',
    fieldTypes: {
      kullanicisayisi_ticari: 'numeric',
      kullanicisayisi_mobil: 'numeric',
      otelsayisi: 'numeric',
    },
    design: rowDesign(
      [
        'uyekodu #FF6D00 14 left 2',
        `kullanicisayisi_ticari+kullanicisayisi_mobil+otelsayisi ${colors.LISTTEMPLATEHEADERTEXT} 14 center 1 sayi`,
        `uyeliktarihi ${colors.LISTTEMPLATEDETAILLEFTTEXT} 14 right 3`,
      ],
      ['firmaunvani black 14 left 7', 'enterprisemi black 14 right 3'],
      ['bayi #1E8CCC 14 left 3 italic', `sonlogintarihi+sonloginsaati ${colors.TEXTSUCCESS} 14 right 2`],
    ),
  },
  tapAction: screenAction<MemberRow>('Nuv0100', 'Üye Yönetimi', row => ({ data: row })),
  rowMenu: [designAction],
  functional: { title: 'Nuv Üye Listesi' },
});

/** Offers for memberships. A dealer sees his own. */
export const MembershipOfferList = defineList<MembershipOfferRow>({
  code: 'Nuv2250',
  title: 'Teklif Listesi',
  method: 'nuv_teklif_listele',
  rights: OPEN_TO_ALL,
  baseRequest: dealerRequest,
  searchFields: ['durum', 'uyekodu', 'teklifturu'],
  row: {
    nameField: 'teklifno',
    design: rowDesign(
      [
        'teklifno+"-"+versiyonno #FF6D00 14 left 3 sayi',
        `tarih ${colors.TEXTSUCCESS} 14 center 2`,
        '"Kayıt:"+tarih_ekleme red 14 right 3',
      ],
      ['musteri_unvan black 12 left 5', 'saat_ekleme red 12 right 1'],
      ['bayi_bilgi #1E8CCC 12 left 3', 'durum red 12 right 1'],
      [
        'teklifturu+uyekodu black 12 left 4',
        '"V.No:"+musteri_vergino black 12 center 3',
        'tekliftutari_fark black 14 right 2 bold para',
      ],
    ),
  },
  tapAction: openMenuOnTap,
  rowMenu: [designAction],
  reports: [
    {
      ...reportAction(
        'nuv2251a',
        'Teklif Fişi Raporu',
        ({ _key, teklifno, musteri_email }: MembershipOfferRow) => ({
          mailToParams: { email: musteri_email ?? '' },
          teklifno: { _key, teklifno },
        }),
      ),
      text: 'Teklif Fişi',
    },
  ],
});

/** Packages of the ERP that a member can buy. Only to pick one. */
export const PackageList = defineList<PackageRow>({
  code: 'Nuv1500',
  title: 'Paket Listesi',
  method: 'nuv_paket_listele',
  rights: OPEN_TO_ALL,
  baseRequest: {
    filters: [
      ['urunler', 'NOT IN', 'efatura,edefter_saklama,earsiv,emustahsil,emustahsil,eirsaliye,edefter'],
    ],
  },
  searchFields: ['adi', 'kodu', 'turu'],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      [`kodu ${colors.LISTTEMPLATEDETAILRIGHTTEXT} 12 left 1`],
      [`adi ${colors.TEXTDARK} 14 left 1`],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});
