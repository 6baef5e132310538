import { data } from '@/core/data';
import { isSet } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { amount, Big, showNumber } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/define';
import { beginsOnDay, ON_DAY } from '@/framework/form/hotelDay';
import { typedIn } from '@/framework/form/origins';
import { followsDay, OF_REPORTS, ownRates, WITH_ACCOUNT } from '@/framework/form/otherDay';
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
import type { Form, Looks, Maybe, Patch, Rule, Tie, Values } from '@/framework/form/types';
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
import type { Io } from '@/framework/io';
import {
  beginsInOwnBox,
  boxOfCurrency,
  currencyBringsBox,
  currencyOfBox,
  heldIn,
  inOtherBox,
  moneyName,
} from '@/framework/records/cashBox';
import {
  balanceOf,
  owedOn,
  type Payer,
  paidWith,
  payerChoices,
  payerOf,
  RATES,
  ROOM_RATE,
  readAccount,
  roomRate,
} from '@/framework/records/stay';
import { fromNet, fromTotal } from './expense';
import { ownFields, type SlipKind, slipKinds, slipNames } from './kinds';

/** Group of authority codes for money that moves in cash. */
const CASH_AUTHORITY = 14;

const BANK_ACCOUNT = '_key_bcs_bankahesabi';
const BOX = '_key_scf_kasa';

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
const FOR_ACCOUNT = [withAccount('borc'), withAccount('alacak')];

/** What the guest of a new slip, or his agency, owed when it was opened. */
const ACCOUNTS = ['$extras', '$agency'];
const accountOf = ({ v }: Form, payer: Payer | null): Values[] | undefined =>
  payer ? (payer === 'A' ? v.$agency : v.$extras) : undefined;
/** Money is given back: what a stay is owed counts, not what it owes. */
const isBack = (f: Form) => codeOf(f) === 'OODM';
const dueOf = (f: Form, payer: Payer | null): Big =>
  amount(owedOn(accountOf(f, payer))).times(isBack(f) ? -1 : 1);

/** What the slip's money counts as for the room. */
function moneyOf(f: Form, given: readonly string[]) {
  const account = accountOf(f, f.v.odemeturu);
  const owed = isBack(f)
    ? account?.map(({ dovizadi, alt_borc, alt_alacak, alt_yerelbakiye }) => ({
        dovizadi,
        alt_borc: alt_alacak,
        alt_alacak: alt_borc,
        alt_yerelbakiye: amount(alt_yerelbakiye).times(-1),
      }))
    : account;
  const currency = data.dovizKurList.find(one => sameKey(one._key, keyOf(f.v._key_sis_doviz)));
  return paidWith(f, given, owed, currency?.adi);
}

/**
 * Whoever pays for a stay is asked for what he still owes, or is given back what he has paid too much, in the slip's currency and
 * unless somebody says how much.
 */
const owed: Tie = {
  of: ['borc', 'alacak', ...RATES],
  by: [...ACCOUNTS, 'odemeturu'],
  when: isStay,
  follow(f, given) {
    const last = given.find(name => !RATES.includes(name));
    if (last) return { borc: f.v[last], alacak: f.v[last] };
    const due = dueOf(f, f.v.odemeturu);
    if (!due.gt(0)) return f.mode === 'New' ? { borc: null, alacak: null } : undefined;
    // Whoever owes a few kuruş can't check out; whoever has paid them too much can.
    const round = isBack(f) ? Big.roundDown : Big.roundUp;
    // Of a rate that follows from an amount the last places are noise.
    const exact = amount(f.v.dovizkuru).gt(0) && moneyOf(f, given).sumOf(due).round(6);
    const rest = exact ? exact.round(decimals(f), round).toFixed(decimals(f)) : null;
    return { borc: rest, alacak: rest };
  },
};

/** A company's advance isn't the guest's: he would pay his bar with it. */
const payer: Tie = {
  of: ['odemeturu'],
  by: ['borc', 'dovizkuru', '$isShared'],
  when: f => isStay(f) && f.mode === 'New',
  follow(f, [said]) {
    const { borc, dovizkuru, $isShared } = f.v;
    const paid = amount(borc).times(amount(dovizkuru));
    return said ? undefined : { odemeturu: payerOf(paid, dueOf(f, 'E'), dovizkuru, !!$isShared) };
  },
};

