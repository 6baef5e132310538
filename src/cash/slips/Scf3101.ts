import { data } from '@/core/data';
import { isSet } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { amount, Big, showNumber } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/define';
import { beginsOnDay, ON_DAY } from '@/framework/form/hotelDay';
import {
  accountRate,
  forAccount,
  headRate,
  isConverted,
  isMain,
  REPORTING_RATE,
  SLIP_RATE,
  sharesCurrency,
} from '@/framework/form/rates';
import type { Form, Looks, Rule, Tie, Values } from '@/framework/form/types';
import { unless } from '@/framework/form/unless';
import {
  comesIn,
  DATE_RIGHT,
  each,
  firsts,
  openingMoment,
  printAfter,
  salesPerson,
  startSalesPerson,
} from '@/framework/form/vouchers';
import { atRoomRate, balanceOf, owedOn, readAccount } from '@/framework/records/stay';
import { fromNet, fromTotal } from './expense';
import { ownFields, type SlipKind, slipKinds, slipNames } from './kinds';

/** Group of authority codes for money that moves in cash. */
const CASH_AUTHORITY = 14;

const BANK_ACCOUNT = '_key_bcs_bankahesabi';

/** Movements name the kind in words of their own, the stored slip by its code. */
const codeOf = (f: Form): string => f.record.turu ?? f.opener.fisTuru ?? f.v.turu;
const kindOf = (f: Form): SlipKind => slipKinds[codeOf(f)] ?? { name: '', has: ownFields.join(' ') };
const isStay = (f: Form) => ['OTAH', 'OODM'].includes(codeOf(f));
const decimals = (f: Form) => decimalsFor('para', f.par);

function ownLooks(f: Form): Looks {
  const looks = each(ownFields.join(' '), { show: false });
  for (const entry of kindOf(f).has.split(' ')) {
    const [, mark, name] = /^([*!]?)(.+)$/.exec(entry)!;
    const must = /^(borc|alacak)$/.test(name!) ? 'amount' : true;
    looks[name!] = { ...(mark === '*' && { must }), ...(mark === '!' && { lock: true }) };
  }
  return looks;
}

const titled = (f: Form, look: Looks): Looks => {
  const typed = look.borc?.must ? 'borc' : 'alacak';
  const title = (name: string, text: string) => ({ [name]: { ...look[name], title: text } });
  return {
    ...look,
    ...title(typed, codeOf(f) === 'HZMT' ? 'Toplam Tutar' : 'Tutar'),
    // The other end is a bank account, and no customer's.
    ...(look[BANK_ACCOUNT]?.must && {
      ...title(`${typed}_cari`, 'Tutar (Banka)'),
      ...title('_key_sis_doviz_cari', 'Banka Dövizi'),
    }),
  };
};

/** What the box gets or gives, and what that is for the account. */
const withAccount = (name: 'borc' | 'alacak'): Tie => ({
  ...forAccount(name, `${name}_cari`),
  when: f => `${name}_cari` in f.v && !!slipKinds[codeOf(f)]?.has.includes(`${name}_cari`),
});

/**
 * A guest is asked for what his stay still owes, or is given back what he has paid too much, in the slip's currency and
 * unless somebody says how much.
 */
const owed: Tie = {
  of: ['borc', 'alacak'],
  by: ['$balance', 'dovizkuru'],
  when: isStay,
  follow(f, [last]) {
    if (last) return { borc: f.v[last], alacak: f.v[last] };
    const isBack = codeOf(f) === 'OODM';
    const due = amount(f.v.$balance).times(isBack ? -1 : 1);
    if (!due.gt(0)) return undefined;
    const rate = amount(f.v.dovizkuru);
    // Whoever owes a few kuruş can't check out; whoever has paid them too much can.
    const round = isBack ? Big.roundDown : Big.roundUp;
    // Of a rate that follows from an amount the last places are noise.
    const exact = rate.gt(0) && due.div(rate).round(6);
    const rest = exact ? exact.round(decimals(f), round).toFixed(decimals(f)) : null;
    return { borc: rest, alacak: rest };
  },
};

/** An expense was entered by its net amount, or by what was paid: that stays when a tax changes. Stored, it keeps its net amount. */
const taxed: Tie = {
  of: ['matrah', 'alacak', 'kdvtutari', 'tevkifattutari', 'stopajtutari'],
  stands: ['matrah', 'alacak'],
  by: ['kdvoran', 'stopajorani', 'ovtutari', 'tevkifatorani', 'kdvdurum'],
  when: f => codeOf(f) === 'HZMT',
  follow: (f, [last]) => (last ? (last === 'alacak' ? fromTotal : fromNet)(f.v, decimals(f)) : undefined),
};

/** What the guests of a new slip owed when it was opened. */
const accounts = new WeakMap<Form, ReturnType<typeof readAccount>>();

