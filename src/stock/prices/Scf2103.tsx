/*
 * Looks up the price of a scanned or typed code and shows it in the company's chosen price lists,
 * with a campaign's price where there is one. A code goes from the `BarcodeBar` through the queue
 * to `read`, which fetches the item, shows it at once and then shows it again when the campaign is
 * known. Each read takes a number from `newest`, and an answer whose number is no longer the
 * newest is dropped. `Result` works out the amounts while rendering, from the item, the campaign,
 * the exchange rates and the company's parameters.
 */
import { useEffect, useRef, useState } from 'react';
import { Image, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { type CurrencyRateRow, data } from '@/core/data';
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { type Big, formatNumber } from '@/core/numbers';
import { parameter } from '@/core/parameters';
import type { PriceNumber } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { BarcodeBar } from '@/framework/barcode/BarcodeBar';
import type { ScanMode } from '@/framework/barcode/scanModes';
import { ScanQueue } from '@/framework/barcode/scanQueue';
import { playErrorSound } from '@/platform/sound';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { pickOption } from '@/ui/dialogs/dialogs';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { type CodeKind, type Found, itemOf, picturesOf, withCampaign } from './lookUp';
import { type Amount, amountIn, inMainCurrency, type RateField, reduced } from './prices';

const mode = (
  key: string,
  abbreviation: string,
  codeKind: CodeKind,
  label: string,
  placeholder: string,
): ScanMode => ({
  key,
  abbreviation,
  codeKind,
  label,
  placeholder,
  testID: codeKind,
  maxLength: 64,
});
const MODES = [
  mode('barkodgir', 'B', 'barkod', 'Barkod Numarası', 'Barkod'),
  mode('stokkodugir', 'S', 'stokkodu', 'Stok Kodu', 'Stok Kodu'),
];

/**
 * A parameter that isn't set becomes "", which `listNumber` takes for no list.
 */
const setting = (name: string): string => String(parameter(`scf.fiyatgor.${name}`) ?? '');
const PRICE_NUMBERS: readonly PriceNumber[] = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10];
/** "fiyat3" is the third price list; whatever else stands there is none. */
const listNumber = (field: string): PriceNumber | undefined => PRICE_NUMBERS.find(n => field === `fiyat${n}`);
/** Where the company has chosen none, the first one is its price. */
const shownLists = () => {
  // An empty first setting falls back to "fiyat1"; an empty or unknown other one yields [] and
  // vanishes in `flatMap`. Settings "", "fiyat3", "fiyat3" give [1, 3, 3], and the set makes that
  // [1, 3], so that no two boxes share a key. The order matters: the first list is drawn big and
  // is the one that gets the campaign's price.
  const set = [1, 2, 3].flatMap(n => listNumber(setting(`fiyatgor_${n}`) || (n === 1 ? 'fiyat1' : '')) ?? []);
  return [...new Set(set)];
};
const listName = (n: PriceNumber): string => String(parameter(`scf.stok.fiyat${n}`) ?? `Fiyat ${n}`);

/**
 * Key "0" stands first and is no row of `data.subeler`; it is also what the screen begins with if
 * the user has no default branch. Branches whose `aktifpasif` isn't 1 are left out.
 */
const branches = (): [string, string][] => [
  ['0', 'GENEL'],
  ...data.subeler
    .filter(one => Number(one.aktifpasif) === 1)
    .map((one): [string, string] => [keyText(one._key), one.subeadi]),
];

/**
 * Without a symbol for the currency, the name of the company's own currency is written after the
 * number.
 */
const money = (value: Big, { decimals, currency }: Pick<Amount, 'decimals' | 'currency'>) =>
  `${formatNumber(value, decimals)} ${zxcommon.getDovizSymbol(currency) || data.anadovizadi}`;

/**
 * Code and kind are kept in every state, so that a retry or a change of branch can repeat the read
 * from the answer alone.
 */
type Answer = { code: string; kind: CodeKind } & (
  | { state: 'reading' }
  | { state: 'missing'; text: string }
  | ({ state: 'found' } & Found)
);

