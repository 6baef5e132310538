/*
 * Shows one conversation and lets the user read, write, answer, send files and delete. The
 * messages are read from chat.state under the conversation's id, while the object made by
 * createConversation fetches, sends and removes them. New messages are fetched on opening and by
 * polling, older ones when the start of the list is reached. The text being written is kept on the
 * device as a draft, and the message being answered is held here until something is sent or the
 * user drops it. Sending isn't awaited, so the user can write on at once.
 */
import { LegendList, type LegendListRef } from '@legendapp/list/react-native';
import { useEffect, useRef, useState } from 'react';
import {
  Image,
  Platform,
  Pressable,
  StyleSheet,
  Text,
  TextInput,
  useWindowDimensions,
  View,
} from 'react-native';
import { chat } from '@/core/chat';
import { colors } from '@/core/colors';
import { currentTime, today } from '@/core/days';
import { infoPanel, showWhileSending } from '@/core/infoPanel';
import { type Key, keyText, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import { hasRight } from '@/core/rights';
import { translate } from '@/core/translate';
import { files, type PickedFile } from '@/platform/files';
import { ChatText } from '@/shell/ChatText';
import { personName } from '@/shell/chat';
import { Icon } from '@/ui/buttons/Icon';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser, DialogBox, openDialog, pickOption, showWarningDialog } from '@/ui/dialogs/dialogs';
import { keepFocusProps } from '@/ui/fields/afterPress';
import { hasMouse } from '@/ui/fields/visibility';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import { pickPhotoFiles } from '@/ui/photos/pickPhotos';
import type { IconName } from '@/utils/images/icons';
import { type ConversationProps, createConversation, PAGE_SIZE } from './conversation';
import { MessageBubble } from './MessageBubble';
import { type ChatMessageItem, isContentLost, mayDelete, mayWrite } from './messages';
import { formatMessageDay } from './messageTimes';
import { PresenceDot } from './presence';
import { textDrafts } from './unsent';

interface Props extends ConversationProps {
  componentId: string;
  /**
   * Given to each bubble as the portrait address, whoever wrote the message.
   */
  channelPhoto?: string;
  /**
   * Goes to mayWrite together with yoneticiler and the user's own key.
   */
  readOnly?: unknown;
  yoneticiler?: Key[];
  /**
   * Used only for the presence dot in the title bar.
   */
  chat_durum?: unknown;
}

const POLL_MS = 8000;
/**
 * 2,097,152 bytes. A file of exactly this size is still accepted.
 */
const MAX_FILE_BYTES = 2 * 1024 * 1024;
const NONE: ChatMessageItem[] = [];

/**
 * Lets the user pick pictures, which he sees once more, or one file. [] if he leaves, or after telling him that the
 * file can't be opened or has over 2 MB.
 */
async function pickFiles(): Promise<PickedFile[]> {
  const source = await pickOption({
    title: 'Dosya Ekle',
    options: [
      ['gallery', 'Galeri'],
      ['file', 'Dosya'],
    ],
  });
  if (source === 'gallery') return pickPictures();
  const showFailure = () => infoPanel.updatePanel('Dosya açılamadı!', 'Error');
  // If no source was chosen, file stays empty without the picker being opened, and the next line
  // returns [].
  const file = source && (await files.pick().catch(showFailure));
  if (!file) return [];
  if (file.size <= MAX_FILE_BYTES) return [file];
  await showWarningDialog("Dosya Boyutu 2MB'dan az olmalıdır.");
  return [];
}

