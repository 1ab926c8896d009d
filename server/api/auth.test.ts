import { once } from 'node:events';
import http from 'node:http';
import * as consumers from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type ApiUser, newDeviceKeys, request, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import { createKdf, deriveLoginKey, generateSalt } from '../core/login-key.ts';

let server: TestServer;
beforeEach(async () => {
  server = await startServer();
});
afterEach(() => server.close());

const post = (path: string, body: object) => request(server, 'POST', path, body);

test('users sign in with their email address or phone number in any notation, but not with a wrong password', async () => {
  const person = await server.createAccount({ phone: '79001234567' });
  const { kdf } = (await post('/auth/prelogin', { email: person.email })).body;
  const loginKey = await deriveLoginKey(person.password!, kdf.salt);
  for (const email of [person.email.toUpperCase(), '8 (900) 123-45-67', '+7 900 1234567', '9001234567']) {
    expect((await post('/auth/login', { email, loginKey })).body.user.id).toBe(person.userId);
  }
  expect(
    (await post('/auth/login', { email: person.email, loginKey: Buffer.alloc(32).toString('base64') }))
      .status,
  ).toBe(401);
  expect((await post('/auth/login', { email: person.email, password: 'wrong' })).status).toBe(401);
});

test('responses do not reveal which accounts exist', async () => {
  const stranger = { email: 'nobody@example.com' };
  const first = await post('/auth/prelogin', stranger);
  expect(first.body.kdf).toEqual(createKdf(first.body.kdf.salt));
  expect((await post('/auth/prelogin', { email: ' Nobody@example.com' })).body).toEqual(first.body);
  const { email } = await server.createAccount();
  for (const body of [stranger, { email }]) {
    expect((await post('/auth/password/request-reset', body)).status).toBe(204);
    expect((await post('/auth/password/request-reset', body)).status).toBe(429);
    expect((await post('/auth/email/verify', { ...body, code: 'x' })).body).toMatchObject({
      attemptsLeft: 4,
    });
  }
});

test('guessing passwords is rate-limited per client', async () => {
  const person = await server.createAccount();
  const guess = { email: person.email, password: 'wrong' };
  const responses = await Promise.all(Array.from({ length: 12 }, () => post('/auth/login', guess)));
  expect(responses.filter(({ status }) => status === 401)).toHaveLength(10);
  expect((await post('/auth/login', { email: person.email, password: person.password })).status).toBe(429);
  await server.control('POST', '/clock', { advanceMs: 301_000 });
  expect((await post('/auth/login', { email: person.email, password: person.password })).status).toBe(200);
});

test('a refresh can be repeated if its response got lost, and reusing an old token does not end the session', async () => {
  const person = await server.createAccount();
  const first = (await post('/auth/login', { email: person.email, password: person.password })).body;
  const lost = await post('/auth/refresh', { refreshToken: first.refreshToken });
  const second = await post('/auth/refresh', { refreshToken: first.refreshToken });
  expect(second.body.refreshToken).toBe(lost.body.refreshToken); // two browser tabs may each keep one of them
  expect((await request(server, 'GET', '/auth/me', undefined, second.body.accessToken)).status).toBe(200);
  expect((await post('/auth/refresh', { refreshToken: first.refreshToken })).status).toBe(401);
  expect((await post('/auth/refresh', { refreshToken: second.body.refreshToken })).status).toBe(200);
});

test('an access token expires, and a tampered one is rejected', async () => {
  const anna = await signIn(server);
  const [header, payload, signature] = anna.token.split('.');
  const claims = JSON.parse(Buffer.from(payload!, 'base64url').toString());
  const forged = Buffer.from(JSON.stringify({ ...claims, exp: claims.exp + 1e6 })).toString('base64url');
  for (const token of [
    `${header}.${forged}.${signature}`,
    `${header}.${payload}.`,
    'x',
    `${header}.${payload}`,
  ]) {
    expect((await request(server, 'GET', '/auth/me', undefined, token)).status).toBe(401);
  }
  await server.control('POST', '/clock', { advanceMs: 901_000 });
  expect((await anna.call('GET', '/auth/me')).status).toBe(401);
  expect((await anna.refresh()).status).toBe(200);
  expect((await anna.call('GET', '/auth/me')).status).toBe(200);
});

