import { isSet } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { folioKinds } from '@/core/methods';
import { amount, Big, toBig } from '@/core/numbers';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/define';
import { beginsOnDay, ON_DAY, workingDay } from '@/framework/form/hotelDay';
import { atRate, REPORTING_RATE, rateOf, SLIP_RATE } from '@/framework/form/rates';
import { choicesOf, field, pagesWith, valueName } from '@/framework/form/template';
import type { By, Form, Rule, Stop, Tie, Values } from '@/framework/form/types';
import { unless } from '@/framework/form/unless';
import { comesIn, each } from '@/framework/form/vouchers';
import type { Io } from '@/framework/io';
import {
  beginsInOwnBox,
  currencyBringsBox,
  currencyOfBox,
  heldIn,
  inOtherBox,
} from '@/framework/records/cashBox';
import { describeStay, mayCharge } from '@/framework/records/stay';
import { branches, currencyLooks, homeCurrency, IN_LIRA, isFixed, openedStay } from './money';
import { addRights } from './Ote1200';

const BOX = 'kasa_key_scf_kasa';

const kindOf = (f: Form): string => String(f.v.turu ?? f.opener.selectedMenuItem ?? folioKinds.charge);
const isCashSale = (f: Form): boolean => !!f.opener.type || hasKey(keyOf(f.record[BOX]));
/** Guests owe what they consume; all else is to their credit. */
const sideOf = (kind: unknown): 'borc' | 'alacak' => (kind === folioKinds.charge ? 'borc' : 'alacak');

/** The tax within an amount that includes it. */
export function taxWithin(local: unknown, percent: unknown): string {
  const whole = amount(local);
  return whole
    .minus(whole.times(100).div(new Big(100).plus(amount(percent))))
    .round(2, Big.roundHalfUp)
    .toFixed(2);
}

/** What is typed, what it is in lira, and the tax within that. */
const amounts: Tie[] = [
  {
    of: ['borc', 'alacak', 'yereltutar'],
    by: ['dovizkuru'],
    follow: (f, given) => atRate(sideOf(kindOf(f)), 'yereltutar').follow(f, given),
  },
  {
    of: ['kdvtutari'],
    by: ['yereltutar', 'kdvorani'],
    follow: ({ v }) => ({ kdvtutari: toBig(v.yereltutar) ? taxWithin(v.yereltutar, v.kdvorani) : null }),
  },
];

/** The chosen department brings its tax, also when the departments come after the choice. */
const taxOfDepartment: Rule = {
  on: ['_key_ote_departman', '$departments'],
  by: 'form',
  run(f, _, { field: changed }) {
    if (changed === '$departments' && f.mode !== 'New') return undefined;
    const own = keyOf(f.v._key_ote_departman);
    const department = f.v.$departments?.find((one: Values) => sameKey(one._key, own));
    return department && { set: { kdvorani: department.kdvorani } };
  },
};

/** Nobody knows yet whether there is an agency. */
const UNREAD = 'unread';

async function guestsOf(io: Io, stay: unknown): Promise<Values> {
  if (!hasKey(keyOf(stay))) return {};
  const booking = resultOf(await io.call('ote_rezervasyonkarti_getir', { key: keyOf(stay) }));
  if (!booking) return { $agency: UNREAD };
  return {
    $guests: (booking.m_misafirler ?? []).map((one: Values) => [one._key, `${one.adi} ${one.soyadi}`]),
    misafirAciklama: describeStay(booking),
    $agency: booking._key_ote_acenta,
  };
}

/**
 * A guest who has come without an agency pays himself: what is charged to an agency is never collected at the desk. While
 * that can't be read, the desk is asked; also whose account a payment or a refund belongs to, as a guest who has paid on
 * his agency's is asked for the same money again when he leaves.
 */
function payerOf(f: Form, agency: unknown, by: By): Values {
  const isStored = by === 'load' && !f.copy;
  if (isStored || agency === undefined || f.typed('odemeturu')) return {};
  if (agency !== UNREAD && !hasKey(keyOf(agency))) return { odemeturu: 'E' };
  const isUnsure = agency === UNREAD || (f.mode === 'New' && kindOf(f) !== folioKinds.charge);
  return { odemeturu: isUnsure && f.v.$payer !== 'E' ? null : f.v.$payer };
}

