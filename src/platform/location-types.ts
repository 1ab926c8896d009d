export interface DeviceFix {
  point: { latitude: number; longitude: number };
  /** In metres; null if the device does not know it. */
  accuracy: number | null;
}

export type DeviceLocationResult =
  | ({ status: 'ok' } & DeviceFix)
  /** "off": location services are off, or found no position. */
  | { status: 'denied' | 'off' | 'unavailable' };

/** How old a cached position may be. */
export const MAX_FIX_AGE_MS = 60_000;
