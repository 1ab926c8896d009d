/** Returns a `ref` for views that are rendered but not in use now, such as pages beside the visible one. */
export function inertRef(_isInert: boolean): undefined {
  return undefined; // phones ignore what is not on the screen
}

/** Returns a `ref` for something that may be completely covered. */
export function coveredRef(_isCovered: boolean): ((element: unknown) => void) | undefined {
  return undefined;
}

/** Returns a `ref` for what stays open under the app lock. */
export function lockedRef(_isLocked: boolean): undefined {
  return undefined; // the lock is a separate window there, and nothing below it can be reached
}
