/*
 * Shows what a scanned product costs, in up to three price lists and, if set, in the company's
 * main currency. A code goes through the queue to `lookUp`, which sets the answer to reading, then
 * to missing or found, and to found once more when the campaign is settled. A counter guards the
 * steps after each wait, so a late reply can't replace a newer one. `FoundProduct` works out the
 * prices from product and campaign, and the parts below it choose which of the two amounts holds.
 * Rates and photos load on their own and don't hold up the price.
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
import {
  type CodeKind,
  fetchCampaignOf,
  fetchPictures,
  fetchProductWithPrices,
  type PriceLookup,
} from './priceLookup';
import {
  applyCampaign,
  convertToMainCurrency,
  type PricedProduct,
  priceInList,
  type RateField,
  type ShownPrice,
} from './prices';

/** Returns a kind of code that the user can choose for the barcode bar. */
const createScanMode = (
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
/**
 * The kind decides how the product is fetched: 'barkod' may stand for a box or a scales label,
 * while 'stokkodu' gives the prices of the main unit.
 */
const SCAN_MODES = [
  createScanMode('barkodgir', 'B', 'barkod', 'Barkod Numarası', 'Barkod'),
  createScanMode('stokkodugir', 'S', 'stokkodu', 'Stok Kodu', 'Stok Kodu'),
];

/** Returns one of the company's settings for this screen; "" if it isn't set. */
const companySetting = (name: string): string => String(parameter(`scf.fiyatgor.${name}`) ?? '');
/**
 * Typed like this, `find` returns a PriceNumber without a cast. A setting such as "fiyat11"
 * matches none of them and counts as no price.
 */
const PRICE_NUMBERS: readonly PriceNumber[] = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10];
/** Returns 3 for "fiyat3", the third price. Undefined for anything else. */
const priceNumberOf = (field: string): PriceNumber | undefined =>
  PRICE_NUMBERS.find(n => field === `fiyat${n}`);
/**
 * Returns the numbers of the prices that the company wants to show, three at most. The first one if it has chosen none.
 */
const shownPriceNumbers = (): PriceNumber[] => {
  // Only an empty first setting falls back to fiyat1. An unknown name becomes [] and is dropped by
  // `flatMap`, so the result can have fewer than three numbers, or none.
  const chosen = [1, 2, 3].flatMap(
    n => priceNumberOf(companySetting(`fiyatgor_${n}`) || (n === 1 ? 'fiyat1' : '')) ?? [],
  );
  // A Set keeps the order of first appearance: 2, 1, 2 becomes [2, 1]. The order matters, as the
  // campaign applies to the first list, and the numbers must not repeat, as they are React keys
  // below.
  return [...new Set(chosen)];
};
/** Returns the company's name for a price; "Fiyat 3" if it has none. */
const priceName = (n: PriceNumber): string => String(parameter(`scf.stok.fiyat${n}`) ?? `Fiyat ${n}`);

/** Returns key and name of the active branches, after "GENEL" (general) with the key "0". */
const branchChoices = (): [string, string][] => [
  ['0', 'GENEL'],
  ...data.subeler
    .filter(one => Number(one.aktifpasif) === 1)
    .map((one): [string, string] => [keyText(one._key), one.subeadi]),
];

/** Returns a price with its currency: "38,50 ₺". */
const formatPrice = (value: Big, { decimals, currency }: Pick<ShownPrice, 'decimals' | 'currency'>) =>
  `${formatNumber(value, decimals)} ${zxcommon.getDovizSymbol(currency) || data.anadovizadi}`;

/** What is known of the scanned code. */
type LookupState = { code: string; kind: CodeKind } & (
  | { state: 'reading' }
  | { state: 'missing'; text: string }
  | ({ state: 'found' } & PriceLookup)
);

