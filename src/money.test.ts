/**
 * Money and currencies typed in any order, while rates, customers and accounts come late or not at all. Nobody can list all
 * the orders that values which follow from one another can come in; so they are drawn, and what is stored is judged by what
 * always holds.
 */

import { parseStored, toJson } from '@/core/json';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { Big, toBigOrZero } from '@/core/numbers';
import type { DraftState } from '@/framework/drafts/draft';
import { createFormDraft, type FormDraft, restoreFormDraft } from '@/framework/form/formDraft';
import type { FormModel } from '@/framework/form/formModel';
import { editLine } from '@/framework/form/formSteps';
import type { SavedRecord } from '@/framework/form/loadedForm';
import { OpenForm } from '@/framework/form/openForm';
import { OpenLine } from '@/framework/form/openLine';
import { createTestServices } from '@/framework/form/testing';
import type { FormBase, FormDefinition, LineFormDefinition, Values } from '@/framework/form/types';
import { toLookupResult } from '@/ui/lookup/lookup';
import { createDemoCompany, createRandom, type Random } from '../demo-server/testing.ts';
import { VoucherForm, VoucherLineForm } from './accounting/vouchers/voucherForm';
import { AccountSlipForm, AccountSlipLineForm } from './accounts/slips/accountSlipForm';
import { BankSlipForm, BankSlipLineForm } from './bank/slips/bankSlipForm';
import { ExchangeForm } from './cash/exchange/exchangeForm';
import { CashSlipForm } from './cash/slips/cashSlipForm';
import { computeFromNet } from './cash/slips/expenseAmounts';
import { ChequeSlipForm, ChequeSlipLineForm } from './cheques/chequeSlipForm';

const [LIRA, DOLLAR, EURO] = ['9223365439785136625', '1835', '1837'];
const CURRENCIES = [LIRA, DOLLAR, EURO];
/** The first is today. */
const DAYS = ['2026-03-01', '2026-02-02', '2026-01-05'];

const demo = createDemoCompany();
const rows = (table: string): Values[] => demo.fetchResult(`${table}_listele`, { limit: 20 });
const customers = rows('scf_carikart').slice(1, 9);
customers.push({ ...customers[0], _key_sis_doviz: EURO });
const boxes = rows('scf_kasakart');
const accounts = rows('bcs_bankahesabi');
const ledger = rows('muh_hesapkarti').filter(({ anahesap }) => anahesap === 'H');

/** Returns a currency's rate in lira, which is another one on each day. */
const rateOn = (currency: unknown, day: unknown): string => {
  const key = String(keyOf(currency));
  if (key === LIRA) return '1';
  return new Big(key === DOLLAR ? '41.2498' : '48.1037').minus(DAYS.indexOf(String(day))).toFixed();
};

/** Runs for each kind of record. More of them find more; each takes a few milliseconds. */
const RUNS = 150;

const tick = () => new Promise(setImmediate);
const AMOUNTS = ['100', '250.5', '6400', '155.15', '1234.56', '77.07'];
const CHOICES: Record<string, readonly unknown[]> = {
  _key_scf_carikart: customers,
  _key_scf_cari: customers,
  _key_kodu: customers,
  _key_scf_kasa: boxes,
  _key_muh_hesapkarti: ledger,
  _key_bcs_bankahesabi: accounts,
  _key_sis_doviz: CURRENCIES,
  _key_sis_doviz2: CURRENCIES,
  tarih: DAYS,
  bordrotarihi: DAYS,
  kdvoran: ['1', '10', '20'],
  stopajorani: ['0', '10', '20'],
  ovtutari: ['0', '5.5', '40'],
  kdvdurum: ['H', 'E'],
  tevkifatorani: ['', '2/10', '5/10'],
};

/**
 * Something that the user has entered. Entries are in order; a typed code counts from when it was typed, not from when
 * its record was found.
 */
interface Entry {
  form: FormModel;
  name: string;
  value: any;
  /** The form's currency at that time. */
  beside: string;
}

