import { isDeviceFull } from './db-errors';

/** Whoever can tell people that there is no room left sets itself here. */

let tell: (() => void) | null = null;

export function setFullDeviceHandler(handler: () => void) {
  tell = handler;
}

/** Tells it once in a run of the app: it stays so until somebody makes room. */
export function noticeFullDevice(error: unknown) {
  if (!tell || !isDeviceFull(error)) return;
  tell();
  tell = null;
}
