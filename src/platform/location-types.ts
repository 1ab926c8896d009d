export interface DeviceFix {
  point: { latitude: number; longitude: number };
  /** In metres; null when the device does not know it. */
  accuracy: number | null;
}

export type DeviceLocationResult =
  | ({ status: 'ok' } & DeviceFix)
  /** "off": the device does not look for its place, or found none. */
  | { status: 'denied' | 'off' | 'unavailable' };

/** A place found a moment ago will do. */
export const LATEST_FIX_MS = 60_000;
