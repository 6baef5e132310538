import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useCell } from '@/core/cell';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { withoutPrices } from '@/framework/records/amounts';
import { design as designOf, type RowDesign } from '@/framework/rows/design';
import { getListDesign } from '@/framework/rows/stored';
import type { Row } from '@/framework/session/editingSession';
import { cardOf, unitsOf } from '@/framework/session/lineCard';
import { SessionLines } from '@/framework/session/SessionLines';
import { useSession } from '@/framework/session/useSession';
import { maySeeAmounts } from '../entry';
import { pressLine, showLineMenu } from '../lines/lineMenu';
import { EntryBar } from './EntryBar';
import type { OpenDocument } from './openDocument';

const withAmounts = designOf(
  ['kod #1E8CCC 14 left 2', 'miktar+birim black 16 bold right 2 miktar'],
  ['aciklama black 14 left 1'],
  [
    'birimfiyati+doviz black 13 left 2 para',
    '"%"+indirimtoplam black 13 center 1 para',
    'tutari black 15 bold right 2 para',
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
  const kod = card.stokkartkodu ?? card.hizmetkartkodu ?? '';
  return {
    ...line,
    kod,
    aciklama: card.aciklama ?? '',
    birim: units.find(([key]) => String(key) === String(chosen))?.[1] ?? '',
    doviz: line._key_sis_doviz?.adi ?? '',
    _key_kalemturu: { ...card, stokkartkodu: kod },
  };
}

const END: Record<string, string> = { MAL: 'MAL', TLP: 'TLP' };

/** The barcode bar and the lines that came through it. */
export function LinesTab({ document }: { document: OpenDocument }) {
  const { of, linesLocked } = document;
  const { lines } = useSession(document.session);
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
      {lines.length ? null : (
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

const styles = StyleSheet.create({
  tab: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  none: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
});
