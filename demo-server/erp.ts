/** The running ERP: two companies, the logins, the clock, and the log of calls. server.ts adds HTTP. */
import { deserialize, serialize } from 'node:v8';
import { methods as names } from '../src/core/methods.ts';
import { areasInOrder } from './areas.ts';
import { isRefusedToRole } from './companies.ts';
import {
  type CallContext,
  createDb,
  createKeyIndex,
  type Db,
  dayOf,
  type Login,
  type Reply,
  ReplyError,
  type Row,
} from './core.ts';
import { writeJson } from './json.ts';
import { createLogins } from './logins.ts';
import { createReplacer, REPLY_VARIANTS, type ReplyVariant } from './replyVariants.ts';
import { reports } from './reports/reportParts.ts';
import {
  createFaults,
  type LoggedCall,
  matchesMethod,
  requireKnown,
  type ServerSettings,
} from './serverSettings.ts';
import { combineAreas } from './standardMethods.ts';
import { addManyProducts } from './stock/index.ts';
import { addManyUsers, openFiscalYear } from './system/company.ts';
import { messages } from './system/messages.ts';
import { parameters, resetParameters, setParameters } from './system/parameters.ts';
import { addRights, mayCall } from './system/rights.ts';

/** Fields that the log doesn't show. */
const SECRETS = ['password', 'ys_kullanicisifre', 'gy_appsecretkey', 'gy_restoransecretkey'];
const withoutSecrets = (sent: any) =>
  sent && typeof sent === 'object' && SECRETS.some(name => name in sent)
    ? Object.fromEntries(Object.entries(sent).map(([k, v]) => [k, SECRETS.includes(k) && v ? '••••' : v]))
    : sent;

/** Registers what the areas add, once for all ERPs, and joins them to one server. */
function prepareAreas() {
  const areas = areasInOrder();
  for (const area of areas) {
    Object.assign(parameters, area.parameters);
    Object.assign(messages, area.messages);
    Object.assign(reports, area.reports);
    if (area.rights) addRights(area.rights);
  }
  return combineAreas(areas);
}
let prepared: ReturnType<typeof prepareAreas> | undefined;
/** The companies as they were on their first day, so that the next ones are quickly made. */
const snapshots = new Map<number, { day: string; state: Buffer }>();
/** Tables that are sorted by a column, whatever was added first. */
const SORT_COLUMNS = { sis_sube: 'subekodu', sis_depo: 'depokodu', scf_kasakart: 'kasakartkodu' };

/**
 * Creates an ERP with two companies, without HTTP. The second one is filled when a call needs it, because most tests
 * never do.
 */
