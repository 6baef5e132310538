/*
 * Lets the user say which serials and lots of a sold line come back, and answers copies of those
 * details with the chosen quantities. Entries of the user and scanned codes are merged on every
 * render, so sum, limits and answer follow a scan while the dialog is open. Closing with "Vazgeç"
 * answers undefined.
 */
import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { type Observable, useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { codeTextOf, type QueuedCode } from '@/framework/barcode/scanQueue';
import { detailName } from '@/framework/session/lineInfo';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvCheckBox } from '@/ui/fields/NuvSwitch';
import type { AskForReturnedDetails, SoldDetail } from './returnLines';

/** Asks as `AskForReturnedDetails` says. Serials among the `scans` are chosen by themselves, also while it is open. */
export const askForReturnedDetails = (
  scans: Observable<readonly QueuedCode[]>,
  ...[name, details, quantity]: Parameters<AskForReturnedDetails>
): ReturnType<AskForReturnedDetails> =>
  openDialog<SoldDetail[]>(
    'İade Edilenler',
    close => (
      <ReturnedDetailsDialog scans={scans} name={name} details={details} most={quantity} close={close} />
    ),
    {
      isQuestion: true,
    },
  );

function ReturnedDetailsDialog(p: {
  scans: Observable<readonly QueuedCode[]>;
  name: string;
  details: SoldDetail[];
  most: Big;
  close: (back?: SoldDetail[]) => void;
}) {
  // If there is only one, the user just confirms it.
  const [typed, setTyped] = useState<Record<number, string | null>>(
    p.details.length === 1 ? { 0: p.most.toFixed() } : {},
  );
  const scanned = useObservable(p.scans).map(codeTextOf);
  // An entry of the user wins over a scan, even an empty one, because `??` only falls through for
  // null or undefined. A scan counts for serials alone: a lot's code doesn't tell how many come
  // back.
  const quantityOf = (one: SoldDetail, at: number) =>
    typed[at] ?? (one.turu === 'S' && scanned.includes(detailName(one)) ? '1' : '');
  const quantities = p.details.map((one, at) => toBigOrZero(quantityOf(one, at)));
  const returnedDetails = p.details.flatMap((one, at): SoldDetail[] =>
    quantities[at]!.gt(0) ? [{ ...one, miktar: quantities[at]!.toFixed() }] : [],
  );
  const sum = quantities.reduce((all, one) => all.plus(one), new Big(0));
  // Two limits hold together: the sum against the line, and each detail against its own sold
  // quantity. With 5 to return, 4 of a lot that sold 3 still blocks the button.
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
          // Only details above zero are in here, in the order in which they were sold.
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
        // Clearing stores an empty string rather than null, or a scanned serial would tick itself
        // again.
        const change = (value: string | null | undefined) => setTyped({ ...typed, [at]: value ?? '' });
        const label = `${detailName(one)} (${formatNumber(toBigOrZero(one.miktar))})`;
        return one.turu === 'S' ? (
          <NuvCheckBox
            key={at}
            label={detailName(one)}
            value={!!quantityOf(one, at)}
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
