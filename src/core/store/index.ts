import { configureStore } from '@reduxjs/toolkit';
import { useSelector } from 'react-redux';
import { alertReducer } from './alert';
import { ChatMessageReducer } from './chat';
import { connectionSlice } from './connection';
import { panelReducer } from './panel';

/** What several screens must see at once. What belongs to one opened screen lives in that screen. */
export const store = configureStore({
  reducer: {
    connectionReducer: connectionSlice.reducer,
    panelReducer,
    alertReducer,
    ChatMessageReducer,
  },
  // Record keys are bigints.
  middleware: defaults => defaults({ serializableCheck: false, immutableCheck: false }),
});

type RootState = ReturnType<typeof store.getState>;
export const useStore = useSelector.withTypes<RootState>();

export { alertActions } from './alert';
export { chatActions } from './chat';
export { panelActions } from './panel';
