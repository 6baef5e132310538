import { Linking } from 'react-native';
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

/** A save waits for the rate. After that time the user can type it. */
const RATE_MS = 20_000;

/** What nearly every screen needs: numbers, rates, links. */
export const zxcommon = {
  /**
   * Formats money, a rate or a quantity with the decimals that the company has set. "yerelpara" adds the currency's
   * symbol. "" if the value is no number.
   */
  zxNumericEdit(
    value: unknown,
    kind: keyof typeof DECIMALS = 'para',
    decimals = decimalsFor(DECIMALS[kind]),
  ): string {
    const text = formatNumber(value, decimals);
    return text && kind === 'yerelpara' ? `${text} ${zxcommon.getDovizSymbol(data.anadovizadi)}` : text;
  },

  /**
   * Formats a number with so many decimals. Without decimals it has no separators either. "" if the value is no number.
   */
  zxNumberEdit(value: unknown, decimals: number): string {
    const big = toBig(value);
    if (!big) return '';
    return decimals === 0 ? big.round(0, 0).toFixed() : formatNumber(big, decimals, { groupSeparator: ' ' });
  },

  /** Returns a currency's symbol, "₺" for "TL", or the code itself if it has none here. */
  getDovizSymbol: (code: string): string => SYMBOLS[code] ?? code,

  /**
   * Fetches a currency's rate on a day. 1 for the main currency, 0 if there is no rate, or after telling the user that
   * there is no answer. `choice` names the parameter that says which of the day's four rates to use; the first if not
   * given.
   */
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

  /** Opens the device's phone, message, mail or map app with this number or address. Shows a message if it has none. */
  async getPhoneSmsMail(kind: keyof typeof LINKS, value: string): Promise<void> {
    // Phone numbers are stored as people write them, but blanks and brackets in a link open nothing on some phones.
    const dialled = kind === 'phone' || kind === 'smsfromphone';
    const target = dialled ? value.replace(/[^\d+*#]/g, '') : value.trim();
    // Escape the address, so that it can't add a subject, a text or a recipient to the mail.
    const link = LINKS[kind] + target.replace(/[^\w@.,+*-]/gu, encodeURIComponent);
    try {
      await Linking.openURL(link);
      return;
    } catch {
      // Don't ask this first: Android says no to links that it then opens. iPhones also come here when the user cancels
      // the call.
      if (await Linking.canOpenURL(link).catch(() => false)) return;
    }
    const act = kind === 'phone' ? 'arama yapmayı' : 'email göndermeyi';
    infoPanel.updatePanel(
      `${translate._('Cihaz ')}${translate._(act)}${translate._(' desteklemiyor.')}`,
      'Error',
    );
  },
};
