import type { TaggedKind } from './kind';
import { asLabel, asNonEmptyText, asNumber, omitUndefined, parseTagged } from './values';

export interface SharedLocation {
  latitude: number;
  longitude: number;
  address?: string | null;
}

const TAG = ' LOC1 ';

export const locationKind: TaggedKind<SharedLocation> = {
  tag: TAG,
  parse(text) {
    const value = parseLocationMessage(text);
    return value && { caption: `📍 ${value.address ?? 'Геопозиция'}`, value };
  },
  encode: encodeLocationMessage,
  can: { edit: false, quote: true, forward: true, copy: true },
};

export function encodeLocationMessage({ latitude, longitude, address }: SharedLocation): string {
  const roundDegrees = (degrees: number) => Number(degrees.toFixed(6)); // about 10 cm
  return (
    TAG + JSON.stringify({ la: roundDegrees(latitude), lo: roundDegrees(longitude), a: address || undefined })
  );
}

export function parseLocationMessage(text: string | null | undefined): SharedLocation | null {
  const location = parseTagged(text, TAG);
  const latitude = asNumber(location?.la);
  const longitude = asNumber(location?.lo);
  if (!location || latitude === undefined || longitude === undefined) return null;
  if (Math.abs(latitude) > 90 || Math.abs(longitude) > 180) return null;
  return omitUndefined({ latitude, longitude, address: asLabel(asNonEmptyText(location.a)) });
}
