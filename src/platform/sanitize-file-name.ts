/** File names become URLs here. With any other character, some packages fail or do not find the file. */
export const sanitizeFileName = (name: string): string => name.replace(/[^\p{L}\p{M}\p{N} ._()-]/gu, '_');
