/*
 * Draws one chat message: a system message as plain centred text, the rest as a bubble with
 * sender, quoted message, text or file, and a foot with time and sending state. A message with a
 * file goes to ChatFileBubble, which asks talk.content for the content and then previews, opens or
 * saves it. Sending again and the menu of a message are left to the caller, through onAgain and
 * onHold, and both the bubble and the file inside it pass presses on to them.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, Image, Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { safeFileName } from '@/core/files';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { ChatText } from '@/shell/ChatText';
import { personName } from '@/shell/chat';
import { Icon } from '@/ui/buttons/Icon';
import { type Attachment, attachments } from '@/ui/files/attachments';
import { type ChatMessageItem, isLost, NOT_LOADED } from './messages';
import { Portrait } from './Portrait';
import type { Talk } from './talk';

interface Props {
  message: ChatMessageItem;
  talk: Talk;
  /** Who wrote what this one answers, as far as it is known. */
  answered?: string;
  /**
   * Address for the portrait, which is drawn only beside messages of others.
   */
  photo?: string;
  /**
   * In a group the sender's name stands above the messages of others; otherwise it is left out.
   */
  group: boolean;
  /**
   * Called on a long press and by the accessibility action, so the menu can also be reached with a
   * screen reader.
   */
  onHold: () => void;
  /**
   * Called when a message in the state 'failed' is pressed, on the bubble or on its file.
   */
  onAgain: () => void;
}

/** One message: one's own at the right, the others' at the left with a picture. */
export function Bubble({ message, talk, answered, photo, group, onHold, onAgain }: Props) {
  // System messages end here, so they have no portrait, no time and no reaction to presses.
  if (message.system) return <ChatText text={message.text} style={styles.system} />;
  const { own, sent, state } = message;
  return (
    <View style={[styles.line, own && styles.ownLine]}>
      {own ? null : <Portrait address={photo} size={32} />}
      <Pressable
        onLongPress={onHold}
        onPress={state === 'failed' ? onAgain : undefined}
        accessibilityActions={[{ name: 'longpress', label: translate._('İşlemler') }]}
        onAccessibilityAction={onHold}
        style={[styles.bubble, own && styles.own]}
      >
        {group && !own ? <Text style={styles.name}>{personName(message.name)}</Text> : null}
        {message.cevaplananMesaj ? (
          <View style={styles.quote}>
            {answered ? <Text style={styles.name}>{personName(answered)}</Text> : null}
            <ChatText text={message.cevaplananMesaj} lines={2} style={styles.quoted} />
          </View>
        ) : null}
        {message.dosya ? (
          <ChatFileBubble message={message} talk={talk} onHold={onHold} onAgain={onAgain} />
        ) : (
          <ChatText text={message.text} style={styles.text} />
        )}
        {state === 'failed' && message.reason ? <Text style={styles.failed}>{message.reason}</Text> : null}
        <View style={styles.foot}>
          {state === 'failed' ? (
            <Text style={styles.failed}>
              {translate._(
                isLost(message)
                  ? 'Gönderilemedi. Dosyayı yeniden ekleyin.'
                  : 'Gönderilemedi. Yeniden göndermek için dokunun.',
              )}
            </Text>
          ) : null}
          {state === 'waiting' ? (
            <Text style={styles.waiting}>{translate._('Bağlantı gelince gönderilecek.')}</Text>
          ) : null}
          <Text style={styles.time}>{message.createdAt.slice(11, 16)}</Text>
          {own ? (
            <View role="img" accessibilityLabel={translate._(sent ? 'Gönderildi' : 'Gönderiliyor')}>
              <Icon
                name={sent ? 'check' : state === 'failed' ? 'error' : 'clock'}
                size={14}
                color={colors.LISTGRAYDARK}
              />
            </View>
          ) : null}
        </View>
      </Pressable>
    </View>
  );
}

/**
 * Compared exactly with the data type. Another image type, such as image/gif, is handled like an
 * ordinary file.
 */
const PICTURES = ['image/png', 'image/jpg', 'image/jpeg'];

/**
 * Turns loaded content into a file to preview or save. The text of a file message is its file
 * name. Everything up to the first comma is cut off: 'data:image/png;base64,AAAA' becomes 'AAAA'.
 * Without a comma indexOf gives -1, so the slice begins at 0 and keeps the whole content.
 */
const fileOf = ({ text }: ChatMessageItem, loaded: { image: string; dataType: string }): Attachment => ({
  name: safeFileName(text),
  type: loaded.dataType,
  content: loaded.image.slice(loaded.image.indexOf(',') + 1),
});

/**
 * Chooses by data type: pictures go to the preview, PDFs to the document page, and anything else
 * is saved to the downloads at once. The document page gets loaded.image uncut, while its download
 * function saves the file with the prefix removed.
 */
