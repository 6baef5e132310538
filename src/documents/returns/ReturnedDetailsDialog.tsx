import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { detailName } from '@/framework/session/lineInfo';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvCheckBox } from '@/ui/fields/NuvSwitch';
import type { AskForReturnedDetails, SoldDetail } from './returnLines';

export const askForReturnedDetails: AskForReturnedDetails = (name, details, quantity) =>
  openDialog<SoldDetail[]>(
    'İade Edilenler',
    close => <ReturnedDetailsDialog name={name} details={details} most={quantity} close={close} />,
    {
      isQuestion: true,
    },
  );

function ReturnedDetailsDialog(p: {
  name: string;
  details: SoldDetail[];
  most: Big;
  close: (back?: SoldDetail[]) => void;
}) {
  // If there is only one, the user just confirms it.
  const [typed, setTyped] = useState<Record<number, string | null>>(
    p.details.length === 1 ? { 0: p.most.toFixed() } : {},
  );
  const quantities = p.details.map((_, at) => toBigOrZero(typed[at]));
  const returnedDetails = p.details.flatMap((one, at): SoldDetail[] =>
    quantities[at]!.gt(0) ? [{ ...one, miktar: quantities[at]!.toFixed() }] : [],
  );
  const sum = quantities.reduce((all, one) => all.plus(one), new Big(0));
  const isPossible =
    sum.lte(p.most) && quantities.every((one, at) => one.lte(toBigOrZero(p.details[at]!.miktar)));
  return (
    <DialogBox
      title="İade Edilenler"
      buttons={[
        {
          text: 'Tamam',
          color: colors.ACTIONPOSITIVE,
          disabled: !returnedDetails.length || !isPossible,
          onPress: () => p.close(returnedDetails),
        },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => p.close() },
      ]}
    >
      <Text style={styles.name}>{p.name}</Text>
      <Text style={[styles.text, !isPossible && styles.wrong]}>
        {`${translate._('Seçilen')}: ${formatNumber(sum)} / ${formatNumber(p.most)}`}
      </Text>
      {p.details.map((one, at) => {
        const change = (value: string | null | undefined) => setTyped({ ...typed, [at]: value ?? '' });
        const label = `${detailName(one)} (${formatNumber(toBigOrZero(one.miktar))})`;
        return one.turu === 'S' ? (
          <NuvCheckBox
            key={at}
            label={detailName(one)}
            value={!!typed[at]}
            onChange={on => change(on ? '1' : '')}
          />
        ) : (
          <NuvQuantityInput key={at} label={label} value={typed[at] ?? ''} onChange={change} />
        );
      })}
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  name: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, marginBottom: 8 },
  wrong: { color: colors.TEXTERROR },
});
