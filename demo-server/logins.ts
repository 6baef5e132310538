/** Logins: who may call, and until when. */
import { randomBytes } from 'node:crypto';
import { type Db, failure, type Login, type Reply, type Row } from './core.ts';
import { normalizeText } from './queryRows.ts';

const unauthorized = (msg: string): Reply => ({ code: 401, msg });

export function createLogins() {
  const logins = new Map<string, Login>();
  /** Passwords are no column of the users' table, which everybody may list. */
  const passwords = new Map<string, string>();
  let refusesNextLogin = false;
  const passwordOf = (user: Row) => passwords.get(user.kullaniciadi) ?? user.kullaniciadi;

  return {
    find: (id: unknown) => logins.get(String(id)),
    remove: (id: string) => logins.delete(id),
    removeAll(areTakenOver = false) {
      logins.clear();
      refusesNextLogin = areTakenOver;
    },
    /** After a fresh start of the company: the logins stay, with the new users' rows and nothing open. */
    moveTo(db: Db) {
      passwords.clear();
      for (const login of logins.values()) {
        login.user = db.table('sis_kullanici').find(row => row.kullaniciadi === login.user.kullaniciadi)!;
        login.state.clear();
      }
    },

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

    changePassword(user: Row, { parolaeski, parola, parolatekrar }: Row): Reply {
      if (parolaeski !== passwordOf(user)) throw failure('Mevcut şifre hatalı.');
      if (!parola) throw failure('Yeni şifre boş olamaz.');
      if (parola !== parolatekrar) throw failure('Yeni şifre ile tekrarı aynı değil.');
      passwords.set(user.kullaniciadi, parola);
      return {};
    },
  };
}
