import { type AudioPlayer, createAudioPlayer } from 'expo-audio';

let player: AudioPlayer | undefined;

/** Loaded with the first beep. A device without sound works on in silence. */
export async function beep(): Promise<void> {
  try {
    player ??= createAudioPlayer(require('../../assets/beep.wav'));
    await player.seekTo(0);
    player.play();
  } catch (error) {
    console.debug('beep', error);
  }
}