interface Kind {
  def: FormDefinition;
  parameters: Values;
  /** What the list's row says of a stored record, which is opened once more to be changed. */
  kept?: Values;
  /** Fields that are typed into: of the record, and of its line. */
  head: string;
  line?: [tag: string, def: LineFormDefinition, fields: string];
  /** Values that must be there before the record can be saved. They are entered if they are still missing then. */
  rest?: Values;
  /** Returns faults of a stored record, for kinds without `money`. */
  holds?(run: Run): string[];
  money?: {
    own: string;
    /** The fields with the same amount in the currency of the customer's account, and in lira. */
    theirs?: string;
    local?: string;
    customer: string;
    account?: string;
    /** A chosen account's currency replaces one that was chosen before. */
    leads?: true;
    day: string;
    rate?: string;
  };
}

/** Returns the same form with its linked fields in the opposite order, which must make no difference. */
const turned = <S extends FormBase>(sheet: S): S => ({
  ...sheet,
  linkedFields: sheet.linkedFields?.toReversed().map(tie => ({ ...tie, fields: tie.fields.toReversed() })),
});

let serial = 0;
/** Returns a document number that no other record has. */
const number = () => `M${++serial}`;

/** Enters a record, or changes the stored one with this key, in a random order. Returns what was entered and stored. */
async function work(
  { def: usual, parameters, head, line, rest = {}, kept = {}, money }: Kind,
  { chance, pick }: Random,
  key?: unknown,
  entries: Entry[] = [],
) {
  const turn = chance(0.5) ? turned : <S>(sheet: S) => sheet;
  const def = turn(usual);
  const told: string[] = [];
  let waiting: { what: string; go(isLost: boolean): void }[] = [];
  const slow = (what: string) =>
    new Promise<boolean>(go => {
      waiting.push({ what, go });
    });
  const app = createTestServices({
    server: demo.callServer,
    parameters: { 'scf.satiselemani.islem.sec': 'E' },
    defaults: { currency: LIRA, today: DAYS[0] },
  });
  const { callServer, askUser } = app;
  app.askUser = (title, ...more) => {
    // Whoever takes the day's rates again gives up those that he has typed.
    if (money && /Kur/.test(title))
      entries.push({ form, name: money.day, value: form.values[money.day], beside: '' });
    return askUser(title, ...more);
  };
  app.callServer = async (method, args, options) => {
    const isLost = method === 'scf_satiselemani_getir' && (await slow(method));
    return isLost ? { state: 'unknown' } : callServer(method, args, options);
  };
  app.fetchRate = async (currency, day) =>
    (await slow(`rate ${keyOf(currency)} ${day}`)) ? undefined : rateOn(currency, day);

  async function arrives() {
    if (!waiting.length) return;
    const one = pick(waiting);
    waiting = waiting.filter(other => other !== one);
    const isLost = chance(0.1);
    told.push(`${isLost ? 'lost' : 'comes'}: ${one.what}`);
    one.go(isLost);
    await tick();
  }
  const some = async () => {
    while (chance(0.4)) await arrives();
  };
  async function until<T>(end: Promise<T>): Promise<T> {
    let isOver = false;
    void end.finally(() => {
      isOver = true;
    });
    // Answers come between two things that the app does, not in the midst of one.
    for (await tick(); !isOver; await tick()) await arrives();
    return end;
  }

  const looks: ((form: FormModel) => void)[] = [];
  const isOpen = (form: FormModel, name: string) =>
    name in form.values &&
    !form.neverShownNames.includes(name) &&
    !form.observableField(name).get().field.readonly;

  async function enter(form: FormModel, name: string, value: any) {
    if (!isOpen(form, name)) return;
    entries.push({ form, name, value, beside: String(keyOf(form.values._key_sis_doviz)) });
    const row = value && typeof value === 'object' ? (value as Values) : undefined;
    told.push(
      `${form.parentForm ? 'line ' : ''}${name} = ${row ? `${row._key} in ${row._key_sis_doviz}` : value}`,
    );
    if (name in CHOICES && !row) {
      form.setAsUser(name, value);
      return tick();
    }
    if (!row) {
      form.setWhileTyping(name, value);
      await some();
      form.leaveField(name);
      return tick();
    }
    const { field } = form.observableField(name).get();
    const record = toLookupResult(row, { ...field, targetresultkey: field.targetresultkey! } as any);
    const text = `${entries.length}`;
    // A search without an answer is repeated until the record is found.
    const look = (form: FormModel): void =>
      void slow(`found ${name} ${row._key}`).then(isLost => {
        if (isLost) return look(form);
        if (form.pendingLookup(name)?.text !== text) return;
        form.setWhileTyping(name, record);
        form.leaveField(name, row);
      });
    form.setPendingLookup(name, { text, over: undefined });
    looks.push(look);
    look(form);
    if (chance(0.5)) await some();
  }
  const any = (form: FormModel, fields: string) => {
    const name = pick(fields.split(' '));
    return enter(form, name, pick(CHOICES[name] ?? (/kur/.test(name) ? ['40', '42.5'] : AMOUNTS)));
  };
  /** Enters those of the needed values that are still missing. */
  async function complete(form: FormModel, needed: Values) {
    for (const [name, value] of Object.entries(needed)) {
      const there = name.startsWith('_key')
        ? hasKey(keyOf(form.values[name]))
        : !toBigOrZero(form.values[name]).eq(0);
      if (!there && !form.pendingLookup(name))
        await enter(form, name, typeof value === 'function' ? value() : value);
    }
  }
  /** Saves, and types what is still missing. */
  async function finish(form: FormModel, save: () => Promise<void>, isDone: () => boolean, needed: Values) {
    for (let i = 0; i < 6 && !isDone(); i++) {
      await until(form.waitForRules());
      while (waiting.some(one => one.what.startsWith('found'))) await arrives();
      await complete(form, needed);
      for (const { fieldname } of form.missingFields()) {
        const name = fieldname.split('.').at(-1)!;
        if (name === 'fisno') await enter(form, name, number());
        if (/kur/.test(name)) await enter(form, name, '43');
        else if (/tuta|borc|alacak/.test(name)) await enter(form, name, '77');
      }
      await until(save());
    }
  }

  let closed: SavedRecord | undefined;
  const before: Values | undefined = key && demo.fetchResult(`${def.api}_getir`, { key });
  const known = entries.length;
  const props = { mod: key ? 'Modify' : 'New', data: { _key: key, ...kept }, parameters } as const;
  async function start() {
    const open = new OpenForm(def, props, app, answer => {
      closed = answer;
    });
    void open.load();
    while (!open.form) await tick();
    return { open, form: open.form };
  }
  let { open, form } = await start();
  /**
   * Closes the app, which loses all answers that are on their way, and goes on with the draft that the device has kept.
   */
  async function restart() {
    const left = parseStored<DraftState<FormDraft>>(toJson(createFormDraft(form)))!;
    waiting = [];
    told.push('-- closed, and opened again');
    ({ open, form } = await start());
    await until(form.waitForRules());
    await restoreFormDraft(form, left);
    for (const look of looks) look(form);
    await tick();
  }
  for (let i = 0; i < 6; i++) {
    await any(form, head);
    await some();
  }
  if (chance(0.3)) await restart();
  if (line) {
    const [tag, lineDef, fields] = line;
    app.openScreen = (_, opening: any) =>
      new Promise(done => {
        let isDone = false;
        const opened = new OpenLine(turn(lineDef), opening, app, answer => {
          isDone = true;
          done(answer);
        });
        void (async () => {
          for (let i = 0; i < 6; i++) {
            await any(opened.form, fields);
            await some();
          }
          await finish(
            opened.form,
            () => opened.saveAndClose(),
            () => isDone,
            rest,
          );
          if (!isDone) {
            told.push(`not accepted: ${opened.problem.get()}`);
            done(undefined);
          }
        })();
      });
    await editLine(app, form, tag, form.lineList(tag).list[0]?.id);
    for (let i = 0; i < 2; i++) await any(form, head);
    if (chance(0.5) && form.lines(tag).length) await editLine(app, form, tag, form.lineList(tag).list[0]!.id);
  }
  if (chance(0.3)) await restart();
  const store = () =>
    finish(
      form,
      () => open.save(),
      () => !!closed,
      rest,
    );
  await store();
  // An amount that is missing in the line is entered there.
  if (!closed && line && /tutar/.test(open.problem.get())) {
    await editLine(app, form, line[0], form.lineList(line[0]).list[0]!.id);
    await store();
  }
  const stored = closed && demo.fetchResult(`${def.api}_getir`, { key: closed.key ?? key });
  return {
    before,
    own: entries.slice(known),
    mode: form.mode,
    stored,
    entries,
    told,
    problem: open.problem.get(),
    key: closed?.key ?? key,
  };
}

