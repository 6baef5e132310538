import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useCell } from '@/core/cell';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { amount, Big, over, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { withoutPrices } from '@/framework/records/amounts';
import { design as designOf, type RowDesign } from '@/framework/rows/design';
import { getListDesign } from '@/framework/rows/stored';
import type { Row } from '@/framework/session/editingSession';
import { cardOf, unitsOf } from '@/framework/session/lineCard';
import { SessionLines } from '@/framework/session/SessionLines';
import { useSession } from '@/framework/session/useSession';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { maySeeAmounts } from '../entry';
import { pressLine, showLineMenu } from '../lines/lineMenu';
import { offerPromotions } from './actions';
import { EntryBar } from './EntryBar';
import type { OpenDocument } from './openDocument';

const withAmounts = designOf(
  ['kod #1E8CCC 14 left 2', 'miktar+birim black 16 bold right 2 miktar'],
  ['aciklama black 14 left 1'],
  [
    'birimfiyati+doviz black 13 left 2 para',
    '"%"+indirimtoplam black 13 center 1 para',
    'satirtutari+doviz black 15 bold right 2 para',
  ],
);
const withoutAmounts = designOf(
  ['kod #1E8CCC 14 left 2', 'miktar+birim black 16 bold right 2 miktar'],
  ['aciklama black 14 left 1'],
);

/** What a card shows beside the line's own fields: service and stock lines read alike. */
function shown(line: Row): Row {
  const card = cardOf(line);
  const { units, chosen } = unitsOf(line);
  const rate = amount(line.dovizkuru);
  const kod = card.stokkartkodu ?? card.hizmetkartkodu ?? '';
  return {
    ...line,
    kod,
    aciklama: card.aciklama ?? '',
    birim: units.find(([key]) => String(key) === String(chosen))?.[1] ?? '',
    doviz: line._key_sis_doviz?.adi ?? '',
    // After discounts, in the line's own currency and with as much VAT as its price.
    satirtutari: over(amount(line.tutari), rate.gt(0) ? rate : new Big(1))
      .times(new Big(100).minus(amount(line.indirimtoplam)))
      .div(100)
      .toFixed(),
    _key_kalemturu: { ...card, stokkartkodu: kod },
  };
}

const END: Record<string, string> = { MAL: 'MAL', TLP: 'TLP' };

/** The barcode bar and the lines that came through it. */
export function LinesTab({ document }: { document: OpenDocument }) {
  const { of, linesLocked } = document;
  const { lines, busy } = useSession(document.session);
  const marked = useCell(document.marked);
  const [own, setOwn] = useState<RowDesign | null>(null);
  useEffect(() => {
    void getListDesign(`Scf2201m_kalemler${END[of.type] ?? ''}`).then(stored => setOwn(stored.design));
  }, [of.type]);
  const seesAmounts = maySeeAmounts(of);
  const design = own ?? (seesAmounts ? withAmounts : withoutAmounts);

  return (
    <View style={styles.tab}>
      {linesLocked ? null : <EntryBar document={document} />}
      <Standing document={document} />
      {lines.length || busy ? null : (
        <Text style={styles.none}>
          {translate._('Henüz satır yok.')}
          {linesLocked
            ? ''
            : `\n${translate._('Eklemek için barkod okutun ya da yukarıdaki listelerden seçin.')}`}
        </Text>
      )}
      <SessionLines
        session={document.session}
        design={design}
        marked={marked}
        shown={line => (seesAmounts ? shown(line) : withoutPrices(shown(line)))}
        onPress={id => void pressLine(document, id)}
        onMenu={id => void showLineMenu(document, id)}
      />
    </View>
  );
}

/** What the document comes to while it is being written, and that a promotion fits it: in one line, so that nothing jumps. */
function Standing({ document }: { document: OpenDocument }) {
  const promotions = useCell(document.standing.promotions);
  const total = useCell(document.standing.total);
  if (!promotions && !total) return null;
  return (
    <View style={styles.standing}>
      <Text style={styles.text}>
        {promotions ? `${promotions}${translate._(' uygun promosyon')}` : translate._('Genel Toplam')}
      </Text>
      {promotions ? (
        <NuvButton
          text={translate._('Uygula')}
          style={styles.apply}
          onPress={() => void offerPromotions(document)}
        />
      ) : null}
      {total ? (
        <Text
          testID="genel-toplam"
          accessibilityLabel={`${translate._('Genel Toplam')} ${showNumber(total.net, 2)} ${total.currency}`}
          style={styles.total}
        >
          {`${showNumber(total.net, 2)} ${total.currency}`}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  standing: {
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
  none: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
});
