import type { RefObject } from 'react';

/** Browsers lose the place of the keyboard when what had it vanishes. For the root of the window. */
export function useKeptFocus() {}

/**
 * Moves the focus when what had it vanishes inside the layer, where the next button would not do. False leaves it to
 * those around the layer.
 */
export function useFocusHeir(_layer: RefObject<unknown>, _take: (lost: unknown) => boolean) {}

/** Whoever goes through the page by Tab passes what has the focus now, and may not mean to use it. */
export const isPassing = () => false;
