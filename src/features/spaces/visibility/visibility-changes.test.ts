import { expect, test } from 'vitest';
import type { SpaceVisibilityDevice } from '@/api/space-visibility-api';
import { draftChanges, toggleSwitch, withoutSentSwitches } from './visibility-changes';

const device = (fields: Partial<SpaceVisibilityDevice> = {}) =>
  ({ id: 'd', hiddenSpaceIds: [], hasOtherVisibleSpaces: false, ...fields }) as SpaceVisibilityDevice;

test('the last space of a device cannot be hidden, unless the device shows others that are not listed here', () => {
  const onlyB = { hiddenSpaceIds: ['a'] };
  expect(toggleSwitch(device(onlyB), {}, ['a', 'b'], 'b', false)).toBeNull();
  const other = device({ ...onlyB, hasOtherVisibleSpaces: true });
  const turned = toggleSwitch(other, {}, ['a', 'b'], 'b', false)!;
  expect(draftChanges([other], turned, ['b', 'a'])).toEqual([{ deviceId: 'd', hiddenSpaceIds: ['a', 'b'] }]);
});

test('a switch that was toggled back is not a change', () => {
  const hidden = toggleSwitch(device(), {}, ['a', 'b'], 'a', false)!;
  const back = toggleSwitch(device(), hidden, ['a', 'b'], 'a', true)!;
  expect(draftChanges([device()], back, ['a', 'b'])).toEqual([]);
});

test('a space hidden by another device in the meantime stays hidden', () => {
  const turned = toggleSwitch(device(), {}, ['a', 'b', 'c'], 'a', false)!;
  const now = device({ hiddenSpaceIds: ['b'] });
  expect(draftChanges([now], turned, ['a', 'b', 'c'])).toEqual([
    { deviceId: 'd', hiddenSpaceIds: ['a', 'b'] },
  ]);
});

test('a switch toggled while others were being applied stays in the draft', () => {
  const sent = { d: { a: false, b: false } };
  const now = { d: { a: false, b: true, c: false } };
  expect(withoutSentSwitches(now, sent)).toEqual({ d: { b: true, c: false } });
});
