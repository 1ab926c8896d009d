import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SessionUser } from '@/model/types/session';
import { SecureVaultKeys } from '@/session/secure-vault';

/** Loads the modules from scratch, as a new process does. Its vault starts empty. */
async function startApp() {
  vi.resetModules();
  const vault = await import('@/session/secure-vault');
  const { useAppLockStore } = await import('./app-lock-store');
  return {
    store: useAppLockStore,
    appLock: () => useAppLockStore.getState(),
    vault,
    setItem: vault.secureVault.setItem,
  };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the real PIN wins over an identical decoy PIN, and a blank decoy PIN counts as none', async () => {
  const { appLock } = await startApp();
  expect(await appLock().checkPin('1234')).toBe('invalid');
  await appLock().setPin('1234', '1234');
  expect(await appLock().checkPin('1234')).toBe('real');
  await appLock().setPin('1234', ' 4321 ');
  expect(await appLock().checkPin('4321')).toBe('decoy');
  await appLock().setPin('1234', '  ');
  expect(await appLock().checkPin('4321')).toBe('invalid');
});

test('a PIN that could not be stored or removed leaves the lock unchanged', async () => {
  const { appLock, vault } = await startApp();
  const rejectWrite = () => Promise.reject(new Error('the device is full'));
  const setHash = vi.spyOn(vault, 'setAppLockPinHash').mockImplementationOnce(rejectWrite);
  await expect(appLock().setPin('1234', '4321')).rejects.toThrow();
  expect(await appLock().checkPin('1234')).toBe('invalid');
  await appLock().bootstrap();
  expect(appLock()).toMatchObject({ pinEnabled: false, locked: false });
  setHash.mockRestore();

  await appLock().setPin('1234', '4321');
  vi.spyOn(vault, 'clearAppLockPinHash').mockImplementationOnce(rejectWrite);
  await expect(appLock().disablePin()).rejects.toThrow();
  expect(appLock().pinEnabled).toBe(true);
  expect(await appLock().checkPin('1234')).toBe('real');
});

test('biometric availability is known by the time the lock screen appears', async () => {
  const { appLock, vault, store } = await startApp();
  const biometrics = await import('@/platform/biometrics');
  vi.spyOn(biometrics, 'isBiometricsAvailable').mockResolvedValue(true);
  await appLock().setPin('1234', '');
  await vault.setAppLockBiometricEnabled(true);
  const lockedState = new Promise((resolve) => {
    store.subscribe((state) => state.locked && resolve(state));
  });
  await appLock().bootstrap();
  expect(await lockedState).toMatchObject({ biometricEnabled: true, biometricAvailable: true });
});

test('decoy mode survives locking and ends with the real PIN', async () => {
  const { appLock } = await startApp();
  appLock().lock();
  expect(appLock().locked).toBe(false); // nothing could unlock it again
  await appLock().setPin('1234', '4321');
  appLock().enterDecoyMode();
  appLock().lock();
  expect(appLock()).toMatchObject({ locked: true, decoyMode: true });
  appLock().unlock();
  expect(appLock()).toMatchObject({ locked: false, decoyMode: false });
});

test('a new process restores what the last PIN unlocked, and takes only newer changes from other tabs', async () => {
  const first = await startApp();
  first.appLock().enterDecoyMode();
  const change = (await first.vault.getAppLockChange())!;

  const { appLock, vault } = await startApp();
  await vault.setAccessToken('token');
  await vault.setAppLockChange(change);
  await appLock().restoreDecoyMode();
  expect(appLock().decoyMode).toBe(false); // without a PIN, there is no way back to the real chats
  const withPin = await startApp();
  await withPin.vault.setAccessToken('token');
  await withPin.vault.setAppLockChange(change);
  await withPin.appLock().setPin('1234', '4321');
  await withPin.appLock().bootstrap();
  expect(withPin.appLock()).toMatchObject({ locked: true, decoyMode: true });

  // Otherwise a second read would unlock a locked tab.
  expect(await withPin.appLock().readChangesFromOtherTabs()).toBeNull();
  const unlocked = { locked: false, decoyMode: false, changedAt: change.changedAt + 1 };
  await withPin.vault.setAppLockChange(unlocked);
  expect(await withPin.appLock().readChangesFromOtherTabs()).toEqual(unlocked);
  withPin.appLock().unlock();
  expect(await withPin.appLock().readChangesFromOtherTabs()).toBeNull();
});

