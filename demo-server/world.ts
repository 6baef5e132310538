/** The running ERP: two companies, the logins, the clock and the log. Knows nothing of HTTP. */
import { methods as names } from '../src/core/methods.ts';
import { areasInOrder } from './areas.ts';
import { isWithheld } from './companies.ts';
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
import { parameters, resetParameters, setParameters } from './system/parameters.ts';
import { addRights, mayCall } from './system/rights.ts';
import { createCore } from './verbs.ts';

/** What others let the company in with stands in no log. */
const SECRETS = ['password', 'ys_kullanicisifre', 'gy_appsecretkey', 'gy_restoransecretkey'];
/**
 * Masks in a copy, so the arguments that the caller holds keep their real values. An empty secret
 * stays empty, which shows in the log that none was sent.
 */
const withoutSecrets = (sent: any) =>
  sent && typeof sent === 'object' && SECRETS.some(name => name in sent)
    ? Object.fromEntries(Object.entries(sent).map(([k, v]) => [k, SECRETS.includes(k) && v ? '••••' : v]))
    : sent;

/**
 * Merges what the areas bring into objects that whole modules share. Where two areas use the same
 * name the later one wins, so the order of the areas matters.
 */
function prepare() {
  const areas = areasInOrder();
  for (const area of areas) {
    Object.assign(parameters, area.parameters);
    Object.assign(dictionary, area.texts);
    Object.assign(reports, area.reports);
    if (area.rights) addRights(area.rights);
  }
  return createCore(areas);
}
let prepared: ReturnType<typeof prepare> | undefined;
/** Companies as they were founded, for the next time. */
const firstDays = new Map<
  number,
  { day: string; keys: ReturnType<typeof createKeys>; tables: Db['tables'] }
>();
/** Lists go by these, whatever was there first. */
const ORDER = { sis_sube: 'subekodu', sis_depo: 'depokodu', scf_kasakart: 'kasakartkodu' };

/**
 * Each world has its own logins, faults, clock, call log and companies. The prepared core, the
 * parameters and the snapshots in `firstDays` are shared by all worlds of the process.
 */
