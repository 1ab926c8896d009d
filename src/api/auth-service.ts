import { createSignInCheck, getActiveAccountScope } from '@/core/account-scope';
import { perAccount } from '@/core/account-store';
import { getAccountKey, restoreAccountKey, waitForPasswordBackup } from '@/crypto/account-key';
import {
  derivePasswordKeys,
  newKdf,
  type PasswordKdf,
  type PasswordKeys,
  prelogin,
  rememberPasswordKey,
  sealAccountKey,
} from '@/crypto/password-keys';
import {
  isFilled,
  isFlag,
  isText,
  isTime,
  optional,
  optionalOrNull,
  or,
  orNull,
  parseAll,
  parseOne,
  type RecordParser,
  recordParser,
} from '@/model/parsers/parser';
import { parseAuthResponse, parseSessionUser } from '@/model/parsers/people';
import type { AuthResponse, SessionUser } from '@/model/types/session';
import {
  AUTH,
  AUTH_IDEMPOTENT,
  AUTH_IN_DECOY_MODE,
  apiClient,
  fallbackIfRefused,
  type RequestOptions,
} from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';
import { clearLocalDeviceState, getLocalDeviceState } from '@/storage/device-state';

export type { AuthResponse } from '@/model/types/session';

export interface RegistrationInput {
  email: string;
  username: string;
  displayName: string;
  phone: string;
  /** YYYY-MM-DD */
  birthday: string;
  bio?: string;
  password: string;
  passwordConfirmation: string;
}

export interface QrLoginCode {
  token: string;
  /** ISO-8601 */
  expiresAt: string;
  expiresInMs: number;
}

export type QrLoginStatus = ({ status: 'confirmed' } & AuthResponse) | { status: 'expired' | 'waiting' };

export interface PhoneCallRequest {
  phone: string;
  /** This installation's id (`getOrCreateDeviceId`), if it could be read. */
  deviceId?: string;
}

export interface PhoneCallInstruction {
  callPhone: string;
  callPhonePretty: string;
  /** Null when no further call can be requested. */
  nextRetryAfterSeconds: number | null;
}

/** Derives the keys for a new password. `encKey` never leaves the device. */
async function deriveNewKeys(password: string) {
  const kdf = newKdf();
  const { loginKey, encKey } = await derivePasswordKeys(password, kdf);
  return { kdf, loginKey, encKey };
}

/**
 * Remembers the password's key only after the server has accepted the password: with a mistyped one, the
 * account key would be encrypted beyond recovery. Stores nothing if another user has signed in meanwhile.
 */
async function rememberWhenAccepted<T>(
  request: Promise<T>,
  { encKey, kdf }: { encKey: Uint8Array; kdf: PasswordKdf },
): Promise<T> {
  const isSameSignIn = createSignInCheck();
  const response = await request;
  if (isSameSignIn()) rememberPasswordKey(encKey, kdf);
  return response;
}

/**
 * Returns the account key encrypted with the new password, or undefined if neither this device nor the current
 * archive provides it. Rejects if that is unknown because a request has failed: a password change without the
 * key deletes its backup.
 */
async function archiveAccountKey(encKey: Uint8Array, currentKeys: PasswordKeys | null) {
  const userId = getActiveAccountScope();
  if (!userId) return undefined;
  const ownKey = await fallbackIfRefused(getAccountKey(), null);
  // A running backup uses the current password. It must not overwrite the archive of the new one.
  if (ownKey) await waitForPasswordBackup();
  // Also if the device has a newer key: the archive may be the only copy of the older one.
  const archivedKey =
    currentKeys && ownKey?.keyVersion !== 1
      ? await fallbackIfRefused(restoreAccountKey(currentKeys.encKey), null)
      : null;
  const accountKey = ownKey ?? archivedKey;
  return accountKey ? sealAccountKey(encKey, userId, accountKey) : undefined;
}

/** Password changes without a response, by salt: the server may have applied any of them. */
const unconfirmedChanges = perAccount(() => new Map<string, PasswordKeys & { previousPassword: string }>());

/** Password resets without a response, by email address and new password. A retry reuses the first keys. */
const unconfirmedResets = perAccount(() => new Map<string, Awaited<ReturnType<typeof deriveNewKeys>>>());

/** For requests without a session. They are safe to repeat. */
const WITHOUT_SESSION: RequestOptions = { isIdempotent: true };

/** Starts or refreshes a session. */
const postForSession = async (path: string, body: object, options = WITHOUT_SESSION): Promise<AuthResponse> =>
  parseOne(await apiClient.post(path, body, options), parseAuthResponse);

