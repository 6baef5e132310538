/**
 * Translates a fixed set of Turkish interface texts into four other languages from a table held in
 * memory, so a lookup needs neither the network nor a login. The Turkish text itself is the key,
 * and the position of the language code in this list picks the entry of the row: "Sil" with "de"
 * gives index 2, thus "Löschen". A code that isn't listed, such as "tr", gives index -1, which no
 * array has, so the result is undefined and not an error. Reordering the codes without reordering
 * every row would show texts in the wrong language.
 */
const LANGUAGES = ['en', 'fr', 'de', 'ru'];

/**
 * Each row holds its texts in the order of `LANGUAGES`. The type accepts rows of any length, so a
 * forgotten entry isn't reported by the compiler and shows up only as undefined for that language.
 * Keys must match the requested text exactly, including case, punctuation and the curly apostrophe
 * in "NUV Mobile’a hoş geldiniz"; a changed Turkish text needs its key changed too. Some rows are
 * only the end of a sentence, such as "has logged out.", and must still read well after the words
 * put before them; that is why the French for "alanlarını doldurunuz!" is just " !". Different
 * keys may share a translation, so the table can't be searched backwards.
 */
const translations: Record<string, string[]> = {
  Yükleniyor: ['is Loading', 'en cours de chargement', 'Wird geladen', 'Загрузка'],
  'Uyarı!': ['Warning!', 'Avertissement!', 'Achtung!', 'Внимание!'],
  Tamam: ['OK', "D'ACCORD", 'OK', 'ОК'],
  Vazgeç: ['Cancel', 'Annuler', 'Abbrechen', 'Отмена'],
  Sil: ['Delete', 'Effacer', 'Löschen', 'Стереть'],
  Yenile: ['Reload', 'Actualiser', 'Neu laden', 'Обновить'],
  'Tekrar Dene': ['Try Again', 'Réessayer', 'Neu versuchen', 'Повторить'],
  'Giriş Yap': ['Log In', 'Se connecter', 'Anmelden', 'Войти'],
  'Firma - Dönem': ['Firm - Term', 'Entreprise-Période', 'Firma und Periode', 'Фирма и период'],
  'Firma - Dönem Ekranı': [
    'Firm - Term Screen',
    'Entreprise-Période Afficher',
    'Firma und Periode',
    'Фирма и период',
  ],
  'Firma - Dönem Bilgisi': [
    'Firm - Term Information',
    'Entreprise-Période Information',
    'Firma und Periode',
    'Фирма и период',
  ],
  Firma: ['Firm', 'Entreprise', 'Firma', 'Фирма'],
  Dönem: ['Term', 'Période', 'Periode', 'Период'],
  'Firma - Dönem Hatırla': [
    'Remember Firm - Term',
    'Mémoriser Entreprise-Période',
    'Firma und Periode merken',
    'Запомнить фирму и период',
  ],
  Bağlan: ['Connect', 'Relier', 'Verbinden', 'Подключиться'],
  'Ana Menü': ['Main Menu', 'Menu Principal', 'Hauptmenü', 'Главное меню'],
  Demo: ['Demo', 'Démo', 'Demo', 'Демо'],
  'Dil Paketi': ['Language package', 'Pack de langue', 'Sprachpaket', 'Языковой пакет'],
  'kullanıcısı sistemden çıkış yaptı.': [
    'has logged out.',
    's’est déconnecté.',
    'hat sich abgemeldet.',
    'вышел из системы.',
  ],
  'kullanıcı adıyla sisteme giriş yapıldı.': [
    'has logged in.',
    's’est connecté.',
    'hat sich angemeldet.',
    'вошёл в систему.',
  ],
  'kullanıcısı sisteme bağlandı.': [
    'has logged in.',
    's’est connecté.',
    'hat sich angemeldet.',
    'вошёл в систему.',
  ],
  'NUV Mobile’a hoş geldiniz': [
    'Welcome to NUV Mobile',
    'Bienvenue dans NUV Mobile',
    'Willkommen bei NUV Mobile',
    'Добро пожаловать в NUV Mobile',
  ],
  'Gerekli alanları doldurun.': [
    'Please, fill in the required fields.',
    'Remplissez les champs obligatoires.',
    'Bitte die nötigen Felder ausfüllen.',
    'Заполните обязательные поля.',
  ],
  'Geçersiz kullanıcı ismi ya da şifre!': [
    'Invalid user name or password!',
    'Nom d’utilisateur ou mot de passe incorrect !',
    'Benutzername oder Passwort ist falsch!',
    'Неверное имя пользователя или пароль!',
  ],
  'Bu kullanıcı zaten sisteme bağlı.': [
    'This user has already connected to the system.',
    'Cet utilisateur est déjà connecté.',
    'Dieser Benutzer ist schon angemeldet.',
    'Этот пользователь уже в системе.',
  ],
  'Diğer oturum kapatılsın mı? Orada kaydedilmemiş bilgiler varsa kaybolur.': [
    'Close the other session? Anything not saved there will be lost.',
    'Fermer l’autre session ? Ce qui n’y est pas enregistré sera perdu.',
    'Die andere Sitzung beenden? Was dort nicht gespeichert ist, geht verloren.',
    'Закрыть другой сеанс? Всё, что там не сохранено, пропадёт.',
  ],
  'Diğer Oturumu Kapat': ['Close It', 'La fermer', 'Beenden', 'Закрыть'],
  'Sunucu Mesajı:': ['Server:', 'Serveur :', 'Server:', 'Сервер:'],
  'Lütfen 2FA cihazınızdaki kodu giriniz': [
    'Enter the code from your 2FA device',
    'Saisissez le code de votre appareil 2FA',
    'Code von Ihrem 2FA-Gerät eingeben',
    'Введите код с вашего устройства 2FA',
  ],
  '2 adımlı güvenlik kodu hatalı!': [
    'The code is wrong!',
    'Le code est incorrect !',
    'Der Code ist falsch!',
    'Неверный код!',
  ],
  'Yanlış Sunucu Adı veya Zaman Aşımı': [
    'Wrong member code, or no answer',
    'Code membre incorrect ou pas de réponse',
    'Falscher Mitgliedscode oder keine Antwort',
    'Неверный код участника или нет ответа',
  ],
  'Sunucuya erişilemiyor!': [
    'The server can’t be reached!',
    'Le serveur est injoignable !',
    'Der Server ist nicht erreichbar!',
    'Сервер недоступен!',
  ],
  'İnternet bağlantısı yok.': [
    'No internet connection.',
    'Pas de connexion internet.',
    'Keine Internetverbindung.',
    'Нет подключения к интернету.',
  ],
  'Lütfen uygulamayı güncelleyiniz!': [
    'Please update the app!',
    'Mettez l’application à jour !',
    'Bitte die App aktualisieren!',
    'Обновите приложение!',
  ],
  'alanlarını doldurunuz!': ['are mandatory!', ' !', 'ausfüllen!', '— заполните!'],
};

/**
 * Finds the translation of a text that is shown before the server's dictionary is loaded. Undefined for other texts,
 * and for Turkish.
 */
export const findBuiltInTranslation = (text: string, language: string): string | undefined =>
  Object.hasOwn(translations, text) ? translations[text]![LANGUAGES.indexOf(language)] : undefined;
