import { type AudioPlayer, createAudioPlayer } from 'expo-audio';

/**
 * Returns a function that plays a sound from its beginning and doesn't wait for its end. It loads the sound when first
 * called, and does nothing if the device can't play it.
 */
const createSound = (loadAsset: () => number) => {
  let player: AudioPlayer | undefined;
  return async (): Promise<void> => {
    try {
      player ??= createAudioPlayer(loadAsset());
      await player.seekTo(0);
      player.play();
    } catch (error) {
      console.debug('sound', error);
    }
  };
};

/** Plays the sound for a code that was read. */
export const playBeep = createSound(() => require('../../assets/beep.wav'));
/** Plays the sound for a code that couldn't be used, for users who aren't looking at the screen. */
export const playErrorSound = createSound(() => require('../../assets/miss.wav'));
