import { keyText, sameKey } from '@/core/keys';
import { amount, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { Outcome } from '@/core/webservice';
import { type Call, reasonOf, resultOf } from '@/core/webservice';
import { defineForm, defineLineForm } from '@/framework/form/define';
import { done } from '@/framework/form/open';
import { atRate, rateOf, SLIP_RATE } from '@/framework/form/rates';
import { field, isSame, page } from '@/framework/form/template';
import type { Api, Form, Patch, Stop, Values, Write } from '@/framework/form/types';
import type { Io } from '@/framework/io';
import { design } from '@/framework/rows/design';
import { currencyLooks, workingDay } from '../folio/money';
import {
  type Balances,
  balances,
  balancesOf,
  currencyKey,
  grown,
  isClosed,
  movementsOf,
  openExtra,
  PAYMENTS,
  plans,
  remaining,
} from './checkOut';
import { question } from './moves';
import { Open, Statement } from './Statement';

const refused = (text: string): Outcome => ({ state: 'refused', reply: { code: 202 }, reasons: [text] });
const LEFT = 'Bu konaklama için check-out daha önce yapılmış.';
const UNREAD = 'Bakiyeler okunamadı. Tekrar deneyin.';
const NEWS = 'Bu odanın hesabı az önce değişti. Yeni bakiyeyi kontrol edip tekrar deneyin.';

const BEGUN =
  'Kapatılan bakiyeler check-out yapılana kadar kasaya işlenmez. Girdikleriniz bu cihazda duruyor.';

const summary = (send: Call, _key: unknown, odemeturu: string) =>
  send('ote_rezervasyonkarti_bakiye_ozet', { params: { tableWhere: [], _key, odemeturu } });

const missingOf = (answers: readonly Outcome[]) => answers.find(answer => answer.state !== 'done');

async function readBalances(key: unknown, send: Call): Promise<Outcome> {
  const answers = await Promise.all([
    summary(send, key, 'E'),
    send('ote_rezervasyonkarti_bakiye_ozet', {
      filters: [{ field: '_key', operator: '=', value: key }],
      params: { __acentaekstrabakiyetoplami: 'true' },
    }),
    summary(send, key, 'A'),
  ]);
  const missing = missingOf(answers);
  if (missing) return missing;
  const [extras, totals, agency] = answers.map(resultOf);
  const owed = balancesOf(extras, totals, agency);
  return owed ? done(owed) : refused(UNREAD);
}

/** Stays whose check-out went out since they were opened, and nobody said no: if the guest has left, it was that one. */
const sent = new Set<string>();

/** The stay with all that it owes. What can't be read keeps the guest here: the form then offers another try. */
async function readStay(key: unknown, send: Call): Promise<Outcome> {
  const answers = await Promise.all([
    send('ote_rezervasyonkarti_getir', { key }),
    send('scf_odeme_plani_listele', { filters: '', sorts: '', params: '', limit: 500, offset: 0 }),
    readBalances(key, send),
  ]);
  const missing = missingOf(answers);
  if (missing) return missing;
  const [stay, offered, owed] = answers.map(resultOf) as Values[];
  if (!stay) return refused(UNREAD);
  if (stay.durum === 'A') return refused(LEFT);
  sent.delete(keyText(key));
  return done({
    _key: key,
    rezno: stay.rezno,
    odano: stay._key_ote_oda?.odano ?? '',
    misafir: (stay.m_misafirler ?? []).map((one: Values) => `${one.adi} ${one.soyadi}`).join(', '),
    coutnotu: stay.coutnotu,
    balances: owed,
    plans: offered,
  });
}

async function hasLeft(key: unknown, send: Call): Promise<boolean | undefined> {
  const stay: Values | undefined = resultOf(
    await send('ote_rezervasyonkarti_getir', { key }, { silent: true }),
  );
  return stay && stay.durum === 'A';
}

const movesOf = (f: Form): Values[] =>
  movementsOf(f.lines(PAYMENTS), balances(f), { agencyRate: f.v.$rate, closed: isClosed(f) });

/** A guest leaves once: the stay itself says whether it is closed, before each try and after one that failed. */
const checkOut: Write = async (_, form, send) => {
  const key = form.record._key;
  const before = await send('ote_rezervasyonkarti_getir', { key });
  if (before.state !== 'done') return { state: 'unknown', unsent: true };
  if (before.reply.result?.durum === 'A') return refused(LEFT);
  sent.add(keyText(key));
  const kart = { _key: key, __hareketler: movesOf(form) };
  const answer = await send('ote_cout_yap', { kart }, { repeats: true });
  // A browser may send a lost call once more: then that one is refused, and the guest has left all the same.
  if (answer.state === 'refused' && (await hasLeft(key, send)) === false) sent.delete(keyText(key));
  return answer;
};

const findLeft: Api['find'] = async ({ key }, send) => {
  const left = await hasLeft(key, send);
  return left === undefined ? undefined : { own: left && sent.has(keyText(key)) ? [{ _key: key }] : [] };
};

/** Closes one balance. When the answer is lost, or the server has nothing left to close, the balance itself tells. */
async function close(f: Form, io: Io, odemeturu: 'E' | 'A'): Promise<boolean> {
  const _key = f.record._key;
  const closed = await io.call('ote_bakiye_kapat', { kart: { odemeturu, _key, tableWhere: [] } });
  if (closed.state === 'done') return true;
  const params = { tableWhere: [], _key, odemeturu };
  const rows: Values[] | undefined = resultOf(await io.call('ote_rezervasyonkarti_bakiye_ozet', { params }));
  return Array.isArray(rows) && rows.every(row => amount(row.alt_borc).eq(amount(row.alt_alacak)));
}

/** What the room owes now, where that is news: then nothing counts as closed any longer. */
async function newest(f: Form, io: Io): Promise<Values | undefined> {
  const answer = await readBalances(f.record._key, io.call);
  if (answer.state !== 'done') return { $news: reasonOf(answer) };
  const $read: Balances = answer.reply.result;
  // Nothing was heard since the balances were closed: what is read now is what that left.
  const before: Balances = f.v.$read === null ? $read : (f.v.$read ?? f.record.balances);
  if (isSame($read, before)) return f.v.$news || f.v.$read === null ? { $read, $news: '' } : undefined;
  // The agency may owe in another currency now.
  const more = { $E: false, $A: false, $rate: null, $news: NEWS };
  return { $read, $balances: grown(balances(f), before, $read), ...more };
}

async function closing(f: Form, io: Io): Promise<Patch> {
  // What was closed by the try before isn't closed again.
  const $E = f.v.$E || (await close(f, io, 'E'));
  const $A = f.v.$A || (await close(f, io, 'A'));
  if ($E && $A) io.say('Ekstra ve acente bakiye kapatma işlemi başarılı', 'Success');
  else io.say('Başarısız');
  // The guest sees at once that it is done; only what comes later is compared with what this left.
  const left = readBalances(f.record._key, io.call);
  const later = left.then(read => ({ set: { $read: read.state === 'done' ? read.reply.result : null } }));
  return { set: { $E, $A }, later };
}

function mayLeave(f: Form): Stop {
  if (f.par('ote.cout.alacakbakiyeuyari') === 'E' && remaining(f).gt(0))
    return 'Kalan bakiye 0 olmadan cout yapamazsınız!';
  const { agency } = balances(f);
  if (!amount(agency.amount).eq(0) && !amount(f.v.$rate).gt(0))
    return `Acente bakiyesinin döviz kuru (${agency.name}) okunamadı. Tekrar deneyin.`;
}

/** As it is counted or charged at the desk, and in lira. */
function sumOf({ _key_sis_doviz, tutar, yereltutar }: Values): string {
  const name = textOf(currencyChoices(), _key_sis_doviz);
  const lira = `${showNumber(yereltutar, 2)} TL`;
  return !name || name === 'TL' ? lira : `${showNumber(tutar, 2)} ${name} (${lira})`;
}

/** The last look at what is going to be booked. */
async function agreed(f: Form, io: Io): Promise<Stop> {
  const moves = movesOf(f).filter(move => !amount(move.yereltutar).eq(0));
  const text = [
    question({ ...f.record, misafiradisoyadi: f.record.misafir }, 'K', 'A'),
    '',
    ...moves.map(move => `${move.aciklama || 'Ödeme'}: ${sumOf(move)}`),
    ...(remaining(f).gt(0) ? [`Kalan bakiye: ${showNumber(remaining(f).toFixed(), 2)} TL`] : []),
  ].join('\n');
  return (await io.ask('Aktarılacak!', text, ['Evet', 'Hayır'])) !== 'Evet' || undefined;
}

const paymentCard = design(
  ['"Tutar:"+tutar+doviz black 14 bold left 3', '"Kur:"+dovizkuru dövizkuru black 14 right 2'],
  ['"Toplam (TL):"+yereltutar black 14 left 3', 'odemeplani black 14 right 2'],
  ['aciklama black 14 left 5'],
);

const line = (name: string, title: string, kind: string, more = {}) =>
  field(`ote_cout.${name}`, title, kind, more);

export const Ote1000Cout = defineForm({
  code: 'Ote1000Cout',
  title: 'Check Out',
  list: 'Ote1000',
  template: [
    page('Bakiye', []),
    {
      pagename: 'Ödemeler',
      pagetype: 'Liste',
      tagname: PAYMENTS,
      alanlar: [
        line('tutar', 'Tutar', 'numeric', { mandatory: true, precision: 2 }),
        line('_key_sis_doviz', 'Döviz', 'combo', { mandatory: true }),
        line('dovizkuru', 'Kur', 'numeric', { precision: 4 }),
        line('yereltutar', 'Toplam TL', 'numeric', { mandatory: true, precision: 2 }),
        line('_key_scf_odeme_plani', 'Ödeme Planı', 'combo', { mandatory: true }),
        line('aciklama', 'Açıklama', 'text'),
      ],
    },
  ],
  api: { get: ({ key }, send) => readStay(key, send), add: checkOut, find: findLeft },
  parts: { bar: Open, Bakiye: Statement },
  buttons: [
    {
      key: 'kapat',
      text: 'Bakiyeleri Kapat',
      icon: 'lock',
      when: f => !remaining(f).eq(0),
    },
  ],
  rules: [
    {
      // What the agency owes in its own currency; asked again before the check-out when there was no answer.
      on: ['open', 'press:kur'],
      async run(f, io) {
        const { name } = balances(f).agency;
        if (amount(f.v.$rate).gt(0)) return;
        if (name === 'TL') return { set: { $rate: '1' } };
        const day = await workingDay(f, io);
        return day ? { set: { $rate: await io.rate(currencyKey(name), day) } } : undefined;
      },
    },
    {
      on: 'press:hesap',
      async run(f, io) {
        const set = await newest(f, io);
        return set && { set };
      },
    },
    {
      on: 'press:kapat',
      async run(f, io) {
        const { extra, agency } = balances(f);
        const text = [
          translate._('Ekstra ve acente bakiyesi kapatılacak. Devam edilsin mi?'),
          '',
          `${translate._('Ekstra Bakiye')}: ${showNumber(extra, 2)} TL`,
          `${translate._('Acente Bakiye')}: ${showNumber(agency.amount, 2)} ${agency.name}`,
        ].join('\n');
        if ((await io.ask('Bakiyeleri Kapat', text, ['Tamam', 'Vazgeç'])) !== 'Tamam') return;
        // Nobody agreed to close what came meanwhile.
        const set = await newest(f, io);
        if (set?.$news) {
          io.say(set.$news);
          return { set };
        }
        // The check-out books what is closed here. Once it is, the server doesn't tell any more, and the app may be closed.
        const closed = { $balances: balances(f), $rate: f.v.$rate ?? null, $read: null };
        return { set: closed, later: closing(f, io) };
      },
    },
  ],
  tabs: [{ tag: PAYMENTS, form: 'Ote1000CoutOdeme', card: paymentCard }],
  checks: ['press:hesap', ({ v }) => v.$news, 'press:kur', mayLeave, agreed],
  // Whoever closes the balances takes the money, and only the check-out books it.
  begun: ({ v }) => (v.$E || v.$A || v.$read === null ? BEGUN : undefined),
  question: false,
  saveText: 'Check Out Yap',
  async after(_, f, io) {
    io.say('Checkout işlemi başarılı', 'Success');
    const prints = f.par('ote.cout.konaklamaekstresiyaz');
    const ask = () => io.ask('Uyarı', 'Konaklama Ekstresi yazdırılsın mı ?', ['Tamam', 'Vazgeç']);
    if (prints !== 'yaz' && !(prints === 'sor' && (await ask()) === 'Tamam')) return;
    const { _key, rezno } = f.record;
    await io.open('Rpr2101', {
      screenName: 'rpr2101',
      mod: 'New',
      pageType: 'Normal',
      title: 'Konaklama Ekstresi',
      parameters: { report_code: 'ote1010a', rezno: { _key, rezno } },
    });
  },
});

/** What is owed is owed in lira: until an amount is typed, another currency pays the same. */
const worth = atRate('tutar', 'yereltutar', 'dovizkuru', 'yereltutar');

const planChoices = (f: Form): [string, string][] => {
  const offered: Values[] = Array.isArray(f.up?.record.plans) ? f.up.record.plans : [];
  return offered.length ? offered.map(row => [keyText(row._key), `${row.kodu} (${row.aciklama})`]) : plans;
};

const currencyChoices = () => ['TL', 'USD', 'EUR'].map((name): [string, string] => [currencyKey(name), name]);
const textOf = (choices: [string, string][], key: unknown) => choices.find(([one]) => sameKey(one, key))?.[1];

/** A payment starts as what is still open. */
export const Ote1000CoutOdeme = defineLineForm({
  code: 'Ote1000CoutOdeme',
  title: 'Ödeme',
  remember: ['_key_scf_odeme_plani'],
  first({ up }) {
    const open = up && openExtra(up.lines(PAYMENTS), balances(up).extra);
    const owed = open?.gt(0) ? open.toFixed(2) : undefined;
    return { tutar: owed, yereltutar: owed, _key_sis_doviz: currencyKey('TL'), dovizkuru: '1' };
  },
  look: f => ({
    _key_sis_doviz: { choices: currencyChoices() },
    ...currencyLooks(f),
    _key_scf_odeme_plani: { choices: planChoices(f) },
  }),
  ties: [worth],
  whole: [SLIP_RATE],
  rules: [rateOf('_key_sis_doviz', 'dovizkuru', { day: workingDay })],
  // What is paid is what is shown; for the card, the choices are the company's, not the template's.
  send: (body, f) => ({
    ...body,
    tutar: amount(body.tutar).toFixed(2),
    yereltutar: amount(body.yereltutar).toFixed(2),
    doviz: textOf(currencyChoices(), body._key_sis_doviz),
    odemeplani: textOf(planChoices(f), body._key_scf_odeme_plani),
  }),
  checks: ['must', ({ v }) => (amount(v.tutar).gt(0) ? undefined : 'Tutar sıfırdan büyük olmalıdır.')],
});
