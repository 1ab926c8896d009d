import type { LocationObject } from 'expo-location';
import { addressLine } from './address-line';
import { type DeviceFix, type DeviceLocationResult, MAX_FIX_AGE_MS } from './location-types';

const GOOD_ENOUGH_METRES = 200;

/** Null in a build without the module. */
const loadFacility = () => import('expo-location').catch(() => null);

const fixOf = ({ coords: { latitude, longitude, accuracy } }: LocationObject): DeviceFix => ({
  point: { latitude, longitude },
  accuracy,
});

/** Asks for the permission, and to turn on location services, if necessary. */
export async function getDeviceLocation(): Promise<DeviceLocationResult> {
  const facility = await loadFacility();
  if (!facility) return { status: 'unavailable' };
  try {
    const { granted } = await facility.requestForegroundPermissionsAsync();
    if (!granted) return { status: 'denied' };
    if (!(await facility.hasServicesEnabledAsync())) await facility.enableNetworkProviderAsync();
    const wish = { maxAge: MAX_FIX_AGE_MS, requiredAccuracy: GOOD_ENOUGH_METRES };
    const known = await facility.getLastKnownPositionAsync(wish);
    const accuracy = facility.Accuracy.High;
    return { status: 'ok', ...fixOf(known ?? (await facility.getCurrentPositionAsync({ accuracy }))) };
  } catch {
    return { status: 'off' };
  }
}

/** Determines a new, precise position. */
export async function refineDeviceLocation(): Promise<DeviceFix | null> {
  try {
    const facility = await import('expo-location');
    return fixOf(await facility.getCurrentPositionAsync({ accuracy: facility.Accuracy.High }));
  } catch {
    return null;
  }
}

export async function reverseGeocodeOnDevice(point: DeviceFix['point']): Promise<string | null> {
  try {
    const facility = await import('expo-location');
    const [first] = await facility.reverseGeocodeAsync(point);
    return first ? addressLine(first) : null;
  } catch {
    return null;
  }
}
