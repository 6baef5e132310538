/*
 * Keeps the messages of each conversation, the conversation list and the unread count in one Redux
 * slice. Messages are filed under the text of their conversation's key, so a picture that arrives
 * later is put into a message already stored there, and is dropped if there is none. The
 * conversation list is sorted again after each change. Reducers work on an Immer draft, which is
 * why they may assign and sort in place.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { type Key, keyText, sameKey } from '../keys';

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

type About<T> = PayloadAction<{ messageKey: Key } & T>;

const initialState = {
  /** Per conversation, newest first. */
  messages: {} as Record<string, ChatMessage[]>,
  channels: {} as { sohbetler?: Conversation[] },
  unreadCounter: 0 as number | '99+',
};

/**
 * 99 stays a number; 100 becomes "99+".
 */
const counter = (count: number): number | '99+' => (count >= 100 ? '99+' : count);
const newestFirst = (a: Conversation, b: Conversation) =>
  a.lastmessagetime === b.lastmessagetime ? 0 : a.lastmessagetime < b.lastmessagetime ? 1 : -1;

const chat = createSlice({
  name: 'chat',
  initialState,
  reducers: {
    addMessages({ messages }, { payload }: About<{ messageList: ChatMessage[] }>) {
      // Copied first, because reverse() works in place and would change the action's payload.
      messages[keyText(payload.messageKey)] = [...payload.messageList].reverse();
    },
    setDocumentData({ messages }, { payload }: About<{ key: Key; image: string; dataType: string }>) {
      const message = messages[keyText(payload.messageKey)]?.find(m => sameKey(m._id, payload.key));
      if (message) Object.assign(message, { image: payload.image, dataType: payload.dataType });
    },
    setChannels({ channels }, { payload }: PayloadAction<Conversation[]>) {
      channels.sohbetler = [...payload].sort(newestFirst);
    },
    updateChannels({ channels }, { payload }: PayloadAction<{ index: number; key: string; value: unknown }>) {
      // The index counts positions before the sort below, which may move the conversation.
      const conversation = channels.sohbetler?.[payload.index];
      if (!conversation) return;
      conversation[payload.key] = payload.value;
      channels.sohbetler!.sort(newestFirst);
    },
    setUnreadCounter(state, { payload }: PayloadAction<number | string>) {
      state.unreadCounter = counter(Number.parseInt(String(payload), 10) || 0);
    },
    increaseUnreadCounter(state) {
      // At "99+" the exact number is gone, so it stays until it is set or cleared.
      if (state.unreadCounter !== '99+') state.unreadCounter = counter(state.unreadCounter + 1);
    },
    clearUnreadCounter(state) {
      state.unreadCounter = 0;
    },
    clearChatStates: () => initialState,
  },
});

export const chatActions = chat.actions;
export const ChatMessageReducer = chat.reducer;