const parseUserResponse = ({ user }: { user?: unknown }) => ({ user: parseOne(user, parseSessionUser) });

export const authService = {
  /** Sends the password itself only if the server or the account has no login key yet. */
  async login({ email, password }: { email: string; password: string }): Promise<AuthResponse> {
    const preloginResult = await prelogin(email);
    if (!preloginResult.supported) return postForSession('/auth/login', { email, password });
    if (preloginResult.kdf) {
      const { loginKey, encKey } = await derivePasswordKeys(password, preloginResult.kdf);
      const request = postForSession('/auth/login', { email, loginKey });
      return rememberWhenAccepted(request, { encKey, kdf: preloginResult.kdf });
    }
    const { kdf, loginKey, encKey } = await deriveNewKeys(password);
    const request = postForSession('/auth/login', { email, password, loginKey, kdf });
    return rememberWhenAccepted(request, { encKey, kdf });
  },

  qrLoginCreate: () => apiClient.post<QrLoginCode>('/auth/qr/create', {}, WITHOUT_SESSION),
  async qrLoginStatus(token: string): Promise<QrLoginStatus> {
    const path = '/auth/qr/status';
    const response = await apiClient.post<{ status: QrLoginStatus['status'] }>(
      path,
      { token },
      WITHOUT_SESSION,
    );
    const { status } = response;
    return status === 'confirmed' ? { status, ...parseOne(response, parseAuthResponse) } : { status };
  },
  /** Status 400 means that the code is unknown, expired or already used. */
  qrLoginConfirm: (token: string) => apiClient.post<void>('/auth/qr/confirm', { token }, AUTH),

  /** After a lost response, a retry may report that nothing is confirmed: the account already exists then. */
  async activateInvite(input: RegistrationInput): Promise<AuthResponse> {
    const { supported } = await prelogin(input.email);
    if (!supported) return postForSession('/auth/activate-invite', input);
    const { password, passwordConfirmation: _passwordConfirmation, ...profile } = input;
    const { kdf, loginKey, encKey } = await deriveNewKeys(password);
    const request = postForSession('/auth/activate-invite', { ...profile, loginKey, kdf });
    return rememberWhenAccepted(request, { encKey, kdf });
  },

  refresh: (input: { refreshToken: string; deviceId?: string }) =>
    postForSession('/auth/refresh', input, { isAllowedInDecoyMode: true }),

  me: async () => parseUserResponse(await apiClient.get('/auth/me', AUTH_IN_DECOY_MODE)),

  async changePassword(
    { currentPassword, newPassword }: { currentPassword: string; newPassword: string },
    email: string | null | undefined,
  ): Promise<void> {
    const preloginResult = email ? await prelogin(email) : { supported: false as const };
    if (!preloginResult.supported) {
      await apiClient.post('/auth/change-password', { currentPassword, newPassword }, AUTH);
      return;
    }
    const { kdf, loginKey, encKey } = await deriveNewKeys(newPassword);
    const attempts = unconfirmedChanges();
    let currentKeys: PasswordKeys | null = null;
    if (preloginResult.kdf) {
      const appliedChange = attempts.get(preloginResult.kdf.salt);
      // A user who does not know that an earlier change succeeded enters the old password again.
      currentKeys =
        appliedChange?.previousPassword === currentPassword
          ? appliedChange
          : await derivePasswordKeys(currentPassword, preloginResult.kdf);
    }
    const proof = currentKeys ? { currentLoginKey: currentKeys.loginKey } : { currentPassword };
    const newArchive = await archiveAccountKey(encKey, currentKeys);
    attempts.set(kdf.salt, { previousPassword: currentPassword, loginKey, encKey });
    const request = apiClient.post(
      '/auth/change-password',
      { ...proof, newLoginKey: loginKey, newKdf: kdf, ...(newArchive ? { newArchive } : {}) },
      AUTH,
    );
    await rememberWhenAccepted(request, { encKey, kdf });
    attempts.clear();
  },

  requestEmailVerification: (input: { email: string }) =>
    apiClient.post<void>('/auth/email/request-verification', input),
  verifyEmail: (input: { email: string; code: string }) =>
    apiClient.post<{ email: string }>('/auth/email/verify', input),

  requestPhoneCall: (input: PhoneCallRequest) =>
    apiClient.post<PhoneCallInstruction>('/auth/phone/request-call', input),
  verifyPhone: (input: { phone: string }) =>
    apiClient.post<{ confirmed: boolean }>('/auth/phone/verify', input, WITHOUT_SESSION),
  requestMyPhoneCall: (input: PhoneCallRequest) =>
    apiClient.post<PhoneCallInstruction>('/users/me/phone/request-call', input, AUTH),
  /** Returns the user with the new number once it is confirmed. */
  async confirmMyPhone(): Promise<SessionUser | null> {
    const path = '/users/me/phone/confirm';
    const response = await apiClient.post<{ confirmed: boolean; user?: unknown }>(path, {}, AUTH);
    return response.confirmed ? parseSessionUser(response.user) : null;
  },

  requestEmailChange: (newEmail: string) =>
    apiClient.post<void>('/users/me/email/request-change', { newEmail }, AUTH),
  confirmEmailChange: async (code: string) =>
    parseUserResponse(await apiClient.post('/users/me/email/confirm-change', { code }, AUTH)),

  requestPasswordReset: (input: { email: string }) =>
    apiClient.post<void>('/auth/password/request-reset', input),

  /** Call after the emailed code was verified. */
  async resetPassword({ email, newPassword }: { email: string; newPassword: string }): Promise<void> {
    const { supported } = await prelogin(email);
    if (!supported) {
      await apiClient.post('/auth/password/reset', { email, newPassword });
      return;
    }
    const attempts = unconfirmedResets();
    const attemptKey = JSON.stringify([email, newPassword]);
    const keys = attempts.get(attemptKey) ?? (await deriveNewKeys(newPassword));
    attempts.set(attemptKey, keys);
    const body = { email, newLoginKey: keys.loginKey, newKdf: keys.kdf };
    const request = apiClient.post('/auth/password/reset', body, WITHOUT_SESSION).catch(async (error) => {
      // An email confirmation is valid only once. If a retry is rejected, the lost request may already have
      // set the password.
      const latestPrelogin = await prelogin(email);
      const wasApplied = latestPrelogin.supported && latestPrelogin.kdf?.salt === keys.kdf.salt;
      if (!wasApplied) throw error;
    });
    await rememberWhenAccepted(request, keys);
    attempts.clear();
  },
};

