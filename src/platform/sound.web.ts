/**
 * Does the same as in `sound.ts`, with the browser's own player, because a library would have to be loaded before the
 * login.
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

export const playBeep = createSound(require('../../assets/beep.wav'));
export const playErrorSound = createSound(require('../../assets/miss.wav'));
