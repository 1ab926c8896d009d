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
/** How long a page takes to come into view. Another push would stop it and send it back. */
const TURNING_MS = 250;

/** Interprets two fingers on a trackpad over pages that are side by side. */
export function createTrackpadSwipe(moves: () => SwipeHandlers) {
  let offset = 0;
  let last = 0;
  let turned = false;
  let turnedAt = -TURNING_MS;
  return {
    push(deltaX: number) {
      const push = Math.abs(deltaX);
      if (performance.now() - turnedAt < TURNING_MS) {
        last = push;
        return;
      }
      if (turned && push > last * 1.5 + 4) [offset, turned] = [0, false]; // a new swipe during the momentum of the last one
      last = push;
      if (turned) return;
      offset -= deltaX;
      turned = Math.abs(offset) > TURN_DISTANCE;
      if (!turned) return moves().swipeTo?.(offset);
      turnedAt = performance.now();
      moves().turnPage?.(offset < 0 ? 1 : -1);
    },
    end() {
      if (!turned && offset !== 0) moves().springBack?.();
      [offset, last, turned] = [0, 0, false];
    },
  };
}
