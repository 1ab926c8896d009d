import { ed25519 } from '@noble/curves/ed25519.js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { joinModelLabel } from './device-registration';
import { base64ToBytes } from './encoding';

type Body = Record<string, string>;

let posted: { path: string; body: Body }[];
let availableCount: number;
let onRegister: () => void;
const refreshAccessToken = vi.fn(async () => true);

beforeEach(() => {
  posted = [];
  onRegister = () => {};
});
afterEach(() => {
  vi.doUnmock('@/platform/device-info');
  vi.unstubAllGlobals();
});

async function startApp(deviceInfo: object = {}) {
  vi.resetModules();
  vi.doMock('@/platform/device-info', async (original) => ({ ...(await original<object>()), ...deviceInfo }));
  const { apiClient, setUnauthorizedHandler } = await import('@/session/api-client');
  setUnauthorizedHandler(refreshAccessToken);
  vi.spyOn(apiClient, 'get').mockImplementation(async () => ({ availableCount }) as never);
  vi.spyOn(apiClient, 'post').mockImplementation(async (path, body) => {
    posted.push({ path, body: body as Body });
    if (path !== '/devices/register') return { addedCount: 10 } as never;
    onRegister();
    return { device: { id: `d${posted.length}` } } as never;
  });
  const { setActiveAccountScope } = await import('@/core/account-scope');
  setActiveAccountScope('anna');
  const { setItem } = await import('@/platform/secure-store');
  const registration = await import('./device-registration');
  return { setActiveAccountScope, setItem, ...registration, ...(await import('@/storage/device-state')) };
}

const requests = () => posted.map(({ path }) => path);

test('a device registers once, and again with the same keys after its session has ended', async () => {
  const app = await startApp();
  const both = await Promise.all([app.ensureDeviceRegistered(), app.ensureDeviceRegistered()]);
  expect(both).toEqual(Array(2).fill({ deviceId: 'd1', isNewRegistration: true }));
  expect(await app.ensureDeviceRegistered()).toEqual({ deviceId: 'd1', isNewRegistration: false });
  expect(requests()).toEqual(['/devices/register', '/devices/prekeys']);
  expect(posted[1]?.body).toMatchObject({ deviceId: 'd1', prekeys: { length: 10 } });
  expect(await app.getLocalDeviceState()).toMatchObject({ deviceId: 'd1', lastPrekeyCount: 10 });

  const { signedPrekeySignature, signedPrekeyPublic, signingPublicKey } = posted[0]!.body;
  const isSignatureValid = ed25519.verify(
    base64ToBytes(signedPrekeySignature!),
    base64ToBytes(signedPrekeyPublic!),
    base64ToBytes(signingPublicKey!),
  );
  expect(isSignatureValid).toBe(true);

  await app.clearLocalDeviceState();
  expect(await app.ensureDeviceRegistered()).toEqual({ deviceId: 'd3', isNewRegistration: true });
  expect(posted[2]?.body).toEqual(posted[0]?.body);
});

test('calls wait for an access token that names the new device, messages do not', async () => {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  refreshAccessToken.mockReturnValueOnce(promise);
  const app = await startApp();
  await app.ensureDeviceRegistered();
  const onIdentified = vi.fn();
  void app.ensureDeviceIdentified().then(onIdentified);
  await app.ensureDeviceRegistered();
  expect(onIdentified).not.toHaveBeenCalled();
  resolve(true);
  await vi.waitFor(() => expect(onIdentified).toHaveBeenCalled());
});

test('a device whose stored keys cannot be read registers as a new one', async () => {
  const app = await startApp();
  await app.ensureDeviceRegistered();
  app.setActiveAccountScope(null);
  await app.setItem('anna__signing_identity_v1', 'кое-что');
  app.setActiveAccountScope('anna');
  expect(await app.ensureDeviceRegistered()).toMatchObject({ isNewRegistration: true });
  expect(posted[2]?.body.identityPublicKey).not.toBe(posted[0]?.body.identityPublicKey);
});

const phone = { platformKind: 'android', deviceManufacturer: 'Samsung', deviceModel: 'Galaxy S21' };
const browser = {
  platformKind: 'web',
  deviceManufacturer: '',
  deviceModel: 'Firefox',
  systemName: 'Windows',
};

test.each([
  [phone, null, { platform: 'android', name: 'Kestrup mobile', model: 'Samsung Galaxy S21' }],
  [browser, null, { platform: 'web', model: 'Firefox' }],
  [browser, '7.1', { platform: 'web', name: 'Kestrup Desktop Windows', appVersion: '7.1' }],
])('%j with the desktop shell %s registers as %j', async (deviceInfo, shellVersion, description) => {
  if (shellVersion) vi.stubGlobal('window', { kestrupDesktop: { appVersion: shellVersion } });
  const app = await startApp(deviceInfo);
  await app.ensureDeviceRegistered();
  expect(posted[0]?.body).toMatchObject({ ...description, capabilities: ['e2e_v2'] });
});

test.each([
  [
    '7.1',
    [
      {
        deviceId: 'd1',
        appVersion: '7.1',
        name: 'Kestrup mobile',
        model: 'Galaxy',
        capabilities: ['e2e_v2'],
      },
    ],
  ],
  ['', []],
])('the app version "%s" is reported as %j', async (appVersion, reports) => {
  const app = await startApp({
    platformKind: 'android',
    deviceManufacturer: '',
    deviceModel: 'Galaxy',
    appVersion,
  });
  await app.reportDeviceAppVersion('d1');
  expect(posted).toEqual(reports.map((body) => ({ path: '/devices/me/app-version', body })));
});

test.each([
  [5, 0],
  [4, 1],
])('with %i prekeys left on the server, %i uploads follow', async (available, uploads) => {
  availableCount = available;
  const app = await startApp();
  await app.ensurePrekeyPoolTopUp('d1');
  expect(requests()).toEqual(Array(uploads).fill('/devices/prekeys'));
});

test('a device id that arrives after an account switch is not stored for the next user', async () => {
  const app = await startApp();
  onRegister = () => app.setActiveAccountScope('another user');
  await expect(app.ensureDeviceRegistered()).rejects.toThrow('account has changed');
  expect(await app.getLocalDeviceState()).toBeNull();
  expect(requests()).toEqual(['/devices/register']);
});

test.each([
  ['Samsung', 'Galaxy S21', 'Samsung Galaxy S21'],
  ['Samsung', ' samsung SM-G991B', 'samsung SM-G991B'],
  ['Samsung', null, 'Samsung'],
  ['', '', undefined],
])('the manufacturer %j and the model %j are displayed as %j', (manufacturer, model, label) => {
  expect(joinModelLabel(manufacturer, model)).toBe(label);
});
