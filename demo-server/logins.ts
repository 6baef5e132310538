/** Logins and passwords. */
import { randomBytes } from 'node:crypto';
import { type Db, failure, type Login, type Reply, type Row } from './core.ts';
import { normalizeText } from './queryRows.ts';

const unauthorized = (msg: string): Reply => ({ code: 401, msg });

/** Creates the logins of a running server. Passwords are the user names until they are changed. */
export function createLogins() {
  const logins = new Map<string, Login>();
  /** Passwords are no column of the users' table, which everybody may list. */
  const passwords = new Map<string, string>();
  let refusesNextLogin = false;
  const passwordOf = (user: Row) => passwords.get(user.kullaniciadi) ?? user.kullaniciadi;

  return {
    /** Returns a login by its `session_id`. Undefined if it has ended. */
    find: (id: unknown) => logins.get(String(id)),
    remove: (id: string) => logins.delete(id),
    /**
     * Ends all logins. `areTakenOver`: the next attempt to log in is refused once, because somebody else is logged in.
     */
    removeAll(areTakenOver = false) {
      logins.clear();
      refusesNextLogin = areTakenOver;
    },
    /**
     * Keeps all logins after the company's data was reset: with the new rows of their users, the old passwords, and no
     * open documents.
     */
    moveTo(db: Db) {
      passwords.clear();
      for (const login of logins.values()) {
        login.user = db.table('sis_kullanici').find(row => row.kullaniciadi === login.user.kullaniciadi)!;
        login.state.clear();
      }
    },

    /** Logs a user in. The reply's `msg` is the `session_id`, or with code 401 the reason why not. */
    login(db: Db, args: Row): Reply {
      const user = db
        .table('sis_kullanici')
        .find(row => normalizeText(row.kullaniciadi) === normalizeText(args.username));
      if (!user || String(args.password ?? '') !== passwordOf(user)) return unauthorized('NOUSER');
      if (user.durum !== 'A') return unauthorized('PSWD_WRONG');
      const code = args.params?.twoFactorCode;
      if (user.ikiadimli === 't' && !code) return unauthorized('TWOFACTORCODE_ERROR');
      if (user.ikiadimli === 't' && String(code) !== '123456') return unauthorized('FAILED_TWOFACTORCODE');
      if (args.disconnect_same_user) {
        for (const login of logins.values()) if (login.user === user) logins.delete(login.id);
      } else if (refusesNextLogin) {
        refusesNextLogin = false;
        return unauthorized('ALREADY_CONNECTED');
      }
      const id = randomBytes(16).toString('hex');
      logins.set(id, { id, user, lang: args.lang || 'tr', state: new Map() });
      return { msg: id, warnings: [], mobile_version_keys: { versionCode: 1, android: '', ios: '' } };
    },

    /** Changes the user's password. Throws a `failure` if the old one is wrong or the new ones differ. */
    changePassword(user: Row, { parolaeski, parola, parolatekrar }: Row): Reply {
      if (parolaeski !== passwordOf(user)) throw failure('Mevcut şifre hatalı.');
      if (!parola) throw failure('Yeni şifre boş olamaz.');
      if (parola !== parolatekrar) throw failure('Yeni şifre ile tekrarı aynı değil.');
      passwords.set(user.kullaniciadi, parola);
      return {};
    },
  };
}
