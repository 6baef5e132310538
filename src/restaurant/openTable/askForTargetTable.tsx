/*
 * Asks where picked order lines go: to which hall, to which of its tables, and how much of each
 * line. Choosing a hall decides which tables are offered. Confirming looks up hall and table by
 * their keys and builds the answer from them and the counts. Nothing is moved here, nor is it
 * checked whether guests sit at that table: the caller does this with `to`, and shows `title` in
 * its question.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { type Key, keyText, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { TableOrderLine } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { tableTitle } from '@/restaurant/board/boardActions';
import { quantityDecimals } from '@/restaurant/shared/amounts';
import type { Hall } from '@/restaurant/shared/types';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvStepper } from '@/ui/fields/NuvStepper';

interface MoveTarget {
  /** The table as the waiter calls it: "Bahçe - Masa: 5". */
  title: string;
  to: { _key_rst_masa: Key; _key_rst_salon: Key; _key_sis_sube: Key };
  /**
   * Lines are named by key alone; the caller finds the rest among the lines it has read.
   */
  moves: { eskikalem: { _key: Key }; aktarilanmiktar: string }[];
}

interface TargetQuestion {
  lines: readonly TableOrderLine[];
  halls: readonly Hall[];
  /** The hall that the lines come from. */
  first: Hall;
}

/** Asks which table lines are moved to, and how much of each. */
export const askForTargetTable = (wanted: TargetQuestion): Promise<MoveTarget | undefined> =>
  openDialog<MoveTarget>('Siparişleri Taşı', close => <TargetDialog {...wanted} close={close} />);

function TargetDialog({
  lines,
  halls,
  first,
  close,
}: TargetQuestion & { close: (target?: MoveTarget) => void }) {
  // Undefined if the chosen key fits no hall: then no tables are offered, and `done` does nothing.
  const [hall, setHall] = useState<Hall | undefined>(first);
  // "0" means that no table is chosen yet, which keeps "Tamam" disabled.
  const [table, setTable] = useState('0');
  // Holds just the quantities that were changed, by the key of their line.
  const [counts, setCounts] = useState<Record<string, string>>({});
  // A line that wasn't touched moves with its whole quantity.
  const countOf = (line: TableOrderLine) => counts[keyText(line._key)] ?? toBigOrZero(line.miktar).toFixed();
  function done() {
    // The combo gives keys as text, hence `sameKey` instead of a plain comparison.
    const target = hall?.__masalar.find(one => sameKey(one._key, table));
    if (!hall || !target) return;
    close({
      title: tableTitle(hall, target),
      to: { _key_rst_masa: target._key, _key_rst_salon: hall._key, _key_sis_sube: hall._key_sis_sube },
      moves: lines.map(line => ({ eskikalem: { _key: line._key }, aktarilanmiktar: countOf(line) })),
    });
  }
  // The steppers run from 1 to the line's quantity. Of a line with 0.5, both limits are 0.5, so it
  // can only move as a whole.
  return (
    <DialogBox
      title="Siparişleri Taşı"
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, disabled: table === '0', onPress: done },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <View style={styles.fields}>
        <NuvCombo
          label="Salon"
          options={halls.map(one => [keyText(one._key), one.salonadi] as const)}
          value={keyText(hall?._key)}
          onChange={key => {
            setHall(halls.find(one => sameKey(one._key, key)));
            // The table chosen before belongs to the other hall. If it stayed, "Tamam" would be
            // enabled but `done` would find no table.
            setTable('0');
          }}
        />
        <NuvCombo
          label="Masa"
          options={(hall?.__masalar ?? []).map(one => [keyText(one._key), one.masano] as const)}
          value={table}
          onChange={setTable}
        />
        <Text style={styles.label}>{translate._('Kalemler')}</Text>
        {lines.map(line => (
          <NuvStepper
            key={keyText(line._key)}
            label={line.stokadi}
            value={countOf(line)}
            min={Math.min(1, Number(line.miktar))}
            max={Number(line.miktar)}
            decimals={quantityDecimals(line.miktar)}
            onChange={count => setCounts({ ...counts, [keyText(line._key)]: toBigOrZero(count).toFixed() })}
          />
        ))}
      </View>
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  fields: { gap: 12 },
  label: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTMODAL },
});