/** What does this cost? One code after the other; the answer to the last one stays. */
export function Scf2103({ componentId }: { componentId: string }) {
  const [answer, setAnswer] = useState<Answer>();
  const [branch, setBranch] = useState(() => keyText(data.ontanimli_sube_key) || '0');
  // The rates already loaded serve until the server's arrive, so a price can be converted from the
  // start.
  const [rates, setRates] = useState<CurrencyRateRow[]>(data.dovizKurList);
  // Number of the latest read. It is a ref because a read has to see, after its awaits, the number
  // as it is then and not as it was at some render.
  const newest = useRef(0);
  // The same branch as in the state, for `read`: that function is created once and would otherwise
  // keep the branch of the first render.
  const place = useRef(branch);

  useEffect(() => {
    // A failed or empty answer leaves the earlier rates in place.
    void webservice.call<CurrencyRateRow[]>(methods.dovizKurlari, {}, { silent: true }).then(outcome => {
      if (outcome.state === 'done' && outcome.reply.result?.length) setRates(outcome.reply.result);
    });
  }, []);

  // `useState` calls the outer function once and keeps the inner one, so the queue, which is also
  // created once, holds the same `read` as the buttons.
  const [read] = useState(() => async (kind: CodeKind, code: string) => {
    const mine = ++newest.current;
    setAnswer({ code, kind, state: 'reading' });
    const item = await itemOf(kind, code);
    // Another read may have begun during the await. If code A took number 1 and code B number 2,
    // A's late item finds 1 against 2 and must not replace B's.
    if (mine !== newest.current) return;
    // A text instead of an item is the message that tells why there is no price.
    if (typeof item === 'string') {
      void playErrorSound();
      return setAnswer({ code, kind, state: 'missing', text: item });
    }
    const show = (found: Found) => setAnswer({ code, kind, state: 'found', ...found });
    // Nobody waits for a campaign to see a price that is known.
    show({ item, unsure: 'asked' });
    // The branch is taken from the ref at this moment, not from the render in which the read
    // began.
    const found = await withCampaign(item, place.current);
    // Checked a second time, since the campaign's await gives a newer read another chance to
    // overtake this one.
    if (mine === newest.current) show(found);
  });
  // Nothing waits for the code before it: whoever scans on has no use for that one's price.
  const [queue] = useState(
    () =>
      new ScanQueue<CodeKind>(async (kind, [entry]) => {
        // Not awaited, so the handler returns at once and the queue isn't held up by a slow
        // answer.
        void read(kind, String(entry?.no));
        return true;
      }),
  );

  const options = branches();
  // Empty if the user's default branch is not among the active ones.
  const branchName = options.find(([key]) => key === branch)?.[1] ?? '';
  async function chooseBranch() {
    const chosen = await pickOption({ title: 'Şube Seçiniz', options, value: branch });
    // Choosing the same branch again keeps the answer and asks the server nothing.
    if (chosen === undefined || chosen === branch) return;
    // Set before the read below, which takes the branch from this ref; the state serves the
    // button's text and the mark in the dialog.
    place.current = chosen;
    setBranch(chosen);
    // The price on the screen was the other branch's.
    if (answer) void read(answer.kind, answer.code);
  }

  return (
    <View style={styles.screen}>
      <NuvNavbar title="Fiyat Gör" onBack={() => navigation.pop(componentId)} />
      <BarcodeBar
        queue={queue}
        modes={MODES}
        offersDefinitions={false}
        buttons={[
          {
            icon: 'business-outline',
            text: branchName,
            label: `${translate._('Şube')}: ${branchName}`,
            onPress: () => void chooseBranch(),
          },
        ]}
      />
      {answer?.state === 'reading' ? (
        <LoadingWithRetry
          key={answer.code}
          specialText={answer.code}
          onRetry={() => void read(answer.kind, answer.code)}
        />
      ) : answer?.state === 'missing' ? (
        <View style={styles.middle}>
          <Text role="alert" style={[styles.text, styles.missing]}>
            {answer.text}
          </Text>
          <NuvButton
            text={translate._('Tekrar Dene')}
            icon="refresh"
            onPress={() => void read(answer.kind, answer.code)}
          />
        </View>
      ) : answer ? (
        <Result key={`${answer.code}/${newest.current}`} {...answer} rates={rates} />
      ) : (
        <View style={styles.middle}>
          <Text style={styles.text}>{translate._('Fiyatını görmek istediğiniz ürünü okutun.')}</Text>
        </View>
      )}
    </View>
  );
}

