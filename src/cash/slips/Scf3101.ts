import { data } from '@/core/data';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { amount, Big, cut, over, total } from '@/core/numbers';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/define';
import { headRate, isMain, voucherDay } from '@/framework/form/rates';
import type { Form, Looks, Rule, Values } from '@/framework/form/types';
import {
  DATE_RIGHT,
  each,
  firsts,
  printAfter,
  salesPerson,
  startSalesPerson,
} from '@/framework/form/vouchers';
import { fromNet, fromTotal } from './expense';
import { ownFields, type SlipKind, slipKinds, slipNames } from './kinds';

/** Group of authority codes for money that moves in cash. */
const CASH_AUTHORITY = 14;

/** Movements name the kind in words of their own, the stored slip by its code. */
const codeOf = (f: Form): string => f.record.turu ?? f.opener.fisTuru ?? f.v.turu;
const kindOf = (f: Form): SlipKind => slipKinds[codeOf(f)] ?? { name: '', has: ownFields.join(' ') };
const isStay = (f: Form) => ['OTAH', 'OODM'].includes(codeOf(f));
const decimals = (f: Form) => Number(f.par('sis.ondalik.para') ?? 2);

function ownLooks(f: Form): Looks {
  const looks = each(ownFields.join(' '), { show: false });
  for (const entry of kindOf(f).has.split(' ')) {
    const [, mark, name] = /^([*!]?)(.+)$/.exec(entry)!;
    looks[name!] = { ...(mark === '*' && { must: true }), ...(mark === '!' && { lock: true }) };
  }
  return looks;
}

/** Amounts in the account's own currency only say something where it isn't that of the slip. */
const sameCurrency = (f: Form): boolean => {
  const [account, slip] = [keyOf(f.v._key_sis_doviz_cari), keyOf(f.v._key_sis_doviz)];
  return !hasKey(account) || keyText(account) === keyText(slip);
};

const titled = (f: Form, look: Looks): Looks => {
  const typed = look.borc?.must ? 'borc' : 'alacak';
  return { ...look, [typed]: { ...look[typed], title: codeOf(f) === 'HZMT' ? 'Toplam Tutar' : 'Tutar' } };
};

/** The same amount in the currency of the other side. Without its rate the value stays as it was. */
const otherSide: Rule = {
  on: ['borc', 'alacak', 'dovizkuru', '_key_sis_doviz_cari'],
  by: 'form',
  async run(f, io) {
    const set: Values = {};
    for (const [from, to] of kindOf(f).follows ?? []) {
      if (!(to in f.v) || !f.v[from]) continue;
      if (isStay(f) || sameCurrency(f)) {
        set[to] = f.v[from];
        continue;
      }
      const other = f.v._key_sis_doviz_cari;
      const rate = isMain(f, '_key_sis_doviz_cari') ? '1' : await io.rate(other, voucherDay(f));
      const own = amount(f.v.dovizkuru);
      if (amount(rate).gt(0) && own.gt(0))
        set[to] = cut(over(amount(f.v[from]).times(own), amount(rate)), decimals(f));
    }
    return { set };
  },
};

/** What a stay still owes, in the main currency. */
async function balanceOf(key: unknown, io: Parameters<Rule['run']>[1]): Promise<Big> {
  const params = { tableWhere: [], _key: key, odemeturu: 'E' };
  const rows = resultOf(await io.call('ote_rezervasyonkarti_bakiye_ozet', { params }));
  if (!Array.isArray(rows)) return new Big(0);
  return total(rows, 'alt_yerelbakiye');
}

const stay: Rule[] = [
  {
    on: 'open',
    async run(f, io) {
      if (!isStay(f)) return;
      const key = keyOf(f.mode === 'New' ? f.row : f.record._key_ote_rezervasyonkarti);
      if (!hasKey(key)) return;
      const booking = resultOf(await io.call('ote_rezervasyonkarti_getir', { key }));
      const guests = (booking?.m_misafirler ?? []).map((one: Values) => [
        one._key,
        `${one.adi} ${one.soyadi}`,
      ]);
      if (f.mode !== 'New') return { set: { $guests: guests } };
      const balance = await balanceOf(key, io);
      const owed = cut(over(balance, amount(f.v.dovizkuru || 1)), decimals(f));
      return { set: { $guests: guests, $balance: balance.toFixed(), borc: owed, alacak: owed } };
    },
  },
  {
    // Whoever pays in another currency pays as much of it as the balance is worth.
    on: 'dovizkuru',
    by: 'form',
    run(f, _, { value }) {
      if (!isStay(f) || f.mode !== 'New' || !f.v.$balance || amount(value).eq(0)) return;
      const owed = cut(over(amount(f.v.$balance), amount(value)), decimals(f));
      return { set: { borc: owed, alacak: owed } };
    },
  },
];

const expense: Rule[] = [
  {
    on: ['matrah', 'kdvoran', 'stopajorani', 'ovtutari', 'tevkifatorani', 'kdvdurum'],
    run: f => (codeOf(f) === 'HZMT' ? { set: fromNet(f.v, decimals(f)) } : undefined),
  },
  {
    on: 'alacak',
    run: f => (codeOf(f) === 'HZMT' ? { set: fromTotal(f.v, decimals(f)) } : undefined),
  },
];

