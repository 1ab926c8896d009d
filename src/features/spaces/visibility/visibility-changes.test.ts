import { expect, test } from 'vitest';
import type { SpaceVisibilityDevice } from '@/api/space-visibility-api';
import { listDraftChanges, removeSentSwitches, toggleSwitch } from './visibility-changes';

const device = (fields: Partial<SpaceVisibilityDevice> = {}) =>
  ({ id: 'd', hiddenSpaceIds: [], hasOtherVisibleSpaces: false, ...fields }) as SpaceVisibilityDevice;

test('the last space of a device cannot be hidden, unless the device shows others that are not listed here', () => {
  const showsOnlyB = { hiddenSpaceIds: ['a'] };
  expect(toggleSwitch(device(showsOnlyB), {}, ['a', 'b'], 'b', /* isVisible */ false)).toBeNull();
  const other = device({ ...showsOnlyB, hasOtherVisibleSpaces: true });
  const toggled = toggleSwitch(other, {}, ['a', 'b'], 'b', /* isVisible */ false)!;
  expect(listDraftChanges([other], toggled, ['b', 'a'])).toEqual([
    { deviceId: 'd', hiddenSpaceIds: ['a', 'b'] },
  ]);
});

test('a switch that was toggled back is not a change', () => {
  const hidden = toggleSwitch(device(), {}, ['a', 'b'], 'a', /* isVisible */ false)!;
  const back = toggleSwitch(device(), hidden, ['a', 'b'], 'a', /* isVisible */ true)!;
  expect(listDraftChanges([device()], back, ['a', 'b'])).toEqual([]);
});

test('a space hidden by another device in the meantime stays hidden', () => {
  const toggled = toggleSwitch(device(), {}, ['a', 'b', 'c'], 'a', /* isVisible */ false)!;
  const current = device({ hiddenSpaceIds: ['b'] });
  expect(listDraftChanges([current], toggled, ['a', 'b', 'c'])).toEqual([
    { deviceId: 'd', hiddenSpaceIds: ['a', 'b'] },
  ]);
});

test('a switch toggled while others were being applied stays in the draft', () => {
  const sent = { d: { a: false, b: false } };
  const current = { d: { a: false, b: true, c: false } };
  expect(removeSentSwitches(current, sent)).toEqual({ d: { b: true, c: false } });
});
