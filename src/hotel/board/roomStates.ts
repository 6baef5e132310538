/** The states that housekeeping gives a room, by the server's code: text, icon and colour. */
export const roomStates = {
  T: { text: 'Temiz', icon: 'leaf', color: '#1F6FB2' },
  K: { text: 'Kirli', icon: 'trash', color: '#C2570C' },
  R: { text: 'Rahatsız Etmeyin', icon: 'hand', color: '#C62828' },
  M: { text: 'Kontrole Hazır', icon: 'checkmark-circle', color: '#1B7446' },
  A: { text: 'Arızalı', icon: 'tools', color: '#B3471B' },
} as const;
export type RoomStateCode = keyof typeof roomStates;

/** Returns text, icon and colour of a room's state. */
export const findRoomState = (code: unknown) =>
  (roomStates as Record<string, (typeof roomStates)[RoomStateCode] | undefined>)[String(code)];

/** The code in `bosdolu` for a room in which somebody stays. */
export const OCCUPIED = 'D';
