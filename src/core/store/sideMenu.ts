/*
 * Holds the profile fields in a slice whose setters each copy the state with one field replaced.
 * As nothing is changed in place, clearing can simply hand back the starting object.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

const initialState = { statusIndex: 0, photoUrl: '', userName: '', realName: '', customStatusText: '' };

/** The user's chat profile. */
const sideMenu = createSlice({
  name: 'sideMenu',
  initialState,
  reducers: {
    // Stores the number as it comes, without checking its range.
    setUserStatus: (state, { payload }: PayloadAction<number>) => ({ ...state, statusIndex: payload }),
    setUserPicture: (state, { payload }: PayloadAction<string>) => ({ ...state, photoUrl: payload }),
    setUserName: (state, { payload }: PayloadAction<string>) => ({ ...state, userName: payload }),
    setRealName: (state, { payload }: PayloadAction<string>) => ({ ...state, realName: payload }),
    setCustomStatus: (state, { payload }: PayloadAction<string>) => ({ ...state, customStatusText: payload }),
    clearProfile: () => initialState,
  },
});

export const sideMenuActions = sideMenu.actions;
export const sideMenuReducer = sideMenu.reducer;
