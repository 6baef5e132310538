import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import { AddLine } from '@/framework/form/LineTab';
import { showLineMenu } from '@/framework/form/lineMenu';
import { mayRemove } from '@/framework/io';
import type { Row } from '@/framework/session/editingSession';
import { useSession } from '@/framework/session/useSession';
import { MoreButton } from '@/ui/buttons/MoreButton';
import { VirtualList } from '@/ui/page/VirtualList';
import { mayChangeFooters } from '../entry';
import { footerKinds } from '../lines/footers';
import { deleteFooter } from '../lines/lineSteps';
import type { OpenDocument } from './openDocument';

/** Discounts and expenses of the whole document. */
export function FootersTab({ document }: { document: OpenDocument }) {
  const { of, session, road, linesLocked } = document;
  const { footers } = useSession(session);
  const open = (index?: number) => navigation.push('Scf2201Altlar', { document, index });

  const textOf = (item: Row) => {
    const kind = footerKinds[item.kalemturu]?.find(([key]) => key === item.turu)?.[1] ?? item.turu;
    return [translate._(kind), item._key_kalemturu?.aciklama].filter(Boolean).join(' · ');
  };

  const menu = (index: number) => {
    const name = textOf(footers[index]!);
    return showLineMenu({
      name,
      open: () => open(index),
      remove: async () => (await mayRemove(road.io, name)) && deleteFooter(road, index),
    });
  };

  return (
    <View style={styles.tab}>
      {footers.length ? null : <Text style={styles.none}>{translate._('Henüz satır yok.')}</Text>}
      <VirtualList
        data={footers}
        keyOf={(_, index) => String(index)}
        testID="m_altlar"
        style={styles.list}
        renderItem={(item, index) => (
          <View style={styles.row}>
            <Pressable
              role="button"
              accessibilityLabel={`${index + 1}. ${textOf(item)}`}
              onPress={() => open(index)}
              onLongPress={linesLocked ? undefined : () => void menu(index)}
              style={({ pressed }) => [styles.item, pressed && styles.pressed]}
            >
              <Text style={styles.text}>{textOf(item)}</Text>
              <Text style={styles.amount}>{zxcommon.zxNumericEdit(item.tutar)}</Text>
            </Pressable>
            {linesLocked ? null : <MoreButton name={textOf(item)} onPress={() => void menu(index)} />}
          </View>
        )}
      />
      {linesLocked || !mayChangeFooters(of) ? null : <AddLine onPress={() => open()} />}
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
    paddingLeft: 12,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  item: { flex: 1, flexDirection: 'row', alignItems: 'center', minHeight: 56 },
  pressed: { opacity: 0.7 },
  text: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  amount: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK, paddingHorizontal: 8 },
  none: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
});
