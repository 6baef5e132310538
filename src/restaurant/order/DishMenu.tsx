/*
 * Shows the menu in two columns and keeps two things apart: the place in the heading tree, which
 * decides the headings on the left, and the heading whose dishes are shown on the right. Search
 * finds passed in by the parent replace those dishes. The chosen price, the currency and the count
 * for the next dish live in the pending order's observables, so a change there redraws the prices
 * or count buttons. Taps on dishes are only reported; nothing is ordered here.
 */
import { useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { isYes } from '@/core/flags';
import { fonts } from '@/core/fonts';
import { hasKey, keyText } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import type { Dish, MenuHeading } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { formatCount, priceWithTax, taxStateOfPrice } from '@/restaurant/shared/amounts';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import { widestWordWidth } from '@/ui/page/textWidth';
import { headingsToShow, isDishShown, type MenuPosition, menuGroups, positionAfterTap } from './menuHeadings';
import { currencyName, dishPrice } from './orderLine';
import type { PendingOrder } from './pendingOrder';

interface Props {
  order: PendingOrder;
  /** What a search has found, in place of a heading's dishes. */
  found?: Dish[];
  /**
   * Called on every tap on a group or heading, even the one already shown.
   */
  onPlace: () => void;
  onDish: (dish: Dish) => void;
}

/**
 * Texts, not numbers, because `order.count` holds text and is compared with these as it stands.
 */
const COUNTS = ['1', '2', '3', '4', '5'];
/** Room for a heading's longest word. */
const HEADING = 95;

/** Shows the menu: headings at the left, their dishes beside them. `onDish` is called by a tap on a dish. */
export function DishMenu({ order, found, onPlace, onDish }: Props) {
  const { restaurantData, hall } = order.place;
  const { menu, parameters } = restaurantData;
  const groups = menuGroups(menu);
  // A single group is chosen from the start, since its button is not drawn and could not be
  // tapped. With several groups none is chosen until the waiter taps one.
  const [place, setPlace] = useState<MenuPosition>({ group: groups.length === 1 ? groups[0] : undefined });
  const [shown, setShown] = useState<MenuHeading>();
  // Subscribes to the order's choices: another price can change both which dishes pass the filter
  // below and what they cost.
  const { price, currency } = useObservable(order.choices);
  // `found` wins even when it is empty, so a search without finds shows no dishes instead of
  // falling back to the open heading's, and the hint says so. Finds pass the same filter as a
  // heading's dishes.
  const dishes = (found ?? shown?.__urunler ?? []).filter(dish =>
    isDishShown(dish, price, hall._key_sis_sube, parameters.hidesFreeDishes),
  );

  // A main heading also moves the place, which can change the headings on the left; any other
  // heading only changes the dishes. The new place is worked out from the current one, so the same
  // heading can lead elsewhere depending on where the waiter stands.
  function open(heading: MenuHeading) {
    if (isYes(heading.anamenu)) setPlace(positionAfterTap(menu, place, heading));
    setShown(heading);
    onPlace();
  }
  // The price includes tax, and whether the stored price already contains it is looked up for the
  // chosen price. A currency chosen for the order names the amount ahead of the dish price's own.
  // Zero or less gives an empty text, so such a dish shows no price.
  const priceText = (dish: Dish) => {
    const { birimfiyati, _key_sis_doviz } = dishPrice(dish, price, hall._key_sis_sube);
    const name = currencyName(restaurantData.currencies, hasKey(currency) ? currency : _key_sis_doviz);
    const taxed = priceWithTax(birimfiyati, { kdv: dish.kdvsatis, kdvdurumu: taxStateOfPrice(dish, price) });
    return taxed.gt(0) ? `${formatNumber(taxed, 2)} ${name}` : '';
  };
  const heading = { minHeight: parameters.headingHeight };
  // Shrinks the letters until the widest word fits its button, and never enlarges them. With a
  // font size of 20 and a widest word of 190, the factor is 95 / 190 = 0.5 and the size 10; a word
  // of 80 would give 1.19, which is capped at 1.
  const letters = (text: string) => ({
    fontSize:
      parameters.headingFontSize *
      Math.min(1, HEADING / widestWordWidth(text, parameters.headingFontSize, true)),
  });
  return (
    <View style={styles.menu}>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={styles.headings}
        contentContainerStyle={styles.list}
      >
        {(groups.length > 1 ? groups : []).map(group => (
          <NuvButton
            key={group}
            text={group || translate._('TANIMSIZ')}
            color={group === place.group ? colors.ACTIONPOSITIVE : colors.BUTTONDARK}
            style={[styles.heading, heading]}
            styleText={letters(group)}
            onPress={() => {
              // The new place has no main heading, so none from the former group stays in force.
              // Without clearing `shown`, dishes of that group would remain beside the new
              // headings.
              setPlace({ group });
              setShown(undefined);
              onPlace();
            }}
          />
        ))}
        {headingsToShow(menu, place).map(one => (
          <NuvButton
            key={keyText(one._key)}
            text={one.aciklama}
            color={
              one === shown || one.kodu === place.main?.kodu ? colors.NUVLOGOORANGE : colors.ACTIONBUTTONCOLOR
            }
            style={[styles.heading, heading]}
            styleText={[letters(one.aciklama), isYes(one.anamenu) && styles.main]}
            onPress={() => open(one)}
          />
        ))}
      </ScrollView>
      <View style={styles.right}>
        <NextDishCount order={order} />
        <ScrollView contentContainerStyle={styles.dishes} keyboardShouldPersistTaps="handled">
          {dishes.map(dish => (
            <Pressable
              key={keyText(dish._key)}
              role="button"
              testID={dish.aciklama}
              onPress={() => onDish(dish)}
              style={({ pressed }) => [
                styles.dish,
                { minHeight: parameters.dishHeight },
                pressed && styles.pressed,
              ]}
            >
              <Text numberOfLines={2} style={[styles.name, { fontSize: parameters.dishFontSize }]}>
                {dish.aciklama}
              </Text>
              <Text style={styles.price}>{priceText(dish)}</Text>
            </Pressable>
          ))}
          {dishes.length ? null : (
            <Text style={styles.hint}>
              {translate._(found ? 'Ürün bulunamadı.' : 'Soldan bir menü başlığı seçin.')}
            </Text>
          )}
        </ScrollView>
      </View>
    </View>
  );
}

/** Shows how many of the next dish are ordered, and changes it. */
function NextDishCount({ order }: { order: PendingOrder }) {
  // The count belongs to the order, not to this component, so a change made elsewhere shows up
  // here too.
  const count = useObservable(order.count);
  // Any count outside 1 to 5, such as 12, lights the last button, which then shows that count
  // instead of the dots.
  const isOther = !COUNTS.includes(count);
  // The accessibility label keeps the bare text, so the button for 3 is labelled with 3 even while
  // it reads "3 X".
  const button = (text: string, chosen: boolean, onPress: () => void) => (
    <Pressable
      key={text}
      role="button"
      accessibilityLabel={`${translate._('Miktar')} ${text}`}
      onPress={onPress}
      style={[styles.count, chosen && styles.chosen]}
    >
      <Text style={[styles.countText, chosen && styles.chosenText]}>
        {/* As the order writes it: numbers alone could be seats or courses. */}
        {chosen && COUNTS.includes(text) ? `${text} X` : text}
      </Text>
    </Pressable>
  );
  // An undefined answer from the keypad leaves the count as it was.
  async function other() {
    const typed = await askForNumberOnKeypad();
    if (typed !== undefined) order.count.set(typed);
  }
  return (
    <View style={styles.counts}>
      {COUNTS.map(text => button(text, text === count, () => order.count.set(text)))}
      {button(isOther ? formatCount(count) : '...', isOther, () => void other())}
    </View>
  );
}

/**
 * A heading has 116 - 1 (border) - 12 (list padding) - 8 (own padding) = 95 for its text, which is
 * `HEADING`; change these together. Dishes stand two in a row: a third basis of 45% does not fit,
 * and `maxWidth` keeps a lone last dish from growing across the row.
 */
const styles = StyleSheet.create({
  menu: { flex: 5, flexDirection: 'row' },
  headings: { width: 116, flexGrow: 0, flexShrink: 0, borderRightWidth: 1, borderColor: colors.BORDERCOLOR },
  list: { padding: 6, gap: 6 },
  heading: { paddingHorizontal: 4 },
  main: { textDecorationLine: 'underline' },
  right: { flex: 1 },
  counts: { flexDirection: 'row', borderBottomWidth: 1, borderColor: colors.BORDERCOLOR },
  count: { flex: 1, minHeight: 44, alignItems: 'center', justifyContent: 'center' },
  countText: { fontSize: fonts.FONTSIZEHEADERTEXT, color: colors.TEXTDARK },
  chosen: { backgroundColor: colors.BUTTONDARK },
  chosenText: { fontWeight: 'bold', color: colors.TEXTLIGHT },
  dishes: { flexDirection: 'row', flexWrap: 'wrap', padding: 6, gap: 6 },
  dish: {
    flexBasis: '45%',
    maxWidth: '49%',
    flexGrow: 1,
    padding: 8,
    borderRadius: 8,
    justifyContent: 'space-between',
    backgroundColor: '#E3EBF4',
  },
  pressed: { backgroundColor: '#BFD3E8' },
  name: { fontWeight: 'bold', color: colors.TEXTDARK },
  price: { fontSize: fonts.FONTSIZESMALLTEXT, textAlign: 'right', color: colors.LISTGRAYDARK },
  hint: {
    flex: 1,
    padding: 24,
    fontSize: fonts.FONTSIZETEXT,
    textAlign: 'center',
    color: colors.LISTGRAYDARK,
  },
});