export function createWorld() {
  prepared ??= prepare();
  const core = prepared;
  const sessions = createSessions();
  const faults = createFaults();
  /** How far its time is ahead of this machine's. */
  let ahead = 0;
  let odd: readonly Odd[] = [];
  let calls: Call[] = [];
  let unknown = new Set<string>();
  const now = () => new Date(Date.now() + ahead);

  /** People are the same in both companies. */
  function found(company: number, people?: Row[]): Db {
    // A snapshot is good only for the day it was made on, by this world's clock, because the
    // stored examples have dates relative to today. It is cloned on the way out, so that changes
    // in this world don't reach the next one.
    const day = dayText(now());
    const known = firstDays.get(company);
    const kept = known?.day === day ? structuredClone(known) : undefined;
    const begun = kept ?? { day, keys: createKeys(company), tables: new Map() };
    const db = createDb(company, now, begun.keys, begun.tables);
    // Comes before the early return, so that a company restored from its snapshot also gets the
    // current users of the first company.
    if (people) db.tables.set('sis_kullanici', people.map(db.remember));
    if (kept) return db;
    core.seed(db);
    // Sorts numbers within the codes by value, so 2 stands before 10.
    for (const [table, code] of Object.entries(ORDER))
      db.table(table).sort((a, b) => a[code].localeCompare(b[code], 'tr', { numeric: true }));
    // Nothing that was there before anybody came may look as if it had just been entered.
    for (const row of [...db.tables.values()].flat())
      if (String(row._cdate).startsWith(day)) row._cdate = `${db.day(-1)} 18:00:00`;
    // Taken last, after sorting and dating back, because a restored company skips those steps. The
    // key generator is kept along with the tables, so that the two stay in step.
    firstDays.set(company, structuredClone(begun));
    return db;
  }
  let first = found(1);
  let second: Db | undefined;
  /** The second is founded when somebody looks at it: most tests never do. */
  const both = (): [Db, Db] => {
    second ??= found(2, first.table('sis_kullanici'));
    return [first, second];
  };

  function contextOf(login: Login, args: Row): Ctx {
    // A missing, zero or unreadable company code keeps the login's last company. The choice
    // sticks: after one call with 2, a call without a code still goes to company 2.
    login.company = Number(args.firma_kodu) || login.company;
    const db = login.company === 2 ? both()[1] : first;
    const ctx: Ctx = {
      db,
      // A getter, so the second company is founded only when a method really reads this.
      get companies() {
        return both();
      },
      forms: core.forms,
      menus: core.menus,
      login,
      user: login.user,
      now,
      today: () => dayText(now()),
      unknown: what => unknown.add(what),
      list: (rows, listArgs) => core.list(db, rows, listArgs, ctx.unknown),
      ledger: name => core.ledger(db, name),
      // The inner call gets the same context and the outer call's company and period. `more` is
      // spread last and can replace them.
      call: (method, more) =>
        core.run(method, { firma_kodu: args.firma_kodu, donem_kodu: args.donem_kodu, ...more }, ctx),
    };
    return ctx;
  }

  // The order counts. Login works without a session, and logout and the password change come
  // before the check of rights, so every role can use them. The context is made only after
  // `mayCall`, so a method refused there doesn't switch the login's company, but before
  // `isWithheld`, which needs that company's data.
  function run(method: string, args: Row, login?: Login): Reply {
    if (method === 'login') return sessions.login(first, args);
    if (!login) return { code: 401, msg: 'INVALID_SESSION' };
    if (method === names.logout) {
      sessions.drop(login.id);
      return {};
    }
    if (method === names.parolaDegistir) return sessions.changePassword(login.user, args.kart ?? args);
    if (!mayCall(login.user.rol, method)) return { code: 401, msg: 'INSUFFICIENT_PRIVILEGES' };
    const ctx = contextOf(login, args);
    if (isWithheld(ctx.db, login.user.rol, method)) return { code: 401, msg: 'INSUFFICIENT_PRIVILEGES' };
    return core.run(method, args, ctx);
  }

  return {
    faults,
    now,
    // A getter, because a reset puts a new company in place of `first`.
    get company(): Db {
      return first;
    },
    answer(method: string, args: Row): Reply {
      const login = sessions.find(args.session_id);
      let reply: Reply;
      try {
        reply = run(method, args, login);
      } catch (error) {
        // A refusal is an expected answer. Everything else is also noted in `unknown`, where a
        // test can find it, and is answered with 500.
        if (!(error instanceof Refusal)) {
          console.error(method, error);
          unknown.add(`error ${method}: ${error}`);
        }
        reply = error instanceof Refusal ? error.reply : { code: 500, msg: String(error) };
      }
      // The real server gives its codes now as a number, now as a text.
      const code = reply.code ?? 200;
      // The length of the method's name decides, so one method gets the same type each time:
      // `login` has 5 letters and answers "200" as a text, a name of even length answers the
      // number 200.
      return { msg: '', ...reply, code: method.length % 2 ? String(code) : code };
    },
    note(method: string, args: Row, code: unknown) {
      const { session_id, password, parola, parolaeski, parolatekrar, ...shown } = args;
      // A failed login has no session, so the name that was typed in stands in for the user.
      const user = sessions.find(session_id)?.user.kullaniciadi ?? args.username ?? '';
      for (const part of ['kart', 'params']) if (part in shown) shown[part] = withoutSecrets(shown[part]);
      calls.push({ method, args: shown, code, user });
      // Trims to 4000 only once 5000 is passed, so the array isn't copied at each further call.
      if (calls.length > 5000) calls = calls.slice(-4000);
    },
    /** An answer as it goes over the wire. */
    written: (reply: Reply): string => (odd.length ? writeJson(reply, oddly(odd)) : writeJson(reply)),
    dropLogin: (id: unknown) => sessions.drop(String(id)),
    calls: (method?: string) => calls.filter(call => matches(method, call.method)),
    unknown: () => [...unknown],
    // The steps build on each other. Clearing comes first, so that the other settings of the same
    // call survive it. The clock is set before a reset, because founding takes its day from it,
    // and books, stock and users follow the reset, so that they land in the new company.
    set(settings: Settings) {
      if (settings.clear) {
        faults.clear();
        calls = [];
        unknown = new Set();
        ahead = 0;
        odd = [];
        resetParameters();
      }
      if (settings.parameters) setParameters(settings.parameters);
      // Stores a distance, not a fixed time, so the clock runs on from the given moment. An empty
      // text returns it to the machine's time.
      if (settings.clock !== undefined)
        ahead = settings.clock ? Date.parse(settings.clock.replace(' ', 'T')) - Date.now() : 0;
      if (settings.reset) {
        first = found(1);
        second = undefined;
        sessions.renew(first);
      }
      if (settings.books) openBooks(first, settings.books);
      if (settings.stock) manyStocks(first, settings.stock);
      if (settings.users) manyUsers(first, settings.users);
      if (settings.odd) odd = [settings.odd].flat();
      if (settings.fault) faults.add(settings.fault);
      if (settings.logins) sessions.dropAll(settings.logins === 'taken');
    },
  };
}
