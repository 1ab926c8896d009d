export interface SwipeHandlers {
  /** Called while the fingers are moving. */
  swipeTo?(offset: number): void;
  /** Called once they have moved far enough. */
  turnPage?(step: 1 | -1): void;
  springBack?(): void;
}

/** A swipe has ended after this long without a wheel event. */
export const SWIPE_END_MS = 120;
const TURN_DISTANCE = 120;
/** How long a page takes to slide in. Wheel events in the meantime would stop it and send it back. */
const PAGE_TURN_MS = 250;

/** Interprets two fingers on a trackpad over pages that are side by side. */
export function createTrackpadSwipe(getHandlers: () => SwipeHandlers) {
  let offset = 0;
  let lastDistance = 0;
  let hasTurned = false;
  let turnedAt = -PAGE_TURN_MS;
  return {
    push(deltaX: number) {
      const distance = Math.abs(deltaX);
      if (performance.now() - turnedAt < PAGE_TURN_MS) {
        lastDistance = distance;
        return;
      }
      // The momentum of the last swipe only slows down, so a clearly faster movement is a new one.
      const isNewSwipe = hasTurned && distance > lastDistance * 1.5 + 4;
      if (isNewSwipe) {
        offset = 0;
        hasTurned = false;
      }
      lastDistance = distance;
      if (hasTurned) return;
      offset -= deltaX;
      hasTurned = Math.abs(offset) > TURN_DISTANCE;
      if (!hasTurned) return getHandlers().swipeTo?.(offset);
      turnedAt = performance.now();
      getHandlers().turnPage?.(offset < 0 ? 1 : -1);
    },
    end() {
      if (!hasTurned && offset !== 0) getHandlers().springBack?.();
      offset = 0;
      lastDistance = 0;
      hasTurned = false;
    },
  };
}
