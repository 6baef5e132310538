import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

export const connectionSlice = createSlice({
  name: 'connection',
  initialState: {
    /** The last ping failed; ordinary calls are refused until one succeeds. */
    connectionLostFlag: false,
    /** A re-login is under way. */
    autoLogin: false,
    /** The re-login needs a two-factor code from the user. */
    twoFactorCodeVisible: false,
    /** Somebody else logged in under this name while something typed here isn't saved yet. */
    takenOver: false,
  },
  reducers: {
    setConnection: (state, { payload }: PayloadAction<Partial<typeof state>>) => ({ ...state, ...payload }),
  },
});
