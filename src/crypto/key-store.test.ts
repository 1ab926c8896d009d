import { afterEach, expect, test } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { getItem, setItem } from '@/platform/secure-store';
import {
  getOneTimePrekeyPrivateKey,
  getOrCreateDeviceIdentity,
  getOrCreateDeviceKeys,
  getOrCreateOneTimePrekeys,
  markOneTimePrekeyConsumedLocally,
  withKeyLock,
} from './key-store';

afterEach(() => setActiveAccountScope(null));

test('each account has its own identity, created once', async () => {
  const [identity, parallelIdentity] = await Promise.all([
    getOrCreateDeviceIdentity(),
    getOrCreateDeviceIdentity(),
  ]);
  expect(parallelIdentity).toEqual(identity);
  expect(JSON.parse((await getItem('anonymous__device_identity_v1')) ?? '')).toEqual(identity);
  setActiveAccountScope('u:1');
  const otherIdentity = await getOrCreateDeviceIdentity();
  expect(otherIdentity).not.toEqual(identity);
  expect(JSON.parse((await getItem('u_1__device_identity_v1')) ?? '')).toEqual(otherIdentity);
});

test.each(['{"publicKey":1,"privateKey":"a"}', 'кое-что', 'null'])(
  'the invalid stored identity %s is replaced',
  async (text) => {
    await setItem('anonymous__device_identity_v1', text);
    const created = await getOrCreateDeviceIdentity();
    expect(created.publicKey).toHaveLength(44);
    expect(await getOrCreateDeviceIdentity()).toEqual(created);
  },
);

test('a device that has lost its signing key becomes a new one', async () => {
  const before = await getOrCreateDeviceKeys();
  expect(await getOrCreateDeviceKeys()).toEqual(before);
  await setItem('anonymous__signing_identity_v1', '');
  const after = await getOrCreateDeviceKeys();
  expect(after.identity).not.toEqual(before.identity);
  expect(after.signedPrekey).toEqual(before.signedPrekey);
});

test('a prekey is available until it is used', async () => {
  const added = await Promise.all([getOrCreateOneTimePrekeys(2), getOrCreateOneTimePrekeys(1)]);
  const [first, second, third] = added.flat().map(({ publicKey }) => publicKey);
  await markOneTimePrekeyConsumedLocally(first!);
  expect(await getOneTimePrekeyPrivateKey(first!)).toBeNull();
  expect(await getOneTimePrekeyPrivateKey(second!)).toHaveLength(44);
  expect(await getOneTimePrekeyPrivateKey(third!)).toHaveLength(44);
  expect(JSON.parse((await getItem('anonymous__one_time_prekeys_v1')) ?? '')).toHaveLength(3);
});

test('tasks run in order, and a failing one does not block the next', async () => {
  const order: number[] = [];
  const failing = withKeyLock('a', async () => {
    await new Promise((resolve) => setTimeout(resolve, 5));
    order.push(1);
    throw new Error('no');
  });
  const next = withKeyLock('a', async () => order.push(2));
  await withKeyLock('b', async () => order.push(0));
  await expect(failing).rejects.toThrow('no');
  await next;
  expect(order).toEqual([0, 1, 2]);
});
