import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { toBig } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { zxcommon } from '@/core/zxcommon';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvNumberInput } from '@/ui/fields/NuvTextInput';
import type { ListModel } from './listModel';
import type { Row } from './types';

/** Who may give a discount on a document's lines. */
const DISCOUNT_RIGHTS: Record<string, string> = {
  FAT: 'gen.scf.scf3000.03',
  IRS: 'gen.scf.scf3000.02',
  TEK: 'gen.scf.scf3000.04',
  SIP: 'gen.scf.scf3000.01',
};

/** Quantity, unit and discount of a ticked row, or of every row where all take a quantity. */
export function QuantityInputs({ model, selected, row }: { model: ListModel; selected: Row[]; row: Row }) {
  const { lots, isDepoSayim, TSIFSifType } = model.openedList.screenParams.props;
  const fill = model.body.pick?.quantityOfEveryRow;
  const chosen = selected.find(one => model.idOf(one) === model.idOf(row));
  const first = fill?.(row, model.context);
  const item: Row = chosen ?? { ...row, ...first };
  const least = isDepoSayim || fill ? 0 : 1;
  const change = (values: Partial<Row>) => {
    if (!chosen) model.selection.toggle(row);
    model.selection.updateRow(row, chosen ? values : { ...first, ...values });
  };
  const step = (by: number) => {
    const now = toBig(item.selectedMiktar || (fill && '0'));
    const next = now?.plus(by);
    change({ selectedMiktar: next?.gte(least) ? next.toFixed() : (now?.toFixed() ?? String(least)) });
  };
  // Serials are counted one by one, where they are entered.
  const counted = lots || !['S', 'L'].includes(row.takip);
  const discount = DISCOUNT_RIGHTS[TSIFSifType];
  return (
    <View style={[styles.controls, fill && styles.filled]}>
      {lots || (fill && !item.birimList) ? null : (
        <NuvCombo
          label="Birim"
          hideLabel={Boolean(fill)}
          options={item.birimList ?? []}
          value={item.selectedBirim}
          onChange={selectedBirim => change({ selectedBirim: selectedBirim ?? row.anabirimkey })}
          style={styles.unit}
        />
      )}
      {counted ? (
        <View style={styles.count}>
          <NuvButton icon="remove" label="Azalt" color={colors.ACTIONNEGATIVE} onPress={() => step(-1)} />
          <NuvQuantityInput
            label="Miktar"
            hideLabel={Boolean(fill)}
            decimals={decimalsFor('miktar')}
            value={item.selectedMiktar}
            onChange={selectedMiktar => change({ selectedMiktar })}
            style={styles.number}
          />
          <NuvButton icon="add" label="Arttır" color={colors.ACTIONPOSITIVE} onPress={() => step(1)} />
          {lots ? <Text style={styles.of}>{lots.unit}</Text> : null}
        </View>
      ) : null}
      {discount && zxcommon.getAuth(discount) ? (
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

const styles = StyleSheet.create({
  controls: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-end', gap: 8, padding: 8 },
  filled: { justifyContent: 'flex-end', paddingTop: 0 },
  unit: { flexGrow: 1, flexBasis: 84, marginBottom: 0 },
  count: { flexDirection: 'row', alignItems: 'flex-end', gap: 4 },
  number: { width: 76, marginBottom: 0 },
  of: { minHeight: 33, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  discount: { width: 70, marginBottom: 0 },
});
