/** Notifies the user when the device is full. The module that can show this registers itself here. */
import { isDeviceFullError } from './db-errors';

let notifyUser: (() => void) | null = null;

export function setFullDeviceHandler(handler: () => void) {
  notifyUser = handler;
}

/** Notifies once per run of the app: the device stays full until the user frees some space. */
export function notifyIfDeviceFull(error: unknown) {
  if (!notifyUser || !isDeviceFullError(error)) return;
  notifyUser();
  notifyUser = null;
}
