import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { hasKey, keyText } from '@/core/keys';
import { useObservable } from '@/core/observable';
import type { WaiterRow } from '@/core/records/restaurant';
import { GUEST_COUNTS, priceOptions } from '@/restaurant/shared/options';
import { ensurePart } from '@/restaurant/shared/restaurantData';
import { PERSON_NUMBERS } from '@/restaurant/shared/types';
import { DialogBox, openSheet } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import type { Option } from '@/ui/fields/options';
import type { Choices } from './orderEntry';
import type { PendingOrder } from './pendingOrder';

export type SearchMode = '' | 'urunara' | 'barkod';

interface Props {
  order: PendingOrder;
  search: SearchMode;
  onSearch: (mode: SearchMode) => void;
}

/**
 * Lets the waiter choose what holds for the next dishes and the order: waiter, bill, number of guests, price list,
 * currency, search field. Each choice takes effect at once. Waits until it is closed. Not shown if its lists can't be
 * loaded, which he is told.
 */
export async function showOptions(props: Props): Promise<void> {
  const { restaurantData, kind } = props.order.place;
  const parts = ['waiters', 'currencies', ...(kind === 'unpayable' ? (['unpayable'] as const) : [])] as const;
  if ((await Promise.all(parts.map(part => ensurePart(restaurantData, part)))).every(Boolean))
    await openSheet<void>('Diğer', close => <OptionsDialog {...props} close={() => close()} />);
}

/** Returns people to choose from, with "..." for none at the top. */
const personOptions = (rows: readonly Pick<WaiterRow, '_key' | 'adisoyadi'>[]): Option<string>[] => [
  ['', '...'],
  ...rows.map((one): Option<string> => [keyText(one._key), one.adisoyadi]),
];

function OptionsDialog({ order, search, onSearch, close }: Props & { close: () => void }) {
  const choices = useObservable(order.choices);
  const { restaurantData, kind, table } = order.place;
  const { parameters } = restaurantData;
  const combo = (label: string, name: keyof Choices, options: Option<string>[], readonly = false) => (
    <NuvCombo
      label={label}
      options={options}
      readonly={readonly}
      value={hasKey(choices[name]) ? String(choices[name]) : ''}
      onChange={value => order.setChoices({ [name]: value })}
    />
  );
  return (
    <DialogBox title="Diğer" buttons={[{ text: 'Kapat', color: colors.LISTGRAYDARK, onPress: close }]}>
      <View style={styles.fields}>
        {kind === 'unpayable' ? combo('Ödenmez', 'unpayable', personOptions(restaurantData.unpayable)) : null}
        {kind === 'table' ? (
          <>
            {combo(
              'Hesap',
              'person',
              PERSON_NUMBERS.map(person => [String(person), String(person)]),
            )}
            {combo(
              'Kişi Sayısı',
              'guests',
              parameters.needsGuestCount ? [['-', '-'], ...GUEST_COUNTS] : GUEST_COUNTS,
              !!table?.order,
            )}
          </>
        ) : null}
        {combo('Garson', 'waiter', personOptions(restaurantData.waiters), parameters.isWaiterFixed)}
        {parameters.hasPriceChoice
          ? combo(
              'Fiyat',
              'price',
              priceOptions(restaurantData.menu.find(one => one.__urunler.length)?.__urunler[0]),
            )
          : null}
        <NuvCombo
          label="Ürün Ara / Barkod Alanı Açılsın mı?"
          options={[
            ['', 'Hayır'],
            ['urunara', 'Ürün Ara'],
            ['barkod', 'Barkod'],
          ]}
          value={search}
          onChange={onSearch}
        />
        {combo('Döviz', 'currency', [
          ['', '-'],
          ...restaurantData.currencies.map((one): Option<string> => [keyText(one._key), one.adi]),
        ])}
      </View>
    </DialogBox>
  );
}

const styles = StyleSheet.create({ fields: { gap: 8 } });
