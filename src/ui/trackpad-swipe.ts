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

/** What two fingers on a trackpad do to pages that lie side by side. */
export function trackpadSwipe(moves: () => SwipeMoves) {
  let offset = 0;
  let last = 0;
  let turned = false;
  return {
    push(deltaX: number) {
      const push = Math.abs(deltaX);
      if (turned && push > last * 1.5 + 4) [offset, turned] = [0, false]; // a new swipe in the tail of the last
      last = push;
      if (turned) return;
      offset -= deltaX;
      turned = Math.abs(offset) > TURN_DISTANCE;
      if (turned) moves().turnPage?.(offset < 0 ? 1 : -1);
      else moves().swipeTo?.(offset);
    },
    end() {
      if (!turned) moves().springBack?.();
      [offset, last, turned] = [0, 0, false];
    },
  };
}
