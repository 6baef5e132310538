import { Linking, Platform } from 'react-native';
import { data } from './data';
import { infoPanel } from './infoPanel';
import type { Key } from './keys';
import { isMainCurrency } from './mainCurrency';
import { methods } from './methods';
import { formatNumber, toBig } from './numbers';
import { decimalsFor, parameter } from './parameters';
import { translate } from './translate';
import { resultOf, webservice } from './webservice';

const DECIMALS = { para: 'listepara', yerelpara: 'listepara', dövizkuru: 'doviz', miktar: 'miktar' } as const;

const SYMBOLS: Record<string, string> = { TL: '₺', TRY: '₺', USD: '$', EUR: '€' };
const LINKS = { phone: 'tel:', smsfromphone: 'sms:', email: 'mailto:', geo: 'geo:' };

/** A save waits for the rate. Without an answer by then it can be typed. */
const RATE_MS = 20_000;

/** What nearly every screen asks of the session: rights, numbers, rates, links. */
export const zxcommon = {
  /** Rights belong to a company, but for those with "gen" in their key. */
  getAuth(key: string): boolean {
    return Boolean(data.firmaYetkiListesi[key.includes('gen') ? key : `${data.firma_kodu}.${key}`]);
  },

  zxNumericEdit(
    value: unknown,
    kind: keyof typeof DECIMALS = 'para',
    decimals = decimalsFor(DECIMALS[kind]),
  ): string {
    const text = formatNumber(value, decimals);
    return text && kind === 'yerelpara' ? `${text} ${zxcommon.getDovizSymbol(data.anadovizadi)}` : text;
  },

  zxNumberEdit(value: unknown, decimals: number, groupSeparator = ' '): string {
    const big = toBig(value);
    if (!big) return '';
    return decimals === 0 ? big.round(0, 0).toFixed() : formatNumber(big, decimals, { groupSeparator });
  },

  getDovizSymbol: (code: string): string => SYMBOLS[code] ?? code,

  /** The rate of a day; a parameter can choose among the day's four rates. 0 when there is none. */
  async getDovizKurWithDate(key: Key, day: string, choice = ''): Promise<string | number> {
    if (isMainCurrency(key)) return 1;
    const kind = Number(parameter(choice) ?? 0) + 1;
    const outcome = await webservice.call(
      methods.dovizKuru,
      { _key_sis_doviz: key, tarih: day },
      { ms: RATE_MS },
    );
    return resultOf(outcome)?.[0]?.[`kur${kind}`] ?? 0;
  },

  /** Hands a number or an address to the phone's dialler, message, mail or map app. */
  async getPhoneSmsMail(kind: keyof typeof LINKS, value: string): Promise<void> {
    // Numbers are kept as people write them; a link with blanks and brackets opens nothing on some phones.
    const dialled = kind === 'phone' || kind === 'smsfromphone';
    const target = dialled ? value.replace(/[^\d+*#]/g, '') : value.trim();
    // Nothing in a stored address may add a subject, a text or a copy to the mail.
    const link = LINKS[kind] + target.replace(/[^\w@.,+*-]/gu, encodeURIComponent);
    try {
      await Linking.openURL(link);
      return;
    } catch {
      // Not asked before: Android denies what it then opens. An iPhone also comes here when its user gives up the call.
      if (await Linking.canOpenURL(link).catch(() => false)) return;
    }
    const act = kind === 'phone' ? 'arama yapmayı' : 'email göndermeyi';
    infoPanel.updatePanel(
      `${translate._('Cihaz ')}${translate._(act)}${translate._(' desteklemiyor.')}`,
      'Error',
    );
  },

  /** iOS drops a dialog that opens while another one closes. */
  setIosDelay(run: () => void, ms = 800): void {
    if (Platform.OS === 'ios') setTimeout(run, ms);
    else run();
  },
};
