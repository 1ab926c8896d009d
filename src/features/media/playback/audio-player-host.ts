import { useEffect } from 'react';
import { stopAll } from '@/tools/listeners';
import { followAudioSession } from './audio-session';
import { followEar } from './ear';

/** The one owner of the player. Draws nothing. */
export function AudioPlayerHost() {
  useEffect(() => {
    return stopAll(followAudioSession(), followEar());
  }, []);
  return null;
}
