/*
 * Shows the user's own chat card, with a row below it for each presence and one for editing the
 * free text. Both kinds of change go through one function, which calls the server and touches the
 * shared user record and the screen's own state only after the answer 'done'. A tap therefore
 * shows its effect late, and a failed call leaves everything as it was.
 */
import { useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { Icon } from '@/ui/buttons/Icon';
import { askForText } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { Portrait } from './Portrait';
import { chatPresences, findPresence, PresenceDot } from './presence';

/** Shows how others see the user in the chat, and lets him change it. */
export function MyStatusScreen({ componentId }: { componentId: string }) {
  // A state of its own, so that a change redraws the screen. Without a user record it starts as
  // {}, and the login name then comes from data.user_name.
  const [user, setUser] = useState(data.kullaniciDict ?? {});
  // A missing or empty value becomes 0. After a change the value is a string such as '2', because
  // sendStatus stores what it has sent, so numbers and strings both occur here.
  const status = findPresence(user.chat_durum || 0);

  /** Sends a change to the server and shows it once that is done. */
  async function sendStatus(params: { chat_durum: string } | { chat_durum_mesaj: string }) {
    const outcome = await waitWithProgress(
      'Durum Gönderiliyor',
      webservice.call('sis_chatdurum_guncelle', { params }),
    );
    // No outcome at all counts as not done, too.
    if (outcome?.state !== 'done') return;
    // Has to be a new object: React skips the redraw if setUser gets the one it already has. As
    // params comes last, it replaces just the field that was sent.
    data.kullaniciDict = { ...data.kullaniciDict, ...params };
    setUser(data.kullaniciDict);
  }

  /** Asks for the text about the user, and sends it. "" deletes it. */
  async function askAndSendText() {
    const text = await askForText({
      title: 'Durumu Seç',
      label: 'Durumu giriniz',
      value: user.chat_durum_mesaj ?? '',
      maxLength: 32,
    });
    // Compared with undefined, because a plain truth test would drop "" and the text could never
    // be deleted.
    if (text !== undefined) await sendStatus({ chat_durum_mesaj: text });
  }

  // The position in chatPresences is the value that is sent: a tap on the third row sends '2'.
  // Reordering that list would change what the rows mean. The texts serve as keys and must differ
  // from each other.
  return (
    <View style={styles.page}>
      <NuvNavbar title="Durumum" onBack={() => navigation.pop(componentId)} />
      <ScrollView>
        <View style={styles.card}>
          <Portrait address={user.aws_url} size={120} />
          <Text style={styles.name}>{user.gercekadi}</Text>
          <Text style={styles.text}>{`[${user.kullaniciadi ?? data.user_name}]`}</Text>
          {status ? (
            <View style={styles.status} testID="presence">
              <Text style={styles.text}>{translate._(status.text)}</Text>
              <PresenceDot value={user.chat_durum || 0} />
            </View>
          ) : null}
          {user.chat_durum_mesaj ? <Text style={styles.text}>{user.chat_durum_mesaj}</Text> : null}
        </View>
        {chatPresences.map(({ text }, at) => (
          <Pressable
            key={text}
            role="button"
            onPress={() => void sendStatus({ chat_durum: String(at) })}
            style={({ pressed }) => [styles.row, pressed && styles.pressed]}
          >
            <PresenceDot value={at} size={20} />
            <Text style={styles.choice}>{translate._(text)}</Text>
          </Pressable>
        ))}
        <Pressable
          role="button"
          onPress={() => void askAndSendText()}
          style={({ pressed }) => [styles.row, pressed && styles.pressed]}
        >
          <Icon name="create" size={20} />
          <Text style={styles.choice}>{translate._('Durumu Düzenle')}</Text>
        </Pressable>
      </ScrollView>
    </View>
  );
}

/**
 * The style pressed stands after row in the arrays, so its background covers the row only while it
 * is held down.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.SIDEMENUBACKGROUND },
  card: { alignItems: 'center', gap: 6, padding: 20, backgroundColor: colors.SIDEMENUSTATUSBACKGROUND },
  name: { fontSize: 18, fontWeight: 'bold', color: colors.TEXTDARK },
  text: { fontSize: 16, color: colors.LISTGRAYDARK },
  status: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  row: {
    minHeight: 50,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingHorizontal: 20,
    borderTopWidth: 1,
    borderColor: colors.ITEMSEPERATORBACKROUND,
  },
  pressed: { backgroundColor: colors.DISABLEDBACKGROUND },
  choice: { fontSize: 16, color: colors.TEXTDARK },
});
