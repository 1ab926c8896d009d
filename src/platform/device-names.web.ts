/** Names are keys only. What is stored is found by the name that it had from the beginning. */
export const nameOnDevice = (name: string): string => name;
