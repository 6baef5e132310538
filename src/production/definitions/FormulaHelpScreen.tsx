import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { NuvNavbar } from '@/ui/page/NuvNavbar';

type HelpRow = readonly [text: string, symbol: string];
const EMPTY_ROW: HelpRow = ['', ''];
const MEASURES = [
  'Miktarı',
  'En',
  'Boy',
  'Yükseklik',
  'Alan',
  'Net Ağırlık',
  'Brüt Ağırlık',
  'Net Hacim',
  'Brüt Hacim',
];

/**
 * Returns the rows for a product's measures, such as ['Mamül En (Ana Birim)', 'F2']. `numberBeforeFirst`: 10 if the
 * first one would be F11. `skippedCount`: how many are left out at the beginning; the others keep their numbers.
 */
const createMeasureRows = (
  owner: string,
  unit: string,
  numberBeforeFirst: number,
  skippedCount = 0,
): HelpRow[] =>
  MEASURES.slice(skippedCount).map((name, at) => [
    `${owner} ${name} (${unit})`,
    `F${numberBeforeFirst + skippedCount + at + 1}`,
  ]);

const helpRows: readonly HelpRow[] = [
  ['Açıklama', 'Formül'],
  ['Üretim Emir Miktarı', 'M'],
  ...[1, 2, 3, 4, 5].map((n): HelpRow => [`İlk Satır Özel Alan ${n}`, `A${n}`]),
  EMPTY_ROW,
  ...createMeasureRows('Mamül', 'Ana Birim', 0),
  EMPTY_ROW,
  ...createMeasureRows('Mamül', 'Satır Birimi', 10),
  EMPTY_ROW,
  ...createMeasureRows('Satır Malzeme', 'Ana Birim', 20, 1),
  EMPTY_ROW,
  ...createMeasureRows('Satır Malzeme', 'Satır Birimi', 30, 1),
  EMPTY_ROW,
  ['Yukarı Yuvarlama Fonksiyonu', 'YY(sayi)'],
  ['Ondalık Sayı Fonksiyonu', 'O(sayi)'],
];

/** Shows what the letters in a recipe's formulas stand for. */
export function FormulaHelpScreen({ componentId, title }: { componentId: string; title: string }) {
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={() => navigation.pop(componentId)} />
      <ScrollView>
        {helpRows.map(([text, symbol], at) => (
          <View key={`${symbol}${at}`} style={styles.row}>
            <Text style={[styles.text, !at && styles.bold]}>{translate._(text)}</Text>
            <Text style={[styles.symbol, !at && styles.bold]}>{translate._(symbol)}</Text>
          </View>
        ))}
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#F0EFED' },
  row: { flexDirection: 'row', borderWidth: 1, borderColor: '#BCBFC6' },
  text: { flex: 1, margin: 5, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  symbol: {
    flex: 1,
    marginTop: 5,
    textAlign: 'center',
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTDARK,
  },
  bold: { fontWeight: 'bold' },
});
