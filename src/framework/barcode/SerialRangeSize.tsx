import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { formatNumber, toBig } from '@/core/numbers';
import { translate } from '@/core/translate';

interface Props {
  start?: string;
  end?: string;
  /** Whether each serial ends in a check digit, which isn't counted. */
  hasCheckDigit?: boolean;
}

/** Returns how many serials there are from "A098" to "A101"; undefined if the two don't fit together. */
export function countSerials({ start = '', end = '', hasCheckDigit }: Props): string | undefined {
  const [first, last] = [start, end].map(serial =>
    /^(.*?)(\d+)$/.exec(hasCheckDigit ? serial.trim().slice(0, -1) : serial.trim()),
  );
  if (!first || !last || first[1] !== last[1]) return undefined;
  const count = toBig(last[2])!.minus(first[2]!).plus(1);
  return count.gt(0) ? count.toFixed() : undefined;
}

/** Shows how many serials a range has, so that a typing error is seen before they are added. */
export function SerialRangeSize(range: Props) {
  const count = countSerials(range);
  return count ? (
    <Text role="status" style={styles.size}>{`${formatNumber(count)} ${translate._('Adet')}`}</Text>
  ) : null;
}

const styles = StyleSheet.create({
  size: {
    paddingVertical: 6,
    fontSize: fonts.FONTSIZETEXTMODAL,
    fontWeight: 'bold',
    textAlign: 'center',
    color: colors.TEXTDARK,
  },
});
