import { expect, test } from 'vitest';
import type { DeviceSession } from '@/api/auth-service';
import {
  deviceDisplayName,
  devicePlatformStyle,
  deviceProductLine,
  deviceStatusLine,
  deviceSystemLabel,
} from './device-labels';

const device = (fields: Partial<DeviceSession>) => ({ id: 'd', ...fields }) as DeviceSession;

test.each<[Partial<DeviceSession>, string, string | null, string]>([
  [
    { name: 'Kestrup Desktop Windows', appVersion: '1.2' },
    'Windows',
    'Kestrup Desktop для Windows 1.2',
    'microsoft-windows',
  ],
  [{ name: 'Kestrup Desktop', model: 'MacBook' }, 'Компьютер', 'Kestrup Desktop', 'apple'],
  [
    { name: 'Kestrup Desktop Windows', platform: 'android' },
    'Windows',
    'Kestrup Desktop для Windows',
    'android',
  ],
  [{ platform: 'web' }, 'Веб', 'Kestrup Веб', 'web'],
  [{}, 'Устройство', null, 'monitor'],
])(
  'the session %j runs on "%s", is the product "%s" and has the icon "%s"',
  (fields, system, product, glyph) => {
    expect(deviceSystemLabel(device(fields))).toBe(system);
    expect(deviceProductLine(device(fields))).toBe(product);
    expect(devicePlatformStyle(device(fields)).glyph).toBe(glyph);
  },
);

test('a session without a name is labelled with its platform', () => {
  expect(deviceDisplayName(device({ platform: 'ios' }))).toBe('iOS');
});

test('the status shows where and when the device was last seen', () => {
  const now = new Date(2026, 4, 2, 0, 1);
  const seen = device({ lastSeenCountry: 'Россия', lastSeenAt: new Date(2026, 4, 1, 23, 59).toISOString() });
  expect(deviceStatusLine(seen, /* isThisDevice */ false, now)).toBe('Россия • был(а) 1 мая в 23:59');
  expect(deviceStatusLine(seen, /* isThisDevice */ true, now)).toBe('Россия • в сети');
  expect(deviceStatusLine(device({}), /* isThisDevice */ false, now)).toBe('давно не заходил(а)');
});
