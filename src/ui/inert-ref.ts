/** A `ref` for views that are rendered but not in use now, such as pages beside the visible one. */
export function inertRef(_isInert: boolean): undefined {
  return undefined; // phones ignore what is not on the screen
}

/** A `ref` for something that is completely covered. */
export function coveredRef(_isCovered: boolean): ((element: unknown) => void) | undefined {
  return undefined;
}

/** A `ref` for what stays open under the app lock. */
export function lockedRef(_isLocked: boolean): undefined {
  return undefined; // the lock is a separate window there, and nothing below it can be reached
}
