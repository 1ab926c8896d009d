import { createAudioPlayer } from '@/platform/audio-player';
import type { AudioPlayer } from '@/platform/audio-player-types';
import { createDevLogger } from '@/tools/dev-logger';
import sound from '../../../../assets/sounds/call-reconnecting.mp3';

const log = createDevLogger('call-service');

let player: AudioPlayer | null = null;

/** A failing sound must not keep the call from being restored or ended. */
function ignoreErrors(action: () => void) {
  try {
    action();
  } catch (error) {
    log('playing the sound failed', { error: String(error) });
  }
}

export const playReconnectingSound = () =>
  ignoreErrors(() => {
    player ??= createAudioPlayer(sound, { onStatus() {} });
    player.seekTo(0);
    player.play();
  });

export function releaseReconnectSound() {
  const oldPlayer = player;
  player = null;
  ignoreErrors(() => oldPlayer?.release());
}