type Run = Awaited<ReturnType<typeof work>>;

/**
 * Returns faults of an exchange of money: both sides must be worth the same, each in its own currency, whatever was
 * typed.
 */
function exchanged({ stored: record, entries }: Run): string[] {
  const faults: string[] = [];
  const sides = ['', '2'].map(end => {
    const currency =
      entries.findLast(({ name }) => name === `_key_sis_doviz${end}`)?.value ??
      keyOf(record[`_key_sis_doviz${end}`]);
    const [value, rate] = [`tutari${end}`, `dovizkuru${end}`].map(name => toBigOrZero(record[name])) as [
      Big,
      Big,
    ];
    if (!sameKey(keyOf(record[`_key_sis_doviz${end}`]), currency)) faults.push(`currency${end} ${currency}`);
    if (sameKey(currency, LIRA) && !rate.eq(1)) faults.push(`lira at ${rate}`);
    if (!value.gt(0)) faults.push(`no amount${end}`);
    return { worth: value.times(rate), rate };
  }) as [{ worth: Big; rate: Big }, { worth: Big; rate: Big }];
  const [one, two] = sides;
  const rounding = (one.rate.gt(two.rate) ? one : two).rate.times('0.0051');
  if (one.worth.minus(two.worth).abs().gt(rounding)) faults.push(`${one.worth} for ${two.worth}`);
  const last = entries.at(-1)!;
  if (/^(tutari|dovizkuru)/.test(last.name) && !toBigOrZero(record[last.name]).eq(last.value))
    faults.push(`${last.name} was typed last: ${last.value}`);
  return faults;
}

