/*
 * Draws the inputs for one row and keeps no state of its own. What it shows comes from the
 * selected version of the row or, if there is none, from the row with its first quantity. Typing,
 * stepping and choosing a unit all go through one function, which writes to the model's selection;
 * the new values come back through the props.
 */
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { toBig } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { hasRight } from '@/core/rights';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvNumberInput } from '@/ui/fields/NuvTextInput';
import type { ListModel } from './listModel';
import type { Row } from './types';

/** Rights to give a discount on a document's lines, by kind of document. */
const DISCOUNT_RIGHTS: Record<string, string> = {
  FAT: 'gen.scf.scf3000.03',
  IRS: 'gen.scf.scf3000.02',
  TEK: 'gen.scf.scf3000.04',
  SIP: 'gen.scf.scf3000.01',
};

/**
 * Draws the fields for quantity, unit and discount of a selected row or, where every row takes a quantity, of any row.
 */
export function QuantityInputs({ model, selected, row }: { model: ListModel; selected: Row[]; row: Row }) {
  const { lots, isDepoSayim, TSIFSifType } = model.openedList.screenParams.props;
  const quantityOfEveryRow = model.body.pick?.quantityOfEveryRow;
  // Compared by id, because the selected row carries the entered values and need not be the same
  // object as the drawn one.
  const selectedRow = selected.find(one => model.idOf(one) === model.idOf(row));
  // Undefined for lists where not every row takes a quantity; spreading it then adds nothing.
  const firstQuantity = quantityOfEveryRow?.(row, model.context);
  const item: Row = selectedRow ?? { ...row, ...firstQuantity };
  const minimum = isDepoSayim || quantityOfEveryRow ? 0 : 1;
  /** Changes what is entered for the row. Selects it first if needed. */
  const change = (values: Partial<Row>) => {
    // Must stay conditional: toggling a row that is already selected would remove it from the
    // selection.
    if (!selectedRow) model.selection.toggle(row);
    // The first change also stores the first quantity, which until then was only displayed. The
    // new values come last, so they win over it.
    model.selection.updateRow(row, selectedRow ? values : { ...firstQuantity, ...values });
  };
  /** Adds to the quantity, but doesn't go below the least. */
  const step = (by: number) => {
    // Where every row takes a quantity, an empty field counts as 0, so one step up gives 1.
    const now = toBig(item.selectedMiktar || (quantityOfEveryRow && '0'));
    const next = now?.plus(by);
    // A step that would go below the minimum is dropped, not cut to the minimum: with a minimum of
    // 1, stepping down from 1.5 would give 0.5, so 1.5 stays. If there is no number to start from,
    // either button enters the minimum. Typed quantities don't pass through here.
    change({ selectedMiktar: next?.gte(minimum) ? next.toFixed() : (now?.toFixed() ?? String(minimum)) });
  };
  // Products with serial numbers have no quantity here: it follows from the serials, which are entered later.
  const hasQuantity = lots || !['S', 'L'].includes(row.takip);
  // Undefined for kinds of document outside the table; the discount field is then left out without
  // asking for a right.
  const discount = DISCOUNT_RIGHTS[TSIFSifType];
  // With lots the unit is plain text behind the quantity, so the choice of units is left out. It
  // is also left out where every row takes a quantity and the row has no list of units. Emptying
  // the choice falls back to the row's `anabirimkey`.
  return (
    <View style={[styles.controls, quantityOfEveryRow && styles.filled]}>
      {lots || (quantityOfEveryRow && !item.birimList) ? null : (
        <NuvCombo
          label="Birim"
          hideLabel={Boolean(quantityOfEveryRow)}
          options={item.birimList ?? []}
          value={item.selectedBirim}
          onChange={selectedBirim => change({ selectedBirim: selectedBirim ?? row.anabirimkey })}
          style={styles.unit}
        />
      )}
      {hasQuantity ? (
        <View style={styles.count}>
          <NuvButton icon="remove" label="Azalt" color={colors.ACTIONNEGATIVE} onPress={() => step(-1)} />
          <NuvQuantityInput
            label="Miktar"
            hideLabel={Boolean(quantityOfEveryRow)}
            decimals={decimalsFor('miktar')}
            value={item.selectedMiktar}
            onChange={selectedMiktar => change({ selectedMiktar })}
            style={styles.number}
          />
          <NuvButton icon="add" label="Arttır" color={colors.ACTIONPOSITIVE} onPress={() => step(1)} />
          {lots ? <Text style={styles.of}>{lots.unit}</Text> : null}
        </View>
      ) : null}
      {discount && hasRight(discount) ? (
        <NuvNumberInput
          label="İnd1%"
          decimals={2}
          limit={100}
          value={item.indirim1}
          onChange={indirim1 => change({ indirim1 })}
          style={styles.discount}
        />
      ) : null}
    </View>
  );
}

/**
 * The inputs wrap onto a further line where the width is short. The unit takes up the spare width,
 * while the number and discount fields keep theirs.
 */
const styles = StyleSheet.create({
  controls: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-end', gap: 8, padding: 8 },
  filled: { justifyContent: 'flex-end', paddingTop: 0 },
  unit: { flexGrow: 1, flexBasis: 84, marginBottom: 0 },
  count: { flexDirection: 'row', alignItems: 'flex-end', gap: 4 },
  number: { width: 76, marginBottom: 0 },
  of: { minHeight: 33, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  discount: { width: 70, marginBottom: 0 },
});
