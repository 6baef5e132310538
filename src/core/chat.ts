import { Cell } from './cell';
import { type Key, keyText } from './keys';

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
  /** Per conversation, newest first. */
  messages: {} as Readonly<Record<string, readonly ChatMessage[]>>,
  /** The one with the newest message first; none until they were read. */
  conversations: undefined as readonly Conversation[] | undefined,
  unread: 0,
});

const newestFirst = (a: Conversation, b: Conversation) =>
  a.lastmessagetime === b.lastmessagetime ? 0 : a.lastmessagetime < b.lastmessagetime ? 1 : -1;

const state = new Cell(empty());

/** What is known of the user's conversations: it outlives their screens, and ends with the login. */
export const chat = {
  state,
  messagesOf: (conversation: Key): readonly ChatMessage[] =>
    state.get().messages[keyText(conversation)] ?? [],
  setMessages(conversation: Key, messages: readonly ChatMessage[]): void {
    state.change({ messages: { ...state.get().messages, [keyText(conversation)]: messages } });
  },
  setConversations(rows: readonly Conversation[]): void {
    state.change({ conversations: [...rows].sort(newestFirst) });
  },
  setUnread: (unread: number): void => state.change({ unread }),
  clear: (): void => state.set(empty()),
};