/**
 * Returns faults of an expense. It must add up, and what was typed last must stay: the net amount or what was paid. A
 * stored expense keeps what was paid when its VAT is corrected, and its net amount when another tax is.
 */
function spent({ stored, before, own }: Run): string[] {
  const faults: string[] = [];
  const { alacak } = computeFromNet(stored, 2);
  // A paid amount can't always be split into whole kuruş.
  if (toBigOrZero(alacak).minus(toBigOrZero(stored.alacak)).abs().gt('0.03'))
    faults.push(`${stored.alacak} was paid for ${alacak}`);
  const last = own.findLast(({ name }) => ['matrah', 'alacak'].includes(name));
  const taxes = own.filter(({ name }) => /^(kdv|stopaj|ov|tevkifat)/.test(name));
  const isVat = taxes.map(({ name }) => name === 'kdvoran');
  const kept = isVat.every(is => is) && isVat.length ? 'alacak' : 'matrah';
  const [name, value] = last ? [last.name, last.value] : [kept, before![kept]];
  const isMixed = !last && kept === 'matrah' && isVat.includes(true);
  if (!isMixed && !toBigOrZero(stored[name]).eq(toBigOrZero(value)))
    faults.push(`${name} ${stored[name]} isn’t ${value}`);
  return faults;
}

/**
 * Returns faults of money that is paid into a bank account. Its currency must be the account's, or one that the user
 * has chosen, which stays when the account is corrected. It must never be that of the cash box.
 */
