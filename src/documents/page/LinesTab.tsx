import { useEffect, useMemo, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { useCell } from '@/framework/form/cell';
import { DesignedRow } from '@/framework/rows/DesignedRow';
import { design as designOf, type RowDesign } from '@/framework/rows/design';
import type { FieldTypeMap } from '@/framework/rows/fields';
import { getListDesign } from '@/framework/rows/stored';
import type { Row } from '@/framework/session/editingSession';
import { useSession } from '@/framework/session/useSession';
import { MoreButton } from '@/ui/buttons/MoreButton';
import { VirtualList } from '@/ui/page/VirtualList';
import { cardOf, maySeeAmounts, unitsOf } from '../entry';
import { pressLine, showLineMenu } from '../lines/lineMenu';
import { EntryBar } from './EntryBar';
import type { OpenDocument } from './openDocument';

const TYPES: FieldTypeMap = {
  miktar: 'numeric',
  birimfiyati: 'numeric',
  tutari: 'numeric',
  indirimtoplam: 'numeric',
  kdv: 'numeric',
};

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
  const { ids, lines } = useSession(document.session);
  const marked = useCell(document.marked);
  const [own, setOwn] = useState<RowDesign | null>(null);
  useEffect(() => {
    void getListDesign(`Scf2201m_kalemler${END[of.type] ?? ''}`).then(stored => setOwn(stored.design));
  }, [of.type]);
  const design = own ?? (maySeeAmounts(of) ? withAmounts : withoutAmounts);
  const entries = useMemo(() => lines.map((line, index) => ({ id: ids[index]!, line })), [ids, lines]);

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
      <VirtualList
        data={entries}
        keyOf={({ id }) => String(id)}
        extraData={marked}
        focusedIndex={marked === undefined ? undefined : ids.indexOf(marked)}
        recycle
        rowHeight={84}
        testID="Kalemler"
        style={styles.list}
        renderItem={({ id, line }, index) => (
          <LineRow
            name={`${index + 1}. ${cardOf(line).aciklama ?? ''}`}
            row={shown(line)}
            design={design}
            marked={id === marked}
            onPress={() => void pressLine(document, id)}
            onMenu={() => void showLineMenu(document, id)}
          />
        )}
      />
    </View>
  );
}

interface RowProps {
  name: string;
  row: Row;
  design: RowDesign;
  marked: boolean;
  onPress: () => void;
  onMenu: () => void;
}

function LineRow({ name, row, design, marked, onPress, onMenu }: RowProps) {
  return (
    <View style={[styles.row, marked && styles.marked]}>
      <Pressable
        role="button"
        accessibilityLabel={name}
        onPress={onPress}
        onLongPress={onMenu}
        style={({ pressed }) => [styles.line, pressed && styles.pressed]}
      >
        <DesignedRow taken={48} design={design} row={row} types={TYPES} />
      </Pressable>
      <MoreButton name={name} onPress={onMenu} />
    </View>
  );
}

const styles = StyleSheet.create({
  tab: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  list: { flex: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 56,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
    borderLeftWidth: 4,
    borderLeftColor: 'transparent',
  },
  line: { flex: 1 },
  marked: { borderLeftColor: colors.ACTIONPOSITIVE, backgroundColor: '#EAF7EE' },
  pressed: { opacity: 0.7 },
  none: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
});
