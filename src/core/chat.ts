import { type Key, keyText } from './keys';
import { Observable } from './observable';

export interface ChatMessage {
  _id: Key;
  sent?: boolean;
  image?: string;
  dataType?: string;
  [field: string]: any;
}
export interface Conversation {
  _key: Key;
  lastmessagetime: string;
  okunmayanmesaj?: number;
  aws_url?: string;
  [field: string]: any;
}

export const isChatRoute = (route: string): boolean => /^(Sis550[01].*|NuvSideMenu)$/.test(route);

const empty = () => ({
  /** By `chat.idOf` their conversation, newest first. */
  messages: {} as Readonly<Record<string, readonly ChatMessage[]>>,
  /** The one with the newest message first; none until they were read. */
  conversations: undefined as readonly Conversation[] | undefined,
  unread: 0,
});

const newestFirst = (a: Conversation, b: Conversation) =>
  a.lastmessagetime === b.lastmessagetime ? 0 : a.lastmessagetime < b.lastmessagetime ? 1 : -1;

const state = new Observable(empty());

/** What is known of the user's conversations: it outlives their screens, and ends with the login. */
export const chat = {
  state,
  /** A person and a group can have the same key. */
  conversationId: (key: Key, isGroup: unknown): string => `${isGroup ? 'g' : 'p'}${keyText(key)}`,
  messagesOf: (id: string): readonly ChatMessage[] => state.get().messages[id] ?? [],
  setMessages(id: string, messages: readonly ChatMessage[]): void {
    state.change({ messages: { ...state.get().messages, [id]: messages } });
  },
  setConversations(rows: readonly Conversation[]): void {
    state.change({ conversations: [...rows].sort(newestFirst) });
  },
  setUnread: (unread: number): void => state.change({ unread }),
  clear: (): void => state.set(empty()),
};