function open(message: ChatMessageItem, loaded: { image: string; dataType: string }) {
  const file = fileOf(message, loaded);
  if (PICTURES.includes(file.type)) navigation.push('NuvImagePreview', { title: file.name, file });
  else if (file.type === 'application/pdf')
    navigation.push('Sis5501Dosya', {
      title: file.name,
      filename: file.name,
      data: loaded.image,
      downloadFunc: () => void attachments.saveToDownloads(file),
    });
  else void attachments.saveToDownloads(file);
}

/** Pictures come by themselves, other files when they are wanted. */
function ChatFileBubble({
  message,
  talk,
  onHold,
  onAgain,
}: Pick<Props, 'message' | 'talk' | 'onHold' | 'onAgain'>) {
  // No image and the marker NOT_LOADED both count as not loaded.
  const isLoaded = !!message.image && message.image !== NOT_LOADED;
  // Before the content is there, only the ending of the name can tell whether it is a picture, so
  // 'scan.JPG' is taken for one. Once it is loaded the data type decides, and the bubble may
  // change from picture to file row or back.
  const picture = isLoaded ? PICTURES.includes(message.dataType ?? '') : /\.(png|jpe?g)$/i.test(message.text);
  // True while load runs. It shows the spinner and makes press ignore further taps.
  const [waiting, setWaiting] = useState(false);

  async function load() {
    setWaiting(true);
    const loaded = await talk.content(message);
    setWaiting(false);
    return loaded;
  }
  // Fetches only sent pictures that aren't there yet. The result isn't used here: the picture
  // appears when the message prop arrives with its image filled.
  useEffect(() => {
    if (picture && !isLoaded && message.sent) void load();
    // Once: what failed is asked for again by a tap.
  }, []);

  // The inner Pressable takes the tap instead of the bubble around it, so a failed message has to
  // be checked for here too. That comes before loading: a tap on a failed file sends it again and
  // doesn't open it.
  async function press() {
    if (waiting) return;
    if (message.state === 'failed') return onAgain();
    // Asks talk.content even if the picture is already shown, and opens what that returns, not
    // message.image. A result without content leads to the warning.
    const loaded = await load();
    if (loaded) open(message, loaded);
    else infoPanel.updatePanel('Dosya alınamadı, lütfen tekrar deneyiniz.', 'Warning');
  }
  const name = safeFileName(message.text);
  return (
    <Pressable
      role="button"
      accessibilityLabel={name}
      onPress={() => void press()}
      onLongPress={onHold}
      style={picture ? styles.picture : styles.file}
    >
      {waiting ? (
        <ActivityIndicator color={colors.ACTIONBUTTONCOLOR} />
      ) : picture && isLoaded ? (
        <Image source={{ uri: message.image }} style={styles.picture} />
      ) : (
        <Icon name={picture ? 'image' : /\.pdf$/i.test(name) ? 'document-text' : 'download'} size={26} />
      )}
      {picture ? null : (
        <Text numberOfLines={2} style={styles.fileName}>
          {name}
        </Text>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  system: { alignSelf: 'center', padding: 8, fontSize: 13, color: colors.LISTGRAYDARK },
  line: { flexDirection: 'row', alignItems: 'flex-end', gap: 6, paddingHorizontal: 10, paddingVertical: 3 },
  ownLine: { justifyContent: 'flex-end' },
  bubble: {
    maxWidth: '75%',
    gap: 4,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 14,
    borderBottomLeftRadius: 2,
    backgroundColor: colors.CHATLEFTMESSAGEBUBBLE,
  },
  own: {
    borderBottomLeftRadius: 14,
    borderBottomRightRadius: 2,
    backgroundColor: colors.CHATMESSAGEBUBBLE,
  },
  name: { fontSize: 13, fontWeight: 'bold', color: colors.TEXTINFO },
  text: { fontSize: 16, lineHeight: 22, color: colors.TEXTDARK },
  quote: {
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderLeftWidth: 3,
    borderColor: colors.ACTIONBUTTONCOLOR,
    backgroundColor: 'rgba(255, 255, 255, 0.6)',
  },
  quoted: { fontSize: 14, color: colors.LISTGRAYDARK },
  foot: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 4 },
  time: { fontSize: 12, color: colors.LISTGRAYDARK },
  waiting: { flexShrink: 1, fontSize: 13, color: colors.LISTGRAYDARK },
  failed: { flexShrink: 1, fontSize: 13, color: colors.TEXTERROR },
  picture: { width: 200, height: 200, borderRadius: 10, alignItems: 'center', justifyContent: 'center' },
  file: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: 8 },
  fileName: { flexShrink: 1, fontSize: 16, color: colors.TEXTDARK },
});