const dayOf = (f: Form): string => String(f.v.tarih ?? '').slice(0, 10);

/** Some hotels take no posting of tomorrow. */
async function notAhead(f: Form, io: Io): Promise<Stop> {
  const program = await workingDay(f, io);
  const isAhead = program && dayOf(f) > program;
  return isAhead && !isSet(f.par('ote.folyoislem.ileritarihliislemgirisi'), true)
    ? 'İleri tarihli folyo işlemi giremezsiniz !'
    : undefined;
}

const STAY = '_key_ote_rezervasyonkarti';
/** What changes an account. */
const POSTED = [STAY, 'borc', 'alacak', 'yereltutar', '_key_sis_doviz', 'dovizkuru', 'odemeturu'];

/** Also who had a charge before may have paid for it and left: nobody would give him his money back. */
async function mayPost(f: Form, io: Io): Promise<boolean> {
  const isStored = f.mode === 'Modify' && !f.copy;
  if (isStored && !f.typed(...POSTED)) return true;
  const [before, now] = [isStored && f.record[STAY], f.v[STAY]];
  return (sameKey(keyOf(before), keyOf(now)) || (await mayCharge(before, io))) && (await mayCharge(now, io));
}

export const Ote1201 = defineForm({
  code: 'Ote1201',
  // Whose folio, whether money is charged or given back, how much, whether the guest or his agency pays, and into which box.
  lead: ['_key_ote_rezervasyonkarti', 'turu', 'borc', 'alacak', 'odemeturu', BOX],
  facts: [({ v }) => inOtherBox(keyOf(v._key_sis_doviz), v.$kasadovizi, v[BOX]?.adi)],
  title: 'Folyo İşlemi',
  template: ['ote1201', 'SHS'],
  api: 'ote_folyoislem',
  clears: ['fisno'],
  pages(pages, f) {
    // Its box is on a page of its own, also when it is corrected or copied.
    if (!isCashSale(f)) pages.splice(1);
    for (const { alanlar } of pagesWith(pages, '_key_ote_rezervasyonkarti')) {
      const payer = alanlar.find(one => valueName(one.fieldname) === 'odemeturu');
      const agency = f.par('ote.folyoislem.odemeturuacentetext');
      if (payer?.widgettype === 'combo' && agency) {
        const [[key], ...others] = choicesOf(payer) as [any[], ...any[]];
        payer.widgetinit = JSON.stringify([[key, agency], ...others]);
      }
      const own = alanlar.filter(one => !['borc', 'alacak', 'yereltutar'].includes(valueName(one.fieldname)));
      const number = (name: string, title: string) =>
        field(`ote_folyoislem.${name}`, title, 'numeric', IN_LIRA);
      const after = (name: string) => own.findIndex(one => valueName(one.fieldname) === name) + 1;
      own.splice(
        8,
        0,
        field('ote_rezervasyonkarti.misafirAciklama', 'Konaklama', 'note', { readonly: true }),
      );
      own.splice(after('dovizkuru') || own.length, 0, number('yereltutar', 'Yerel Tutar'));
      // What is typed each time comes before all that is right by itself.
      own.splice(after('tarih'), 0, number('borc', 'Tutar'), number('alacak', 'Tutar'));
      alanlar.splice(0, alanlar.length, ...own);
    }
  },
  first: f => ({
    turu: String(f.opener.selectedMenuItem ?? folioKinds.charge),
    // Not the phone's: the hotel's day comes, or somebody says another.
    tarih: null,
    ...homeCurrency(f),
    ...openedStay(f),
    _key_ote_rezervasyonkarti_misafir: 0,
    // Of a cash sale: what the guest pays at once is no matter of his agency.
    ...(f.opener.type && { odemeturu: 'E' }),
    kasa_key_sis_sube: branches()[0]?.[0],
  }),
  look(f) {
    const byCard = hasKey(keyOf(f.v._key_ote_poskarti));
    const departments: Values[] | undefined = f.v.$departments;
    const side = sideOf(kindOf(f));
    return {
      tarih: { must: true },
      odemeturu: { must: f.mode === 'New' || f.copy || !!f.typed(STAY) },
      [side]: { must: 'amount' },
      [side === 'borc' ? 'alacak' : 'borc']: { show: 'drop' },
      ...each('turu kdvtutari', { lock: true }),
      ...currencyLooks(f),
      raporlamadovizkuru: { lock: isFixed(f, '_key_sis_doviz_raporlama', 'raporlamadovizkuru') },
      ...each('_key_ote_rezervasyonkarti _key_ote_rezervasyonkarti_misafir', { lock: byCard }),
      _key_ote_rezervasyonkarti_misafir: {
        kind: 'combo',
        choices: [[0, 'Genel'], ...(f.v.$guests ?? [])],
        lock: byCard,
      },
      _key_ote_departman: departments && {
        kind: 'combo',
        choices: departments.map(one => [one._key, `${one.kodu} / ${one.aciklama}`]),
      },
      kasa_key_sis_sube: { choices: branches() },
    };
  },
  ties: amounts,
  // A guest and his card are of his stay.
  whole: [SLIP_RATE, REPORTING_RATE, `${STAY} ${STAY}_misafir _key_ote_poskarti`],
  rules: [
    beginsOnDay('tarih'),
    {
      on: 'open',
      async run(f, io) {
        const $departments: Values[] | undefined = resultOf(await io.call('ote_departman_listele'));
        const first = f.mode === 'New' ? $departments?.[0] : undefined;
        return { set: { $departments, ...(first && { _key_ote_departman: first._key }) } };
      },
    },
    taxOfDepartment,
    rateOf('_key_sis_doviz', 'dovizkuru', { day: workingDay, parameter: 'ote.folyoislem.dovizkuru' }),
    rateOf('_key_sis_doviz_raporlama', 'raporlamadovizkuru', { day: workingDay }),
    {
      // The guests of another stay are gone at once.
      on: '_key_ote_rezervasyonkarti',
      by: 'load',
      run: (f, io, { value, by }) => ({
        set: {
          // The payer that the hotel's own form begins with.
          $payer: f.v.$payer ?? f.v.odemeturu,
          ...(by !== 'load' && { _key_ote_rezervasyonkarti_misafir: 0, $guests: [], misafirAciklama: '' }),
        },
        later: guestsOf(io, value).then(({ $agency, ...set }) => ({
          set: { ...set, ...payerOf(f, $agency, by) },
        })),
      }),
    },
    ...[beginsInOwnBox(BOX), currencyBringsBox(BOX, 'kasa_key_sis_sube')].map(rule =>
      unless(rule, f => !isCashSale(f)),
    ),
    {
      // What comes into a box is its branch's, and of its currency.
      on: BOX,
      by: 'form',
      run(f, _, { row, value }) {
        const box = row ?? value;
        const branch = keyText(keyOf(box?._key_sis_sube));
        return {
          set: { ...heldIn(box), ...(branch && { kasa_key_sis_sube: branch }), ...currencyOfBox(f, box) },
        };
      },
    },
    {
      on: '_key_ote_poskarti',
      run(f, _, { value, row }) {
        const card = row ?? value;
        const stay = keyOf(card?._key_ote_rezervasyonkarti);
        // The guest goes with the card that has brought him.
        if (!hasKey(keyOf(card))) return { set: { _key_ote_rezervasyonkarti: null, ...openedStay(f) } };
        if (!hasKey(stay)) return undefined;
        const { rezno, misafiradisoyadi } = card;
        return { set: { _key_ote_rezervasyonkarti: { _key: keyText(stay), rezno, misafiradisoyadi } } };
      },
    },
  ],
  checks: [ON_DAY, 'must', comesIn('borc', addRights[folioKinds.refund]), notAhead],
  lastLook: mayPost,
  async question(f, io) {
    const program = await workingDay(f, io);
    return program && dayOf(f) < program
      ? ['Uyarı!', 'Eski tarihe işlem giriyorsunuz, devam edilsin mi?']
      : undefined;
  },
  send: ({ misafirAciklama, ...body }) => body,
});