export function createErp() {
  prepared ??= prepareAreas();
  const server = prepared;
  const logins = createLogins();
  const faults = createFaults(() => [
    'login',
    names.logout,
    names.parolaDegistir,
    ...server.methodNames(firstDb),
  ]);
  /** How far its clock is ahead of this machine's, in milliseconds. */
  let clockOffset = 0;
  let replyVariants: readonly ReplyVariant[] = [];
  let calls: LoggedCall[] = [];
  let unknownNames = new Set<string>();
  const now = () => new Date(Date.now() + clockOffset);

  /** Creates a company as on its first day. `users`: those of the first company, as both have the same. */
  function createCompany(company: number, users?: Row[]): Db {
    const day = dayOf(now());
    const snapshot = snapshots.get(company);
    // Tests replace structuredClone by the one for old browsers, which is slow.
    const copy = snapshot?.day === day ? deserialize(snapshot.state) : undefined;
    const state: { keys: ReturnType<typeof createKeyIndex>; tables: Db['tables'] } = copy ?? {
      keys: createKeyIndex(company),
      tables: new Map(),
    };
    const db = createDb(company, now, state.keys, state.tables);
    if (users) db.tables.set('sis_kullanici', users.map(db.indexRow));
    if (copy) return db;
    server.seed(db);
    for (const [table, code] of Object.entries(SORT_COLUMNS))
      db.table(table).sort((a, b) => a[code].localeCompare(b[code], 'tr', { numeric: true }));
    // Invented rows must not look as if somebody had entered them today.
    for (const row of [...db.tables.values()].flat())
      if (String(row._cdate).startsWith(day)) row._cdate = `${db.day(-1)} 18:00:00`;
    snapshots.set(company, { day, state: serialize(state) });
    return db;
  }
  let firstDb = createCompany(1);
  let secondDb: Db | undefined;
  const bothCompanies = (): [Db, Db] => {
    secondDb ??= createCompany(2, firstDb.table('sis_kullanici'));
    return [firstDb, secondDb];
  };

  function contextOf(login: Login, args: Row): CallContext {
    login.company = Number(args.firma_kodu) || login.company;
    const db = login.company === 2 ? bothCompanies()[1] : firstDb;
    const ctx: CallContext = {
      db,
      get companies() {
        return bothCompanies();
      },
      forms: server.forms,
      menus: server.menus,
      login,
      user: login.user,
      now,
      today: () => dayOf(now()),
      reportUnknown: what => unknownNames.add(what),
      queryRows: (rows, listArgs) => server.queryRows(db, rows, listArgs, ctx.reportUnknown),
      ledger: name => server.ledger(db, name),
      call: (method, more) =>
        server.run(method, { firma_kodu: args.firma_kodu, donem_kodu: args.donem_kodu, ...more }, ctx),
    };
    return ctx;
  }

  /** Answers a call that may be a login. Throws a `ReplyError` if it is refused. */
  function run(method: string, args: Row, login?: Login): Reply {
    if (method === 'login') return logins.login(firstDb, args);
    if (!login) return { code: 401, msg: 'INVALID_SESSION' };
    if (method === names.logout) {
      logins.remove(login.id);
      return {};
    }
    if (method === names.parolaDegistir) return logins.changePassword(login.user, args.kart ?? args);
    if (!mayCall(login.user.rol, method)) return { code: 401, msg: 'INSUFFICIENT_PRIVILEGES' };
    const ctx = contextOf(login, args);
    if (isRefusedToRole(ctx.db, login.user.rol, method)) return { code: 401, msg: 'INSUFFICIENT_PRIVILEGES' };
    return server.run(method, args, ctx);
  }

  /** What `set` does for each setting, in this order. */
  const setters: { [Name in keyof ServerSettings]-?: (value: NonNullable<ServerSettings[Name]>) => void } = {
    clearSettings(isWanted) {
      if (!isWanted) return;
      faults.clear();
      calls = [];
      unknownNames = new Set();
      clockOffset = 0;
      replyVariants = [];
      resetParameters();
    },
    parameters: setParameters,
    clock(time) {
      clockOffset = time ? Date.parse(time.replace(' ', 'T')) - Date.now() : 0;
    },
    resetData(isWanted) {
      if (!isWanted) return;
      firstDb = createCompany(1);
      secondDb = undefined;
      logins.moveTo(firstDb);
    },
    openFiscalYear: year => openFiscalYear(firstDb, year),
    productCount: count => addManyProducts(firstDb, count),
    userCount: count => addManyUsers(firstDb, count),
    replyVariants(wanted) {
      replyVariants = [wanted].flat();
      for (const variant of replyVariants) requireKnown('reply variant', variant, REPLY_VARIANTS);
    },
    fault: faults.add,
    logins(change) {
      requireKnown('change of logins', change, ['lost', 'taken']);
      logins.removeAll(change === 'taken');
    },
  };

  return {
    faults,
    now,
    get firstCompany(): Db {
      return firstDb;
    },
    /**
     * Answers a call as the server does, and never throws: a refusal has its code and reason in the reply. Doesn't log
     * it.
     */
    answerCall(method: string, args: Row): Reply {
      const login = logins.find(args.session_id);
      let reply: Reply;
      try {
        reply = run(method, args, login);
      } catch (error) {
        if (!(error instanceof ReplyError)) {
          console.error(method, error);
          unknownNames.add(`error ${method}: ${error}`);
        }
        reply = error instanceof ReplyError ? error.reply : { code: 500, msg: String(error) };
      }
      // The real server sends its codes as numbers or as texts.
      const code = reply.code ?? 200;
      return { msg: '', ...reply, code: method.length % 2 ? String(code) : code };
    },
    /** Adds a call to the log, without passwords. */
    logCall(method: string, args: Row, code: unknown) {
      const { session_id, password, parola, parolaeski, parolatekrar, ...shown } = args;
      const user = logins.find(session_id)?.user.kullaniciadi ?? args.username ?? '';
      for (const part of ['kart', 'params']) if (part in shown) shown[part] = withoutSecrets(shown[part]);
      calls.push({ method, args: shown, code, user });
      if (calls.length > 5000) calls = calls.slice(-4000);
    },
    /** Returns a reply as the text that the server sends, spelled as `replyVariants` say. */
    serializeReply: (reply: Reply): string =>
      replyVariants.length ? writeJson(reply, createReplacer(replyVariants)) : writeJson(reply),
    removeLogin: (id: unknown) => logins.remove(String(id)),
    /** Returns the logged calls, the oldest first. `method` may have "*" for anything. */
    calls: (method?: string) => calls.filter(call => matchesMethod(method, call.method)),
    /**
     * Returns what calls have asked for and the demo server doesn't have, such as "field renk", and errors in its code.
     */
    unknownNames: () => [...unknownNames],
    /** Changes the running server. `ServerSettings` has all that can be set. */
    set(settings: ServerSettings) {
      for (const name of Object.keys(settings)) requireKnown('setting', name, Object.keys(setters));
      for (const [name, set] of Object.entries(setters)) {
        const value = settings[name as keyof ServerSettings];
        if (value !== undefined) set(value as never);
      }
    },
  };
}
