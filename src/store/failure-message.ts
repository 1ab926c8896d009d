import { isDeviceFullError } from '@/storage/db-errors';

/** Returns the text for a failure. On a full device, another attempt or connection would not help. */
export const failureMessage = (error: unknown, failure: string): string =>
  isDeviceFullError(error) ? 'На устройстве закончилось место' : failure;