/** A device that is signed in to the account. */
export interface DeviceSession {
  id: string;
  /** If absent, compare `id` with `getThisDeviceId`. */
  isCurrent?: boolean;
  name: string;
  model: string | null;
  /** "android", "ios", "web" or another value. */
  platform: string;
  appVersion: string | null;
  /** ISO-8601 */
  lastSeenAt: string;
  lastSeenCity?: string | null;
  lastSeenCountry?: string | null;
}

const parseDeviceSession: RecordParser<DeviceSession> = recordParser(
  { id: orNull(isFilled) },
  {
    isCurrent: optional(isFlag),
    name: or('', isText),
    model: orNull(isText),
    platform: or('', isText),
    appVersion: orNull(isText),
    lastSeenAt: or('', isTime),
    lastSeenCity: optionalOrNull(isText),
    lastSeenCountry: optionalOrNull(isText),
  },
);

export async function listDeviceSessions(): Promise<DeviceSession[]> {
  const { devices } = await apiClient.get<{ devices: unknown }>('/devices/me/sessions', AUTH);
  return parseAll(devices, parseDeviceSession);
}

export async function revokeDeviceSession(deviceId: string): Promise<void> {
  await ensureDeleted(apiPath`/devices/${deviceId}`, AUTH);
}

/** Returns the number of sessions that were ended. */
export async function revokeOtherDeviceSessions(): Promise<number> {
  const keepDeviceId = await getThisDeviceId();
  if (!keepDeviceId) throw new Error('This device is not registered');
  const path = '/devices/me/sessions/revoke-others';
  return (await apiClient.post<{ revoked: number }>(path, { keepDeviceId }, AUTH_IDEMPOTENT)).revoked;
}

/** If `signal` aborts the request, the local device state is kept. */
export async function revokeThisDeviceSession(signal?: AbortSignal): Promise<void> {
  const deviceId = await getThisDeviceId();
  if (!deviceId) return;
  await revokeSession(deviceId, { ...AUTH_IN_DECOY_MODE, signal });
  if (!signal?.aborted) await clearLocalDeviceState();
}

/** Works while the device is clearing its tokens and after its page was closed. */
export const revokeSessionInBackground = (deviceId: string, accessToken: string): Promise<unknown> =>
  revokeSession(deviceId, {
    headers: { Authorization: `Bearer ${accessToken}` },
    isAllowedInDecoyMode: true,
    keepalive: true,
  });

const revokeSession = (deviceId: string, options: RequestOptions) =>
  apiClient.delete(apiPath`/devices/${deviceId}`, options);

export async function getThisDeviceId(): Promise<string | null> {
  return (await getLocalDeviceState())?.deviceId ?? null;
}
