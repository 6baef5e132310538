import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { hasKey, keyText } from '@/core/keys';
import { useObservable } from '@/core/observable';
import { GUESTS, pricesOf } from '@/restaurant/shared/options';
import { needs } from '@/restaurant/shared/restaurantData';
import { PERSONS, type Row } from '@/restaurant/shared/types';
import { DialogBox, openSheet } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import type { Option } from '@/ui/fields/options';
import type { Choices } from './orderEntry';
import type { Order } from './pendingOrder';

export type SearchMode = '' | 'urunara' | 'barkod';

interface Props {
  order: Order;
  search: SearchMode;
  onSearch: (mode: SearchMode) => void;
}

/** What holds for the next lines: waiter, bill, guests, price. */
export async function showOptions(props: Props): Promise<void> {
  const { house, kind } = props.order.opening;
  const parts = ['waiters', 'currencies', ...(kind === 'unpayable' ? (['unpayable'] as const) : [])] as const;
  if ((await Promise.all(parts.map(part => needs(house, part)))).every(Boolean))
    await openSheet<void>('Diğer', close => <Options {...props} close={() => close()} />);
}

const people = (rows: readonly Row[]): Option<string>[] => [
  ['', '...'],
  ...rows.map((one): Option<string> => [keyText(one._key), one.adisoyadi]),
];

function Options({ order, search, onSearch, close }: Props & { close: () => void }) {
  const choices = useObservable(order.choices);
  const { house, kind, table } = order.opening;
  const { par } = house;
  const combo = (label: string, name: keyof Choices, options: Option<string>[], readonly = false) => (
    <NuvCombo
      label={label}
      options={options}
      readonly={readonly}
      value={hasKey(choices[name]) ? String(choices[name]) : ''}
      onChange={value => order.choose({ [name]: value })}
    />
  );
  return (
    <DialogBox title="Diğer" buttons={[{ text: 'Kapat', color: colors.LISTGRAYDARK, onPress: close }]}>
      <View style={styles.fields}>
        {kind === 'unpayable' ? combo('Ödenmez', 'unpayable', people(house.unpayable)) : null}
        {kind === 'table' ? (
          <>
            {combo(
              'Hesap',
              'person',
              PERSONS.map(person => [String(person), String(person)]),
            )}
            {combo(
              'Kişi Sayısı',
              'guests',
              par.guestsNeeded ? [['-', '-'], ...GUESTS] : GUESTS,
              !!table?.order,
            )}
          </>
        ) : null}
        {combo('Garson', 'waiter', people(house.waiters), par.waiterFixed)}
        {par.priceChoice
          ? combo('Fiyat', 'price', pricesOf(house.menu.find(one => one.__urunler.length)?.__urunler[0]))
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
          ...house.currencies.map((one): Option<string> => [keyText(one._key), one.adi]),
        ])}
      </View>
    </DialogBox>
  );
}

const styles = StyleSheet.create({ fields: { gap: 8 } });
