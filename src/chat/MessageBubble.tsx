/*
 * Draws one chat message: a system message as bare centred text, any other as a bubble with an
 * optional sender, a quotation, the text or file, and a foot with time and sending state. A file
 * gets a component of its own, which keeps a loading flag and asks the conversation for the
 * content. What that fetch returns is used for opening or storing the file, while the picture in
 * the bubble is drawn from message.image and so appears once the parent passes a message that has
 * it. A tap sends a failed message again, whether it lands on the bubble or on the file in it.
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
import type { OpenConversation } from './conversation';
import { type ChatMessageItem, isContentLost, NOT_LOADED } from './messages';
import { Portrait } from './Portrait';

interface Props {
  message: ChatMessageItem;
  conversation: OpenConversation;
  /** Login name of who has written the message that this one answers, if it is known. */
  quotedSender?: string;
  /**
   * Picture of the writer. Portrait shows an icon without it, and own messages don't use it at
   * all.
   */
  photoAddress?: string;
  isGroup: boolean;
  onOpenMenu: () => void;
  onSendAgain: () => void;
}

/** One message: the user's own on the right, those of others on the left with a picture. */
export function MessageBubble({
  message,
  conversation,
  quotedSender,
  photoAddress,
  isGroup,
  onOpenMenu,
  onSendAgain,
}: Props) {
  // Leaves before the bubble is built, so a system message has no menu, time or sending state.
  if (message.system) return <ChatText text={message.text} style={styles.system} />;
  // For the icon sent counts before state: a checkmark if sent, else an error sign for 'failed',
  // else a clock. A waiting message therefore shows the clock together with its line of text.
  const { own, sent, state } = message;
  // The time in the foot relies on createdAt having the form '2026-03-01 09:00:00', of which
  // slice(11, 16) leaves '09:00'.
  return (
    <View style={[styles.line, own && styles.ownLine]}>
      {own ? null : <Portrait address={photoAddress} size={32} />}
      <Pressable
        onLongPress={onOpenMenu}
        onPress={state === 'failed' ? onSendAgain : undefined}
        accessibilityActions={[{ name: 'longpress', label: translate._('İşlemler') }]}
        onAccessibilityAction={onOpenMenu}
        style={[styles.bubble, own && styles.own]}
      >
        {isGroup && !own ? <Text style={styles.name}>{personName(message.name)}</Text> : null}
        {message.cevaplananMesaj ? (
          <View style={styles.quote}>
            {quotedSender ? <Text style={styles.name}>{personName(quotedSender)}</Text> : null}
            <ChatText text={message.cevaplananMesaj} lines={2} style={styles.quoted} />
          </View>
        ) : null}
        {message.dosya ? (
          <ChatFileBubble
            message={message}
            conversation={conversation}
            onOpenMenu={onOpenMenu}
            onSendAgain={onSendAgain}
          />
        ) : (
          <ChatText text={message.text} style={styles.text} />
        )}
        {state === 'failed' && message.reason ? <Text style={styles.failed}>{message.reason}</Text> : null}
        <View style={styles.foot}>
          {state === 'failed' ? (
            <Text style={styles.failed}>
              {translate._(
                isContentLost(message)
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
                name={sent ? 'checkmark' : state === 'failed' ? 'error' : 'clock'}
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
 * Compared exactly, in lower case. 'image/jpg' is no registered type, but is accepted beside
 * 'image/jpeg'.
 */
const PICTURE_TYPES = ['image/png', 'image/jpg', 'image/jpeg'];

/**
 * The text of a file message is its file name. The content is what follows the first comma of the
 * data URL: 'data:image/png;base64,AA' gives 'AA'. Without a comma indexOf gives -1, so slice(0)
 * keeps the whole string.
 */
const createAttachment = (
  { text }: ChatMessageItem,
  loaded: { image: string; dataType: string },
): Attachment => ({
  name: safeFileName(text),
  type: loaded.dataType,
  content: loaded.image.slice(loaded.image.indexOf(',') + 1),
});

/**
 * Opens a picture or PDF on a screen of its own, without waiting until that is closed. Stores any other file in the
 * device's downloads.
 */
function openFile(message: ChatMessageItem, loaded: { image: string; dataType: string }): void {
  const file = createAttachment(message, loaded);
  // The type that came with the content decides here, not the ending of the name. The picture
  // screen gets the attachment with the bare content, the PDF screen the whole data URL and a
  // function that stores the attachment.
  if (PICTURE_TYPES.includes(file.type)) navigation.push('NuvImagePreview', { title: file.name, file });
  else if (file.type === 'application/pdf')
    navigation.push('Sis5501Dosya', {
      title: file.name,
      filename: file.name,
      data: loaded.image,
      downloadFunc: () => void attachments.saveToDownloads(file),
    });
  else void attachments.saveToDownloads(file);
}

/** The file of a message. Pictures are fetched at once, other files when the user taps them. */
function ChatFileBubble({
  message,
  conversation,
  onOpenMenu,
  onSendAgain,
}: Pick<Props, 'message' | 'conversation' | 'onOpenMenu' | 'onSendAgain'>) {
  // NOT_LOADED is a filler in image, so an image that isn't empty doesn't yet mean that there is
  // something to draw.
  const isLoaded = !!message.image && message.image !== NOT_LOADED;
  // Until the content is there the name decides: 'raf.JPG' is a picture, 'raf.gif' isn't.
  // Afterwards dataType decides, and a missing one makes it an ordinary file.
  const isPicture = isLoaded
    ? PICTURE_TYPES.includes(message.dataType ?? '')
    : /\.(png|jpe?g)$/i.test(message.text);
  // Shows the spinner and also keeps a tap from starting a second fetch.
  const [isLoading, setIsLoading] = useState(false);

  /** Fetches the file and shows meanwhile that it is loading. The caller tells the user if that fails. */
  async function fetchContent() {
    setIsLoading(true);
    // Failure has to come back as an empty result, which openOrSendAgain tests. The flag is only
    // reset after this call has returned.
    const loaded = await conversation.fetchContent(message);
    setIsLoading(false);
    return loaded;
  }
  // The result is dropped, so a failure here shows no warning, unlike one after a tap. Unsent
  // messages are left out. The effect itself can't be async, because React takes what it returns
  // for a cleanup function.
  useEffect(() => {
    if (isPicture && !isLoaded && message.sent) void fetchContent();
    // Only once. After a failure the user taps the picture to try again.
  }, []);

  /** Opens the file, fetched first if need be, or shows that this failed. Sends a failed message again instead. */
  async function openOrSendAgain() {
    if (isLoading) return;
    // Needed although the bubble has the same action: the inner Pressable takes the tap, and the
    // outer onPress isn't called.
    if (message.state === 'failed') return onSendAgain();
    const loaded = await fetchContent();
    if (loaded) openFile(message, loaded);
    else infoPanel.updatePanel('Dosya alınamadı, lütfen tekrar deneyiniz.', 'Warning');
  }
  // The same cleaned name as in createAttachment, so the file is stored under the name that is
  // shown.
  const name = safeFileName(message.text);
  return (
    <Pressable
      role="button"
      accessibilityLabel={name}
      onPress={() => void openOrSendAgain()}
      onLongPress={onOpenMenu}
      style={isPicture ? styles.picture : styles.file}
    >
      {isLoading ? (
        <ActivityIndicator color={colors.ACTIONBUTTONCOLOR} />
      ) : isPicture && isLoaded ? (
        <Image source={{ uri: message.image }} style={styles.picture} />
      ) : (
        <Icon name={isPicture ? 'image' : /\.pdf$/i.test(name) ? 'document-text' : 'download'} size={26} />
      )}
      {isPicture ? null : (
        <Text numberOfLines={2} style={styles.fileName}>
          {name}
        </Text>
      )}
    </Pressable>
  );
}

/**
 * In a style array the later entry wins, so own only holds what differs from bubble and moves the
 * sharp corner from the left to the right. The style picture serves the Pressable as well as the
 * Image, which keeps the bubble at 200 by 200 while the spinner or icon is shown.
 */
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
