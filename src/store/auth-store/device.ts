import { authService, revokeDeviceSession } from '@/api/auth-service';
import { ensureDeviceIdentified, reportDeviceAppVersion } from '@/crypto/device-registration';
import { hasDeviceKeys } from '@/crypto/key-store';
import { createRetry } from '@/messaging/retry';
import { ApiError, isRetriableRequestFailure } from '@/session/api-client';
import { registerPushToken } from '@/session/notifications';
import { SecureVaultKeys, secureVault } from '@/session/secure-vault';
import { clearLocalDeviceState, getLocalDeviceState } from '@/storage/device-state';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { parseJson } from '@/tools/parse-json';
import { createSessionCheck, storeTokens } from './stored-session';

const log = createDevLogger('auth-store');

/** The longest that a request and its response can take. */
const MAX_REQUEST_MS = 30_000;

interface LateSignOut {
  deviceId: string;
  at: number;
}

/**
 * Records that the request that ends this device's session may reach the server only after the next sign-in.
 * Stored on the device, because that sign-in may happen in another tab.
 */
export const recordLateSignOut = (deviceId: string) =>
  secureVault.setItem(
    SecureVaultKeys.lateSignOut,
    JSON.stringify({ deviceId, at: Date.now() } satisfies LateSignOut),
  );

async function hasPendingSignOut(deviceId: string): Promise<boolean> {
  const late = parseJson(await secureVault.getItem(SecureVaultKeys.lateSignOut)) as LateSignOut | null;
  return late?.deviceId === deviceId && !isOver(late.at, MAX_REQUEST_MS);
}

/** Removes the record of a sign-out that will never reach the server. Keeps that of a later registration. */
export async function clearLateSignOut(deviceId: string) {
  if (await hasPendingSignOut(deviceId)) await secureVault.deleteItem(SecureVaultKeys.lateSignOut);
}

/**
 * Keeps the device registration after an offline sign-out: the server still knows the device, and the new
 * session continues with it unless it was removed in the meantime.
 */
export async function reuseDeviceRegistration(refreshToken: string) {
  try {
    const device = await getLocalDeviceState();
    if (!device) return;
    const { deviceId } = device;
    const isEnding = await hasPendingSignOut(deviceId);
    if (!isEnding && (await hasDeviceKeys())) {
      await storeTokens(await authService.refresh({ refreshToken, deviceId }));
      return;
    }
    // Forces a new registration: a session cannot change its device, and a late sign-out would end this
    // session, too.
    await clearLocalDeviceState();
    // The late sign-out may have been lost. Some servers do not let a new session end another one.
    if (isEnding)
      revokeDeviceSession(deviceId).catch((error) =>
        log('ending the previous session of this device failed', { error: String(error) }),
      );
  } catch (error) {
    log('reusing the device registration failed', { error: String(error) });
    if (error instanceof ApiError && error.status === 401) await clearLocalDeviceState().catch(() => {});
  }
}

const scheduleRegistration = createRetry(warmDeviceRegistration);
let failedRegistrations = 0;

/**
 * Registers the device with the server, in the background. Until then, neither push notifications nor calls
 * reach it.
 */
export async function warmDeviceRegistration(): Promise<void> {
  const isSameSession = createSessionCheck();
  try {
    const { deviceId } = await ensureDeviceIdentified();
    if (!isSameSession()) return;
    failedRegistrations = 0;
    void reportDeviceAppVersion(deviceId);
    await registerPushToken(deviceId);
  } catch (error) {
    log('device registration failed', { error: String(error) });
    if (isSameSession() && isRetriableRequestFailure(error)) scheduleRegistration(failedRegistrations++);
  }
}
