import { useEffect } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { toBigOrZero } from '@/core/numbers';
import { Observable, useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { appServices } from '@/framework/appServices';

/**
 * What the company can still spend at its integrator, shown above all lists of electronic documents. Undefined until it
 * is known.
 */
const remainingCredit = new Observable<unknown>(undefined);

/**
 * Reads the remaining credit from the server for all headers that show it. Without an answer they show none; the user
 * isn't told.
 */
export async function refreshCredit(
  app: Pick<typeof appServices, 'callServer'> = appServices,
): Promise<void> {
  const outcome = await app.callServer('efa_kontor_sayisi', {}, { silent: true });
  remainingCredit.set(resultOf(outcome));
}

/** Credit that one document costs, by kind. */
const creditPerDocument = { 'e-fatura': '1', 'e-arşiv': '0.6', 'e-irsaliye': '0.6' };
type EDocumentName = keyof typeof creditPerDocument;

/**
 * Returns the credit, formatted, and how many whole documents of this kind it pays for: 12.5 gives "20" e-dispatch
 * notes. Two empty texts if there is no credit or it isn't known.
 */
export function describeCredit(credit: unknown, name: EDocumentName): [credit: string, documents: string] {
  if (!credit) return ['', ''];
  const documents = toBigOrZero(credit).div(creditPerDocument[name]).round(0, 0);
  return [zxcommon.zxNumericEdit(toBigOrZero(credit), 'para'), documents.toFixed()];
}

/**
 * Returns the header of a list of electronic documents. When the list opens, it fetches the credit that the company has
 * left at its integrator, and shows it with the number of documents of this kind that it pays for.
 */
export const creditHeader = (name: EDocumentName) =>
  function CreditHeader() {
    const [credit, documents] = describeCredit(useObservable(remainingCredit), name);
    useEffect(() => {
      remainingCredit.set(undefined);
      void refreshCredit();
    }, []);
    return (
      <Text style={styles.line}>
        {credit}
        <Text style={styles.word}>{` ${translate._('NUV Kontör')} (`}</Text>
        {documents}
        <Text style={styles.word}>{` ${translate._(name)})`}</Text>
      </Text>
    );
  };

const styles = StyleSheet.create({
  line: {
    textAlign: 'right',
    paddingHorizontal: 12,
    paddingTop: 8,
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.TEXTDARK,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  word: { fontWeight: 'bold' },
});