const TAXES = ['kdvoran', 'stopajorani', 'ovtutari', 'tevkifatorani', 'kdvdurum'];
/**
 * An expense was entered by its net amount, or by what was paid: that stays when a tax changes. Stored, it keeps what was paid when
 * its VAT is put right, which is no matter of how much that was, and for all other taxes its net amount.
 */
const taxed: Tie = {
  of: ['matrah', 'alacak', 'kdvtutari', 'tevkifattutari', 'stopajtutari'],
  base: ['matrah', 'alacak'],
  by: TAXES,
  when: f => codeOf(f) === 'HZMT',
  follow(f, _, origins) {
    const sums = ['matrah', 'alacak'];
    const [tax] = typedIn(origins, TAXES);
    const [typed = tax === 'kdvoran' ? 'alacak' : 'matrah'] = typedIn(origins, sums);
    if (sums.every(name => amount(f.v[name]).eq(0))) return undefined;
    return (typed === 'alacak' ? fromTotal : fromNet)(f.v, decimals(f));
  },
};

/** The guests of a reservation and, for a new slip, who can pay for it and what they owe. */
const stay: Rule = {
  on: 'open',
  async run(f, io) {
    if (!isStay(f)) return;
    const isNew = f.mode === 'New';
    const key = keyOf(isNew ? f.row : f.record._key_ote_rezervasyonkarti);
    if (!hasKey(key)) return;
    const [booking, $extras] = await Promise.all([
      io.call('ote_rezervasyonkarti_getir', { key }).then(resultOf<Values>),
      isNew ? readAccount(key, io.call) : undefined,
    ]);
    const $guests = (booking?.m_misafirler ?? []).map((one: Values) => [
      one._key,
      `${one.adi} ${one.soyadi}`,
    ]);
    if (!isNew) return { set: { $guests } };
    const $isShared = !booking || hasKey(keyOf(booking._key_ote_acenta));
    const agency = $isShared && readAccount(key, io.call, undefined, 'A');
    return {
      set: { $guests, $extras, $isShared },
      ...(agency && { later: agency.then($agency => ({ set: { $agency } })) }),
    };
  },
};

/** A colleague may have taken the money since the slip was opened. Whoever wants an advance goes on. */
async function stillOwed(f: Form, io: Parameters<Rule['run']>[1]): Promise<boolean> {
  const key = keyOf(f.v._key_ote_rezervasyonkarti);
  const { odemeturu, borc, dovizkuru } = f.v;
  const before = isStay(f) ? owedOn(accountOf(f, odemeturu)) : undefined;
  if (before === undefined || !sameKey(key, f.row._key)) return true;
  const now = await balanceOf(key, io.call, undefined, odemeturu);
  // Whoever has been told once takes what is left.
  const known = [amount(before), amount(borc).times(amount(dovizkuru))];
  if (now === undefined || known.some(one => one.eq(amount(now)))) return true;
  const text = `${translate._('Odanın hesabı bu arada değişmiş:')} ${showNumber(before, 2)} → ${showNumber(now, 2)}`;
  return (await io.ask('Bu Arada Değişmiş', text, ['Vazgeç', 'Devam Et'], 'Warning')) === 'Devam Et';
}

/** Between a bank account and a box that holds other money, only who carries it knows which of the two it is. */
async function carried(f: Form, io: Io, currency: unknown, ofBox: unknown): Promise<Maybe<Patch>> {
  if (!hasKey(ofBox) || sameKey(currency, ofBox)) return undefined;
  const names = [currency, ofBox].map(moneyName);
  if (names[0] === names[1]) return undefined;
  const text = translate._('Kasanın dövizi %s. Hangi para taşınıyor?', { r: [names[1]!] });
  const answer = await io.ask('Döviz', text, names);
  if (answer === names[1]) return { set: { _key_sis_doviz: ofBox } };
  return answer ? boxOfCurrency(f, io, currency, BOX, '_key_sis_sube') : undefined;
}