test('registration requires a verified email address and phone number, and uses them up', async () => {
  const email = 'vera@example.com';
  const phone = '+7 912 000-11-22';
  const salt = generateSalt();
  const account = {
    email,
    phone,
    username: 'vera_m',
    displayName: 'Вера',
    birthday: '1991-02-03',
    loginKey: await deriveLoginKey('длинный пароль', salt),
    kdf: createKdf(salt),
  };
  const getRegistrationError = async (change = {}) =>
    (await post('/auth/activate-invite', { ...account, ...change })).body.message;

  expect(await getRegistrationError()).toContain('phone_not_verified');
  const call = await post('/auth/phone/request-call', { phone });
  expect(call.body.callPhone).toMatch(/^\d{11}$/);
  expect((await post('/auth/phone/verify', { phone })).body).toEqual({ confirmed: false });
  await server.control('POST', '/phone-calls', { phone });
  expect((await post('/auth/phone/verify', { phone })).body).toEqual({ confirmed: true });

  expect(await getRegistrationError()).toContain('email_not_verified');
  await post('/auth/email/request-verification', { email });
  expect((await post('/auth/email/verify', { email, code: '000' })).body.errorCode).toBe('CODE_INVALID');
  const code = await server.getMailedCode(email);
  expect((await post('/auth/email/verify', { email: 'VERA@example.com ', code })).body).toEqual({ email });

  const taken = await server.createAccount({ username: 'taken_name' });
  expect(await getRegistrationError({ username: 'Taken_Name' })).toContain('nickname_taken');
  expect(await getRegistrationError({ username: 'вера' })).toBe('username');
  expect(await getRegistrationError({ birthday: '2020-01-01' })).toContain('birthday_min_age');
  expect(await getRegistrationError({ birthday: '1991-02-30' })).toContain('invalid birthday');
  expect(await getRegistrationError({ email: taken.email })).toContain('email_not_verified');

  const registered = await post('/auth/activate-invite', account);
  expect(registered.body.user).toMatchObject({ email, phone: '+79120001122', phoneVerified: true });
  expect(await getRegistrationError({ username: 'vera_2' })).toContain('phone_not_verified');
  expect((await post('/auth/login', { email, password: 'длинный пароль' })).status).toBe(200);
});

test('a password reset requires its own code, and drops the archive of the old password', async () => {
  const person = await server.createAccount();
  const anna = await signIn(server, person);
  const { email } = person;
  const newPassword = 'совсем другой';
  const archive = { keyVersion: 1, keyId: 'a'.repeat(32), n: 'n', c: 'c' };
  expect((await anna.call('PUT', '/account-keys/archive', archive)).status).toBe(204);

  await post('/auth/email/request-verification', { email });
  await post('/auth/email/verify', { email, code: await server.getMailedCode(email) });
  expect((await post('/auth/password/reset', { email, newPassword })).status).toBe(400);

  await post('/auth/email/request-verification', { email });
  await server.control('POST', '/clock', { advanceMs: 601_000 });
  await post('/auth/password/request-reset', { email });
  // The other code has expired, but it is not the one the user is typing.
  expect((await post('/auth/email/verify', { email, code: 'x' })).body.errorCode).toBe('CODE_INVALID');
  await post('/auth/email/verify', { email, code: await server.getMailedCode(email) });
  // The user has used up all sign-in attempts by guessing; the reset has to allow new ones.
  await Promise.all(Array.from({ length: 10 }, () => post('/auth/login', { email, password: 'wrong' })));
  const resets = await Promise.all([1, 2].map(() => post('/auth/password/reset', { email, newPassword })));
  expect(resets.map(({ status }) => status).sort()).toEqual([204, 400]);
  expect((await post('/auth/login', { email, password: newPassword })).status).toBe(200);
  expect((await anna.call('GET', '/account-keys/archive')).body.current.archive).toBe(null);
});

test('a QR code signs in one device, and overlapping polls get the same response', async () => {
  const anna = await signIn(server);
  const { token } = (await post('/auth/qr/create', {})).body;
  expect((await post('/auth/qr/status', { token })).body).toEqual({ status: 'waiting' });
  expect((await anna.call('POST', '/auth/qr/confirm', { token })).status).toBe(204);
  expect((await anna.call('POST', '/auth/qr/confirm', { token })).status).toBe(400);
  const [first, second] = await Promise.all([1, 2].map(() => post('/auth/qr/status', { token })));
  expect(first!.body).toMatchObject({ status: 'confirmed', user: { id: anna.id } });
  expect(second!.body).toEqual(first!.body);
  await server.control('POST', '/clock', { advanceMs: 11_000 });
  expect((await post('/auth/qr/status', { token })).body).toEqual({ status: 'expired' });
});

