/** Messages from the interactive map page. */
export type MapPageMessage =
  | { type: 'ready' }
  | { type: 'error' }
  /** The map was moved. */
  | { type: 'center'; lat: number; lon: number }
  /** Address of the last requested point; empty if there is none. */
  | { type: 'address'; lat: number; lon: number; address: string };

const isDegrees = (value: unknown, max: number) => typeof value === 'number' && Math.abs(value) <= max;

export function parseYandexMapEvent(data: unknown): MapPageMessage | null {
  if (typeof data !== 'string') return null;
  try {
    const message = JSON.parse(data);
    if (message.type === 'ready' || message.type === 'error') return { type: message.type };
    if (!isDegrees(message.lat, 90) || !isDegrees(message.lon, 180)) return null;
    const isAddress = message.type === 'address' && typeof message.address === 'string';
    return message.type === 'center' || isAddress ? message : null;
  } catch {
    return null;
  }
}
