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
  isMuted?: boolean;
  aws_url?: string;
  [field: string]: any;
}

type About<T> = PayloadAction<{ messageKey: Key } & T>;

const initialState = {
  /** Per conversation, newest first. */
  messages: {} as Record<string, ChatMessage[]>,
  channels: {} as { sohbetler?: Conversation[]; resimler?: unknown[] },
  unreadCounter: 0 as number | '99+',
};

const counter = (count: number): number | '99+' => (count >= 100 ? '99+' : count);
const newestFirst = (a: Conversation, b: Conversation) =>
  a.lastmessagetime === b.lastmessagetime ? 0 : a.lastmessagetime < b.lastmessagetime ? 1 : -1;

const chat = createSlice({
  name: 'chat',
  initialState,
  reducers: {
    addMessages({ messages }, { payload }: About<{ messageList: ChatMessage[] }>) {
      messages[keyText(payload.messageKey)] = [...payload.messageList].reverse();
    },
    appendOldMessages({ messages }, { payload }: About<{ messageList: ChatMessage[] }>) {
      const key = keyText(payload.messageKey);
      messages[key] = [...(messages[key] ?? []), ...[...payload.messageList].reverse()];
    },
    appendNewMessages({ messages }, { payload }: About<{ messageList: ChatMessage[] }>) {
      const key = keyText(payload.messageKey);
      messages[key] = [...[...payload.messageList].reverse(), ...(messages[key] ?? [])];
    },
    sendMessage({ messages }, { payload }: About<{ newMessage: ChatMessage }>) {
      const key = keyText(payload.messageKey);
      messages[key] = [payload.newMessage, ...(messages[key] ?? [])];
    },
    /** The server has stored a message: its key replaces the temporary one. */
    setMessageKey({ messages }, { payload }: About<{ id: Key; _key: Key }>) {
      for (const message of messages[keyText(payload.messageKey)] ?? [])
        if (sameKey(message._id, payload.id)) Object.assign(message, { _id: payload._key, sent: true });
    },
    deleteMessage({ messages }, { payload }: About<{ _key: Key }>) {
      const key = keyText(payload.messageKey);
      messages[key] = (messages[key] ?? []).filter(message => message._id !== payload._key);
    },
    setDocumentData({ messages }, { payload }: About<{ key: Key; image: string; dataType: string }>) {
      const message = messages[keyText(payload.messageKey)]?.find(m => sameKey(m._id, payload.key));
      if (message) Object.assign(message, { image: payload.image, dataType: payload.dataType });
    },
    setChannels({ channels }, { payload }: PayloadAction<Conversation[]>) {
      channels.sohbetler = [...payload].sort(newestFirst);
    },
    moveChannelTop({ channels }, { payload }: PayloadAction<Key>) {
      const list = channels.sohbetler ?? [];
      const index = list.findIndex(c => sameKey(c._key, payload));
      if (index > 0) list.unshift(...list.splice(index, 1));
    },
    setChannelPhoto({ channels }, { payload }: PayloadAction<{ index: number; aws_url: string }[]>) {
      if (!channels.sohbetler) return;
      for (const { index, aws_url } of payload) {
        const conversation = channels.sohbetler[index];
        if (conversation) conversation.aws_url = aws_url;
      }
      channels.resimler = payload;
    },
    updateChannels({ channels }, { payload }: PayloadAction<{ index: number; key: string; value: unknown }>) {
      const conversation = channels.sohbetler?.[payload.index];
      if (!conversation) return;
      conversation[payload.key] = payload.value;
      channels.sohbetler!.sort(newestFirst);
    },
    setUserPref({ channels }, { payload }: PayloadAction<{ key: Key; isMuted: boolean }>) {
      for (const c of channels.sohbetler ?? []) if (sameKey(c._key, payload.key)) c.isMuted = payload.isMuted;
    },
    setUnreadCounter(state, { payload }: PayloadAction<number | string>) {
      state.unreadCounter = counter(Number.parseInt(String(payload), 10) || 0);
    },
    increaseUnreadCounter(state) {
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
