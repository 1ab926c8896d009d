/** A `ref` for views that are drawn but not to be used now, as pages beside the one in view. */
export function outOfReach(_isOut: boolean): undefined {
  return undefined; // phones leave out what is not on the screen
}