/** Sends a request from another address of this machine. */
async function postFromOtherAddress(path: string, body: object, localAddress = '127.0.0.2') {
  const call = http.request(server.url + path, {
    method: 'POST',
    localAddress,
    headers: { 'Content-Type': 'application/json' },
  });
  call.end(JSON.stringify(body));
  const [response] = await once(call, 'response');
  const text = await consumers.text(response);
  return { status: response.statusCode, body: text ? JSON.parse(text) : null };
}

// Other systems have only one local address to send requests from.
test.runIf(process.platform === 'linux')(
  'a verification is valid only for the client that obtained it, and not for long',
  async () => {
    const anna = await signIn(server);
    const { token } = (await post('/auth/qr/create', {})).body;
    await anna.call('POST', '/auth/qr/confirm', { token });
    expect((await postFromOtherAddress('/auth/qr/status', { token })).body).toEqual({ status: 'expired' });
    expect((await post('/auth/qr/status', { token })).body.status).toBe('confirmed');

    const reset = { email: anna.email, newPassword: 'совсем другой' };
    const verifyEmail = async () => {
      await server.control('POST', '/clock', { advanceMs: 61_000 });
      await post('/auth/password/request-reset', reset);
      await post('/auth/email/verify', { email: anna.email, code: await server.getMailedCode(anna.email) });
    };
    await verifyEmail();
    await server.control('POST', '/clock', { advanceMs: 601_000 });
    expect((await post('/auth/password/reset', reset)).status).toBe(400);
    await verifyEmail();
    expect((await postFromOtherAddress('/auth/password/reset', reset)).status).toBe(400);
    expect((await post('/auth/password/reset', reset)).status).toBe(204);
  },
);

test.runIf(process.platform === 'linux')(
  'wrong codes from another address do not use up the attempts of the user',
  async () => {
    const { email } = await server.createAccount();
    const wrong = { email, code: 'x' };
    const guessFromOtherAddress = async (times: number) => {
      for (let count = 0; count < times; count++) await postFromOtherAddress('/auth/email/verify', wrong);
      return (await postFromOtherAddress('/auth/email/verify', wrong)).body.errorCode;
    };
    for (const postRequest of [post, postFromOtherAddress]) {
      await server.control('POST', '/clock', { advanceMs: 61_000 });
      await postRequest('/auth/password/request-reset', { email });
      expect(await guessFromOtherAddress(5)).toBe('CODE_ATTEMPTS_EXCEEDED');
      const code = await server.getMailedCode(email);
      expect((await postFromOtherAddress('/auth/email/verify', { email, code })).status).toBe(400);
      expect((await post('/auth/email/verify', { email, code })).status).toBe(200);
    }
  },
);

test.runIf(process.platform === 'linux')(
  'a client that requested a code keeps its attempts when others request it too',
  async () => {
    const { email } = await server.createAccount();
    await post('/auth/password/request-reset', { email });
    const code = await server.getMailedCode(email);
    await server.control('POST', '/clock', { advanceMs: 31_000 });
    await postFromOtherAddress('/auth/password/request-reset', { email });
    const guess = () => postFromOtherAddress('/auth/email/verify', { email, code: 'x' }, '127.0.0.3');
    for (let count = 0; count < 5; count++) await guess();
    expect((await guess()).body.errorCode).toBe('CODE_ATTEMPTS_EXCEEDED');
    expect((await post('/auth/email/verify', { email, code })).status).toBe(200);
  },
);

test('a second email leaves the first code valid', async () => {
  const { email } = await server.createAccount();
  await post('/auth/password/request-reset', { email });
  const code = await server.getMailedCode(email);
  await server.control('POST', '/clock', { advanceMs: 31_000 });
  expect((await post('/auth/password/request-reset', { email })).status).toBe(204);
  expect((await post('/auth/email/verify', { email, code })).status).toBe(200);
});

test('a deleted account is signed out everywhere, and its email address can be used again', async () => {
  const anna = await signIn(server);
  await anna.connect();
  await anna.call('POST', '/users/me/delete/request');
  expect((await anna.call('POST', '/users/me/delete/confirm', { code: '1' })).status).toBe(400);
  const code = await server.getMailedCode(anna.email);
  expect((await anna.call('POST', '/users/me/delete/confirm', { code })).status).toBe(204);
  expect((await anna.call('GET', '/auth/me')).status).toBe(401);
  expect((await post('/auth/login', { email: anna.email, password: anna.password })).status).toBe(401);
  await server.createAccount({ email: anna.email, username: anna.username });
});

