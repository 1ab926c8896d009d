import { useEffect } from 'react';
import { followAudioSession } from './audio-session';
import { followEar } from './ear';

/** The one owner of the player. Draws nothing. */
export function AudioPlayerHost() {
  useEffect(() => {
    const stops = [followAudioSession(), followEar()];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  return null;
}
