/** Decides which emoji messages may animate: those in view, once, and then not for a while. */
import { useState, useSyncExternalStore } from 'react';
import { isOver } from '@/tools/is-over';
import { createListeners } from '@/tools/listeners';
import { useIsCovered } from '@/ui/cover';

const REPLAY_DELAY_MS = 30_000;

let visibleKeys = new Set<string>();
const lastPlayedAt = new Map<string, number>();
const changes = createListeners();

/** Sets the keys of all messages in view, as the timeline lists them. */
export function setVisibleAnimatedEmojiMessages(keys: string[]) {
  if (keys.length === visibleKeys.size && keys.every((key) => visibleKeys.has(key))) return;
  visibleKeys = new Set(keys);
  changes.emit();
}

export function markAnimatedEmojiPlayed(messageKey: string) {
  lastPlayedAt.set(messageKey, Date.now());
  setTimeout(changes.emit, REPLAY_DELAY_MS);
}

function canPlay(messageKey: string): boolean {
  return visibleKeys.has(messageKey) && isOver(lastPlayedAt.get(messageKey) ?? 0, REPLAY_DELAY_MS);
}

/** Returns whether the message plays, and a way to stop it. Once started, it also continues out of view. */
export function useShouldPlayAnimatedEmoji(messageKey: string): [isPlaying: boolean, stop: () => void] {
  const isCovered = useIsCovered();
  const isDue = useSyncExternalStore(changes.on, () => !isCovered && canPlay(messageKey));
  const [wasDue, setWasDue] = useState(isDue);
  const [isPlaying, setPlaying] = useState(isDue);
  if (isDue !== wasDue) {
    setWasDue(isDue);
    if (isDue) setPlaying(true);
  }
  return [isPlaying, () => setPlaying(false)];
}