/** Lets the user pick pictures and shows them once more. [] if he doesn't want to send them. */
async function pickPictures(): Promise<PickedFile[]> {
  const pictures = await pickPhotoFiles('gallery');
  // Comes before the dialog, which would otherwise ask whether to send nothing.
  if (!pictures.length) return [];
  // Only 'Gönder' closes with a value. 'Vazgeç' closes without one, so the pictures are dropped.
  const sends = await openDialog<true>('Fotoğraf', close => (
    <DialogBox
      title="Fotoğraf"
      buttons={[
        { text: 'Gönder', color: colors.ACTIONPOSITIVE, onPress: () => close(true) },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      {pictures.map(({ name, type, base64 }, at) => (
        <Image
          key={at}
          source={{ uri: `data:${type};base64,${base64}` }}
          resizeMode="contain"
          accessibilityLabel={name}
          style={styles.preview}
        />
      ))}
    </DialogBox>
  ));
  return sends ? pictures : [];
}

/** One conversation, with the newest message at the bottom. */
export function ConversationScreen({
  componentId,
  channelPhoto,
  readOnly,
  yoneticiler,
  chat_durum,
  ...conversationProps
}: Props) {
  const { selfKey, turu } = conversationProps;
  // The one id for this conversation's messages in chat.state and for its draft.
  const id = chat.conversationId(conversationProps.convoKey, conversationProps.isGroup);
  // The function form of useState creates the conversation once for the life of this screen. Later
  // changes of the props don't reach it.
  const [conversation] = useState(() => createConversation(conversationProps));
  const storedMessages = useObservable(chat.state, state => state.messages[id]) as
    | readonly ChatMessageItem[]
    | undefined;
  // The stored list has the newest message first, the screen needs it last. filter makes a new
  // array, so reverse, which works in place, leaves the stored one as it is. Messages in the state
  // 'new' stay hidden until they get another state.
  const messages = (storedMessages ?? NONE).filter(({ state }) => state !== 'new').reverse();
  // Undefined until the first fetch has ended, then the result of the latest one. With no messages
  // to show, undefined gives the spinner and false the text with the button to try again.
  const [loaded, setLoaded] = useState<boolean>();
  // Stays true until fetchOlder returns exactly false. Another result leaves it true, so the next
  // scroll or press asks again.
  const [hasOlder, setHasOlder] = useState(true);
  const [text, setText] = useState('');
  const [answeredMessage, setAnswered] = useState<ChatMessageItem>();
  // Needed only in a browser, for countTextRows. At a width of 550 a row holds (550 - 150) / 8 =
  // 50 characters, so a line of 120 characters counts as 1 + floor(960 / 400) = 3 rows. An empty
  // line counts as one.
  const { width } = useWindowDimensions();
  const list = useRef<LegendListRef>(null);
  const [isScrolledUp, setIsScrolledUp] = useState(false);
  /** Key of the newest message when the user began to scroll up. */
  const [lastSeenKey, setLastSeenKey] = useState<Key>();
  // A ref, since it must hold at once: scrolling and the button can both call fetchOlder before
  // the next drawing, when a state would still have its old value.
  const loadingOlder = useRef(false);

  async function refresh() {
    // Each poll replaces the earlier result. After a failed one the messages stay on the screen,
    // but fetchOlder does nothing until a fetch succeeds again.
    setLoaded(await conversation.fetchNewAndMarkRead());
  }
  useEffect(() => {
    void refresh();
    // The draft may arrive after the user has begun to type. What he typed then wins, and the
    // draft is used only for an empty field. setText is enough here, as the text is already
    // stored.
    void textDrafts.read(id).then(left => left && setText(typed => typed || left));
  }, []);
  usePolling(refresh, POLL_MS);
  // The messages run from old to new, so findLast gives the newest unsent one. When everything has
  // been sent this becomes undefined, and the effect below then leaves the list where it is.
  const newestUnsentId = messages.findLast(({ sent }) => !sent)?._id;
  useEffect(() => {
    // The user's own new message is shown, wherever he has scrolled to.
    if (newestUnsentId) void list.current?.scrollToEnd({ animated: false });
  }, [newestUnsentId]);

  async function fetchOlder() {
    // Lets one request run at a time, none before the newest messages have been fetched, and none
    // after the beginning of the conversation was reached.
    if (loadingOlder.current || !loaded || !hasOlder) return;
    loadingOlder.current = true;
    // Compared with false itself, because a missing result must not be taken for the beginning of
    // the conversation.
    if ((await conversation.fetchOlder()) === false) setHasOlder(false);
    loadingOlder.current = false;
  }

  /** Sets the text that is being written, and stores it on the device. */
  function changeText(typed: string) {
    setText(typed);
    // Written at each change, including the empty text that sendText sets, so that a sent text
    // doesn't come back when the conversation is opened again.
    void textDrafts.write(id, typed);
  }

  /** Sends the written text and empties the field. */
  function sendText() {
    // Text of nothing but spaces or line breaks isn't sent and stays in the field. In other text
    // only the ends are trimmed.
    if (!text.trim()) return;
    // Not awaited: the field is emptied right away, and how the sending goes is seen on the
    // message's bubble. The answered message is handed over before it is cleared below.
    void conversation.send({ text: text.trim(), answeredMessage });
    changeText('');
    setAnswered(undefined);
  }

  /**
   * Lets the user pick files and sends them. Waits until they are shown in the conversation, not until they have
   * arrived.
   */
  async function pickAndSendFiles() {
    const chosen = await pickFiles();
    // Each file becomes a message of its own with an empty text, and all of them answer the same
    // message. The loop doesn't wait for one before it starts the next.
    for (const file of chosen) void conversation.send({ text: '', file, answeredMessage });
    // If the user leaves without choosing a file, the message he was answering stays chosen.
    if (chosen.length) setAnswered(undefined);
    // Done as soon as no message of this conversation is in the state 'new'. That also holds if
    // there are no messages at all, so the wait ends at once when nothing was chosen and nothing
    // is being added.
    const areShown = chat.state.until(({ messages }) => !messages[id]?.some(({ state }) => state === 'new'));
    await showWhileSending(areShown, 'Dosya ekleniyor ...');
  }

  // Decides both whether there is a field to write in and whether a message has a menu.
  const isWritable = mayWrite({ selfKey, readOnly, yoneticiler });

  /**
   * Opens the menu of a message: answer, send again or delete. Does nothing if the user may not write, or while the
   * message is being sent.
   */
  async function openMessageMenu(message: ChatMessageItem) {
    if (!isWritable || message.system || message.state === 'sending') return;
    // An unsent message may be deleted without asking for rights. For a sent one mayDelete
    // decides, from the user's key, the kind of conversation, the managers, his right and the
    // current time.
    const deletable =
      !message.sent ||
      mayDelete(message, {
        selfKey,
        turu,
        yoneticiler,
        mayOwn: hasRight('gen.sis.sis5500.04'),
        now: currentTime(),
      });
    // A sent message can be answered, an unsent one sent again, and neither is offered if its
    // content is lost. A failed text thus gets 'Yeniden Gönder' and 'Mesajı Sil'.
    const chosen = await pickOption({
      title: 'Mesaj',
      options: [
        ...(isContentLost(message)
          ? []
          : [message.sent ? (['answer', 'Yanıtla'] as const) : (['again', 'Yeniden Gönder'] as const)]),
        ...(deletable ? [['delete', 'Mesajı Sil'] as const] : []),
      ],
    });
    // Only remembers the message. The next text or file that is sent carries it as the answered
    // one.
    if (chosen === 'answer') setAnswered(message);
    else if (chosen === 'again') void conversation.sendAgain(message._id);
    else if (chosen === 'delete') {
      const choices = ['Evet', 'Hayır'] as const;
      // Anything but 'Evet' keeps the message, also leaving the question without an answer.
      if ((await askUser({ type: 'Warning', title: 'Uyarı', text: 'sis01039', choices })) !== 'Evet') return;
      await showWhileSending(conversation.removeMessage(message), 'Siliniyor ...');
    }
  }

  // Key of the newest sent message, which onScroll stores as the mark for counting new ones.
  const newest = messages.findLast(message => message.sent)?._id;
  // What came after the mark. With five messages and the mark at index 2, slice(3) gives the last
  // two. If the marked message is no longer in the list, findLastIndex gives -1, and slice(0)
  // gives them all.
  const messagesBelow = isScrolledUp
    ? messages.slice(messages.findLastIndex(({ _id }) => sameKey(_id, lastSeenKey)) + 1)
    : NONE;
  // The user's own messages aren't news to him, so they don't count.
  const newCount = messagesBelow.filter(({ own }) => !own).length;

  return (
    <View style={styles.page}>
      <NuvNavbar title={conversationProps.channelName} onBack={() => navigation.pop(componentId)}>
        <View style={styles.presence}>
          <PresenceDot value={chat_durum} size={16} />
        </View>
      </NuvNavbar>
      <View style={styles.fill}>
        {loaded === undefined && !messages.length ? (
          <NuvSpinnerWithoutModal _text="Mesajlar" />
        ) : loaded === false && !messages.length ? (
          <View style={styles.problem}>
            <Text style={styles.note}>{translate._('Mesajlar alınamadı.')}</Text>
            <NuvButton text={translate._('Tekrar Dene')} onPress={() => void refresh()} />
          </View>
        ) : (
          <LegendList
            ref={list}
            testID="messages"
            data={messages}
            keyExtractor={({ _id }: ChatMessageItem) => keyText(_id)}
            estimatedItemSize={64}
            initialScrollAtEnd
            alignItemsAtEnd
            maintainScrollAtEnd
            // The user's own new message may take half of the screen while the keyboard is open. It is scrolled to;
            // otherwise only a user near the end follows new messages.
            maintainScrollAtEndThreshold={messages.at(-1)?.state === 'sending' ? 1 : 0.1}
            maintainVisibleContentPosition
            onStartReached={() => void fetchOlder()}
            onStartReachedThreshold={1}
            onScroll={() => {
              const isAway = !list.current?.getState().isNearEnd;
              // Sets the mark only on the step from the end to further up. If it were set at each
              // scroll event, it would move along with arriving messages, and the number on the
              // button would fall back to 0.
              if (isAway && !isScrolledUp) setLastSeenKey(newest);
              setIsScrolledUp(isAway);
            }}
            ListHeaderComponent={
              hasOlder && messages.length >= PAGE_SIZE ? (
                <NuvButton text={translate._('Daha Fazla Yükle')} onPress={() => void fetchOlder()} />
              ) : null
            }
            renderItem={({ item, index }: { item: ChatMessageItem; index: number }) => (
              <>
                {item.createdAt.slice(0, 10) === messages[index - 1]?.createdAt.slice(0, 10) ? null : (
                  <Text style={styles.day}>{translate._(formatMessageDay(item.createdAt, today()))}</Text>
                )}
                <MessageBubble
                  message={item}
                  conversation={conversation}
                  quotedSender={
                    keyText(item.yanitMesajkey)
                      ? messages.find(({ _id }) => sameKey(_id, item.yanitMesajkey))?.name
                      : undefined
                  }
                  photoAddress={channelPhoto}
                  isGroup={!!conversationProps.isGroup}
                  onOpenMenu={() => void openMessageMenu(item)}
                  onSendAgain={() => void conversation.sendAgain(item._id)}
                />
              </>
            )}
            style={styles.fill}
          />
        )}
        {isScrolledUp ? (
          <Pressable
            role="button"
            accessibilityLabel={translate._('En yeni mesaja git')}
            onPress={() => void list.current?.scrollToEnd({ animated: true })}
            style={styles.down}
          >
            <Icon name="arrow-down" size={24} color={colors.BUTTONDARK} />
            {newCount > 0 ? <Text style={styles.fresh}>{newCount}</Text> : null}
          </Pressable>
        ) : null}
      </View>
      {answeredMessage ? (
        <View style={styles.answer}>
          <View style={styles.fill}>
            <Text style={styles.answerName}>{personName(answeredMessage.name)}</Text>
            <ChatText text={answeredMessage.text} lines={2} style={styles.answerText} />
          </View>
          <BarButton icon="close" label="Yanıtı Kaldır" onPress={() => setAnswered(undefined)} />
        </View>
      ) : null}
      {isWritable ? (
        <View style={styles.input}>
          {hasRight('gen.sis.sis5500.05') ? (
            <BarButton icon="attach" label="Dosya Ekle" onPress={() => void pickAndSendFiles()} />
          ) : null}
          <TextInput
            multiline
            {...(Platform.OS === 'web' && {
              // In a browser the field doesn't grow with its text.
              rows: countTextRows(text, width),
              onKeyPress: event => {
                if (!isSendKey(event.nativeEvent)) return;
                // Without this the browser would also put the line break of the Enter key into the
                // field that sendText empties.
                event.preventDefault();
                sendText();
              },
            })}
            value={text}
            onChangeText={changeText}
            placeholder={translate._('Mesaj yazın')}
            placeholderTextColor={colors.TEXTINPUTPPLACEHOLDER}
            accessibilityLabel={translate._('Mesaj')}
            style={styles.text}
          />
          <BarButton icon="arrow-up" label="Gönder" onPress={sendText} isMain />
        </View>
      ) : (
        <Text style={styles.note}>{translate._('Bu gruba yalnızca yöneticiler yazabilir.')}</Text>
      )}
    </View>
  );
}

/** Returns how many lines the field for the text needs on a screen of this width, at most five. */
const countTextRows = (text: string, width: number) =>
  Math.min(
    5,
    text.split('\n').reduce((rows, line) => rows + 1 + Math.floor((line.length * 8) / (width - 150)), 0),
  );

/** Enter without Shift sends the message where there is a mouse. On touch screens it begins a new line. */
const isSendKey = ({ key, shiftKey }: { key: string; shiftKey?: boolean }) =>
  key === 'Enter' && !shiftKey && hasMouse();

interface BarButtonProps {
  icon: IconName;
  /**
   * Untranslated, as BarButton translates it. The button shows only its icon, so this is what a
   * screen reader reads out.
   */
  label: string;
  onPress: () => void;
  /**
   * Gives the button the filled background and a light icon, as for sending.
   */
  isMain?: boolean;
}

/** A button beside the field for the text. In a browser it would take the focus, and the next words would be lost. */
const BarButton = ({ icon, label, onPress, isMain = false }: BarButtonProps) => (
  <Pressable
    role="button"
    accessibilityLabel={translate._(label)}
    onPress={onPress}
    {...keepFocusProps}
    style={({ pressed }) => [styles.button, isMain && styles.strong, pressed && styles.pressed]}
  >
    <Icon name={icon} size={26} color={isMain ? colors.TEXTLIGHT : colors.BUTTONDARK} />
  </Pressable>
);

/**
 * The styles down and fresh are placed absolutely: the round button floats over the lower right
 * corner of the list, and its number sticks out 6 above the button's top edge. The field for the
 * text grows from 48 to at most 140 high.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  fill: { flex: 1 },
  presence: { paddingHorizontal: 16 },
  problem: { padding: 24, gap: 12 },
  note: { padding: 14, textAlign: 'center', fontSize: 15, color: colors.LISTGRAYDARK },
  day: { alignSelf: 'center', paddingVertical: 8, fontSize: 13, color: colors.LISTGRAYDARK },
  down: {
    position: 'absolute',
    right: 12,
    bottom: 12,
    width: 48,
    height: 48,
    borderRadius: 24,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.DISABLEDBACKGROUND,
    boxShadow: '0px 1px 4px rgba(0, 0, 0, 0.3)',
  },
  fresh: {
    position: 'absolute',
    top: -6,
    right: -2,
    minWidth: 22,
    lineHeight: 22,
    borderRadius: 11,
    overflow: 'hidden',
    textAlign: 'center',
    fontSize: 13,
    fontWeight: 'bold',
    color: colors.TEXTLIGHT,
    backgroundColor: colors.ALERTERRORBACKGROUND,
  },
  answer: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: 14,
    borderLeftWidth: 4,
    borderColor: colors.ACTIONBUTTONCOLOR,
    backgroundColor: colors.LISTBACKGROUND,
  },
  answerName: { fontSize: 14, fontWeight: 'bold', color: colors.TEXTINFO },
  answerText: { fontSize: 14, color: colors.LISTGRAYDARK },
  input: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    padding: 6,
    borderTopWidth: 1,
    borderColor: colors.ITEMSEPERATORBACKROUND,
  },
  text: {
    flex: 1,
    minHeight: 48,
    maxHeight: 140,
    paddingHorizontal: 14,
    paddingVertical: 12,
    borderWidth: 1,
    borderRadius: 24,
    borderColor: colors.TEXTINPUTBORDER,
    fontSize: 16,
    color: colors.TEXTINPUTTEXT,
  },
  button: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center', borderRadius: 24 },
  strong: { marginLeft: 6, backgroundColor: colors.ACTIONBUTTONCOLOR },
  pressed: { opacity: 0.6 },
  preview: { width: '100%', height: 320 },
});
