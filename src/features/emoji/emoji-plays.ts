import { useState, useSyncExternalStore } from 'react';
import { isOver } from '@/tools/is-over';
import { createListeners } from '@/tools/listeners';
import { useIsCovered } from '@/ui/cover';

/** Which emoji messages may move: those in view, each for one play and then not for a while. */

const REST_MS = 30_000;

let inView = new Set<string>();
const lastPlayedAt = new Map<string, number>();
const changes = createListeners();

/** The keys of all messages in view, as the timeline lists them. */
export function setVisibleAnimatedEmojiMessages(keys: string[]) {
  if (keys.length === inView.size && keys.every((key) => inView.has(key))) return;
  inView = new Set(keys);
  changes.tell();
}

export function markAnimatedEmojiPlayed(messageKey: string) {
  lastPlayedAt.set(messageKey, Date.now());
  setTimeout(changes.tell, REST_MS);
}

function mayPlay(messageKey: string): boolean {
  return inView.has(messageKey) && isOver(lastPlayedAt.get(messageKey) ?? 0, REST_MS);
}

/** Whether the message plays, and how it stops. Once begun, a play goes on out of view, too. */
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
