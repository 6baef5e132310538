import { type Key, keyText } from './keys';
import { Observable } from './observable';
import type { Chat } from './records/system';

export interface ChatMessage {
  _id: Key;
  text?: string;
  /** The user has written it. */
  own?: boolean;
  sent?: boolean;
  image?: string;
  dataType?: string;
  /** Only of messages that the server hasn't confirmed. */
  state?: string;
}
export type Conversation = Chat;

/** Returns whether a screen belongs to the chat. */
export const isChatRoute = (route: string): boolean => /^(Sis550[01].*|NuvSideMenu)$/.test(route);

/** Returns the state without messages and conversations. */
const createChatState = () => ({
  /** Messages by `chat.conversationId`, the newest first. */
  messages: {} as Readonly<Record<string, readonly ChatMessage[]>>,
  /** The one with the newest message first. Undefined until they are loaded. */
  conversations: undefined as readonly Conversation[] | undefined,
  unread: 0,
});

/** Compares two conversations for sorting, the one with the newest message first. */
const newestFirst = (a: Conversation, b: Conversation) =>
  a.lastmessagetime === b.lastmessagetime ? 0 : a.lastmessagetime < b.lastmessagetime ? 1 : -1;

const state = new Observable(createChatState());

/** The user's conversations and messages in memory. Sends and fetches nothing. */
export const chat = {
  state,
  /** Returns the id of a conversation. A person and a group can have the same key. */
  conversationId: (key: Key, isGroup: unknown): string => `${isGroup ? 'g' : 'p'}${keyText(key)}`,
  /** Returns the loaded messages of a conversation, [] if there are none. */
  messagesOf: (id: string): readonly ChatMessage[] => state.get().messages[id] ?? [],
  /** Replaces the messages of a conversation. */
  setMessages(id: string, messages: readonly ChatMessage[]): void {
    state.change({ messages: { ...state.get().messages, [id]: messages } });
  },
  /** Replaces all conversations and sorts them, the newest first. */
  setConversations(rows: readonly Conversation[]): void {
    state.change({ conversations: [...rows].sort(newestFirst) });
  },
  /** Sets the number of unread messages. */
  setUnread: (unread: number): void => state.change({ unread }),
  /** Forgets everything, at a logout. */
  clear: (): void => state.set(createChatState()),
};
