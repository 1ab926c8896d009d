import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SessionUser } from '@/model/types/session';
import { SecureVaultKeys } from '@/session/secure-vault';

async function startLock() {
  vi.resetModules();
  const vault = await import('@/session/secure-vault');
  const { useAppLockStore } = await import('./app-lock-store');
  return {
    store: useAppLockStore,
    lock: () => useAppLockStore.getState(),
    vault,
    setItem: vault.secureVault.setItem,
  };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the real PIN wins over an identical decoy PIN, and a blank decoy PIN counts as none', async () => {
  const { lock } = await startLock();
  expect(await lock().checkPin('1234')).toBe('invalid');
  await lock().setPin('1234', '1234');
  expect(await lock().checkPin('1234')).toBe('real');
  await lock().setPin('1234', ' 4321 ');
  expect(await lock().checkPin('4321')).toBe('decoy');
  await lock().setPin('1234', '  ');
  expect(await lock().checkPin('4321')).toBe('invalid');
});

test('a PIN that could not be stored or removed leaves the lock unchanged', async () => {
  const { lock, vault } = await startLock();
  const rejectWrite = () => Promise.reject(new Error('the device is full'));
  const setHash = vi.spyOn(vault, 'setAppLockPinHash').mockImplementationOnce(rejectWrite);
  await expect(lock().setPin('1234', '4321')).rejects.toThrow();
  expect(await lock().checkPin('1234')).toBe('invalid');
  await lock().bootstrap();
  expect(lock()).toMatchObject({ pinEnabled: false, locked: false });
  setHash.mockRestore();

  await lock().setPin('1234', '4321');
  vi.spyOn(vault, 'clearAppLockPinHash').mockImplementationOnce(rejectWrite);
  await expect(lock().disablePin()).rejects.toThrow();
  expect(lock().pinEnabled).toBe(true);
  expect(await lock().checkPin('1234')).toBe('real');
});

test('biometric availability is known by the time the lock screen appears', async () => {
  const { lock, vault, store } = await startLock();
  const biometrics = await import('@/platform/biometrics');
  vi.spyOn(biometrics, 'isBiometricsAvailable').mockResolvedValue(true);
  await lock().setPin('1234', '');
  await vault.setAppLockBiometricEnabled(true);
  const lockedState = new Promise((resolve) => {
    store.subscribe((state) => state.locked && resolve(state));
  });
  await lock().bootstrap();
  expect(await lockedState).toMatchObject({ biometricEnabled: true, biometricAvailable: true });
});

test('decoy mode survives locking and ends with the real PIN', async () => {
  const { lock } = await startLock();
  lock().lock();
  expect(lock().locked).toBe(false); // nothing could unlock it again
  await lock().setPin('1234', '4321');
  lock().enterDecoyMode();
  lock().lock();
  expect(lock()).toMatchObject({ locked: true, decoyMode: true });
  lock().unlock();
  expect(lock()).toMatchObject({ locked: false, decoyMode: false });
});

test('a new process restores what the last PIN unlocked, and takes only newer changes from other tabs', async () => {
  const first = await startLock();
  first.lock().enterDecoyMode();
  const change = (await first.vault.getAppLockChange())!;

  const { lock, vault } = await startLock();
  await vault.setAccessToken('token');
  await vault.setAppLockChange(change);
  await lock().restoreDecoyMode();
  expect(lock().decoyMode).toBe(false); // without a PIN, there is no way back to the real chats
  const withPin = await startLock();
  await withPin.vault.setAccessToken('token');
  await withPin.vault.setAppLockChange(change);
  await withPin.lock().setPin('1234', '4321');
  await withPin.lock().bootstrap();
  expect(withPin.lock()).toMatchObject({ locked: true, decoyMode: true });

  expect(await withPin.lock().readChangesFromOtherTabs()).toBeNull(); // otherwise a second read would unlock a locked tab
  const unlocked = { locked: false, decoyMode: false, changedAt: change.changedAt + 1 };
  await withPin.vault.setAppLockChange(unlocked);
  expect(await withPin.lock().readChangesFromOtherTabs()).toEqual(unlocked);
  withPin.lock().unlock();
  expect(await withPin.lock().readChangesFromOtherTabs()).toBeNull();
});

