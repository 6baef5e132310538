/*
 * Draws two detail pages of the chat, one for a person and one for a group. Both get the
 * conversation row as `channelInfo` and fetch nothing themselves; the back button pops the page by
 * `componentId`. The person page needs only that row. The group page also subscribes to the chat
 * state, because its row names the members just by key.
 */
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { type Conversation, chat } from '@/core/chat';
import { colors } from '@/core/colors';
import { keyText, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { Portrait } from './Portrait';
import { PresenceDot } from './presence';

interface Props {
  componentId: string;
  channelInfo: Conversation;
}

/** Shows name, picture and state of a person in the chat. */
export function PersonScreen({ componentId, channelInfo: person }: Props) {
  // The portrait takes half of the shorter side, so it fits in both orientations: 400 x 800 gives
  // 200, and so does 800 x 400.
  const { width, height } = useWindowDimensions();
  return (
    <View style={styles.page}>
      <NuvNavbar
        title={person.gercekadi || person.kullaniciadi || ''}
        onBack={() => navigation.pop(componentId)}
      />
      <ScrollView contentContainerStyle={styles.content}>
        <Portrait address={person.aws_url} size={Math.min(width, height) / 2} />
        <View style={styles.card}>
          <Text numberOfLines={2} style={styles.name}>
            {[person.gercekadi, person.kullaniciadi].filter(Boolean).join(' - ')}
          </Text>
          <PresenceDot value={person.chat_durum} size={18} />
        </View>
        {person.customdurum ? (
          <View style={styles.card}>
            <Text style={styles.text}>{person.customdurum}</Text>
          </View>
        ) : null}
      </ScrollView>
    </View>
  );
}

/** Shows what a group is for, and who its members are. */
export function GroupScreen({ componentId, channelInfo: group }: Props) {
  // The list is undefined until conversations are there; the page then shows no members and fills
  // in when the state changes.
  const people = useObservable(chat.state, state => state.conversations) ?? [];
  // Rows with a `turu` are groups and are left out, even if their key equals a member's. Members
  // appear in the order of the conversations, and one without a row there isn't shown. Without
  // `kullanicikeys` the list is empty.
  const members = people.filter(row => !row.turu && group.kullanicikeys?.some(key => sameKey(key, row._key)));
  // Any `turu` but 'G', even a missing one, counts as a private group. A group "Mağaza" with 'O'
  // is headed "Mağaza - Özel Grup", before translation.
  const kind = translate._(group.turu === 'G' ? 'Genel Grup' : 'Özel Grup');
  return (
    <View style={styles.page}>
      <NuvNavbar title={group.grupadi ?? ''} onBack={() => navigation.pop(componentId)} />
      <ScrollView contentContainerStyle={styles.content}>
        <Portrait address={group.aws_url} isGroup size={120} />
        <Text style={styles.name}>{group.grupadi ? `${group.grupadi} - ${kind}` : kind}</Text>
        {group.aciklama ? <Text style={styles.text}>{group.aciklama}</Text> : null}
        {members.map(row => (
          <View key={keyText(row._key)} style={styles.card}>
            <Portrait address={row.aws_url} size={40} />
            <Text numberOfLines={1} style={styles.member}>
              {row.gercekadi || row.kullaniciadi}
            </Text>
          </View>
        ))}
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHTCOLOR },
  content: { alignItems: 'center', gap: 12, padding: 16 },
  card: {
    width: '100%',
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
    paddingHorizontal: 16,
    borderRadius: 12,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  name: { flexShrink: 1, fontSize: 18, fontWeight: 'bold', color: colors.TEXTDARK },
  member: { flex: 1, fontSize: 16, color: colors.TEXTDARK },
  text: { fontSize: 16, color: colors.LISTGRAYDARK },
});
