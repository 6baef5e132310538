/*
 * Lists the document's discounts and costs as cards and opens the editor, the row menu or the card
 * designer for them. The rows come from the session through useSession, so a change there redraws
 * the list. Before a row is drawn, named or handed to the designer, its type code is replaced by
 * words, while editing and deleting get the unchanged item. If the footers are locked, adding and
 * removing are withdrawn, but rows can still be opened.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation } from '@/core/navigation';
import type { FooterItem } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { confirmRemoval } from '@/framework/appServices';
import { AddLineButton } from '@/framework/form/LineTab';
import { cardColumns, useCardDesign } from '@/framework/form/lineCards';
import { chooseLineAction } from '@/framework/form/lineMenu';
import { currencyInForm } from '@/framework/records/amountCurrency';
import { DesignedRow } from '@/framework/rows/DesignedRow';
import { rowDesign as designOf } from '@/framework/rows/rowDesign';
import { useSession } from '@/framework/session/useSession';
import { MoreButton } from '@/ui/buttons/MoreButton';
import { VirtualList } from '@/ui/page/VirtualList';
import { footerTypeInWords } from '../lines/footerItems';
import { deleteFooter } from '../lines/lineChanges';
import type { OpenDocument } from './openDocument';

/**
 * One row with two cells: the type joined to the card's name, and the amount. The name is read
 * through a path into the nested card record.
 */
const card = designOf([
  'turu+"-"+_key_kalemturu.aciklama black 14 left 3',
  'tutar black 14 bold right 1 para',
]);

/** Returns a discount or cost for its card, with its type in words. */
const withTypeInWords = (item: Partial<FooterItem>): Partial<FooterItem> => ({
  ...item,
  turu: translate._(footerTypeInWords(item) ?? item.turu ?? ''),
});

/** The tab with discounts and costs of the whole document. */
export function FootersTab({ document }: { document: OpenDocument }) {
  const { session, context, footersLocked } = document;
  const { footers } = useSession(session);
  // Without an item the editor opens for a new entry. The add button therefore calls this with no
  // argument, so that its press event isn't taken for an item.
  const open = (item?: Partial<FooterItem>) => navigation.push('Scf2201Altlar', { document, item });
  // The page must exist, as its absence isn't handled. This tab is drawn for 'm_altlar', the same
  // name that is looked up here.
  const { types, titles, fieldNames } = cardColumns(
    document.pages.find(page => page.tagname === 'm_altlar')!,
  );
  // The type is declared as text because the rows hold words there, not the code.
  const columns = {
    fieldNames,
    types: { ...types, turu: 'text' },
    titles: { ...titles, '_key_kalemturu.aciklama': 'Kart Adı' },
  };
  const [design, layOut] = useCardDesign(document, 'Scf2201m_altlar', card, columns);
  // Empty parts are dropped, so an item without a card is named by its type alone, with no
  // separator left hanging.
  const textOf = (item: Partial<FooterItem>) =>
    [withTypeInWords(item).turu, item._key_kalemturu?.aciklama].filter(Boolean).join(' · ');

  const menu = (item: Partial<FooterItem>) => {
    const title = textOf(item);
    // Without a remove function the menu can't delete, which is how locked footers are kept.
    // Otherwise deleteFooter is reached only after a yes to the question, and it gets the item
    // itself, not the copy with words.
    return chooseLineAction({
      title,
      open: () => open(item),
      isReadOnly: footersLocked,
      remove: footersLocked
        ? undefined
        : async () => (await confirmRemoval(context.app, title)) && deleteFooter(context, item),
      // The designer gets the row as the list draws it, so its preview has the type in words too.
      openDesigner: () => layOut(withTypeInWords(item)),
    });
  };

  // Rows are keyed by position, so a row's key changes when one before it is deleted. The design
  // is passed as extra data so that a new layout redraws rows whose items are the same. Spoken
  // names count from 1, so index 0 is read as "1."
  return (
    <View style={styles.tab}>
      {footers.length ? null : <Text style={styles.none}>{translate._('Henüz satır yok.')}</Text>}
      <VirtualList
        data={footers}
        extraData={design}
        keyOf={(_, index) => String(index)}
        testID="m_altlar"
        style={styles.list}
        renderItem={(item, index) => (
          <View style={styles.row}>
            <Pressable
              role="button"
              accessibilityLabel={`${index + 1}. ${textOf(item)}`}
              onPress={() => open(item)}
              onLongPress={() => void menu(item)}
              style={({ pressed }) => [styles.item, pressed && styles.pressed]}
            >
              <DesignedRow
                widthTaken={44}
                design={design}
                row={withTypeInWords(item)}
                types={columns.types}
                currencyOf={name => currencyInForm(fieldNames[name] ?? '', item, session.document)}
                isFormLine
              />
            </Pressable>
            <MoreButton rowName={textOf(item)} onPress={() => void menu(item)} />
          </View>
        )}
      />
      {footersLocked ? null : <AddLineButton onPress={() => open()} />}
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
    paddingLeft: 4,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  item: { flex: 1, flexDirection: 'row', alignItems: 'center', minHeight: 56 },
  pressed: { opacity: 0.7 },
  none: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
});
