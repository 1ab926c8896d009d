const unfinished = (): never => {
  throw new Error('not there yet');
};

export const purgeExpiredLocalMessages: () => Promise<void> = unfinished;
/** Returns the function that stops the sweep. */
export const startAutoDeleteSweep: () => () => void = unfinished;
