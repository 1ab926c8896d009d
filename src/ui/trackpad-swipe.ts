export interface SwipeMoves {
  /** Followed while the fingers go on. */
  swipeTo?(offset: number): void;
  /** Once they are far enough. */
  turnPage?(step: 1 | -1): void;
  springBack?(): void;
}

/** After this long without a wheel event a swipe has ended. */
export const QUIET_MS = 120;
const TURN_DISTANCE = 120;
/** A page comes into view within this time. Another push would stop it, and it would go back. */
const TURNING_MS = 250;

/** What two fingers on a trackpad do to pages that lie side by side. */
export function trackpadSwipe(moves: () => SwipeMoves) {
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
      if (turned && push > last * 1.5 + 4) [offset, turned] = [0, false]; // a new swipe in the tail of the last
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
