/** A `ref` for views that are drawn but not to be used now, as pages beside the one in view. */
export function outOfReach(_isOut: boolean): undefined {
  return undefined; // phones leave out what is not on the screen
}

/** A `ref` for what is covered altogether. */
export function outOfSight(_isOut: boolean): ((element: unknown) => void) | undefined {
  return undefined;
}

/** A `ref` for what stays open under the app lock. */
export function lockedAway(_isLocked: boolean): undefined {
  return undefined; // the lock is a window of its own there, and nothing reaches through it
}
