import { isSet } from '@/core/flags';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { amount, ownMoney, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { balance } from '@/framework/form/Balance';
import { defineForm } from '@/framework/form/define';
import { redate } from '@/framework/form/otherDay';
import { isMain, REPORTING_RATE, rateOf } from '@/framework/form/rates';
import type { Form, Rule, Values } from '@/framework/form/types';
import {
  each,
  firsts,
  mayOpen,
  openingMoment,
  printAfter,
  totals,
  unbalanced,
} from '@/framework/form/vouchers';
import { large } from '@/framework/question/rules';
import { foreignOf } from '@/framework/records/currencies';
import { voucherNames } from '@/framework/records/records';
import { design } from '@/framework/rows/design';
import { CLOSING, kindOf, mustBalance, OPENING, RATE_DIFFERENCE } from './kinds';
import { spread } from './lines';

// In one piece with the voucher: a line can be opened when the network is gone.
export * from './lines';

const LINES = 'm_kalemler';

/** "5 000,00 USD" beside what that is worth in the books. */
function foreignIn(line: Values): string {
  const name = ['borc', 'alacak'].find(side => !amount(line[side]).eq(0));
  const currency = name && foreignOf(`muh_muhasebefisi_kalemi.${name}`, line);
  return currency ? `${showNumber(line[name], 2)} ${currency}` : '';
}

/** A closing voucher stands at its books' last moment. */
function fixedMoment(f: Form): Values | undefined {
  if (kindOf(f) === OPENING) return openingMoment(f);
  if (kindOf(f) === CLOSING) return { tarih: f.my.books.bitistarihi, saat: '23:59:59' };
  return undefined;
}

/** What a company wants to be the same in all lines; only the first of them that it switched on is looked at. */
const SAME = [
  ['belgenoayniolsun', 'islemfisno', 'farklı belge numaralarına'],
  ['belgeturuayniolsun', 'belgeturu', 'farklı belge türüne'],
  ['odemeturuayniolsun', 'odemeturu', 'farklı ödeme türüne'],
] as const;

/** Said, but no reason to keep the voucher from being stored. */
function differing(f: Form): string | undefined {
  const [, field, what] = SAME.find(([name]) => isSet(f.par(`muh.muhasebefisi.${name}`))) ?? [];
  if (!field || new Set(f.lines(LINES).map(line => String(keyOf(line[field]) ?? ''))).size < 2)
    return undefined;
  return `Fişte ${what} sahip satırlar bulundu, kontrol ediniz!`;
}

/** The lines that close all accounts come from the server, for one branch or for the company. They replace what is there. */
const closingLines: Rule = {
  on: 'press:kapanisfisihazirla',
  async run(f, io) {
    if ((await io.ask('Kapanış Mizanı', 'Kapanış Değerleri Getirilsin mi?', ['Evet', 'Hayır'])) !== 'Evet')
      return;
    const whose = 'Kapanış değerleri hangi şubeler için getirilsin? Fişin satırları bunlarla değişir.';
    const answer = await io.ask('Uyarı', whose, ['Seçili Şube', 'Tüm Şubeler']);
    if (!answer) return;
    const _key_sis_sube = keyOf((f.mode === 'New' ? f.v : f.record)._key_sis_sube);
    const ofBranch = answer === 'Seçili Şube';
    if (ofBranch && !hasKey(_key_sis_sube)) return io.say('Fişin şubesi seçilmemiş.');
    const params = {
      __ignoreYetkikodu: false,
      __lang: 'tr',
      muhfisdurum: '1',
      ...(ofBranch && { _key_sis_sube }),
    };
    const found = resultOf(
      await io.call('muh_kapanmafisi_kalemleri_getir', {
        filters: [],
        sorts: [],
        params,
        limit: 0,
        offset: 0,
      }),
    );
    if (!Array.isArray(found?.__satirlar)) return;
    const lines = found.__satirlar.map(({ _key, ...row }: Values) => ({
      dovizkuru: '1',
      _key_sis_doviz: f.my.currency,
      ...row,
      _key_muh_hesapkarti: {
        _key: row._key_muh_hesapkarti,
        hesapkodu: row.hesapkodu,
        aciklama: row.hesapaciklama,
      },
    }));
    return { lines: { [LINES]: lines } };
  },
};

export const Muh1201 = defineForm({
  code: 'Muh1201',
  title: 'Muhasebe Fişi Bilgileri',
  template: ['muh1201', ''],
  api: 'muh_muhasebefisi',
  // No two vouchers stand in the journal under one number.
  clears: ['fisno', 'yevmiyeno'],
  // Not everybody may choose it: nobody gets another one by copying.
  anew: ['durum'],
  // Whoever is asked before a save sees what a colleague has made of it meanwhile.
  facts: [
    f => `${translate._('Kalemler')}: ${f.lines(LINES).length}`,
    f => {
      const { borc, alacak } = totals(f.lines(LINES));
      return large(ownMoney(borc.gt(alacak) ? borc : alacak), 'Toplam');
    },
  ],
  locks: [
    [
      f => kindOf(f) === RATE_DIFFERENCE,
      'Kur Farkı Fişi',
      'Kur Farkı Fişi ile ilgili sadece istemciden değişiklik yapabilirsiniz!',
      true,
    ],
    [
      f => [f.row, f.record].some(one => one.iptal === 'X'),
      'İptal Edilmiş',
      'İptal edilmiş belgeler değiştirilemezler!',
    ],
  ],
  first: f => ({
    ...firsts(f),
    turu: kindOf(f),
    durum: f.par('muh.muhasebefisi.durumontanimli') || undefined,
    ...fixedMoment(f),
  }),
  look: f => ({
    turu: { lock: true, kind: 'combo', choices: Object.entries(voucherNames) },
    yevmiyeno: { lock: true },
    ...(isSet(f.par('muh.muhasebefisi.mfdurumusabitleme')) && { durum: { lock: true } }),
    ...(fixedMoment(f) && each('tarih saat', { lock: true })),
    raporlamadovizkuru: {
      lock: isMain(f, '_key_sis_doviz_raporlama') || Number(f.v.$raporlamadovizkuru) === 1,
    },
  }),
  whole: [REPORTING_RATE],
  rules: [
    mayOpen,
    {
      // The books have been handed in: the server says in which words.
      on: 'open',
      run(f, io) {
        if (f.mode !== 'Modify' || !f.record._edefter) return;
        void io.ask('Uyarı', String(f.record._edefter), ['Tamam'], 'Information');
        return { view: true };
      },
    },
    redate(LINES, { title: 'Döviz Kur Değişikliği!', reports: 'sis.doviz.genel' }),
    rateOf('_key_sis_doviz_raporlama', 'raporlamadovizkuru'),
    closingLines,
  ],
  actions: [{ key: 'kapanisfisihazirla', text: 'Kapanış Fişi Hazırla', when: f => kindOf(f) === CLOSING }],
  parts: { bar: balance(LINES, { must: mustBalance }) },
  tabs: [
    {
      tag: LINES,
      form: 'Muh1201Kalemler',
      send: 'whole',
      keepKeys: true,
      gone: 'Kalem silindi.',
      card: design(
        ['_key_muh_hesapkarti.hesapkodu #FF6D00 14 left 1', '"B:"+yerelborc black 14 right 1 para'],
        ['_key_muh_hesapkarti.aciklama black 14 left 1', '"A:"+yerelalacak black 14 right 1 para'],
        ['aciklama black 12 left 1', 'foreign black 12 right 1'],
      ),
      tells: line => ({ foreign: foreignIn(line) }),
    },
  ],
  checks: [
    (f, io) => {
      const text = differing(f);
      if (text) void io.ask('Hata', text, ['Tamam'], 'Information');
    },
    f =>
      !f.lines(LINES).length && !isSet(f.par('muh.muhasebefisi.boskaydet'))
        ? 'Kalemler boş bırakılamaz!!'
        : undefined,
    'must',
    f => (mustBalance(f) && unbalanced(f, LINES) ? 'Alacak ve borç miktarı eşit olmalıdır!' : undefined),
  ],
  send(body, f) {
    const stored: Values[] = f.record[LINES] ?? [];
    const read = (line: Values) => stored.find(one => hasKey(one._key) && sameKey(one._key, line._key));
    return { ...body, turu: kindOf(f), [LINES]: body[LINES].map((line: Values) => spread(line, read(line))) };
  },
  after: printAfter('muh1201a', 'Muhasebe Fişi', undefined, {
    wanted: 'muh.muhasebefisi.yazdirmasorusu',
    read: 'muh_muhasebefisi_getir',
    alone: ({ fisno }) => ({ fisno1: fisno, fisno2: fisno, fisturleri: Object.keys(voucherNames) }),
  }),
});
