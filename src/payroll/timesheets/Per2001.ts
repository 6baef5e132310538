import { data, ownBranch } from '@/core/data';
import { hasKey, keyOf } from '@/core/keys';
import { amount } from '@/core/numbers';
import { defineForm, defineLineForm } from '@/framework/form/define';
import { isMain, rateOf, SLIP_RATE } from '@/framework/form/rates';
import type { Form, LineDef, Looks, Rule, Tab, Tie, Values } from '@/framework/form/types';
import { each, secretAmounts } from '@/framework/form/vouchers';
import { CARDS } from '@/framework/records/amounts';
import { kindFollows } from '@/framework/records/person';
import { design } from '@/framework/rows/design';
import { checks } from './checks';
import { monthOf, roundNumber } from './days';
import { unpaidDays } from './leaves';
import { asEmployed, copied, KINDS, personStep, TAGS, type Tag, TIME, WAGE } from './person';
import { EARNINGS, totalControls, totals } from './totals';

const WAGES: [string, string][] = [
  ['B', "Brüt'ten Nete"],
  ['N', "Net'ten Brüte"],
];
const GROUPS: [string, string][] = [
  ['1', 'Sigorta Yok'],
  ['2', 'Sigortalı'],
  ['3', 'Emekli'],
  ['4', 'Stajyer veya Çırak'],
  ['5', 'Yabancı'],
  ['6', 'Diğer'],
];

/** The month that was entered last: a whole company's timesheets follow one another. */
let entered: { login: number; month: string } | undefined;

/** The month that the list shows, else the one entered last; never one that the books haven't reached. */
function firstMonth(f: Form): string | undefined {
  const { ay = '' } = f.opener;
  if (/^[\d-]{10}$/.test(ay)) return ay;
  if (entered?.login === data.loginSerial) return entered.month;
  const last = monthOf(f.my.day);
  return f.v.duzenlemetarihi > last ? last : undefined;
}

/** An insured day has so many hours: 30 days are 225. */
const DAY = 7.5;
/** Days give hours, and hours give days. */
const insured: Tie = {
  of: ['toplamsigortagun', 'toplamsigortasaat'],
  follow: ({ v }, [last]) =>
    last === 'toplamsigortasaat'
      ? { toplamsigortagun: roundNumber(amount(v.toplamsigortasaat).div(DAY)).toFixed(2) }
      : { toplamsigortasaat: amount(v.toplamsigortagun).times(DAY).toFixed(2) },
};

function look(f: Form): Looks {
  const isNew = f.mode === 'New';
  const group = GROUPS.filter(([key]) => !isNew && key === String(f.v.sigortagrubu));
  return {
    ...each('per_personel.isebaslamatarihi per_personel.istenayrilmatarihi', { lock: true }),
    ...each('toplambordrogun toplamfazlamesaisaat', { lock: true }),
    toplamsigortagun: { show: true },
    // The server works it out, also for a copy.
    sigortamatrahi: { show: 'drop' },
    'per_personel.sigortagrubu': {
      lock: true,
      ...(group.length && { choices: group }),
      ...(!f.may(CARDS) && { show: 'drop' }),
    },
    ucretturu: { choices: WAGES },
    duzenlemetarihi: { lock: f.mode === 'Modify' && !f.copy },
    'per_personel_puantaj._key_sis_sube': isNew
      ? { choices: data.subeListIslem.map(row => [row._key, row.subeadi]) }
      : { lock: true },
    // A stored rate stays; that of a currency chosen since then can be typed where none was found.
    dovizkuru: {
      must: hasKey(keyOf(f.v._key_sis_doviz)),
      lock: isMain(f) || (!isNew && f.v.$dovizkuru !== null),
    },
    ...((isNew || f.copy) && { argefaaliyetgunsayisi: { show: true } }),
    // Nor does a copy take over the wage of its source unseen.
    ...(!f.may(CARDS) && each(WAGE.join(' '), { show: 'drop' })),
  };
}

const cardOf = (tag: Tag) => {
  const { card } = KINDS[tag];
  const head = [`${card}.kodu+${card}.aciklama #FF6D00 14 bold left 3`, 'tutar black 14 right 2 para'];
  const side = 'netbrut #1E8CCC 14 right 1';
  const time = ['"Gün:"+gun black 14 left 2', '"Saat:"+saat black 14 left 2', side];
  return design<string[]>(head, tag === EARNINGS ? time : [side]);
};

