import { type AudioPlayer, createAudioPlayer } from 'expo-audio';

/** Each loaded when it is first heard. A device without sound works on in silence. */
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

/** A code was read. */
export const playBeep = createSound(() => require('../../assets/beep.wav'));
/** A code came to nothing: for somebody who doesn't look at the screen. */
export const playErrorSound = createSound(() => require('../../assets/miss.wav'));