/** Users scan a product and see its price. A newer scan replaces the one before, answered or not. */
export function PriceCheckScreen({ componentId }: { componentId: string }) {
  // Undefined until the first lookup; the screen then asks the user to scan something.
  const [answer, setAnswer] = useState<LookupState>();
  // '0' is the key of "GENEL" in `branchChoices`, used if there is no text for a default branch.
  const [branch, setBranch] = useState(() => keyText(data.ontanimli_sube_key) || '0');
  // Starts with the rates that are already loaded, so a conversion needn't wait for the call
  // below.
  const [rates, setRates] = useState<CurrencyRateRow[]>(data.dovizKurList);
  // Number of the newest lookup. It is a ref because a running lookup must see the current number
  // after its waits, not the one from the render it began in.
  const lastLookupId = useRef(0);
  // The same branch as in the state, kept for `lookUp`, whose closure is made once and would go on
  // seeing the first branch.
  const currentBranch = useRef(branch);

  useEffect(() => {
    void webservice.call<CurrencyRateRow[]>(methods.dovizKurlari, {}, { silent: true }).then(outcome => {
      // A failed call or an empty list keeps the old rates. Without them, prices in other
      // currencies couldn't be converted.
      if (outcome.state === 'done' && outcome.reply.result?.length) setRates(outcome.reply.result);
    });
  }, []);

  // Made once, since the queue below holds on to it. It may therefore use refs, setters and module
  // code, but not `branch` or `answer`, which would stay as they were at the first render.
  const [lookUp] = useState(() => async (kind: CodeKind, code: string) => {
    const mine = ++lastLookupId.current;
    setAnswer({ code, kind, state: 'reading' });
    const product = await fetchProductWithPrices(kind, code);
    // If scan A took number 1 and scan B number 2, A's reply ends here because 1 isn't 2. It
    // neither sounds the error nor replaces what B shows.
    if (mine !== lastLookupId.current) return;
    // A text instead of a product is the reason to show: nothing was found, or the server didn't
    // answer.
    if (typeof product === 'string') {
      void playErrorSound();
      return setAnswer({ code, kind, state: 'missing', text: product });
    }
    // Replaces the whole answer, so 'asked' disappears when the second result comes without a
    // `campaignState`.
    const show = (found: PriceLookup) => setAnswer({ code, kind, state: 'found', ...found });
    // Shows the price at once. A campaign follows when it is known.
    show({ product, campaignState: 'asked' });
    // Reads the ref only after the product has arrived, so a branch chosen in the meantime is the
    // one asked for.
    const found = await fetchCampaignOf(product, currentBranch.current);
    // Checked again, because another lookup may have started while the campaign was being fetched.
    if (mine === lastLookupId.current) show(found);
  });
  // Kept in the state so that a new render doesn't replace the queue.
  const [queue] = useState(
    () =>
      new ScanQueue<CodeKind>(async (kind, [entry]) => {
        // Not awaited: the handler returns true without waiting for the server, even for a code
        // that turns out to be missing. If lookups overlap, the counter settles which one is
        // shown.
        void lookUp(kind, String(entry?.no));
        return true;
      }),
  );

  const options = branchChoices();
  // Empty if the current branch isn't among the active ones.
  const branchName = options.find(([key]) => key === branch)?.[1] ?? '';
  async function chooseBranch() {
    const chosen = await pickOption({ title: 'Şube Seçiniz', options, value: branch });
    // Undefined counts as no choice. The same branch again would only repeat the lookup.
    if (chosen === undefined || chosen === branch) return;
    // The ref changes at once, the state only with the next render. The lookup started below reads
    // the ref and so asks for the new branch.
    currentBranch.current = chosen;
    setBranch(chosen);
    // The price in view was that of the other branch.
    if (answer) void lookUp(answer.kind, answer.code);
  }

  // The key of `FoundProduct` contains the lookup's number. It stays the same when the campaign
  // arrives, so loaded photos remain, and it changes with the next lookup, which starts without
  // the photos of the product before.
  return (
    <View style={styles.screen}>
      <NuvNavbar title="Fiyat Gör" onBack={() => navigation.pop(componentId)} />
      <BarcodeBar
        queue={queue}
        modes={SCAN_MODES}
        offersDefinitions={false}
        buttons={[
          {
            icon: 'business',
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
          onRetry={() => void lookUp(answer.kind, answer.code)}
        />
      ) : answer?.state === 'missing' ? (
        <View style={styles.middle}>
          <Text role="alert" style={[styles.text, styles.missing]}>
            {answer.text}
          </Text>
          <NuvButton
            text={translate._('Tekrar Dene')}
            icon="refresh"
            onPress={() => void lookUp(answer.kind, answer.code)}
          />
        </View>
      ) : answer ? (
        <FoundProduct key={`${answer.code}/${lastLookupId.current}`} {...answer} rates={rates} />
      ) : (
        <View style={styles.middle}>
          <Text style={styles.text}>{translate._('Fiyatını görmek istediğiniz ürünü okutun.')}</Text>
        </View>
      )}
    </View>
  );
}

/**
 * Shows a product's prices and photos. The prices aren't kept in a state but worked out at each
 * render, so a campaign or new rates that arrive later show up without further steps.
 */
function FoundProduct({
  product,
  campaign,
  campaignState,
  rates,
}: PriceLookup & { rates: CurrencyRateRow[] }) {
  const [pictures, setPictures] = useState<string[]>([]);
  // Depends on the product alone. Both results of a lookup carry the same product object, so the
  // campaign's arrival doesn't fetch the photos again.
  useEffect(() => {
    let left = false;
    void fetchPictures(product).then(found => {
      if (!left) setPictures(found);
    });
    // Runs on unmounting or when the product changes. Photos that arrive after that are dropped.
    return () => {
      left = true;
    };
  }, [product]);
  const showsWithoutVat = isYes(companySetting('kdvharicfiyat'), true);
  const lists = shownPriceNumbers();
  // Undefined if the product has no such price; its box is then left out. The campaign counts for
  // the first list only: with the lists [2, 1] and 10 percent off, price 2 is lowered and price 1
  // stays as it is.
  const pricesIn = (list: PriceNumber): Prices | undefined => {
    const listPrice = priceInList(product, list);
    return (
      listPrice && {
        listPrice,
        campaignPrice: list === lists[0] ? applyCampaign(product, listPrice, campaign) : undefined,
      }
    );
  };
  // Set apart from the three lists above, so it can name a list that has no box. The campaign
  // isn't applied to it then.
  const displayedList = priceNumberOf(companySetting('gorsel'));
  return (
    <ScrollView contentContainerStyle={styles.result}>
      <Text role="heading" style={styles.name}>
        {`${product.name} (${product.unit})`}
      </Text>
      <View style={styles.codes}>
        <Text style={styles.text}>{product.code}</Text>
        <Text style={styles.text}>{product.barcode}</Text>
      </View>
      {campaignState === 'unread' ? (
        <Text role="alert" style={[styles.text, styles.missing]}>
          {translate._('Kampanya okunamadı, fiyat farklı olabilir.')}
        </Text>
      ) : null}
      {lists.map((n, at) => {
        // The position is that in the settings: if the product lacks the first price, the second
        // one doesn't become large in its place.
        const prices = pricesIn(n);
        return (
          prices && (
            <PriceBox
              key={n}
              name={priceName(n)}
              isLarge={at === 0}
              {...{ ...prices, product, showsWithoutVat }}
            />
          )
        );
      })}
      {displayedList ? (
        <MainCurrencyPrice
          list={displayedList}
          prices={pricesIn(displayedList)}
          product={product}
          rates={rates}
        />
      ) : null}
      {campaignState === 'asked' ? (
        <Text style={styles.text}>{translate._('Kampanyaya bakılıyor...')}</Text>
      ) : null}
      {pictures.length ? (
        <ScrollView horizontal showsHorizontalScrollIndicator={false}>
          {pictures.map(uri => (
            <Pressable
              key={uri}
              role="button"
              accessibilityLabel={translate._('Fotoğrafı büyüt')}
              onPress={() =>
                navigation.push('NuvImageManager', {
                  _key_kayit: product.key,
                  kayitturu: 'scf_stokkart',
                  extraInfo: product.code,
                  name: product.name,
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

/**
 * A list's price and what the campaign makes of it. Users of this take the campaign's price if
 * there is one, otherwise the list price.
 */
interface Prices {
  listPrice: ShownPrice;
  /** The campaign's price, which holds instead. */
  campaignPrice: ShownPrice | undefined;
}

interface WeighedPriceProps {
  product: PricedProduct;
  /** Price of the product's unit. */
  price: Big;
  /**
   * Currency of `price`: the list's own, or the main currency after a conversion.
   */
  currency: string;
}

/** Shows what the goods with the scanned scales label cost: "1,25 Kilogram: 387,50 ₺". Draws nothing for other codes. */
function WeighedPrice({ product: { weight, unit }, price, currency }: WeighedPriceProps) {
  // The price comes in unrounded, and only the product of price and weight is rounded, to two
  // decimals. Rounding the price first could shift the total.
  if (!weight) return null;
  return (
    <Text adjustsFontSizeToFit numberOfLines={1} style={styles.weighed}>
      {`${formatNumber(weight)} ${unit}: ${formatPrice(price.times(weight), { decimals: 2, currency })}`}
    </Text>
  );
}

interface PriceProps extends Prices {
  product: PricedProduct;
  name: string;
  showsWithoutVat: boolean;
  isLarge: boolean;
}

/** Shows one price; with a campaign the old one struck through. */
function PriceBox({ product, name, listPrice, campaignPrice, showsWithoutVat, isLarge }: PriceProps) {
  // Without a campaign price, be it still asked for, unread or not meant for this list, the list
  // price holds.
  const validPrice = campaignPrice ?? listPrice;
  // A price of 0 counts as none: the box says so and leaves out the VAT note, the net price and
  // the weighed amount.
  const hasPrice = !validPrice.withVat.eq(0);
  return (
    <View style={styles.box}>
      <View style={styles.codes}>
        <Text style={styles.list}>{translate._(name)}</Text>
        {hasPrice ? <Text style={styles.text}>{translate._('(Kdv Dahil)')}</Text> : null}
      </View>
      {campaignPrice && !listPrice.withVat.eq(0) ? (
        <Text style={styles.old}>{formatPrice(listPrice.withVat, listPrice)}</Text>
      ) : null}
      <Text
        adjustsFontSizeToFit
        numberOfLines={1}
        style={[styles.price, isLarge && styles.big, campaignPrice && styles.campaign]}
      >
        {hasPrice ? formatPrice(validPrice.withVat, validPrice) : translate._('Fiyat yok')}
      </Text>
      {showsWithoutVat && hasPrice ? (
        <Text
          style={styles.net}
        >{`${translate._('KDV HARİÇ')}  ${formatPrice(validPrice.withoutVat, validPrice)}`}</Text>
      ) : null}
      {hasPrice ? (
        <WeighedPrice product={product} price={validPrice.withVat} currency={validPrice.currency} />
      ) : null}
    </View>
  );
}

interface DisplayProps {
  list: PriceNumber;
  prices: Prices | undefined;
  product: PricedProduct;
  rates: CurrencyRateRow[];
}

/** Shows a price in the company's main currency. Draws nothing if it is shown like that already. */
function MainCurrencyPrice({ list, prices, product, rates }: DisplayProps) {
  if (!prices) return null;
  const validPrice = prices.campaignPrice ?? prices.listPrice;
  // A price in the main currency is skipped only if its list has a box above. Otherwise it appears
  // here, converted at a rate of 1.
  const isShown = validPrice.currency === data.anadovizadi && shownPriceNumbers().includes(list);
  if (isShown || validPrice.withVat.eq(0)) return null;
  // The setting counts from 0 and the columns from 1: a 1 gives 'kur2', and no setting gives
  // 'kur1'. The cast checks nothing, so only 0 to 3 lead to a column.
  const column = `kur${Number(parameter('sis.doviz.genel') || 0) + 1}` as RateField;
  // Undefined without a rate, which is said in place of an amount. The amount isn't rounded, so
  // `WeighedPrice` can multiply it exactly, and it is shown with the decimals of the stored price.
  const amount = convertToMainCurrency(validPrice, rates, column);
  return (
    <View>
      <Text style={styles.net}>
        {`${translate._(priceName(list))}: ${amount ? formatPrice(amount, { ...validPrice, currency: data.anadovizadi }) : translate._('Kur bulunamadı.')}`}
      </Text>
      {amount ? <WeighedPrice product={product} price={amount} currency={data.anadovizadi} /> : null}
    </View>
  );
}

/**
 * In an array of styles the later entry wins: `big` turns the font size of `price` from 34 into 60
 * and leaves the rest, and `campaign` changes only its color.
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
  weighed: { fontSize: 24, fontWeight: 'bold', textAlign: 'right', color: colors.TEXTDARK },
  net: { fontSize: fonts.FONTSIZETEXT, textAlign: 'right', color: colors.TEXTDARK },
  picture: { width: 110, height: 110, marginRight: 8, borderRadius: 8, resizeMode: 'contain' },
});