/** The guests of a reservation and, for a new slip, what they owe. */
const stay: Rule = {
  on: 'open',
  async run(f, io) {
    if (!isStay(f)) return;
    const key = keyOf(f.mode === 'New' ? f.row : f.record._key_ote_rezervasyonkarti);
    if (!hasKey(key)) return;
    if (f.mode === 'New') accounts.set(f, readAccount(key, io.call));
    const booking = resultOf(await io.call('ote_rezervasyonkarti_getir', { key }));
    const $guests = (booking?.m_misafirler ?? []).map((one: Values) => [
      one._key,
      `${one.adi} ${one.soyadi}`,
    ]);
    return {
      set: { $guests, ...(f.mode === 'New' && { $balance: owedOn(await accounts.get(f)) }) },
    };
  },
};

/** A colleague may have taken the money since the slip was opened. Whoever wants an advance goes on. */
async function stillOwed(f: Form, io: Parameters<Rule['run']>[1]): Promise<boolean> {
  const key = keyOf(f.v._key_ote_rezervasyonkarti);
  const { $balance, borc, dovizkuru } = f.v;
  if (!isStay(f) || $balance === undefined || !sameKey(key, f.row._key)) return true;
  const now = await balanceOf(key, io.call);
  // Whoever has been told once takes what is left.
  const known = [amount($balance), amount(borc).times(amount(dovizkuru))];
  if (now === undefined || known.some(one => one.eq(amount(now)))) return true;
  const text = `${translate._('Odanın hesabı bu arada değişmiş:')} ${showNumber($balance, 2)} → ${showNumber(now, 2)}`;
  return (await io.ask('Bu Arada Değişmiş', text, ['Vazgeç', 'Devam Et'], 'Warning')) === 'Devam Et';
}

const linked = (list: string) => (f: Form) => f.record[`m_${list}_baglantilari`]?.length > 0;

