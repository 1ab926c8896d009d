import { isDeviceFull } from '@/storage/db-errors';

/** What is told of a failure. Another try, or another connection, does not help a device that is full. */
export const unlessNoRoom = (error: unknown, failure: string): string =>
  isDeviceFull(error) ? 'На устройстве закончилось место' : failure;
