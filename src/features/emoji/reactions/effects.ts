/** Tracks which reactions should play their effect now. The pills that show them subscribe. */
import { useEffect, useState } from 'react';
import { isOver } from '@/tools/is-over';
import { createListeners } from '@/tools/listeners';

/** A pill first rendered later than this after the reaction does not play. */
const RUN_WINDOW_MS = 4000;
/** A list that has not moved for this long counts as settled. */
const SETTLE_MS = 450;

let lastRun = 0;
const lastEffects = new Map<string, { run: number; triggeredAt: number }>();
const effectListeners = createListeners();

const effectKey = (messageId: string, emoji: string, attachmentId = '') =>
  `${messageId}|${attachmentId}|${emoji}`;

/** Returns 0 while no effect is due. */
function currentRun(key: string): number {
  const effect = lastEffects.get(key);
  return effect && !isOver(effect.triggeredAt, RUN_WINDOW_MS) ? effect.run : 0;
}

export function triggerReactionEffect(messageId: string, emoji: string, attachmentId?: string) {
  if (!emoji) return;
  lastRun += 1;
  lastEffects.set(effectKey(messageId, emoji, attachmentId), { run: lastRun, triggeredAt: Date.now() });
  effectListeners.emit();
}

/** Returns a number that grows with every effect due on the reaction, and never falls while displayed. */
export function useReactionEffectRun(messageId: string, emoji: string, attachmentId?: string): number {
  const key = effectKey(messageId, emoji, attachmentId);
  const [displayed, setDisplayed] = useState(() => ({ key, run: currentRun(key) }));
  useEffect(() => {
    const update = () => {
      const run = currentRun(key);
      setDisplayed((last) => (last.key !== key || run > last.run ? { key, run } : last));
    };
    update();
    return effectListeners.on(update);
  }, [key]);
  return displayed.key === key ? displayed.run : 0;
}

interface QueuedEffects {
  emojis: string[];
  isVisible(): boolean;
}

const queuedEffects = new Map<string, QueuedEffects>();
let settleTimer: ReturnType<typeof setTimeout> | undefined;

function restartSettleTimer() {
  clearTimeout(settleTimer);
  settleTimer = setTimeout(playQueued, SETTLE_MS);
}

function playQueued() {
  const queued = [...queuedEffects];
  queuedEffects.clear();
  for (const [messageId, { emojis, isVisible }] of queued) {
    if (isVisible()) for (const emoji of emojis) triggerReactionEffect(messageId, emoji);
  }
}

/**
 * Plays reactions of other users once the list has settled, if their message is in view then. A later call
 * for the same message replaces the emoji of the earlier one.
 */
export function queueReactionEffectsUntilSettled(
  messageId: string,
  emojis: string[],
  isVisible: () => boolean,
) {
  if (emojis.length === 0) return;
  queuedEffects.set(messageId, { emojis, isVisible });
  restartSettleTimer();
}

/** Called when the list has moved. */
export function noteReactionScrollActivity() {
  if (queuedEffects.size > 0) restartSettleTimer();
}
