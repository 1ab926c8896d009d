import { useEffect } from 'react';
import { stopAll } from '@/tools/listeners';
import { followAudioSession } from './audio-session';
import { followEar } from './ear';

/** The only owner of the player. Renders nothing. */
export function AudioPlayerHost() {
  useEffect(() => {
    return stopAll(followAudioSession(), followEar());
  }, []);
  return null;
}
