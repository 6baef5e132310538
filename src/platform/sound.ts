import { type AudioPlayer, createAudioPlayer } from 'expo-audio';

/** Each loaded when it is first heard. A device without sound works on in silence. */
const sound = (load: () => number) => {
  let player: AudioPlayer | undefined;
  return async (): Promise<void> => {
    try {
      player ??= createAudioPlayer(load());
      await player.seekTo(0);
      player.play();
    } catch (error) {
      console.debug('sound', error);
    }
  };
};

/** A code was read. */
export const beep = sound(() => require('../../assets/beep.wav'));
/** A code came to nothing: for somebody who doesn't look at the screen. */
export const missSound = sound(() => require('../../assets/miss.wav'));
