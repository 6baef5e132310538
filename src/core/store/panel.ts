/*
 * Stamps a log entry with the time before it reaches the reducer, which puts the stamped text into
 * the log and the bare text into the bar. Because the bar's text stays bare, a caller can take a
 * message back by the same words it logged.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { timeOf } from '../days';

export interface PanelLogEntry {
  msg: string;
  iconColor: string;
}

/** The info bar's latest message, the session's log and the screen now showing. */
const panel = createSlice({
  name: 'panel',
  initialState: { logList: [] as PanelLogEntry[], msg: '', bgColor: '', textColor: '', currentRoute: '' },
  reducers: {
    addLog: {
      // The clock is read here, since a reducer must give the same result for the same action.
      prepare: (entry: PanelLogEntry) => ({ payload: { ...entry, time: timeOf(new Date()) } }),
      reducer(state, { payload }: PayloadAction<PanelLogEntry & { time: string }>) {
        state.logList.push({ msg: `[ ${payload.time} ] ${payload.msg}`, iconColor: payload.iconColor });
        state.msg = payload.msg;
      },
    },
    /** It no longer holds. The log keeps it. */
    takeBack(state, { payload }: PayloadAction<string>) {
      // A newer message stays.
      if (state.msg === payload) state.msg = '';
    },
    changePanelColors(state, { payload: [bgColor, textColor] }: PayloadAction<readonly unknown[]>) {
      state.bgColor = String(bgColor);
      state.textColor = String(textColor);
    },
    removeLogs(state) {
      state.logList = [];
    },
    setCurrentRoute(state, { payload }: PayloadAction<string>) {
      state.currentRoute = payload;
    },
  },
});

export const panelActions = panel.actions;
export const panelReducer = panel.reducer;