test('a removed device is notified and disconnected, and can register again with the same keys', async () => {
  const person = await server.createAccount();
  const phone = await signIn(server, person, { device: false });
  const keys = newDeviceKeys();
  await phone.registerDevice(keys);
  const firstId = phone.deviceId;
  await phone.registerDevice(keys);
  expect(phone.deviceId).toBe(firstId);

  const laptop = await signIn(server, person);
  const socket = await phone.connect();
  const closed = new Promise((resolve) => socket.once('disconnect', resolve));
  expect((await laptop.call('GET', '/devices/me/sessions')).body.devices).toHaveLength(2);
  await server.control('PATCH', '/switches', { revokeLockDays: 3 });
  expect((await laptop.call('DELETE', `/devices/${firstId}`)).body.errorCode).toBe(
    'NEW_DEVICE_REVOKE_LOCKED',
  );
  await server.control('PATCH', '/switches', { revokeLockDays: 0 });
  expect((await laptop.call('DELETE', `/devices/${firstId}`)).status).toBe(204);
  expect(await closed).toBe('io server disconnect');
  expect((await phone.refresh()).body.message).toContain('Device session has ended');

  const again = await signIn(server, person, { device: false });
  await again.registerDevice(keys);
  expect(again.deviceId).not.toBe(firstId);
});

test('a new sign-in is reported under the name shown in the device list', async () => {
  const anna = await signIn(server);
  await anna.connect();
  const browser = await signIn(server, anna, { device: false });
  const device = { ...newDeviceKeys(), name: 'Kestrup web', platform: 'web', model: 'Firefox' };
  await browser.call('POST', '/devices/register', device);
  const { message } = await anna.nextEvent('message.new');
  expect(message.systemNoticePayload.message).toBe('Вход с нового устройства: Firefox');
});

test('an account keeps at most 20 devices, and new ones replace each other before older ones', async () => {
  const owner = await signIn(server);
  await server.control('PATCH', '/switches', { revokeLockDays: 3 });
  server.core.clock.advance(4 * 24 * 60 * 60_000);
  await owner.refresh();
  const devices = [];
  for (let count = 0; count < 21; count++) devices.push(await signIn(server, owner));
  const isSignedIn = async (device: ApiUser) => (await device.call('GET', '/auth/me')).status === 200;
  // Devices too new to sign out others go first, so a thief who keeps signing in does not remove the owner's.
  expect(await Promise.all([owner, devices[0]!, devices[19]!].map(isSignedIn))).toEqual([true, false, true]);
  expect((await owner.call('GET', '/devices/me/sessions')).body.devices).toHaveLength(20);
});

test('ending all other sessions also ends those that never registered a device', async () => {
  const person = await server.createAccount();
  const [phone, laptop] = [await signIn(server, person), await signIn(server, person)];
  const withoutDevice = await signIn(server, person, { device: false });
  const endOtherSessions = (keepDeviceId: string) =>
    phone.call('POST', '/devices/me/sessions/revoke-others', { keepDeviceId });
  expect((await endOtherSessions(laptop.deviceId)).status).toBe(403);
  expect((await endOtherSessions(phone.deviceId)).body).toEqual({ revoked: 1 });
  const statuses = [phone, laptop, withoutDevice].map(
    async (user) => (await user.call('GET', '/auth/me')).status,
  );
  expect(await Promise.all(statuses)).toEqual([200, 401, 401]);
  // The control port can still act on behalf of the user.
  const act = { as: person.username, method: 'GET', path: '/auth/me' };
  expect(await server.control('POST', '/act', act)).toMatchObject({ status: 200 });
  await endOtherSessions(phone.deviceId);
  expect(await server.control('POST', '/act', act)).toMatchObject({ status: 200 });
});

test('a device with a wrongly signed prekey is rejected, and devices of other users are inaccessible', async () => {
  const anna = await signIn(server);
  const boris = await signIn(server);
  const wrong = { ...newDeviceKeys(), signedPrekeySignature: newDeviceKeys().signedPrekeySignature };
  await expect(boris.registerDevice(wrong)).rejects.toThrow('400');
  for (const [method, path, body] of [
    ['DELETE', `/devices/${anna.deviceId}`],
    ['GET', `/devices/me/prekeys/status?deviceId=${anna.deviceId}`],
    ['GET', `/devices/account-key?deviceId=${anna.deviceId}`],
    ['POST', `/devices/${anna.deviceId}/push-token`, { token: 'x', platform: 'android' }],
  ] as const) {
    expect((await boris.call(method, path, body)).status).toBe(404);
  }
});