test('an app with a PIN starts locked', async () => {
  const { appLock } = await startApp();
  await appLock().setPin('1234', '');
  await appLock().bootstrap();
  expect(appLock()).toMatchObject({ isRead: true, pinEnabled: true, locked: true, biometricEnabled: false });
});

test('a PIN from an older version belongs to the user signed in at the next start', async () => {
  const { appLock, vault, setItem } = await startApp();
  await setItem(SecureVaultKeys.appLockPinHash, JSON.stringify({ salt: 'c2FsdA==', hash: 'aGFzaA==' }));
  await vault.setCachedUser({ id: 'anna', email: 'anna@example.com' } as SessionUser);
  await appLock().bootstrap();
  await appLock().switchUser('anna');
  expect(appLock().pinEnabled).toBe(true);
  await appLock().switchUser('boris');
  expect(appLock().pinEnabled).toBe(false);
});

test('if the lock cannot be read or set aside, signing in as another user leaves it in place', async () => {
  const { appLock, vault } = await startApp();
  const { setOwnUserId } = await import('@/core/current-account');
  setOwnUserId('anna');
  await appLock().setPin('1234', '');
  vi.spyOn(vault, 'getAppLockPinHash').mockRejectedValueOnce(new Error('it cannot be read'));
  await appLock().switchUser('boris');
  vi.spyOn(vault.secureVault, 'setItem').mockRejectedValueOnce(new Error('the device is full'));
  await expect(appLock().switchUser('boris')).rejects.toThrow();
  expect(await vault.getAppLockPinHash()).toContain('anna');
});

test('the real PIN still works when the decoy PIN is damaged', async () => {
  const { appLock, vault } = await startApp();
  const { setOwnUserId } = await import('@/core/current-account');
  setOwnUserId('anna');
  await appLock().setPin('1234', '4321');
  await vault.setAppLockDecoyPinHash('damaged');
  for (const userId of ['anna', 'boris', 'anna']) await appLock().switchUser(userId);
  expect([await appLock().checkPin('1234'), await appLock().checkPin('4321')]).toEqual(['real', 'invalid']);
});

test('an earlier interrupted sign-in does not restore a removed PIN', async () => {
  const { appLock, vault } = await startApp();
  const { setOwnUserId } = await import('@/core/current-account');
  setOwnUserId('anna');
  await appLock().setPin('1234', '');
  vi.spyOn(vault, 'clearAppLockPinHash').mockRejectedValueOnce(new Error('the app has ended'));
  await expect(appLock().switchUser('boris')).rejects.toThrow();
  await appLock().switchUser('anna');
  await appLock().disablePin();
  for (const userId of ['boris', 'anna']) await appLock().switchUser(userId);
  expect(appLock().pinEnabled).toBe(false);
});

test('an unreadable lock covers the app until it can be read', async () => {
  const { appLock, setItem } = await startApp();
  await setItem(SecureVaultKeys.appLockPinHash, 'damaged');
  await appLock().bootstrap();
  expect(appLock()).toMatchObject({ isRead: true, locked: true, pinEnabled: true });
  await setItem(SecureVaultKeys.appLockPinHash, '');
  await vi.advanceTimersByTimeAsync(2000);
  expect(appLock()).toMatchObject({ locked: false, pinEnabled: false });
});

test('the decoy contacts stay the same across restarts', async () => {
  const first = await startApp();
  await first.appLock().setPin('1234', '4321');
  await first.vault.setAccessToken('token');
  first.appLock().enterDecoyMode();
  const change = (await first.vault.getAppLockChange())!;
  const pin = (await first.vault.getAppLockPinHash())!;
  for (let start = 0; start < 10; start += 1) {
    const { appLock, vault, store } = await startApp();
    await vault.setAccessToken('token');
    await vault.setAppLockPinHash(pin);
    await vault.setAppLockChange(change);
    await vault.setDecoyScenarioIds(['3', '1']);
    const { getDecoyContacts } = await import('@/session/decoy-data');
    const firstContactIds = new Promise<string[]>((resolve) => {
      // Like the chat list, which reads them as soon as the decoy chats are visible.
      store.subscribe(({ decoyMode }) => decoyMode && resolve(getDecoyContacts().map(({ id }) => id)));
    });
    await appLock().bootstrap();
    expect(await firstContactIds).toEqual(['decoy-user-1', 'decoy-user-3']);
  }
});
