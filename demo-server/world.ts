/** The running ERP: two companies, the logins, the clock and the log. Knows nothing of HTTP. */
import { methods as names } from '../src/core/methods.ts';
import { areasInOrder } from './areas.ts';
import {
  type Ctx,
  createDb,
  createKeys,
  type Db,
  dayText,
  type Login,
  Refusal,
  type Reply,
  type Row,
} from './core.ts';
import { writeJson } from './json.ts';
import { createSessions } from './logins.ts';
import { type Odd, oddly } from './odd.ts';
import { reports } from './reports/reports.ts';
import { manyStocks } from './stock/index.ts';
import { type Call, createFaults, matches, type Settings } from './switches.ts';
import { manyUsers, openBooks } from './system/company.ts';
import { dictionary } from './system/dictionary.ts';
import { parameters } from './system/parameters.ts';
import { addRights, mayCall } from './system/rights.ts';
import { createCore } from './verbs.ts';

/** What others let the company in with stands in no log. */
const SECRETS = ['password', 'ys_kullanicisifre', 'gy_appsecretkey', 'gy_restoransecretkey'];
const withoutSecrets = (sent: any) =>
  sent && typeof sent === 'object' && SECRETS.some(name => name in sent)
    ? Object.fromEntries(Object.entries(sent).map(([k, v]) => [k, SECRETS.includes(k) && v ? '••••' : v]))
    : sent;

function prepare() {
  const areas = areasInOrder();
  for (const area of areas) {
    Object.assign(parameters, area.parameters);
    Object.assign(dictionary, area.texts);
    Object.assign(reports, area.reports);
    if (area.rights) addRights(area.rights);
  }
  return { core: createCore(areas), usualParameters: { ...parameters } };
}
let prepared: ReturnType<typeof prepare> | undefined;
/** The company as it was founded, for the next time. */
let firstDay: { day: string; keys: ReturnType<typeof createKeys>; first: Db['tables'] } | undefined;

export function createWorld() {
  prepared ??= prepare();
  const { core, usualParameters } = prepared;
  const sessions = createSessions();
  const faults = createFaults();
  /** How far its time is ahead of this machine's. */
  let ahead = 0;
  let odd: readonly Odd[] = [];
  let calls: Call[] = [];
  let unknown = new Set<string>();
  const now = () => new Date(Date.now() + ahead);

  let companies: Db[] = [];
  function found() {
    const day = dayText(now());
    const kept = firstDay?.day === day ? structuredClone(firstDay) : undefined;
    const keys = kept?.keys ?? createKeys();
    const first = createDb(1, now, keys, kept?.first);
    if (!kept) {
      core.seed(first);
      // Nothing that was there before anybody came may look as if it had just been entered.
      for (const row of [...first.tables.values()].flat())
        if (String(row._cdate).startsWith(day)) row._cdate = `${first.day(-1)} 18:00:00`;
    }
    // The second company shares users and definitions and has nothing else but two accounts.
    const second = createDb(2, now, keys);
    for (const [name, rows] of first.tables)
      second.tables.set(
        name,
        name.startsWith('sis_') ? rows : name === 'scf_carikart' ? rows.slice(0, 2) : [],
      );
    // Tests found the company all the time.
    if (!kept) firstDay = structuredClone({ day, keys, first: first.tables });
    companies = [first, second];
  }
  found();

  function contextOf(login: Login, args: Row): Ctx {
    login.company = Number(args.firma_kodu) || login.company;
    const db = companies.find(one => one.company === login.company) ?? companies[0]!;
    const ctx: Ctx = {
      db,
      companies,
      forms: core.forms,
      menus: core.menus,
      login,
      user: login.user,
      now,
      today: () => dayText(now()),
      unknown: what => unknown.add(what),
      list: (rows, listArgs) => core.list(db, rows, listArgs, ctx.unknown),
      ledger: name => core.ledger(db, name),
      call: (method, more) =>
        core.run(method, { firma_kodu: args.firma_kodu, donem_kodu: args.donem_kodu, ...more }, ctx),
    };
    return ctx;
  }

  function run(method: string, args: Row, login?: Login): Reply {
    if (method === 'login') return sessions.login(companies[0]!, args);
    if (!login) return { code: 401, msg: 'INVALID_SESSION' };
    if (method === names.logout) {
      sessions.drop(login.id);
      return {};
    }
    if (method === names.parolaDegistir) return sessions.changePassword(login.user, args.kart ?? args);
    if (!mayCall(login.user.rol, method)) return { code: 401, msg: 'INSUFFICIENT_PRIVILEGES' };
    return core.run(method, args, contextOf(login, args));
  }

  return {
    faults,
    now,
    answer(method: string, args: Row): Reply {
      const login = sessions.find(args.session_id);
      let reply: Reply;
      try {
        reply = run(method, args, login);
      } catch (error) {
        if (!(error instanceof Refusal)) {
          console.error(method, error);
          unknown.add(`error ${method}: ${error}`);
        }
        reply = error instanceof Refusal ? error.reply : { code: 500, msg: String(error) };
      }
      // The real server gives its codes now as a number, now as a text.
      const code = reply.code ?? 200;
      return { msg: '', ...reply, code: method.length % 2 ? String(code) : code };
    },
    note(method: string, args: Row, code: unknown) {
      const { session_id, password, parola, parolaeski, parolatekrar, ...shown } = args;
      const user = sessions.find(session_id)?.user.kullaniciadi ?? args.username ?? '';
      for (const part of ['kart', 'params']) if (part in shown) shown[part] = withoutSecrets(shown[part]);
      calls.push({ method, args: shown, code, user });
      if (calls.length > 5000) calls = calls.slice(-4000);
    },
    /** An answer as it goes over the wire. */
    written: (reply: Reply): string => (odd.length ? writeJson(reply, oddly(odd)) : writeJson(reply)),
    dropLogin: (id: unknown) => sessions.drop(String(id)),
    calls: (method?: string) => calls.filter(call => matches(method, call.method)),
    unknown: () => [...unknown],
    set(settings: Settings) {
      if (settings.clear) {
        faults.clear();
        calls = [];
        unknown = new Set();
        ahead = 0;
        odd = [];
        for (const name of Object.keys(parameters)) delete parameters[name];
        Object.assign(parameters, usualParameters);
      }
      if (settings.parameters) Object.assign(parameters, settings.parameters);
      if (settings.clock !== undefined)
        ahead = settings.clock ? Date.parse(settings.clock.replace(' ', 'T')) - Date.now() : 0;
      if (settings.reset) {
        found();
        sessions.renew(companies[0]!);
      }
      if (settings.books) openBooks(companies[0]!, settings.books);
      if (settings.stock) manyStocks(companies[0]!, settings.stock);
      if (settings.users) manyUsers(companies[0]!, settings.users);
      if (settings.odd) odd = [settings.odd].flat();
      if (settings.fault) faults.add(settings.fault);
      if (settings.logins) sessions.dropAll(settings.logins === 'taken');
    },
  };
}
