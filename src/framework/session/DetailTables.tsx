import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { toBig, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvNumberInput } from '@/ui/fields/NuvTextInput';
import type { OpenRecord } from './editContext';
import type { LineId, Row } from './editingSession';
import type { LineEditor } from './lineEditor';
import { detailName, mainUnitName } from './lineInfo';
import { useServerValue } from './useServerValue';
import { useSession } from './useSession';

interface Props {
  record: OpenRecord;
  id: LineId;
  editor: LineEditor;
}

/**
 * React hook for the table of a line's serials, lots or variants; `rows` is [] if it has none. `change` sends new
 * values of one to the server at once. `openMenu` opens a menu with "Sil" and deletes the entry if the user chooses
 * that, without a further question; it does nothing if the line is read-only. Both show a failure themselves.
 */
function useLineDetails({ record, id, editor }: Props, list: 'm_seriler' | 'm_varyantlar') {
  const line = useSession(record.session).findLine(id);
  const rows: Row[] = line?.[list] ?? [];
  const locked = editor.form.isReadOnly.get();
  return {
    rows,
    unit: line ? mainUnitName(line) : '',
    locked,
    decimals: decimalsFor('miktar'),
    change: (row: Row, value: Row) => editor.changeDetail({ list, name: detailName(row), value }),
    openMenu: async (row: Row) => {
      if (locked) return;
      const entry = await pickMenuEntry('İşlem Seçiniz', [{ key: 'delete', text: 'Sil' }]);
      if (entry) await editor.changeDetail({ list, name: detailName(row) });
    },
  };
}

/** `unit`: unit of the quantities in the first column. */
const TableHeader = ({ texts, unit }: { texts: [string, string]; unit?: string }) => (
  <View style={styles.head}>
    {texts.map((text, at) => (
      <Text key={text} style={styles.headText}>
        {at === 0 && unit ? `${translate._(text)} (${unit})` : translate._(text)}
      </Text>
    ))}
  </View>
);

/** The serials of a line. Pressing one offers to delete it. */
export function SerialTable(props: Props) {
  const { rows, openMenu } = useLineDetails(props, 'm_seriler');
  return (
    <ScrollView style={styles.list}>
      <TableHeader texts={['Miktar', 'Seri Numarası']} />
      {rows.map((row, at) => (
        <Pressable key={at} role="button" onPress={() => void openMenu(row)} style={styles.row}>
          <Text style={styles.text}>{toBig(row.miktar)?.round(0, 0).toFixed()}</Text>
          <Text style={styles.text}>{detailName(row)}</Text>
        </Pressable>
      ))}
    </ScrollView>
  );
}

/** The lots of a line, with quantities that can be changed. Pressing a name offers to delete the lot. */
export function LotTable(props: Props) {
  const { rows, unit, locked, decimals, change, openMenu } = useLineDetails(props, 'm_seriler');
  return (
    <ScrollView style={styles.list} keyboardShouldPersistTaps="handled">
      <TableHeader texts={['Miktar', 'Lot Numarası']} unit={unit} />
      {rows.map((row, at) => (
        <View key={String(row._key ?? at)} style={styles.row}>
          <QuantityOrPrice
            label={`${translate._('Miktar')} ${detailName(row)}`}
            value={row.miktar}
            decimals={decimals}
            locked={locked}
            onDone={miktar => change(row, { miktar })}
          />
          <Pressable role="button" onPress={() => void openMenu(row)} style={styles.name}>
            <Text style={styles.text}>{detailName(row)}</Text>
          </Pressable>
        </View>
      ))}
    </ScrollView>
  );
}

/**
 * The variants of a line, with quantities and prices that can be changed. `prices`: set if the user may not change or
 * not even see them.
 */
export function VariantTable({ prices, ...props }: Props & { prices?: 'locked' | 'hidden' }) {
  const { rows, locked, decimals, change, openMenu } = useLineDetails(props, 'm_varyantlar');
  return (
    <ScrollView style={styles.list} keyboardShouldPersistTaps="handled">
      <TableHeader texts={['Varyant', prices === 'hidden' ? 'Adet' : 'Adet / Fiyat']} />
      {rows.map((row, at) => {
        const name = detailName(row);
        return (
          <View key={String(row._key ?? at)} style={styles.row}>
            <Pressable role="button" onPress={() => void openMenu(row)} style={styles.name}>
              <Text style={styles.text}>{name}</Text>
            </Pressable>
            <View style={styles.values}>
              <QuantityOrPrice
                label={`${translate._('Miktar')} ${name}`}
                value={row.miktar}
                decimals={decimals}
                locked={locked}
                onDone={miktar => change(row, { miktar })}
              />
              {prices === 'hidden' ? null : (
                <QuantityOrPrice
                  isPrice
                  label={`${translate._('Birim Fiyat')} ${name}`}
                  value={row.birimfiyati}
                  // Prices have decimals even where quantities are whole numbers.
                  decimals={decimalsFor('para')}
                  locked={locked || prices === 'locked'}
                  onDone={birimfiyati => change(row, { birimfiyati })}
                />
              )}
            </View>
          </View>
        );
      })}
    </ScrollView>
  );
}

interface ValueProps {
  label: string;
  value: unknown;
  decimals: number;
  locked: boolean;
  /** It is a price, else a quantity. */
  isPrice?: boolean;
  /** Sends the value. Resolves when the server has answered. */
  onDone: (value: string) => Promise<void>;
}

/**
 * An input that sends its value when the user leaves it; for a quantity also buttons for one more and one less, which
 * send at once. An emptied input sends nothing.
 */
function QuantityOrPrice({ label, decimals, locked, isPrice, ...props }: ValueProps) {
  const { value, change, field } = useServerValue(props.value, props.onDone);
  const Input = isPrice ? NuvNumberInput : NuvQuantityInput;
  const changeBy = (difference: number) => {
    const next = toBigOrZero(value).plus(difference);
    void change(next.lt(0) ? '0' : next.toFixed());
  };
  const hasSteps = !locked && !isPrice;
  return (
    <View style={styles.value}>
      {hasSteps ? (
        <NuvButton icon="remove-circle" label={`${label} −1`} onPress={() => changeBy(-1)} />
      ) : null}
      <Input
        {...field}
        label={label}
        hideLabel
        decimals={decimals}
        isMoney={isPrice}
        readonly={locked}
        style={styles.input}
      />
      {hasSteps ? <NuvButton icon="add-circle" label={`${label} +1`} onPress={() => changeBy(1)} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  list: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  head: { flexDirection: 'row', padding: 12, backgroundColor: colors.TABBARBACKGROUND },
  headText: { flex: 1, fontWeight: 'bold', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 52,
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 4,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  name: { flex: 1, minHeight: 44, justifyContent: 'center' },
  text: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  values: { gap: 4 },
  value: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  input: { width: 96, marginBottom: 0 },
});
