import { useEffect } from 'react';
import { combineCleanups } from '@/tools/listeners';
import { startSessionPlayback } from './audio-session';
import { enableEarpiecePlayback } from './earpiece-playback';

/** The only owner of the player. Renders nothing. */
export function AudioPlayerHost() {
  useEffect(() => {
    return combineCleanups(startSessionPlayback(), enableEarpiecePlayback());
  }, []);
  return null;
}