const linked = (list: string) => (f: Form) => f.record[`m_${list}_baglantilari`]?.length > 0;

export const Scf3101 = defineForm({
  code: 'Scf3101',
  lead: ['_key_scf_carikart', 'borc', 'alacak'],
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
    const { opening } = kindOf(f);
    const { _key, rezlookupbilgi } = f.row;
    return {
      ...firsts(f, CASH_AUTHORITY),
      turu: code,
      _key_sis_sube: hasKey(f.my.branch) ? keyText(f.my.branch) : undefined,
      _key_sis_doviz_raporlama: hasKey(data.raporlamadovizkey) ? data.raporlamadovizkey : undefined,
      _key_scf_carikart: f.opener.cariData,
      ...(f.par('scf.belgeno.kasafisi') === 'H' && { belgeno: '-' }),
      ...(opening && { tarih: data.donem_baslangic_tarihi || f.my.today, saat: '00:00:00' }),
      ...(code === 'HZMT' && {
        kdvoran: f.par('scf.kasafisi.giderfisi_ontanimlikdv_orani'),
        stopajorani: f.par('scf.kasafisi.giderfisi_ontanimlistopaj_orani'),
      }),
      ...(isStay(f) && {
        _key_ote_rezervasyonkarti: { _key, rezno: rezlookupbilgi },
        tarih: f.opener.programtarihi ?? f.my.today,
        odemeturu: 'E',
        islemyapan: 0,
      }),
    };
  },
  look(f) {
    const own = titled(f, ownLooks(f));
    const branch = keyText(keyOf(f.v._key_sis_sube));
    const abroad = sameCurrency(f) ? { show: false } : undefined;
    return {
      ...own,
      turu: { lock: true, kind: 'combo', choices: Object.entries(slipNames) },
      ...each('tarih saat', { clear: false }),
      fisno: {
        series: { filters: branch ? [{ field: '_key_sis_sube', operator: '=', value: branch }] : [] },
      },
      _key_scf_carikart: { ...own._key_scf_carikart, ...(f.opener.fromDagitim && { lock: true }) },
      _key_scf_hizmetkart: { ...own._key_scf_hizmetkart, filter: [['hizmetkartturu', '=', 'A']] },
      islemyapan: { ...own.islemyapan, choices: [[0, 'Genel'], ...(f.v.$guests ?? [])] },
      ...(abroad && each('borc_cari alacak_cari _key_sis_doviz_cari', abroad)),
      // Without a rate nobody knows what the amount is worth.
      dovizkuru: { must: true, lock: isMain(f) || own.dovizkuru?.lock },
      raporlamadovizkuru: {
        lock: isMain(f, '_key_sis_doviz_raporlama') || own.raporlamadovizkuru?.lock,
      },
    };
  },
  rules: [
    headRate('_key_sis_doviz', 'dovizkuru'),
    headRate('_key_sis_doviz_raporlama', 'raporlamadovizkuru', 'sis.doviz.raporlama'),
    {
      on: 'open',
      async run(f, io) {
        const key = data.ontanimli__key_scf_kasakart;
        if (f.mode !== 'New' || !hasKey(key) || hasKey(keyOf(f.v._key_scf_kasa))) return;
        const box = resultOf(await io.call('scf_kasakart_getir', { key }));
        if (!box) return;
        const { kasakartkodu, adi, _key_sis_sube } = box;
        return { set: { _key_scf_kasa: { _key: keyText(key), kasakartkodu, adi, _key_sis_sube } } };
      },
    },
    startSalesPerson(),
    {
      on: '_key_scf_kasa',
      by: 'form',
      run(_, __, { row, value }) {
        const branch = keyText(keyOf((row ?? value)?._key_sis_sube));
        return branch ? { set: { _key_sis_sube: branch } } : undefined;
      },
    },
    {
      on: '_key_bcs_bankahesabi',
      by: 'form',
      run(_, __, { row, value }) {
        const currency = keyOf((row ?? value)?._key_sis_doviz);
        return hasKey(currency) ? { set: { _key_sis_doviz: currency } } : undefined;
      },
    },
    {
      on: '_key_scf_carikart',
      by: 'form',
      async run(f, io, { row, value }) {
        const account = row ?? value;
        if (!hasKey(keyOf(account))) return;
        if (f.par('scf.cari.not.bilgi') === 'E' && account.note)
          void io.ask('Cari Notu', String(account.note), ['Tamam'], 'Information');
        const { _key_scf_satiselemani } = await salesPerson(f, io, account);
        const currency = keyOf(account._key_sis_doviz);
        return {
          set: {
            ...(hasKey(currency) && { _key_sis_doviz_cari: currency }),
            ...(_key_scf_satiselemani && { _key_scf_satiselemani }),
          },
        };
      },
    },
    otherSide,
    ...expense,
    ...stay,
  ],
  after: printAfter('scf3101a', 'Kasa Fişi', 'scf_carikart_getir', {
    wanted: 'mob.yazdirma.kasafisi',
    to: f => keyOf(f.v._key_scf_carikart),
    anyDesign: true,
  }),
});