/**
 * Draws the found item. Prices are computed anew at each render, so rates or a campaign that
 * arrive later show up without further steps; only the pictures are fetched here.
 */
function Result({ item, campaign, unsure, rates }: Found & { rates: CurrencyRateRow[] }) {
  const [pictures, setPictures] = useState<string[]>([]);
  useEffect(() => {
    // Belongs to one run of the effect. Once the item changes or the screen closes, the cleanup
    // sets it, and pictures that arrive late are ignored instead of appearing beside another
    // product.
    let left = false;
    void picturesOf(item).then(found => {
      if (!left) setPictures(found);
    });
    return () => {
      left = true;
    };
  }, [item]);
  const withoutVat = isYes(setting('kdvharicfiyat'), true);
  const lists = shownLists();
  // Undefined if the item has no amount in that list; the caller then draws nothing for it. The
  // campaign counts for the first shown list alone: with lists [3, 1], list 3 can get a reduced
  // price while list 1 keeps its own.
  const priceIn = (list: PriceNumber): Prices | undefined => {
    const price = amountIn(item, list);
    return price && { price, own: list === lists[0] ? reduced(item, price, campaign) : undefined };
  };
  // A further list for the line below the boxes; undefined, and so no line, unless the setting
  // reads "fiyat1" to "fiyat10".
  const display = listNumber(setting('gorsel'));
  return (
    <ScrollView contentContainerStyle={styles.result}>
      <Text role="heading" style={styles.name}>
        {`${item.name} (${item.unit})`}
      </Text>
      <View style={styles.codes}>
        <Text style={styles.text}>{item.code}</Text>
        <Text style={styles.text}>{item.barcode}</Text>
      </View>
      {unsure === 'unread' ? (
        <Text role="alert" style={[styles.text, styles.missing]}>
          {translate._('Kampanya okunamadı, fiyat farklı olabilir.')}
        </Text>
      ) : null}
      {lists.map((n, at) => {
        // A list without an amount gets no box. If that is the first one, the next box doesn't
        // become big in its place, because size goes by position in `lists`.
        const prices = priceIn(n);
        return (
          prices && <PriceBox key={n} name={listName(n)} big={at === 0} {...{ ...prices, withoutVat }} />
        );
      })}
      {display ? <DisplayPrice list={display} prices={priceIn(display)} rates={rates} /> : null}
      {unsure === 'asked' ? <Text style={styles.text}>{translate._('Kampanyaya bakılıyor...')}</Text> : null}
      {pictures.length ? (
        <ScrollView horizontal showsHorizontalScrollIndicator={false}>
          {pictures.map(uri => (
            <Pressable
              key={uri}
              role="button"
              accessibilityLabel={translate._('Fotoğrafı büyüt')}
              onPress={() =>
                navigation.push('NuvImageManager', {
                  _key_kayit: item.key,
                  kayitturu: 'scf_stokkart',
                  extraInfo: item.code,
                  name: item.name,
                  isVisibleImageModal: true,
                })
              }
            >
              <Image source={{ uri }} style={styles.picture} accessibilityIgnoresInvertColors />
            </Pressable>
          ))}
        </ScrollView>
      ) : null}
    </ScrollView>
  );
}

interface Prices {
  /**
   * Kept beside the campaign's price so that the box can show it struck through.
   */
  price: Amount;
  /** The campaign's price, in place of the list's. */
  own: Amount | undefined;
}

