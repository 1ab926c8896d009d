/**
 * Areas that are still to come. Who builds one deletes its name: the compiler then shows every place that has waited
 * for it. With the last name this file goes.
 */
export type NotBuilt = 'calls';

/** What needs an area is drawn only if this is true. A name that still stands in the list names nothing built. */
export const isBuilt = (_area: NotBuilt): boolean => false;

/** Marks a module or function that answers harmlessly in place of the area. */
export function standsInFor(_area: NotBuilt) {}
