/** Names are only keys here. Changing them would make files unavailable that are already stored. */
export const sanitizeFileName = (name: string): string => name;
