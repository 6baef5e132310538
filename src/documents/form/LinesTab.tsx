/*
 * Shows the document's lines with the barcode bar and a bar for total and promotions above them.
 * Lines come from the session, are turned into card rows with a computed line total, and lose
 * their prices if the user may not see amounts. The same right picks the standard designs, so
 * layout and data agree. A press opens the line or its serials, and the menu can open the designer
 * with the row as it is shown.
 */
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { Big, divideOrZero, formatNumber, toBigOrZero } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import type { AnyDocumentLine } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { useCardDesign } from '@/framework/form/lineCards';
import { withoutPrices } from '@/framework/records/amountRights';
import { rowDesign as designOf } from '@/framework/rows/rowDesign';
import { lineCardColumns, toCardRow } from '@/framework/session/cardRow';
import type { Row } from '@/framework/session/editingSession';
import { NoLines, SessionLines } from '@/framework/session/SessionLines';
import { useSession } from '@/framework/session/useSession';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { maySeeAmounts } from '../documentSetup';
import { openLineMenu, openLineOrSerials } from '../lines/lineMenu';
import { openPromotions } from './documentActions';
import { EntryBar } from './EntryBar';
import type { OpenDocument } from './openDocument';

/**
 * The field 'satirtutari' in these designs is not read from the line; LinesTab adds it to each row
 * from lineTotal.
 */
const withAmounts = designOf(
  ['kod #1E8CCC 14 left 2', 'miktar+birim black 16 bold right 2 miktar'],
  ['aciklama black 14 left 1'],
  [
    'birimfiyati+doviz black 13 left 2 para',
    '"%"+indirimtoplam black 13 center 1 para',
    'satirtutari+doviz black 15 bold right 2 para',
  ],
);
/**
 * For users who may not see amounts: the same cards without price, discount and line total.
 */
const withoutAmounts = designOf(
  ['kod #1E8CCC 14 left 2', 'miktar+birim black 16 bold right 2 miktar'],
  ['aciklama black 14 left 1'],
);
/** Layouts of the table that wide windows show. */
const tableWithAmounts = designOf([
  'kod #1E8CCC 14 left 2',
  'aciklama black 14 left 5',
  'miktar+birim black 14 bold right 2 miktar',
  'birimfiyati+doviz black 14 right 2 para',
  '"%"+indirimtoplam black 14 right 2 para',
  'satirtutari+doviz black 14 bold right 2 para',
]);
const tableWithoutAmounts = designOf([
  'kod #1E8CCC 14 left 2',
  'aciklama black 14 left 5',
  'miktar+birim black 14 bold right 2 miktar',
]);

/**
 * Returns what all pieces of a line come to after its discounts, as text in the line's own currency and not rounded.
 * With VAT if the line's price includes it. '0' if it has no amount yet.
 */
function lineTotal(line: Partial<AnyDocumentLine>): string {
  // The amount is divided by the exchange rate, then reduced by the discount. With an amount of
  // 3000, a rate of 30 and a discount of 10, this gives 100, then 100 × 90 / 100 = '90'. A rate
  // that is absent, zero or negative counts as 1, so the amount stays as it is and nothing is
  // divided by zero.
  const rate = toBigOrZero(line.dovizkuru);
  return divideOrZero(toBigOrZero(line.tutari), rate.gt(0) ? rate : new Big(1))
    .times(new Big(100).minus(toBigOrZero(line.indirimtoplam)))
    .div(100)
    .toFixed();
}

/** Material slips and requests have card designs of their own. */
const DESIGN_SUFFIX: Record<string, string> = { MAL: 'MAL', TLP: 'TLP' };

/** The tab with the barcode bar, the document's total and its lines. */
export function LinesTab({ document }: { document: OpenDocument }) {
  const { setup, linesLocked } = document;
  // Calls that are still out keep the notice for an empty document away, since their answers may
  // bring lines.
  const { lines, pendingCalls } = useSession(document.session);
  const marked = useObservable(document.highlightedLine);
  const seesAmounts = maySeeAmounts(setup);
  // Needs the document's page of lines; its absence isn't handled.
  const { types, titles, fieldNames } = lineCardColumns(document.linesPage!);
  // The computed total has no column on the page, so its type and title are added by hand.
  const columns = {
    fieldNames,
    types: { ...types, satirtutari: 'numeric' },
    titles: { ...titles, satirtutari: 'Satır Tutarı' },
  };
  const standard = seesAmounts ? withAmounts : withoutAmounts;
  // The suffix keeps designs apart: 'MAL' uses 'Scf2201m_kalemlerMAL', while an invoice, 'FAT',
  // has no entry and uses 'Scf2201m_kalemler'.
  const [design, layOut] = useCardDesign(
    document,
    `Scf2201m_kalemler${DESIGN_SUFFIX[setup.type] ?? ''}`,
    standard,
    columns,
    seesAmounts ? tableWithAmounts : tableWithoutAmounts,
  );
  // The total is added before prices are taken out, so that it goes through the same filter. The
  // designer gets rows from here too and so shows a user no more than the list does.
  const shown = (line: Partial<AnyDocumentLine>): Row => {
    const card = { ...toCardRow(line), satirtutari: lineTotal(line) };
    return seesAmounts ? card : withoutPrices(card);
  };

  return (
    <View style={styles.tab}>
      {linesLocked ? null : <EntryBar document={document} />}
      <TotalBar document={document} />
      {lines.length || pendingCalls ? null : <NoLines isLocked={linesLocked} />}
      <SessionLines
        isOrder={setup.type === 'SIP' || setup.type === 'TEK'}
        session={document.session}
        design={design}
        fields={columns}
        highlightedLine={marked}
        toCardRow={shown}
        onPress={id => void openLineOrSerials(document, id)}
        onMenu={id => void openLineMenu(document, id, line => layOut(shown(line)))}
      />
    </View>
  );
}

/** Shows the document's total and how many promotions fit it. One row, so that the lines below don't move. */
function TotalBar({ document }: { document: OpenDocument }) {
  // Only the count is used here; what the promotions are matters once openPromotions runs.
  const promotions = useObservable(document.overview.promotions).length;
  const total = useObservable(document.overview.total);
  // With neither promotions nor a total the bar takes no room. With a total alone its label is
  // 'Genel Toplam'; once there are promotions, their count and the button take the label's place
  // and the amount stays at the right.
  if (!promotions && !total) return null;
  return (
    <View style={styles.overview}>
      <Text style={styles.text}>
        {promotions ? `${promotions}${translate._(' uygun promosyon')}` : translate._('Genel Toplam')}
      </Text>
      {promotions ? (
        <NuvButton
          text={translate._('Uygula')}
          style={styles.apply}
          onPress={() => void openPromotions(document)}
        />
      ) : null}
      {total ? (
        <Text
          testID="genel-toplam"
          accessibilityLabel={`${translate._('Genel Toplam')} ${formatNumber(total.net, 2)} ${total.currency}`}
          style={styles.total}
        >
          {`${formatNumber(total.net, 2)} ${total.currency}`}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  overview: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 48,
    paddingHorizontal: 12,
    backgroundColor: colors.LISTBACKGROUND,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  text: { flexShrink: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  apply: { minHeight: 44 },
  total: {
    marginLeft: 'auto',
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTDARK,
  },
  tab: { flex: 1, backgroundColor: colors.TEXTLIGHT },
});
