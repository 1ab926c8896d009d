import type { SharedLocation } from '@/model/contents/location';

export type MapPoint = Pick<SharedLocation, 'latitude' | 'longitude'>;

/** Initial centre of a map, until the device is located. */
export const DEFAULT_MAP_CENTER: MapPoint = { latitude: 55.751244, longitude: 37.618423 };

const EARTH_DIAMETER_METRES = 12_742_000;

export const formatCoordinates = ({ latitude, longitude }: MapPoint): string =>
  `${latitude.toFixed(6)}, ${longitude.toFixed(6)}`;

export function metresBetween(from: MapPoint, to: MapPoint): number {
  const toRadians = (degrees: number) => (degrees * Math.PI) / 180;
  const haversine = (degrees: number) => Math.sin(toRadians(degrees) / 2) ** 2;
  const longitudeScale = Math.cos(toRadians(from.latitude)) * Math.cos(toRadians(to.latitude));
  const distanceHaversine =
    haversine(to.latitude - from.latitude) + longitudeScale * haversine(to.longitude - from.longitude);
  return EARTH_DIAMETER_METRES * Math.asin(Math.sqrt(distanceHaversine));
}
