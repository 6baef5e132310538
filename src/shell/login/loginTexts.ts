/** The languages of the login form. It has its own translations, because no dictionary has come from a server yet. */
export const languages = [
  ['tr', 'Türkçe'],
  ['en', 'English'],
  ['fr', 'Français'],
  ['de', 'Deutsch'],
  ['ru', 'Русский'],
] as const;
/**
 * The union of the codes above, 'tr' | 'en' | 'fr' | 'de' | 'ru'. It follows the list because of
 * `as const`; without that it would be just `string`. A language added to the list doesn't compile
 * until `loginTexts` has its texts too.
 */
export type Language = (typeof languages)[number][0];

/**
 * Sets the keys that the other languages must have, through `typeof turkish`. A key added here has
 * to be added to each of them, or the compiler complains. The texts themselves count as plain
 * strings, so translations may differ freely.
 */
const turkish = {
  language: 'Dil',
  member: 'Üye Kodu',
  user: 'Kullanıcı Adı',
  password: 'Parola',
  show: 'Parolayı göster',
  hide: 'Parolayı gizle',
  remember: 'Beni Hatırla',
  disconnect: 'Bağlantıyı Kes',
  unencrypted: 'Bağlantı şifreli değil, parolanız yolda okunabilir.',
  demo: 'Demo Giriş',
  login: 'Giriş Yap',
  cancel: 'Vazgeç',
  waiting: 'Sunucu henüz yanıt vermedi.',
  retry: 'Tekrar Dene',
};

/**
 * Has an entry for each `Language`, so a lookup with the result of `languageOf` finds its texts
 * without a check. For example, 'de' gives the German ones, while 'es' is not in the list, becomes
 * 'tr' and gives the Turkish ones. Codes are compared exactly: 'DE' also ends up as Turkish.
 */
export const loginTexts: Record<Language, typeof turkish> = {
  tr: turkish,
  en: {
    language: 'Language',
    member: 'Member Code',
    user: 'User Name',
    password: 'Password',
    show: 'Show password',
    hide: 'Hide password',
    remember: 'Remember Me',
    disconnect: 'Disconnect Other Session',
    unencrypted: 'The connection is not encrypted: your password can be read on its way.',
    demo: 'Demo Login',
    login: 'Log In',
    cancel: 'Cancel',
    waiting: 'The server has not answered yet.',
    retry: 'Try Again',
  },
  fr: {
    language: 'Langue',
    member: 'Code membre',
    user: "Nom d'utilisateur",
    password: 'Mot de passe',
    show: 'Afficher le mot de passe',
    hide: 'Masquer le mot de passe',
    remember: 'Se souvenir de moi',
    disconnect: "Fermer l'autre session",
    unencrypted: 'Connexion non chiffrée : votre mot de passe peut être lu en chemin.',
    demo: 'Démo',
    login: 'Se connecter',
    cancel: 'Annuler',
    waiting: 'Le serveur n’a pas encore répondu.',
    retry: 'Réessayer',
  },
  de: {
    language: 'Sprache',
    member: 'Mitgliedscode',
    user: 'Benutzername',
    password: 'Passwort',
    show: 'Passwort anzeigen',
    hide: 'Passwort verbergen',
    remember: 'Angaben merken',
    disconnect: 'Andere Sitzung trennen',
    unencrypted: 'Die Verbindung ist nicht verschlüsselt: Ihr Passwort kann unterwegs gelesen werden.',
    demo: 'Demo',
    login: 'Anmelden',
    cancel: 'Abbrechen',
    waiting: 'Der Server hat noch nicht geantwortet.',
    retry: 'Neu versuchen',
  },
  ru: {
    language: 'Язык',
    member: 'Код участника',
    user: 'Имя пользователя',
    password: 'Пароль',
    show: 'Показать пароль',
    hide: 'Скрыть пароль',
    remember: 'Запомнить меня',
    disconnect: 'Закрыть другой сеанс',
    unencrypted: 'Соединение не зашифровано: ваш пароль могут прочитать по пути.',
    demo: 'Демо-вход',
    login: 'Войти',
    cancel: 'Отмена',
    waiting: 'Сервер ещё не ответил.',
    retry: 'Повторить',
  },
};

/** Shown in the message bar when the app starts. */
export const WELCOME = 'NUV Mobile’a hoş geldiniz';

/** Returns the language with this code; Turkish for unknown codes. */
export const languageOf = (code: string): Language =>
  languages.some(([known]) => known === code) ? (code as Language) : 'tr';
