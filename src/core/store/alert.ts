import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { AlertType } from '../enums';

export interface AlertParams {
  alertType: AlertType;
  title: string;
  subject: string;
}

/** Messages for which no screen owns a dialog; the frame shows them one after the other. */
const alert = createSlice({
  name: 'alert',
  initialState: { queue: [] as AlertParams[] },
  reducers: {
    showNuvAlert(state, { payload }: PayloadAction<AlertParams>) {
      state.queue.push(payload);
    },
    hideAlert(state) {
      state.queue.shift();
    },
  },
});

export const alertActions = alert.actions;
export const alertReducer = alert.reducer;
