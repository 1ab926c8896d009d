import { waitForAccountScope } from '@/core/account-scope';
import { perAccount } from '@/core/account-store';
import { withCrossTabLock } from '@/platform/cross-tab-lock';
import * as deviceInfo from '@/platform/device-info';
import { refreshAccessTokenNow } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { getDesktopShell } from '@/session/desktop-shell';
import { reconnectWithDeviceId } from '@/session/realtime';
import { getLocalDeviceState, saveLocalDeviceState, updatePrekeyUploadState } from '@/storage/device-state';
import { createDevLogger } from '@/tools/dev-logger';
import { type AccountClient, createAccountClient } from './account-client';
import { sign } from './curves';
import { base64ToBytes, bytesToBase64 } from './encoding';
import { getOrCreateDeviceKeys, getOrCreateOneTimePrekeys, hasDeviceKeys } from './key-store';

const log = createDevLogger('device');

const PREKEYS_PER_UPLOAD = 10;
const MIN_PREKEYS = 5;
const CAPABILITIES = ['e2e_v2'];

export interface DeviceRegistration {
  /** Identifies this device to the server. */
  deviceId: string;
  isNewRegistration: boolean;
}

/** The public data of a user's device. */
export interface PublishedDevice {
  deviceId: string;
  identityPublicKey: string;
}

const accountRequests = perAccount(() => ({
  registration: null as Promise<DeviceRegistration> | null,
  /** Whether the keys have been found in the key store since sign-in. */
  hasKeys: false,
  /** The token refresh that is requested as soon as a device is registered. */
  tokenRefresh: null as Promise<boolean> | null,
}));

/** Returns this device's id. The first caller registers the device, and concurrent callers wait for it. */
export async function ensureDeviceRegistered(): Promise<DeviceRegistration> {
  await waitForAccountScope();
  const requests = accountRequests();
  requests.registration ??= registerIfNeeded(requests).finally(() => {
    requests.registration = null;
  });
  return requests.registration;
}

/**
 * Makes sure that the server can tell which device this is, as calls and pushes require. Waits for an access
 * token that names the device, if the token can be refreshed, and reconnects a channel that lacks its id.
 */
export async function ensureDeviceIdentified(): Promise<DeviceRegistration> {
  const device = await ensureDeviceRegistered();
  await accountRequests().tokenRefresh;
  reconnectWithDeviceId();
  return device;
}

async function registerIfNeeded(requests: ReturnType<typeof accountRequests>): Promise<DeviceRegistration> {
  const account = createAccountClient();
  const findRegistration = async () => {
    const deviceState = await getLocalDeviceState();
    if (!deviceState) return null;
    requests.hasKeys ||= await hasDeviceKeys();
    if (!requests.hasKeys) return null;
    return { deviceId: deviceState.deviceId, isNewRegistration: false };
  };
  // Tabs share one device, even if they start at the same time.
  const registerOnce = async () => (await findRegistration()) ?? register(account, requests);
  return (await findRegistration()) ?? withCrossTabLock('device_registration', registerOnce);
}

async function register(
  account: AccountClient,
  requests: ReturnType<typeof accountRequests>,
): Promise<DeviceRegistration> {
  account.throwIfChanged();
  const { identity, signing, signedPrekey } = await getOrCreateDeviceKeys();
  const signature = await sign(base64ToBytes(signedPrekey.publicKey), base64ToBytes(signing.privateKey));
  const { device } = await account.post<{ device: { id: string } }>('/devices/register', {
    identityPublicKey: identity.publicKey,
    signingPublicKey: signing.publicKey,
    signedPrekeyPublic: signedPrekey.publicKey,
    signedPrekeySignature: bytesToBase64(signature),
    ...describeDevice(),
  });
  await saveLocalDeviceState({
    deviceId: device.id,
    identityPublicKey: identity.publicKey,
    registeredAt: new Date().toISOString(),
    lastPrekeyUploadAt: null,
    lastPrekeyCount: null,
  });
  // Even if the prekey upload fails: prekeys are topped up later.
  requests.tokenRefresh = refreshAccessTokenNow();
  await uploadPrekeys(account, device.id);
  return { deviceId: device.id, isNewRegistration: true };
}

/** Returns the description shown in the user's device list. */
function describeDevice() {
  const shell = getDesktopShell();
  const appVersion = shell?.appVersion || deviceInfo.appVersion || undefined;
  const common = { appVersion, capabilities: CAPABILITIES };
  // The desktop shell's page runs in a browser whose name means nothing to the user.
  if (shell) return { ...common, name: `Kestrup Desktop ${deviceInfo.systemName}`, platform: 'web' };
  const isBrowser = deviceInfo.platformKind === 'web';
  return {
    ...common,
    name: isBrowser ? 'Kestrup web' : 'Kestrup mobile',
    platform: isBrowser ? 'web' : 'android',
    model: deviceModelLabel(),
  };
}

export function deviceModelLabel(): string | undefined {
  return joinModelLabel(deviceInfo.deviceManufacturer, deviceInfo.deviceModel);
}

/** Many model names already start with the manufacturer's name. */
export function joinModelLabel(
  manufacturer: string | null | undefined,
  model: string | null | undefined,
): string | undefined {
  const maker = manufacturer?.trim() ?? '';
  const name = model?.trim() ?? '';
  if (!name) return maker || undefined;
  const includesMaker = name.toLowerCase().startsWith(maker.toLowerCase());
  return includesMaker ? name : `${maker} ${name}`;
}

async function uploadPrekeys(account: AccountClient, deviceId: string): Promise<void> {
  const prekeys = await getOrCreateOneTimePrekeys(PREKEYS_PER_UPLOAD);
  const { addedCount } = await account.post<{ addedCount: number }>('/devices/prekeys', {
    deviceId,
    prekeys,
  });
  await updatePrekeyUploadState(new Date().toISOString(), addedCount);
}

/**
 * Uploads prekeys if few are left: other devices use one for each session they start while this device is
 * offline.
 */
export async function ensurePrekeyPoolTopUp(deviceId: string): Promise<void> {
  const account = createAccountClient();
  const { availableCount } = await account.get<{ availableCount: number }>(
    apiPath`/devices/me/prekeys/status?deviceId=${deviceId}`,
  );
  if (availableCount < MIN_PREKEYS) await uploadPrekeys(account, deviceId);
}

/** Never rejects: the next start reports again. */
export async function reportDeviceAppVersion(deviceId: string): Promise<void> {
  const { platform: _platform, ...description } = describeDevice();
  if (!description.appVersion) return;
  try {
    await createAccountClient().post('/devices/me/app-version', { deviceId, ...description });
  } catch (error) {
    log('reporting the app version failed', { error: String(error) });
  }
}

export async function fetchDeviceBundle(userId: string): Promise<PublishedDevice[]> {
  const { devices } = await createAccountClient().get<{ devices: PublishedDevice[] }>(
    apiPath`/devices/${userId}/bundle`,
  );
  return devices;
}
