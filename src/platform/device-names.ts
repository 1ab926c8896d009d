/**
 * Files become addresses here, and the packages read those in different ways: with any other sign some of them find
 * no file, or fail.
 */
export const nameOnDevice = (name: string): string => name.replace(/[^\p{L}\p{M}\p{N} ._()-]/gu, '_');