function paidIn({ stored, before, entries }: Run): string[] {
  const last = (...names: string[]) => entries.findLast(({ name }) => names.includes(name))?.value;
  const from = last('_key_bcs_bankahesabi', '_key_sis_doviz');
  const chosen = last('_key_sis_doviz') ?? keyOf(before?._key_sis_doviz);
  const currencies = from._key_sis_doviz ? [from._key_sis_doviz, chosen] : [from];
  return [
    ...(currencies.some(one => sameKey(keyOf(stored._key_sis_doviz), one)) ? [] : [`currency ${currencies}`]),
    ...(toBigOrZero(stored.alacak).eq(last('alacak')) ? [] : [`alacak ${last('alacak')}`]),
  ];
}

/** Returns faults of a stored record: what must hold in whichever order things were entered. */
function judge(run: Run, kind: Kind): string[] {
  const { stored: record, entries, told, mode } = run;
  const faults: string[] = [];
  const must = (holds: boolean, what: string) => void (holds || faults.push(what));
  const { money, holds } = kind;
  if (!money) return holds!(run);
  const { own, theirs, local, customer, account, day } = money;
  const [tag] = kind.line ?? [];
  const stored: Values = tag ? record[tag][0] : record;
  const all = entries.filter(({ form }) => !tag || form.parentForm);
  const last = (...names: string[]) => all.findLast(({ name }) => names.includes(name));
  const is = (name: string, value: unknown) => toBigOrZero(stored[name]).eq(toBigOrZero(value));
  const rate = money.rate ?? 'dovizkuru';

  const date = entries.findLast(({ name }) => name === day)?.value ?? DAYS[0];
  must(String(record[day]).startsWith(date), `${day} ${date}`);

  // The record must be for the customer who was chosen last, with the currency of his account.
  const whose = entries.findLast(({ name }) => name === customer)?.value;
  const whom = customer === '_key_kodu' ? record : stored;
  must(sameKey(keyOf(whom[customer]), whose._key), `${customer} ${whose._key}`);
  if (theirs)
    must(sameKey(keyOf(stored._key_sis_doviz_cari), whose._key_sis_doviz), 'currency of the account');

  // A chosen currency wins over that of a cash box. A bank account wins over both where `leads` says so.
  const chosen = last('_key_sis_doviz', ...(account && money.leads ? [account] : []));
  const from = chosen ?? (account ? last(account) : undefined);
  const isNew = mode === 'New';
  const currency = isNew
    ? (from?.value?._key_sis_doviz ?? from?.value ?? LIRA)
    : keyOf(stored._key_sis_doviz);
  must(sameKey(keyOf(stored._key_sis_doviz), currency), `currency ${currency}`);

  const typedRates = all.filter(({ name, beside }) => name === rate && sameKey(beside, currency));
  // If the new day's rates didn't come, lines keep those of another day.
  const daily = (key: unknown) =>
    (tag && told.some(one => /^lost: rate/.test(one) && one.endsWith(date)) ? DAYS : [date]).map(day =>
      rateOn(key, day),
    );
  const rates = [...daily(currency), ...typedRates.map(({ value }) => value)];
  const isTyped = (name?: string) => !!name && all.some(one => one.name === name && is(name, one.value));
  // In vouchers the rate follows from the two amounts if both are typed.
  const lira = theirs ? undefined : local;
  const isAgreed = isTyped(lira) && !rates.some(one => is(rate, one));
  must(
    rates.some(one => is(rate, one)) || (isAgreed && (isTyped(own) || !isNew)),
    `${rate} ${stored[rate]} is none of ${rates}`,
  );
  const counted = last(own, '_key_sis_doviz', customer, account ?? '');
  if (lira && counted?.name === own && !sameKey(currency, LIRA))
    must(is(own, counted.value), `${own} was counted: ${counted.value}`);
  const latest = last(rate, '_key_sis_doviz', customer, account ?? '', ...(isAgreed ? [lira!] : []));
  if (
    latest?.name === rate &&
    sameKey(latest.beside, currency) &&
    entries.findLast(({ name }) => [day, rate].includes(name)) === latest
  )
    must(is(rate, latest.value), `${rate} was typed last: ${latest.value}`);

  const worth = toBigOrZero(stored[own]).times(toBigOrZero(stored[rate]));
  const near = (a: Big, b: Big, by: Big | number) => a.minus(b).abs().lte(new Big(by).times('0.0051'));
  const given = last(own, ...[theirs, local].filter(name => name !== undefined));
  must(!isNew || isTyped(own) || isTyped(theirs) || isTyped(local), 'no amount is as it was typed');
  const since = all.slice(all.indexOf(given!));
  // Lira are computed again from a newer rate if the foreign amount was typed, too.
  const followed =
    lira && given?.name === lira && (isTyped(own) || !isNew) && entries.slice(entries.indexOf(given!));
  if (
    !since.some(({ name }) => name.startsWith('_key')) &&
    !(followed || []).some(({ name }) => [rate, day].includes(name)) &&
    (!customer.endsWith('kodu') || entries.at(-1) === given)
  )
    must(is(given!.name, given!.value), `${given!.name} was typed last: ${given!.value}`);
  if (local)
    must(
      // Computed lira have three decimals on their way, but some records store only two.
      near(toBigOrZero(stored[local]), worth, isTyped(local) ? toBigOrZero(stored[rate]).times(2) : 1),
      `${local} isn’t ${worth}`,
    );
  if (theirs) {
    const value = toBigOrZero(stored[theirs]);
    const total = local ? toBigOrZero(stored[local]) : worth;
    const isWorth = (at: string) => near(value.times(at), total, new Big(at));
    if (sameKey(whose._key_sis_doviz, currency)) must(is(theirs, stored[own]), 'both sides are one');
    else if (!isTyped(theirs))
      must(daily(whose._key_sis_doviz).some(isWorth), `${theirs} isn’t worth ${total}`);
  }
  return faults;
}