/** The server isn't told of removed lines, so those that it has stay. */
const tab = (tag: Tag, form: string): Tab => ({
  tag,
  form,
  card: cardOf(tag),
  // Overtime pay and its hours tell the wage.
  hidden: { [CARDS]: ['tutar'] },
  removed: false,
  keepKeys: true,
  keep: (_, line, f) =>
    f.mode === 'Modify' && !f.copy && hasKey(line._key) ? 'Kayıtlı satır buradan silinemez.' : undefined,
});

export const Per2001 = defineForm({
  code: 'Per2001',
  // The wage follows the days. A copy for another employee brings along what the first one was paid and had kept back.
  lead: ['_key_per_personel', 'duzenlemetarihi', 'toplamsigortagun', ...TAGS],
  facts: [unpaidDays, copied],
  title: 'Puantaj Kartı',
  template: ['per2001', 'SHS'],
  api: 'per_personel_puantaj',
  list: 'Per2000Functional',
  clears: ['kodu'],
  // What is the employee's own stands on his card.
  fit(record) {
    const person = asEmployed(record._key_per_personel ?? {});
    const own = ['isebaslamatarihi', 'istenayrilmatarihi', 'sigortagrubu'].filter(name => person[name]);
    return { ...record, ...Object.fromEntries(own.map(name => [name, person[name]])) };
  },
  first: f => ({
    duzenlemetarihi: firstMonth(f),
    _key_sis_sube: ownBranch(),
    ucretturu: f.may(CARDS) ? 'B' : undefined,
  }),
  look,
  ties: [insured],
  whole: [`maas ucretturu odemeturu ${SLIP_RATE}`],
  rules: [personStep, rateOf('_key_sis_doviz', 'dovizkuru', { day: f => f.my.today })],
  controls: totalControls,
  tabs: [
    tab('m_ekkazanckalemleri', 'Per2001EkKazancKalemleri'),
    tab('m_kesintikalemleri', 'Per2001KesintiKalemleri'),
    tab('m_yardimkalemleri', 'Per2001YardimKalemleri'),
  ],
  checks,
  async after(_, f) {
    // Who corrects an older one goes on where he was.
    if (f.mode === 'New' || f.copy) entered = { login: data.loginSerial, month: f.v.duzenlemetarihi };
    f.opener.onSaved?.(f.v.duzenlemetarihi);
    return undefined;
  },
  send(body, f) {
    // The server tells the first line of a copy's source from the others.
    const ofSource = (line: Values, i: number) =>
      hasKey(line._key) ? { ...line, anaadres: i ? '0' : '1' } : line;
    return {
      ...body,
      ...(f.copy && Object.fromEntries(TAGS.map(tag => [tag, body[tag].map(ofSource)]))),
      ...totals(f),
      __from: 'data',
    };
  },
});

const secret = (f: Form): Looks => secretAmounts(f, CARDS, ['tutar']);
/** A line may be incomplete: the timesheet's own fields are checked when it is saved. */
const line = (tag: Tag, code: string, { rules = [], ...more }: Partial<LineDef> = {}) =>
  defineLineForm({
    code,
    checks: [],
    look: secret,
    whole: ['tutar netbrut'],
    rules: [kindFollows(KINDS[tag].card), ...rules],
    ...more,
  });

/** Whoever changes the time and doesn't see what was paid for it leaves the pay to those who do, as in a new line. */
const paidByTime: Rule = {
  on: TIME,
  run(f, io) {
    if (!('tutar' in secret(f))) return undefined;
    const isAsRead = TIME.every(name => amount(f.v[name]).eq(amount(f.record[name])));
    if (!isAsRead && !amount(f.record.tutar).eq(0))
      io.say('Tutar boşaltıldı: ücretleri gören biri yeniden girmeli.', 'Warning');
    return { set: { tutar: isAsRead ? f.record.tutar : null } };
  },
};

export const Per2001EkKazancKalemleri = line('m_ekkazanckalemleri', 'Per2001EkKazancKalemleri', {
  whole: ['gun saat tutar netbrut'],
  rules: [paidByTime],
});
export const Per2001KesintiKalemleri = line('m_kesintikalemleri', 'Per2001KesintiKalemleri', {
  send: (body, f) => (f.mode === 'New' ? { ...body, brutucretkesintisi: 'H' } : body),
});
export const Per2001YardimKalemleri = line('m_yardimkalemleri', 'Per2001YardimKalemleri');
