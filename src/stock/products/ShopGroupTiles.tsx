/*
 * Fetches the product groups if the user has the right, and keeps them next to the panel's state,
 * which says which group is open and which is marked. A press goes through pressGroup, and its
 * result becomes both the next panel and the filter handed to the list, so buttons and rows stay
 * in step. The groups are undefined until the server has answered, which is not the same as an
 * empty array: the first keeps the room, the second draws nothing.
 */
import { useEffect, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { isYes } from '@/core/flags';
import { sameKey } from '@/core/keys';
import type { ShopProductGroupRow } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { resultOf, webservice } from '@/core/webservice';
import type { ListContext } from '@/framework/list/types';
import { groupsToShow, initialPanel, pressGroup, readableColors } from './shopGroups';

/**
 * Shows the shop's product groups as coloured buttons above the list. A press restricts the list to a group and all
 * groups below it. Draws nothing if the user may not see them, or there are none.
 */
export function ShopGroupTiles({ list }: { list: ListContext }) {
  const [groups, setGroups] = useState<ShopProductGroupRow[]>();
  const [panel, setPanel] = useState(initialPanel);

  const maySeeGroups = list.hasRight('scf.scf5520.00');
  useEffect(() => {
    if (!maySeeGroups) return;
    const query = { filters: [], sorts: [], params: {}, limit: 500, offset: 0 };
    // An outcome without a result counts as no groups. Otherwise the groups would stay undefined
    // and the empty placeholder would remain.
    void webservice
      .call<ShopProductGroupRow[]>('scf_magaza_urun_grubu_listele', query, { silent: true })
      .then(outcome => setGroups(resultOf(outcome) ?? []));
  }, [maySeeGroups]);

  function choose(group: ShopProductGroupRow) {
    const next = pressGroup(groups ?? [], panel, group);
    setPanel(next);
    // Keys 5 and 7 become "5,7". Without shown keys this is undefined, or "" for an empty array.
    // Both are falsy, so the list then gets a part without a filter.
    const keys = next.shownKeys?.map(String).join(',');
    list.setRequestPart('magaza', keys ? { filters: [['_key_scf_magaza_urun_grubu', 'IN', keys]] } : {});
  }

  // Keeps the room, so that the list doesn't jump when the groups are there.
  if (!groups) return maySeeGroups ? <View style={styles.coming} /> : null;
  if (!groups.length) return null;
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} style={styles.panel}>
      {groupsToShow(groups, panel).map(group => {
        // Compared by identity, so the panel has to hold the same object that groupsToShow
        // returns, not a copy.
        const header = group === panel.openGroup;
        const chosen = sameKey(group._key, panel.markedKey);
        const { background, text } = readableColors(group.renk || '#2AC062');
        const arrow = header ? '▲ ' : isYes(group.anamenu) ? '▼ ' : '';
        return (
          <Pressable
            key={String(group._key)}
            role="button"
            aria-pressed={chosen}
            onPress={() => choose(group)}
            style={[
              styles.tile,
              { backgroundColor: background },
              header && styles.header,
              chosen && styles.chosen,
            ]}
          >
            <Text style={[styles.text, { color: text }]}>{`${arrow}${translate._(group.aciklama)}`}</Text>
          </Pressable>
        );
      })}
    </ScrollView>
  );
}

/**
 * Tiles have a transparent border of full width, so that marking one changes only its colour and
 * nothing moves. A tile that is both header and chosen gets the chosen colour, which comes later
 * in the style array.
 */
const styles = StyleSheet.create({
  panel: { flexGrow: 0, flexShrink: 100 },
  coming: { height: 66 },
  tile: {
    minHeight: 56,
    minWidth: 96,
    maxWidth: 180,
    margin: 5,
    paddingHorizontal: 10,
    borderRadius: 5,
    borderWidth: 3,
    borderColor: 'transparent',
    alignItems: 'center',
    justifyContent: 'center',
  },
  header: { borderColor: '#1E8CCC' },
  chosen: { borderColor: '#FF6D00' },
  text: { fontSize: 16, fontWeight: 'bold', textAlign: 'center' },
});
