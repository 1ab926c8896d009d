import type { LocationObject } from 'expo-location';
import { formatAddressLine } from './address-line';
import { type DeviceFix, type DeviceLocationResult, MAX_FIX_AGE_MS } from './location-types';

const GOOD_ENOUGH_METRES = 200;

/** Null in a build without the module. */
const loadLocationModule = () => import('expo-location').catch(() => null);

const toFix = ({ coords: { latitude, longitude, accuracy } }: LocationObject): DeviceFix => ({
  point: { latitude, longitude },
  accuracy,
});

/** Asks for the permission, and to turn on location services, if necessary. */
export async function getDeviceLocation(): Promise<DeviceLocationResult> {
  const locationModule = await loadLocationModule();
  if (!locationModule) return { status: 'unavailable' };
  try {
    const { granted } = await locationModule.requestForegroundPermissionsAsync();
    if (!granted) return { status: 'denied' };
    if (!(await locationModule.hasServicesEnabledAsync())) await locationModule.enableNetworkProviderAsync();
    const options = { maxAge: MAX_FIX_AGE_MS, requiredAccuracy: GOOD_ENOUGH_METRES };
    const lastKnown = await locationModule.getLastKnownPositionAsync(options);
    const accuracy = locationModule.Accuracy.High;
    return {
      status: 'ok',
      ...toFix(lastKnown ?? (await locationModule.getCurrentPositionAsync({ accuracy }))),
    };
  } catch {
    return { status: 'off' };
  }
}

/** Determines a new, precise position. */
export async function refineDeviceLocation(): Promise<DeviceFix | null> {
  try {
    const locationModule = await import('expo-location');
    return toFix(await locationModule.getCurrentPositionAsync({ accuracy: locationModule.Accuracy.High }));
  } catch {
    return null;
  }
}

export async function reverseGeocodeOnDevice(point: DeviceFix['point']): Promise<string | null> {
  try {
    const locationModule = await import('expo-location');
    const [first] = await locationModule.reverseGeocodeAsync(point);
    return first ? formatAddressLine(first) : null;
  } catch {
    return null;
  }
}
