/*
 * Defines the phone book list: which rows it requests, how a row looks and what a tap does. The
 * props that the list was opened with decide on its base filter, and one of their keys travels on
 * to the SMS screen.
 */
import { data } from '@/core/data';
import type { PhoneBookRow } from '@/core/records/system';
import { defineList } from '@/framework/list/defineList';
import { pushScreen } from '@/framework/list/openRecord';
import { standardRights } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** People and their phone numbers. A tap opens an SMS to them. */
export const PhoneBookList = defineList<PhoneBookRow>({
  code: 'Sis4800',
  title: 'Rehber Kart Listesi',
  method: 'sis_rehber_karti_listele',
  rights: standardRights('sis.sis4800'),
  // A `listFilter` from the opening screen replaces this filter instead of adding to it.
  baseRequest: list => (list.screenParams.props.listFilter ? {} : { filters: [['kayitturu', '=', 'R']] }),
  searchFields: ['aciklama', 'ekleyenkullaniciadi', '_date'],
  row: {
    nameField: 'adsoyad',
    valueTexts: { kayitturu: { R: 'Rehber', Y: 'Rehber' } },
    design: rowDesign(
      ['kayitturu black 13 left 1', 'adsoyad black 13 right 1'],
      ['istelnobosluksuz black 13 left 1', 'eposta black 13 right 1'],
    ),
  },
  tapAction: {
    key: 'sms',
    text: 'SMS Gönder',
    screen: 'Sms1001',
    // No `kime` is passed, and without it `numberOfRecipient` falls back to `cepTelNo`.
    run: (row, list) =>
      pushScreen(
        'Sms1001',
        {
          cepTelNo: row.ceptelno,
          firmaAdi: data.firma_adi,
          cariKartKey: row._key,
          _key_shy_servisformu: list.screenParams.props._key_shy_servisformu,
        },
        list,
      ),
  },
});
