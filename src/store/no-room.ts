import { isDeviceFull } from '@/storage/db-errors';

/** Returns the text for a failure. On a full device, another attempt or connection would not help. */
export const unlessNoRoom = (error: unknown, failure: string): string =>
  isDeviceFull(error) ? 'На устройстве закончилось место' : failure;