test('an app with a PIN starts locked', async () => {
  const { lock } = await startLock();
  await lock().setPin('1234', '');
  await lock().bootstrap();
  expect(lock()).toMatchObject({ isRead: true, pinEnabled: true, locked: true, biometricEnabled: false });
});

test('a PIN from an older version belongs to the user signed in at the next start', async () => {
  const { lock, vault, setItem } = await startLock();
  await setItem(SecureVaultKeys.appLockPinHash, JSON.stringify({ salt: 'c2FsdA==', hash: 'aGFzaA==' }));
  await vault.setCachedUser({ id: 'anna', email: 'anna@example.com' } as SessionUser);
  await lock().bootstrap();
  await lock().switchUser('anna');
  expect(lock().pinEnabled).toBe(true);
  await lock().switchUser('boris');
  expect(lock().pinEnabled).toBe(false);
});

test('if the lock cannot be read or set aside, signing in as another user leaves it in place', async () => {
  const { lock, vault } = await startLock();
  const { setOwnUserId } = await import('@/core/current-account');
  setOwnUserId('anna');
  await lock().setPin('1234', '');
  vi.spyOn(vault, 'getAppLockPinHash').mockRejectedValueOnce(new Error('it cannot be read'));
  await lock().switchUser('boris');
  vi.spyOn(vault.secureVault, 'setItem').mockRejectedValueOnce(new Error('the device is full'));
  await expect(lock().switchUser('boris')).rejects.toThrow();
  expect(await vault.getAppLockPinHash()).toContain('anna');
});

test('the real PIN still works when the decoy PIN is damaged', async () => {
  const { lock, vault } = await startLock();
  const { setOwnUserId } = await import('@/core/current-account');
  setOwnUserId('anna');
  await lock().setPin('1234', '4321');
  await vault.setAppLockDecoyPinHash('damaged');
  for (const userId of ['anna', 'boris', 'anna']) await lock().switchUser(userId);
  expect([await lock().checkPin('1234'), await lock().checkPin('4321')]).toEqual(['real', 'invalid']);
});

test('an earlier interrupted sign-in does not restore a removed PIN', async () => {
  const { lock, vault } = await startLock();
  const { setOwnUserId } = await import('@/core/current-account');
  setOwnUserId('anna');
  await lock().setPin('1234', '');
  vi.spyOn(vault, 'clearAppLockPinHash').mockRejectedValueOnce(new Error('the app has ended'));
  await expect(lock().switchUser('boris')).rejects.toThrow();
  await lock().switchUser('anna');
  await lock().disablePin();
  for (const userId of ['boris', 'anna']) await lock().switchUser(userId);
  expect(lock().pinEnabled).toBe(false);
});

test('an unreadable lock covers the app until it can be read', async () => {
  const { lock, setItem } = await startLock();
  await setItem(SecureVaultKeys.appLockPinHash, 'damaged');
  await lock().bootstrap();
  expect(lock()).toMatchObject({ isRead: true, locked: true, pinEnabled: true });
  await setItem(SecureVaultKeys.appLockPinHash, '');
  await vi.advanceTimersByTimeAsync(2000);
  expect(lock()).toMatchObject({ locked: false, pinEnabled: false });
});

test('the decoy contacts stay the same across restarts', async () => {
  const first = await startLock();
  await first.lock().setPin('1234', '4321');
  await first.vault.setAccessToken('token');
  first.lock().enterDecoyMode();
  const change = (await first.vault.getAppLockChange())!;
  const pin = (await first.vault.getAppLockPinHash())!;
  for (let start = 0; start < 10; start += 1) {
    const { lock, vault, store } = await startLock();
    await vault.setAccessToken('token');
    await vault.setAppLockPinHash(pin);
    await vault.setAppLockChange(change);
    await vault.setDecoyScenarioIds(['3', '1']);
    const { getDecoyContacts } = await import('@/session/decoy-data');
    const firstContactIds = new Promise<string[]>((resolve) => {
      // Like the chat list, which reads them as soon as the decoy chats are visible.
      store.subscribe(({ decoyMode }) => decoyMode && resolve(getDecoyContacts().map(({ id }) => id)));
    });
    await lock().bootstrap();
    expect(await firstContactIds).toEqual(['decoy-user-1', 'decoy-user-3']);
  }
});
