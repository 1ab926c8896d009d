import type { RefObject } from 'react';

/** Browsers lose the keyboard focus when the focused element disappears. For the root of the window. */
export function useFocusRecovery() {}

/**
 * Moves the focus when the focused element disappears inside the layer and the next button would be wrong.
 * Returning false leaves it to the surrounding layers.
 */
export function useFocusFallback(_layer: RefObject<unknown>, _onFocusLost: (lost: unknown) => boolean) {}

/**
 * Returns whether the user is moving through the page with Tab: they may only be passing the focused element,
 * without meaning to use it.
 */
export const isTabbing = () => false;
