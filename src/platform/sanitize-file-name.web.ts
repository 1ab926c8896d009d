/** Names are only keys. Stored files are found by the name they had from the start. */
export const sanitizeFileName = (name: string): string => name;
