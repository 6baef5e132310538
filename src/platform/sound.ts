import { type AudioPlayer, createAudioPlayer } from 'expo-audio';

/**
 * Returns a function that plays a sound. It loads the sound when first called, and does nothing on a device without
 * sound.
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
