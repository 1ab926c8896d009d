import type { RefObject } from 'react';

/** Phones do not report this. */
export const useIsInView = (_view: RefObject<unknown>): boolean | null => true;
