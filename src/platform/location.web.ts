import { type DeviceFix, type DeviceLocationResult, MAX_FIX_AGE_MS } from './location-types';

function getCurrentFix(maximumAge: number): Promise<DeviceFix> {
  return new Promise((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude, accuracy } }) =>
        resolve({ point: { latitude, longitude }, accuracy }),
      reject,
      { enableHighAccuracy: true, maximumAge },
    );
  });
}

export async function getDeviceLocation(): Promise<DeviceLocationResult> {
  if (!navigator.geolocation) return { status: 'unavailable' };
  try {
    return { status: 'ok', ...(await getCurrentFix(MAX_FIX_AGE_MS)) };
  } catch (error) {
    const { code, PERMISSION_DENIED } = error as GeolocationPositionError;
    return { status: code === PERMISSION_DENIED ? 'denied' : 'off' };
  }
}

/** Determines a new, precise position. */
export const refineDeviceLocation = (): Promise<DeviceFix | null> => getCurrentFix(0).catch(() => null);

/** Browsers cannot look up addresses. */
export const reverseGeocodeOnDevice = async (_point: DeviceFix['point']): Promise<string | null> => null;
