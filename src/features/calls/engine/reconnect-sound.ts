import { createAudioPlayer } from '@/platform/audio-player';
import type { AudioPlayer } from '@/platform/audio-player-types';
import sound from '../../../../assets/sounds/call-reconnecting.mp3';

let player: AudioPlayer | null = null;

export function playReconnectingSound() {
  player ??= createAudioPlayer(sound, { onStatus() {} });
  player.seekTo(0);
  player.play();
}

export function releaseReconnectSound() {
  player?.release();
  player = null;
}
