/** File names become URLs here. With any other character, some packages fail or do not find the file. */
export const nameOnDevice = (name: string): string => name.replace(/[^\p{L}\p{M}\p{N} ._()-]/gu, '_');
