import { useState, useSyncExternalStore } from 'react';

/** Which emoji messages may move: those in view, each for one play and then not for a while. */

const REST_MS = 30_000;
/** Nothing tells when a rest has ended. */
const LOOK_AGAIN_MS = 2000;

let inView = new Set<string>();
const lastPlayedAt = new Map<string, number>();
const listeners = new Set<() => void>();

/** The keys of all messages in view, as the timeline lists them. */
export function setVisibleAnimatedEmojiMessages(keys: string[]) {
  if (keys.length === inView.size && keys.every((key) => inView.has(key))) return;
  inView = new Set(keys);
  for (const listener of listeners) listener();
}

export function markAnimatedEmojiPlayed(messageKey: string) {
  lastPlayedAt.set(messageKey, Date.now());
}

function mayPlay(messageKey: string): boolean {
  return inView.has(messageKey) && Date.now() - (lastPlayedAt.get(messageKey) ?? 0) >= REST_MS;
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  const timer = setInterval(listener, LOOK_AGAIN_MS);
  return () => {
    listeners.delete(listener);
    clearInterval(timer);
  };
}

/** Whether the message plays, and how it stops. Once begun, a play goes on out of view, too. */
export function useShouldPlayAnimatedEmoji(messageKey: string): [plays: boolean, stop: () => void] {
  const isDue = useSyncExternalStore(subscribe, () => mayPlay(messageKey));
  const [wasDue, setWasDue] = useState(isDue);
  const [plays, setPlays] = useState(isDue);
  if (isDue !== wasDue) {
    setWasDue(isDue);
    if (isDue) setPlays(true);
  }
  return [plays, () => setPlays(false)];
}
