import { useEffect, useState } from 'react';
import { isOver } from '@/tools/is-over';
import { createListeners } from '@/tools/listeners';

/** Tracks which reactions should play their effect now. The pills that show them subscribe. */

/** A pill first rendered later than this after the reaction does not play. */
const RUN_WINDOW_MS = 4000;
/** A list that has not moved for this long counts as settled. */
const SETTLE_MS = 450;

let lastRun = 0;
const marks = new Map<string, { run: number; at: number }>();
const due = createListeners();

const effectKey = (messageId: string, emoji: string, attachmentId = '') =>
  `${messageId}|${attachmentId}|${emoji}`;

/** Returns 0 while no effect is due. */
function currentRun(key: string): number {
  const mark = marks.get(key);
  return mark && !isOver(mark.at, RUN_WINDOW_MS) ? mark.run : 0;
}

export function triggerReactionEffect(messageId: string, emoji: string, attachmentId?: string) {
  if (!emoji) return;
  lastRun += 1;
  marks.set(effectKey(messageId, emoji, attachmentId), { run: lastRun, at: Date.now() });
  due.emit();
}

/** Returns a number that grows with every effect due on the reaction, and never falls while displayed. */
export function useReactionEffectRun(messageId: string, emoji: string, attachmentId?: string): number {
  const key = effectKey(messageId, emoji, attachmentId);
  const [held, setHeld] = useState(() => ({ key, run: currentRun(key) }));
  useEffect(() => {
    const look = () => {
      const run = currentRun(key);
      setHeld((last) => (last.key !== key || run > last.run ? { key, run } : last));
    };
    look();
    return due.on(look);
  }, [key]);
  return held.key === key ? held.run : 0;
}

interface WaitingEffects {
  emojis: string[];
  isVisible(): boolean;
}

const waiting = new Map<string, WaitingEffects>();
let settling: ReturnType<typeof setTimeout> | undefined;

function settleAnew() {
  clearTimeout(settling);
  settling = setTimeout(playWaiting, SETTLE_MS);
}

function playWaiting() {
  const due = [...waiting];
  waiting.clear();
  for (const [messageId, { emojis, isVisible }] of due) {
    if (isVisible()) for (const emoji of emojis) triggerReactionEffect(messageId, emoji);
  }
}

/** Plays reactions of other users once the list has settled, if their message is in view then. */
export function queueReactionEffectsUntilSettled(
  messageId: string,
  emojis: string[],
  isVisible: () => boolean,
) {
  if (emojis.length === 0) return;
  waiting.set(messageId, { emojis, isVisible });
  settleAnew();
}

/** Called when the list has moved. */
export function noteReactionScrollActivity() {
  if (waiting.size > 0) settleAnew();
}