const customer = customers[0];
const kinds: Record<string, Kind> = {
  'a currency exchange': {
    def: ExchangeForm.def,
    parameters: {},
    kept: {},
    head: 'tarih _key_sis_doviz _key_sis_doviz2 tutari tutari2 dovizkuru dovizkuru2',
    rest: { _key_scf_kasa: boxes[0], _key_scf_carikart: customer, tutari: '88' },
    holds: exchanged,
  },
  'an expense': {
    def: CashSlipForm.def,
    parameters: { fisTuru: 'HZMT' },
    kept: {},
    head: 'matrah alacak kdvoran stopajorani ovtutari kdvdurum tevkifatorani tarih _key_sis_doviz dovizkuru',
    rest: {
      _key_scf_kasa: boxes[0],
      _key_scf_hizmetkart: rows('scf_hizmetkart')[0],
      kdvoran: '20',
      matrah: '88',
    },
    holds: spent,
  },
  'money for the bank': {
    def: CashSlipForm.def,
    parameters: { fisTuru: 'YAT' },
    kept: {},
    head: '_key_scf_kasa _key_bcs_bankahesabi _key_sis_doviz alacak tarih',
    rest: { _key_scf_kasa: boxes[0], _key_bcs_bankahesabi: accounts[0], alacak: '88' },
    holds: paidIn,
  },
  'a cash slip': {
    def: CashSlipForm.def,
    parameters: { fisTuru: 'TAH' },
    kept: {},
    head: '_key_scf_kasa _key_scf_carikart _key_sis_doviz borc borc_cari dovizkuru tarih',
    rest: { _key_scf_kasa: boxes[0], _key_scf_carikart: customer, borc: '88' },
    money: {
      own: 'borc',
      theirs: 'borc_cari',
      customer: '_key_scf_carikart',
      account: '_key_scf_kasa',
      day: 'tarih',
    },
  },
  'a transfer': {
    def: BankSlipForm.def,
    parameters: { fisTur: 'GEHVL' },
    kept: { _key_bcs_cs_bordro: 0 },
    head: 'tarih',
    line: [
      'm_kalemler',
      BankSlipLineForm.line,
      '_key_bcs_bankahesabi _key_scf_cari borc borc_cari dovizkuru',
    ],
    rest: { _key_bcs_bankahesabi: accounts[0], _key_scf_cari: customer, borc: '88' },
    money: {
      own: 'borc',
      theirs: 'borc_cari',
      customer: '_key_scf_cari',
      account: '_key_bcs_bankahesabi',
      leads: true,
      day: 'tarih',
    },
  },
  'a cheque': {
    def: ChequeSlipForm.def,
    parameters: { turu: 'CG', kalemturu: 'CEK_MST' },
    head: '_key_kodu bordrotarihi',
    line: [
      'm_ceksenet',
      ChequeSlipLineForm.line,
      '_key_sis_doviz tutar toplamtutar tutar_cari dovizkuru_iliski',
    ],
    rest: { _key_kodu: customer, tutar: '88', serino: number, vade: '2026-09-01', borclu: 'X' },
    money: {
      own: 'tutar',
      theirs: 'tutar_cari',
      local: 'toplamtutar',
      customer: '_key_kodu',
      day: 'bordrotarihi',
      rate: 'dovizkuru_iliski',
    },
  },
  'an own cheque': {
    def: ChequeSlipForm.def,
    parameters: { turu: 'CC_CH', kalemturu: 'CEK_KND' },
    head: '_key_kodu bordrotarihi',
    line: [
      'm_ceksenet',
      ChequeSlipLineForm.line,
      '_key_bcs_bankahesabi tutar toplamtutar tutar_cari dovizkuru_iliski',
    ],
    rest: {
      _key_kodu: customer,
      _key_bcs_bankahesabi: accounts[0],
      tutar: '88',
      serino: number,
      vade: '2026-09-01',
    },
    money: {
      own: 'tutar',
      theirs: 'tutar_cari',
      local: 'toplamtutar',
      customer: '_key_kodu',
      account: '_key_bcs_bankahesabi',
      leads: true,
      day: 'bordrotarihi',
      rate: 'dovizkuru_iliski',
    },
  },
  'an accounting voucher': {
    def: VoucherForm.def,
    parameters: { fisTurNoSend: '4' },
    kept: {},
    head: 'tarih',
    line: ['m_kalemler', VoucherLineForm.line, '_key_muh_hesapkarti _key_sis_doviz borc yerelborc dovizkuru'],
    rest: { _key_muh_hesapkarti: ledger[0], borc: '88' },
    money: {
      own: 'borc',
      local: 'yerelborc',
      customer: '_key_muh_hesapkarti',
      account: '_key_muh_hesapkarti',
      day: 'tarih',
    },
  },
  'a slip of customers': {
    def: AccountSlipForm.def,
    parameters: { fisTur: 'NT' },
    kept: {},
    head: 'tarih',
    line: [
      'm_kalemler',
      AccountSlipLineForm.line,
      '_key_scf_carikart _key_sis_doviz alacak yerelalacak dovizkuru',
    ],
    rest: { _key_scf_carikart: customer, alacak: '88' },
    money: {
      own: 'alacak',
      local: 'yerelalacak',
      customer: '_key_scf_carikart',
      account: '_key_scf_carikart',
      leads: true,
      day: 'tarih',
    },
  },
};

const plain = (value: unknown) =>
  JSON.stringify(value, (_, one) => (typeof one === 'bigint' ? String(one) : one));

test.each(Object.keys(kinds))('%s', async name => {
  const kind = kinds[name]!;
  const faults: string[] = [];
  for (let seed = 1; seed <= RUNS; seed++) {
    const die = createRandom(seed);
    let done = await work(kind, die);
    const check = () => {
      const found = done.stored ? judge(done, kind) : [`not stored: ${done.problem}`];
      if (found.length)
        faults.push([`#${seed} ${found.join('; ')}`, ...done.told, plain(done.stored)].join('\n  '));
      return !found.length;
    };
    if (!check() || !kind.kept) continue;
    const { told } = done;
    done = await work(kind, die, done.key, done.entries);
    done.told = [...told, '--- again', ...done.told];
    check();
  }
  expect(faults[0]).toBeUndefined();
});
