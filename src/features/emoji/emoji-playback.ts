import { useState, useSyncExternalStore } from 'react';
import { isOver } from '@/tools/is-over';
import { createListeners } from '@/tools/listeners';
import { useIsCovered } from '@/ui/cover';

/** Decides which emoji messages may animate: those in view, once, and then not for a while. */

const REST_MS = 30_000;

let inView = new Set<string>();
const lastPlayedAt = new Map<string, number>();
const changes = createListeners();

/** Sets the keys of all messages in view, as the timeline lists them. */
export function setVisibleAnimatedEmojiMessages(keys: string[]) {
  if (keys.length === inView.size && keys.every((key) => inView.has(key))) return;
  inView = new Set(keys);
  changes.emit();
}

export function markAnimatedEmojiPlayed(messageKey: string) {
  lastPlayedAt.set(messageKey, Date.now());
  setTimeout(changes.emit, REST_MS);
}

function mayPlay(messageKey: string): boolean {
  return inView.has(messageKey) && isOver(lastPlayedAt.get(messageKey) ?? 0, REST_MS);
}

/** Returns whether the message plays, and a way to stop it. Once started, it also continues out of view. */
export function useShouldPlayAnimatedEmoji(messageKey: string): [plays: boolean, stop: () => void] {
  const isCovered = useIsCovered();
  const isDue = useSyncExternalStore(changes.on, () => !isCovered && mayPlay(messageKey));
  const [wasDue, setWasDue] = useState(isDue);
  const [plays, setPlays] = useState(isDue);
  if (isDue !== wasDue) {
    setWasDue(isDue);
    if (isDue) setPlays(true);
  }
  return [plays, () => setPlays(false)];
}
