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

/** What the company still has with its integrator: one count for all boxes. */
const remainingCredit = new Observable<unknown>(undefined);

export async function refreshCredit(
  app: Pick<typeof appServices, 'callServer'> = appServices,
): Promise<void> {
  const outcome = await app.callServer('efa_kontor_sayisi', {}, { silent: true });
  remainingCredit.set(resultOf(outcome));
}

const creditPerDocument = { 'e-fatura': '1', 'e-arşiv': '0.6', 'e-irsaliye': '0.6' };
type EDocumentName = keyof typeof creditPerDocument;

/** The count, and how many documents of a kind it pays for; nothing when there is no count. */
export function describeCredit(count: unknown, name: EDocumentName): [count: string, documents: string] {
  if (!count) return ['', ''];
  const documents = toBigOrZero(count).div(creditPerDocument[name]).round(0, 0);
  return [zxcommon.zxNumericEdit(toBigOrZero(count), 'para'), documents.toFixed()];
}

/** For `top`. */
export const creditHeader = (name: EDocumentName) =>
  function CreditHeader() {
    const [count, documents] = describeCredit(useObservable(remainingCredit), name);
    useEffect(() => {
      remainingCredit.set(undefined);
      void refreshCredit();
    }, []);
    return (
      <Text style={styles.line}>
        {count}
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