export const Scf3101 = defineForm({
  code: 'Scf3101',
  // Whose money, how much, and which box it goes through.
  lead: [
    ...['_key_scf_carikart', '_key_ote_rezervasyonkarti', '_key_bcs_bankahesabi', '_key_scf_hizmetkart'],
    ...['turu', 'borc', 'borc_cari', 'alacak', 'alacak_cari', '_key_scf_kasa'],
  ],
  title: 'Kasa Fişi',
  template: ['scf3101', 'SHS'],
  api: 'scf_kasaislemleri',
  clears: ['fisno', 'belgeno'],
  dateRight: DATE_RIGHT,
  locks: [
    [linked('muhasebefisi'), 'Muhasebeleştirilmiş!', 'scf02235'],
    [linked('borcalacakesleme'), 'BA Eşleme', 'scf02236'],
    [linked('odemeislemleri'), 'Ödeme Planı', 'scf02237'],
    [linked('restoranodeme'), 'Restoran', 'scf02641'],
  ],
  first(f) {
    const code = codeOf(f);
    const { opening, has } = kindOf(f);
    const { _key, rezlookupbilgi, misafiradisoyadi } = f.row;
    return {
      ...firsts(f, CASH_AUTHORITY),
      turu: code,
      _key_sis_sube: hasKey(f.my.branch) ? keyText(f.my.branch) : undefined,
      _key_sis_doviz_raporlama: hasKey(data.raporlamadovizkey) ? data.raporlamadovizkey : undefined,
      _key_scf_carikart: f.opener.cariData,
      // The bank account, and with it its currency, is still to be chosen.
      ...(has.includes(BANK_ACCOUNT) && { _key_sis_doviz_cari: null }),
      ...(!isSet(f.par('scf.belgeno.kasafisi'), true) && { belgeno: '-' }),
      ...(opening && openingMoment(f)),
      ...(code === 'HZMT' && {
        kdvoran: f.par('scf.kasafisi.giderfisi_ontanimlikdv_orani'),
        stopajorani: f.par('scf.kasafisi.giderfisi_ontanimlistopaj_orani'),
      }),
      ...(isStay(f) && {
        _key_ote_rezervasyonkarti: { _key, rezno: rezlookupbilgi, misafiradisoyadi },
        odemeturu: 'E',
        islemyapan: 0,
      }),
    };
  },
  look(f) {
    const own = titled(f, ownLooks(f));
    const branch = keyText(keyOf(f.v._key_sis_sube));
    // The account's side only says something in another currency.
    const theirs = sharesCurrency(f) ? { show: false } : { must: isConverted(f) };
    return {
      ...own,
      turu: { lock: true, kind: 'combo', choices: Object.entries(slipNames) },
      ...each('tarih saat', { clear: false }),
      fisno: {
        series: {
          filters: branch ? [{ field: '_key_sis_sube', operator: '=', value: branch }] : [],
          // By the number of a stored slip, or one typed from a receipt, somebody proves that he has paid.
          widgetUpdate: (f.mode === 'New' || f.copy) && !f.typed('fisno'),
        },
      },
      _key_scf_carikart: { ...own._key_scf_carikart, ...(f.opener.fromDagitim && { lock: true }) },
      _key_scf_hizmetkart: { ...own._key_scf_hizmetkart, filter: [['hizmetkartturu', '=', 'A']] },
      islemyapan: { ...own.islemyapan, choices: [[0, 'Genel'], ...(f.v.$guests ?? [])] },
      ...Object.fromEntries(['borc_cari', 'alacak_cari'].map(name => [name, { ...theirs, ...own[name] }])),
      ...(sharesCurrency(f) && { _key_sis_doviz_cari: { show: false } }),
      // Without a rate nobody knows what the amount is worth.
      dovizkuru: { must: true, lock: isMain(f) || own.dovizkuru?.lock },
      raporlamadovizkuru: {
        lock: isMain(f, '_key_sis_doviz_raporlama') || own.raporlamadovizkuru?.lock,
      },
    };
  },
  ties: [withAccount('borc'), withAccount('alacak'), owed, taxed],
  whole: [SLIP_RATE, REPORTING_RATE],
  rules: [
    atRoomRate(headRate('_key_sis_doviz', 'dovizkuru'), f => accounts.get(f)),
    headRate('_key_sis_doviz_raporlama', 'raporlamadovizkuru', 'sis.doviz.raporlama'),
    accountRate({ dated: true }),
    {
      on: 'open',
      fills: ['_key_scf_kasa'],
      async run(f, io) {
        const key = data.ontanimli__key_scf_kasakart;
        if (f.mode !== 'New' || !hasKey(key) || hasKey(keyOf(f.v._key_scf_kasa))) return;
        const box = resultOf(await io.call('scf_kasakart_getir', { key }));
        if (!box) return;
        const { kasakartkodu, adi, _key_sis_sube, _key_sis_doviz } = box;
        const _key_scf_kasa = { _key: keyText(key), kasakartkodu, adi, _key_sis_sube, _key_sis_doviz };
        return { set: { _key_scf_kasa } };
      },
    },
    startSalesPerson(),
    {
      on: '_key_scf_kasa',
      by: 'form',
      run(f, _, { row, value }) {
        const box = row ?? value;
        const [branch, currency] = [keyText(keyOf(box?._key_sis_sube)), keyOf(box?._key_sis_doviz)];
        // A box holds one currency. That of a bank account goes before it, and whoever has chosen another knows better.
        const isOpen = !hasKey(keyOf(f.v[BANK_ACCOUNT])) && !f.typed('_key_sis_doviz');
        return {
          set: {
            ...(branch && { _key_sis_sube: branch }),
            ...(hasKey(currency) && isOpen && { _key_sis_doviz: currency }),
          },
        };
      },
    },
    {
      // It also goes before a box that was chosen while the account was still looked up.
      on: [BANK_ACCOUNT, '_key_scf_kasa'],
      by: 'form',
      run(f, _, { field, row, value }) {
        const currency = keyOf((row ?? value)?._key_sis_doviz);
        if (field !== BANK_ACCOUNT || !hasKey(currency)) return undefined;
        const isNewer = f.typed(BANK_ACCOUNT, '_key_sis_doviz') === '_key_sis_doviz';
        // Lira that went to a dollar account are still lira when it turns out to have been the euro account.
        const follows = !isNewer && sharesCurrency(f);
        return { set: { _key_sis_doviz_cari: currency, ...(follows && { _key_sis_doviz: currency }) } };
      },
    },
    {
      on: '_key_scf_carikart',
      by: 'form',
      run(f, io, { row, value }) {
        const account = row ?? value;
        if (!hasKey(keyOf(account))) return undefined;
        if (isSet(f.par('scf.cari.not.bilgi')) && account.note)
          void io.ask('Cari Notu', String(account.note), ['Tamam'], 'Information');
        const currency = keyOf(account._key_sis_doviz);
        return {
          set: hasKey(currency) ? { _key_sis_doviz_cari: currency } : {},
          later: salesPerson(f, io, account).then(({ aciklama: _, ...set }) => ({ set })),
        };
      },
    },
    stay,
    // Money for a stay is of the hotel's day, like all that is charged to it.
    unless(beginsOnDay('tarih'), f => !isStay(f)),
  ],
  checks: [ON_DAY, 'must', comesIn('borc', slipKinds.ODM!.right)],
  stands: stillOwed,
  after: printAfter('scf3101a', 'Kasa Fişi', 'scf_carikart_getir', {
    wanted: 'mob.yazdirma.kasafisi',
    to: f => keyOf(f.v._key_scf_carikart),
    anyDesign: true,
  }),
});
