/**
 * Returns a function that plays a sound from its beginning and doesn't wait for its end. It does nothing if the browser
 * doesn't allow that. Uses the browser's own player, because a library would have to be loaded before the login.
 */
const createSound = (address: string) => {
  let player: HTMLAudioElement | undefined;
  return async (): Promise<void> => {
    try {
      player ??= new Audio(address);
      player.currentTime = 0;
      await player.play();
    } catch (error) {
      console.debug('sound', error);
    }
  };
};

/** Plays the sound for a code that was read. */
export const playBeep = createSound(require('../../assets/beep.wav'));
/** Plays the sound for a code that couldn't be used, for users who aren't looking at the screen. */
export const playErrorSound = createSound(require('../../assets/miss.wav'));
