import { expect, test } from 'vitest';
import { formatAddressLine } from '@/platform/address-line';
import { parseYandexMapEvent } from './map-messages';
import { DEFAULT_MAP_CENTER, formatCoordinates, metresBetween } from './map-points';
import { staticMapUrl } from './map-urls';

test.each([
  [260, 161, '520,322'],
  [400, 300, '600,450'],
  [1000, 620, '650,403'],
  [0.1, 0.1, '1,1'],
])(
  "a map displayed at %d by %d is requested at %s pixels, within the service's limits",
  (width, height, size) => {
    const { searchParams } = new URL(staticMapUrl(DEFAULT_MAP_CENTER, width, height));
    expect(searchParams.get('size')).toBe(size);
    expect(searchParams.get('ll')).toBe('37.618423,55.751244');
  },
);

test.each([
  ['{"type":"ready"}', { type: 'ready' }],
  ['{"type":"center","lat":-33.5,"lon":151}', { type: 'center', lat: -33.5, lon: 151 }],
  ['{"type":"center","lat":1e999,"lon":0}', null],
  ['{"type":"center","lat":91,"lon":0}', null],
  ['{"type":"center","lat":"1","lon":0}', null],
  [
    '{"type":"address","lat":55,"lon":37,"address":"Баумана, 7"}',
    { type: 'address', lat: 55, lon: 37, address: 'Баумана, 7' },
  ],
  ['{"type":"address","lat":55,"lon":37}', null],
  ['{"type":1}', null],
  ['null', null],
  ['ready', null],
  [undefined, null],
])('the map page message %s is parsed as %o', (text, message) => {
  expect(parseYandexMapEvent(text)).toEqual(message);
});

test('coordinates are formatted with the latitude first', () => {
  expect(formatCoordinates(DEFAULT_MAP_CENTER)).toBe('55.751244, 37.618423');
});

test('distances account for the latitude', () => {
  const { latitude, longitude } = DEFAULT_MAP_CENTER;
  // At this latitude a degree of longitude is shorter than one of latitude.
  expect(metresBetween(DEFAULT_MAP_CENTER, { latitude: latitude + 0.001, longitude })).toBeCloseTo(111.2, 1);
  expect(metresBetween(DEFAULT_MAP_CENTER, { latitude, longitude: longitude + 0.001 })).toBeCloseTo(62.6, 1);
});

test.each([
  [{ city: 'Казань', street: 'Баумана', streetNumber: '7', name: '7' }, 'Казань, Баумана, 7'],
  [{ city: null, subregion: 'Выборгский район', name: 'Парк' }, 'Выборгский район, Парк'],
  [{ city: 'Казань', name: 'Казань' }, 'Казань'],
  [{ city: '', street: null }, null],
])('the address %o is formatted as %s', (address, line) => {
  expect(formatAddressLine(address)).toBe(line);
});