interface PriceProps extends Prices {
  name: string;
  withoutVat: boolean;
  big: boolean;
}

/**
 * Draws one list's price with VAT and, if `withoutVat` is set, the net amount below it. With a
 * campaign, the list's price is struck through above the new one, unless it is zero: a list price
 * of 0 and a campaign price of 80 show just the 80.
 */
function PriceBox({ name, price, own, withoutVat, big }: PriceProps) {
  const now = own ?? price;
  // Zero counts as no price: the box then says so and leaves out both the VAT note and the net
  // line.
  const hasPrice = !now.gross.eq(0);
  return (
    <View style={styles.box}>
      <View style={styles.codes}>
        <Text style={styles.list}>{translate._(name)}</Text>
        {hasPrice ? <Text style={styles.text}>{translate._('(Kdv Dahil)')}</Text> : null}
      </View>
      {own && !price.gross.eq(0) ? <Text style={styles.old}>{money(price.gross, price)}</Text> : null}
      <Text
        adjustsFontSizeToFit
        numberOfLines={1}
        style={[styles.price, big && styles.big, own && styles.campaign]}
      >
        {hasPrice ? money(now.gross, now) : translate._('Fiyat yok')}
      </Text>
      {withoutVat && hasPrice ? (
        <Text style={styles.net}>{`${translate._('KDV HARİÇ')}  ${money(now.net, now)}`}</Text>
      ) : null}
    </View>
  );
}

interface DisplayProps {
  list: PriceNumber;
  prices: Prices | undefined;
  rates: CurrencyRateRow[];
}

/** What is paid in the company's own currency, whatever the list keeps it in. */
function DisplayPrice({ list, prices, rates }: DisplayProps) {
  if (!prices) return null;
  // The campaign's price goes first here too, so this line agrees with the box of the same list.
  const now = prices.own ?? prices.price;
  // The price is already shown, further up.
  const isShown = now.currency === data.anadovizadi && shownLists().includes(list);
  // With lists [1, 2] shown, list 2 in the company's currency is skipped, but list 2 in a foreign
  // one is converted, and list 3 appears in either case.
  if (isShown || now.gross.eq(0)) return null;
  // The parameter counts from 0 and the columns from 1: a missing value or 0 gives "kur1", 2 gives
  // "kur3".
  const column = `kur${Number(parameter('sis.doviz.genel') || 0) + 1}` as RateField;
  // Without a usable rate there is no amount, and the line says so. The converted amount keeps the
  // list's number of decimals; only the currency is exchanged for the company's.
  const amount = inMainCurrency(now, rates, column);
  return (
    <Text style={styles.net}>
      {`${translate._(listName(list))}: ${amount ? money(amount, { ...now, currency: data.anadovizadi }) : translate._('Kur bulunamadı.')}`}
    </Text>
  );
}

/**
 * In a style array the later entry wins, so `big` (60) must follow `price` (34), and `campaign`
 * must follow it to change the colour.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, padding: 24 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, textAlign: 'center' },
  missing: { color: colors.TEXTERROR },
  result: { padding: 12, gap: 12, width: '100%', maxWidth: 800, alignSelf: 'center' },
  name: { fontSize: 22, fontWeight: 'bold', color: colors.TEXTDARK },
  codes: { flexDirection: 'row', justifyContent: 'space-between', gap: 12 },
  box: { paddingTop: 12, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
  list: { flex: 1, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  old: {
    fontSize: 22,
    textAlign: 'right',
    textDecorationLine: 'line-through',
    color: colors.TEXTDARK,
  },
  price: { fontSize: 34, fontWeight: 'bold', textAlign: 'right', color: colors.TEXTDARK },
  big: { fontSize: 60 },
  campaign: { color: colors.TEXTERROR },
  net: { fontSize: fonts.FONTSIZETEXT, textAlign: 'right', color: colors.TEXTDARK },
  picture: { width: 110, height: 110, marginRight: 8, borderRadius: 8, resizeMode: 'contain' },
});