const heldBy = ({ v }: Form) => v.$kasadovizi ?? keyOf(v[BOX]?._key_sis_doviz);

const linked = (list: string) => (f: Form) => f.record[`m_${list}_baglantilari`]?.length > 0;

export const Scf3101 = defineForm({
  code: 'Scf3101',
  // Whose money, how much, and which box it goes through.
  lead: [
    ...['_key_scf_carikart', '_key_ote_rezervasyonkarti', '_key_bcs_bankahesabi', '_key_scf_hizmetkart'],
    ...['turu', 'odemeturu', 'borc', 'borc_cari', 'alacak', 'alacak_cari', '_key_scf_kasa'],
  ],
  facts: [
    f => inOtherBox(keyOf(f.v._key_sis_doviz), heldBy(f), f.v[BOX]?.adi),
    // What a room was charged in dollars has a rate of its own anyway.
    f => !isStay(f) && ownRates()(f),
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
      ...(isStay(f) && {
        odemeturu: { must: true, choices: payerChoices(f), lock: f.mode !== 'New' || !f.v.$isShared },
      }),
    };
  },
  ties: [...FOR_ACCOUNT, owed, payer, roomRate('borc', [...ACCOUNTS, 'odemeturu'], moneyOf, isStay), taxed],
  // A currency brings its box.
  whole: [`${SLIP_RATE} ${BOX}`, REPORTING_RATE],
  rules: [
    unless(headRate('_key_sis_doviz', 'dovizkuru'), isStay),
    unless(headRate('_key_sis_doviz', 'dovizkuru', ROOM_RATE), f => !isStay(f)),
    headRate('_key_sis_doviz_raporlama', 'raporlamadovizkuru', 'sis.doviz.raporlama'),
    accountRate({ dated: true }),
    unless(followsDay({ ties: FOR_ACCOUNT, currencies: WITH_ACCOUNT }), isStay),
    unless(followsDay({ parameter: ROOM_RATE }), f => !isStay(f)),
    followsDay({ currencies: OF_REPORTS, parameter: 'sis.doviz.raporlama' }),
    beginsInOwnBox(BOX),
    startSalesPerson(),
    currencyBringsBox(BOX, '_key_sis_sube'),
    {
      on: '_key_scf_kasa',
      by: 'form',
      run(f, _, { row, value }) {
        const box = row ?? value;
        const branch = keyText(keyOf(box?._key_sis_sube));
        return {
          set: {
            ...heldIn(box),
            ...(branch && { _key_sis_sube: branch }),
            // The currency of a bank account goes before it.
            ...(!hasKey(keyOf(f.v[BANK_ACCOUNT])) && currencyOfBox(f, box)),
          },
        };
      },
    },
    {
      // It also goes before a box that was chosen while the account was still looked up.
      on: [BANK_ACCOUNT, '_key_scf_kasa'],
      by: 'form',
      run(f, io, { field, row, value }) {
        const currency = keyOf((row ?? value)?._key_sis_doviz);
        if (!hasKey(currency)) return undefined;
        if (field !== BANK_ACCOUNT) {
          const isOpen = hasKey(keyOf(f.v[BANK_ACCOUNT])) && !f.typed('_key_sis_doviz');
          return isOpen ? { later: carried(f, io, keyOf(f.v._key_sis_doviz), currency) } : undefined;
        }
        const isNewer = f.typed(BANK_ACCOUNT, '_key_sis_doviz') === '_key_sis_doviz';
        // Lira that went to a dollar account are still lira when it turns out to have been the euro account.
        const follows = !isNewer && sharesCurrency(f);
        return {
          set: { _key_sis_doviz_cari: currency, ...(follows && { _key_sis_doviz: currency }) },
          ...(follows && {
            later: carried(f, io, currency, heldBy(f)),
          }),
        };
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
  lastLook: stillOwed,
  after: printAfter('scf3101a', 'Kasa Fişi', 'scf_carikart_getir', {
    wanted: 'mob.yazdirma.kasafisi',
    to: f => keyOf(f.v._key_scf_carikart),
    anyDesign: true,
  }),
});
