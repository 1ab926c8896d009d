import { create } from 'zustand';
import { authService, type RegistrationInput, revokeThisDeviceSession } from '@/api/auth-service';
import { updateMyProfile } from '@/api/users-api';
import { getActiveAccountScope, setActiveAccountScope } from '@/core/account-scope';
import { dropLeftValues } from '@/core/notes';
import { setOwnUserId } from '@/core/this-account';
import { ensureDeviceNamed, reportDeviceAppVersion } from '@/crypto/device-registration';
import { hasDeviceKeys } from '@/crypto/key-store';
import { finishSignIn, forgetPasswordKey } from '@/crypto/password-keys';
import { createRetry } from '@/messaging/retry';
import { getDisplayName } from '@/model/people';
import type { AuthResponse, SessionUser } from '@/model/types/session';
import { onAppStateChange, reloadPage } from '@/platform/app-state';
import { withCrossTabLock } from '@/platform/cross-tab-lock';
import { askForLastingStorage } from '@/platform/lasting-storage';
import { secureItemsChanged } from '@/platform/secure-store';
import {
  ApiError,
  isRetriableRequestFailure,
  isTransientNetworkError,
  setUnauthorizedHandler,
} from '@/session/api-client';
import { clearNotifications, registerPushToken, unregisterPushToken } from '@/session/notifications';
import { connectPresenceSocket, disconnectPresenceSocket, reconnectPresenceSocket } from '@/session/realtime';
import {
  clearCachedUser,
  clearTokens,
  getAccessToken,
  getCachedUser,
  getRefreshToken,
  isLeaving,
  SecureVaultKeys,
  setAccessToken,
  setCachedUser,
  setLastKnownDisplayName,
  setLeaving,
  setRefreshToken,
} from '@/session/secure-vault';
import { whenChanged } from '@/session/server-events';
import { clearLocalDeviceState, getLocalDeviceState } from '@/storage/device-state';
import { noticeFullDevice } from '@/storage/full-device';
import { getLocalDb } from '@/storage/local-db';
import { createDevLogger } from '@/tools/dev-logger';
import { createListeners } from '@/tools/listeners';
import { sameValue } from '@/tools/same-value';
import { useAppLockStore } from './app-lock-store';
import { useThemeStore } from './theme-store';
import { forgetUnsavedWork } from './unsaved-work';

const log = createDevLogger('auth-store');

/** The server is told of a sign-out for so long. */
const LEAVING_MAX_MS = 3000;

export type SessionStatus = 'bootstrapping' | 'authenticated' | 'unauthenticated';

interface AuthState {
  user: SessionUser | null;
  /** "bootstrapping" until the start-up has decided. */
  status: SessionStatus;
  bootstrap(): Promise<void>;
  login(email: string, password: string): Promise<void>;
  /** The session that a confirmed QR sign-in hands over. */
  acceptAuthResponse(answer: AuthResponse): Promise<void>;
  activateInvite(input: RegistrationInput): Promise<void>;
  logout(): Promise<void>;
  changePassword(currentPassword: string, newPassword: string): Promise<void>;
  updateNickname(username: string): Promise<void>;
  updateDisplayName(displayName: string): Promise<void>;
  updateAvatar(avatar: string | null): Promise<void>;
  updateBio(bio: string): Promise<void>;
  updateBirthday(birthday: string): Promise<void>;
  updatePhone(phone: string): Promise<void>;
  updateDiscover(enabled: boolean): Promise<void>;
  confirmEmailChange(code: string): Promise<void>;
  /** Whether the phone call has confirmed the number. */
  confirmPhone(): Promise<boolean>;
}

export const useAuthStore = create<AuthState>()((set, get) => {
  /** Sends one change of the profile and takes over the answered person. */
  async function changeProfile(patch: Parameters<typeof updateMyProfile>[0]) {
    const session = currentSession;
    await keepUser(session, await updateMyProfile(patch));
  }

  return {
    user: null,
    status: 'bootstrapping',

    async bootstrap() {
      try {
        await restoreSession();
      } catch (error) {
        log('the session could not be read', { error: String(error) });
        // What is stored stays: the next start may be able to read it.
        if (get().status === 'bootstrapping') publish(null);
      }
    },

    login: async (email, password) => startSession(await authService.login({ email, password })),
    acceptAuthResponse: startSession,
    activateInvite: async (input) => startSession(await authService.activateInvite(input)),

    async logout() {
      const session = currentSession;
      await setLeaving(true).catch((error) => log('leaving was not noted', { error: String(error) }));
      await leaveServer();
      await withSessionEntries(async () => {
        if (session === currentSession) await endSession();
      });
    },

    changePassword: (currentPassword, newPassword) =>
      authService.changePassword({ currentPassword, newPassword }, get().user?.email),

    updateNickname: (username) => changeProfile({ username: username.trim() }),
    async updateDisplayName(displayName) {
      await changeProfile({ displayName: displayName.trim() });
      const { user } = get();
      if (user) rememberGreetingName(user);
    },
    updateAvatar: (avatar) => changeProfile({ avatar }),
    updateBio: (bio) => changeProfile({ bio: bio.trim() }),
    updateBirthday: (birthday) => changeProfile({ birthday: birthday.trim() }),
    updatePhone: (phone) => changeProfile({ phone: phone.trim() }),

    async updateDiscover(discoverEnabled) {
      const session = currentSession;
      const user = await updateMyProfile({ discoverEnabled });
      // A server that does not tell it has taken it over all the same.
      await keepUser(session, { ...user, discoverEnabled: user.discoverEnabled ?? discoverEnabled });
    },
    async confirmEmailChange(code) {
      const session = currentSession;
      await keepUser(session, (await authService.confirmEmailChange(code)).user);
    },

    async confirmPhone() {
      const session = currentSession;
      const user = await authService.confirmMyPhone();
      if (!user) return false;
      await keepUser(session, user);
      return true;
    },
  };

  async function keepUser(session: number, user: SessionUser) {
    await withSessionEntries(async () => {
      if (session !== currentSession) return;
      await keepProfile(user);
      set({ user });
    });
  }
});

useAuthStore.subscribe(({ user }) => setOwnUserId(user?.id ?? null));

// --- Beginning and end of a session

/** Raised whenever a session begins or ends: work that started under another number is dropped. */
let currentSession = 0;

let lastEntriesTask: Promise<unknown> = Promise.resolve();

/**
 * Tokens, cached person and published state change together: one task at a time, in all tabs.
 * Not to be nested.
 */
function withSessionEntries<T>(task: () => Promise<T>): Promise<T> {
  const run = lastEntriesTask.then(() => withCrossTabLock('session-entries', task));
  lastEntriesTask = run.catch(() => {});
  return run;
}

const endings = createListeners();

/** Listeners run at once when a session is about to end, whoever ends it. */
export const onSessionEnding = endings.on;

function tellSessionEnding() {
  void clearNotifications();
  endings.tell();
}

function publish(user: SessionUser | null) {
  useAuthStore.setState({ user, status: user ? 'authenticated' : 'unauthenticated' });
}

function rememberGreetingName(user: SessionUser) {
  const [firstWord] = getDisplayName(user).trim().split(/\s+/);
  if (firstWord) setLastKnownDisplayName(firstWord).catch(() => {}); // only greets on the sign-in screen
}

/**
 * The picture is nearly all of it: a full device does without. Where not even the rest finds room, the former profile of
 * the same person serves, or none. The next start asks for it.
 */
const keepProfile = (user: SessionUser) =>
  setCachedUser(user)
    .catch(() => setCachedUser({ ...user, avatar: null }))
    .catch((error) => log('the profile was not kept', { error: String(error) }));

/**
 * The app may end between the two: with the new access token the server forgets the old refresh token. So new ones that
 * the device does not keep are not used either.
 */
async function storeTokens({ accessToken, refreshToken }: AuthResponse) {
  await setRefreshToken(refreshToken);
  await setAccessToken(accessToken);
  log('tokens stored', { access: describeToken(accessToken), refresh: describeToken(refreshToken) });
}

function describeToken(token: string | null) {
  return token ? `${token.slice(0, 8)}…(${token.length} chars)` : 'none';
}

/** Every way of signing in ends here. */
async function startSession(answer: AuthResponse) {
  const { user } = answer;
  const former = useAuthStore.getState().user;
  const isOtherPerson = former !== null && former.id !== user.id;
  // The sign-up page opens for signed-in people, too.
  if (isOtherPerson) await leaveServer();
  await withSessionEntries(async () => {
    // Of the former person, who may be one whom the start could not read. The password key is the new one's already.
    if (isOtherPerson) await clearSession();
    else if (!former) await clearTokens();
    // Before the tokens: wherever the app ends, nobody meets another's lock or misses his own.
    await useAppLockStore.getState().handOver(user.id);
    await setLeaving(false);
    await clearCachedUser(); // a sign-out may have left it, and the app may end before the next one is there
    await storeTokens(answer);
    currentSession++;
    setActiveAccountScope(user.id);
    await takeOverDevice(answer.refreshToken);
    await keepProfile(user);
    // Whoever proves to own the account need not know the PIN: a forgotten one would lock him out for good.
    useAppLockStore.getState().unlock();
    publish(user);
  });
  goOnline(user);
  askForLastingStorage();
}

/**
 * After a sign-out without a network the server still knows this device: the new session goes on with it, unless the
 * device was removed meanwhile.
 */
async function takeOverDevice(refreshToken: string) {
  try {
    const device = await getLocalDeviceState();
    if (!device) return;
    if (await hasDeviceKeys()) {
      await storeTokens(await authService.refresh({ refreshToken, deviceId: device.deviceId }));
    } else {
      // Without its keys it will be registered anew, and the server lets no session change its device.
      await clearLocalDeviceState();
    }
  } catch (error) {
    log('the device was not taken over', { error: String(error) });
    if (error instanceof ApiError && error.status === 401) await clearLocalDeviceState().catch(() => {});
  }
}

function goOnline(user: SessionUser) {
  rememberGreetingName(user);
  connectPresenceSocket();
  void warmDeviceRegistration();
}

/** Calls, messages and pushes end first, then the session itself. Never rejects, and waits for no dead line. */
async function leaveServer() {
  tellSessionEnding();
  disconnectPresenceSocket();
  const leaving = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const isLate = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, LEAVING_MAX_MS);
  });
  await Promise.race([tellLeaving(leaving.signal), isLate]);
  clearTimeout(timer);
  // A late answer would clear the device of whoever signs in next.
  leaving.abort();
}

async function tellLeaving(signal: AbortSignal) {
  const session = currentSession;
  try {
    const device = await getLocalDeviceState();
    if (device) await unregisterPushToken(device.deviceId, signal);
  } catch (error) {
    log('unregistering the push token failed', { error: String(error) });
  }
  try {
    if (session === currentSession && !signal.aborted) await revokeThisDeviceSession(signal);
  } catch (error) {
    // Without a network the person is signed out here all the same.
    log('ending the device session failed', { error: String(error) });
  }
}

/** Inside `withSessionEntries`. Nothing of the person is left in memory for the next one. */
async function endSession() {
  forgetPasswordKey();
  await clearSession();
}

async function clearSession() {
  currentSession++;
  await clearNotifications(); // what is typed into one would be sent by whoever signs in next
  void finishSignIn();
  try {
    await clearTokens();
    await clearCachedUser();
    await setLeaving(false);
  } finally {
    publish(null);
    setActiveAccountScope(null);
  }
}

/** The server does not know the session any more. Inside `withSessionEntries`. */
async function endRefusedSession() {
  tellSessionEnding();
  disconnectPresenceSocket();
  await endSession();
}

const warmLater = createRetry(warmDeviceRegistration);
let failedWarmings = 0;

/** Lets the server know the device, in the background: until then neither pushes nor calls find it. */
export async function warmDeviceRegistration(): Promise<void> {
  const session = currentSession;
  try {
    const { deviceId } = await ensureDeviceNamed();
    if (session !== currentSession) return;
    failedWarmings = 0;
    void reportDeviceAppVersion(deviceId);
    await registerPushToken(deviceId);
  } catch (error) {
    log('device registration failed', { error: String(error) });
    if (session === currentSession && isRetriableRequestFailure(error)) warmLater(failedWarmings++);
  }
}

// --- Restoring a session

/** Offline first: with a cached person nobody waits for the network. */
async function restoreSession() {
  const [accessToken, refreshToken, cachedUser] = await Promise.all([
    getAccessToken(),
    getRefreshToken(),
    getCachedUser(),
    useAppLockStore.getState().recallDecoyMode(), // before the first request
  ]);
  log('starting', { access: describeToken(accessToken), refresh: describeToken(refreshToken) });
  if (!accessToken) {
    dropLeftValues();
    publish(null);
    return;
  }
  if (await isLeaving()) {
    if (cachedUser) setActiveAccountScope(cachedUser.id); // his database names the device
    await leaveServer();
    return withSessionEntries(endSession);
  }
  if (!cachedUser) {
    await restoreFromServer();
    return;
  }
  setActiveAccountScope(cachedUser.id);
  getLocalDb().catch(() => {}); // open when the first screen has been drawn and asks
  publish(cachedUser);
  goOnline(cachedUser);
  void refreshProfile();
}

/** The answer tells later whether a 401 comes from a token that could not be renewed just now: it says nothing. */
function watchRenewals(): (error: ApiError) => boolean {
  const before = passingFailures;
  return ({ status }) => status === 401 && passingFailures !== before;
}

async function refreshProfile() {
  const session = currentSession;
  const saysNothing = watchRenewals();
  const known = useAuthStore.getState().user;
  try {
    const { user } = await authService.me();
    await withSessionEntries(async () => {
      const { user: shown } = useAuthStore.getState();
      if (session !== currentSession || sameValue(user, shown)) return;
      // It has changed meanwhile, here or by another answer, and only the server knows which is newer.
      if (shown !== known) return void refreshProfile();
      setActiveAccountScope(user.id);
      rememberGreetingName(user);
      await keepProfile(user);
      publish(user);
    });
  } catch (error) {
    if (!(error instanceof ApiError)) return;
    if (![401, 403].includes(error.status) || saysNothing(error)) return;
    await withSessionEntries(async () => {
      if (session === currentSession && (await isVaultOfThisPerson())) await endRefusedSession();
    }).catch((failure) => log('ending the session failed', { error: String(failure) }));
  }
}

async function restoreFromServer() {
  const session = currentSession;
  const saysNothing = watchRenewals();
  try {
    const { user } = await authService.me();
    await withSessionEntries(async () => {
      if (session !== currentSession) return;
      setActiveAccountScope(user.id);
      await keepProfile(user);
      publish(user);
    });
    if (session === currentSession) goOnline(user);
  } catch (error) {
    await withSessionEntries(async () => {
      if (session !== currentSession) return;
      const isRefused = error instanceof ApiError && !saysNothing(error);
      // Without an answer the tokens stay for the next start. With a person they are those of another tab's sign-in.
      if (isRefused && !(await getCachedUser())) await endSession();
      else publish(null);
    });
  }
}

/** For work without screens: a session from what the device keeps, and nothing else started. */
export async function hydrateSessionForHeadless(): Promise<boolean> {
  await useAppLockStore.getState().recallDecoyMode();
  if (useAuthStore.getState().status === 'authenticated') return true;
  return withSessionEntries(async () => {
    const [accessToken, user] = await Promise.all([getAccessToken(), getCachedUser()]);
    if (!accessToken || !user || (await isLeaving())) return false;
    setActiveAccountScope(user.id);
    publish(user);
    return true;
  });
}

// --- Renewing the tokens

/** How many renewals have failed for a reason that may pass. */
let passingFailures = 0;

const isVaultOfThisPerson = async () => (await getCachedUser())?.id === getActiveAccountScope();

async function renewTokens(refused: string | null): Promise<boolean> {
  const known = await getRefreshToken();
  if (!known) return false;
  // Tabs share the tokens, and the server takes each refresh token once.
  return withCrossTabLock('token-refresh', async () => {
    const refreshToken = await getRefreshToken();
    if (!refreshToken) return false;
    const isRenewed = refreshToken !== known || (refused !== null && refused !== (await getAccessToken()));
    if (isRenewed) {
      // By an earlier request or another tab, in which somebody else may have signed in.
      return withSessionEntries(isVaultOfThisPerson);
    }
    try {
      const device = await getLocalDeviceState();
      const deviceId = device?.deviceId;
      const answer = await authService.refresh({ refreshToken, ...(deviceId ? { deviceId } : {}) });
      return await withSessionEntries(async () => {
        if ((await getRefreshToken()) !== refreshToken) return false; // signed out meanwhile
        await storeTokens(answer);
        reconnectPresenceSocket();
        setActiveAccountScope(answer.user.id);
        await keepProfile(answer.user);
        if (!(await isLeaving())) publish(answer.user); // a start that ends the session shows no chats
        rememberGreetingName(answer.user);
        return true;
      });
    } catch (error) {
      if (!(error instanceof ApiError && error.status === 401)) throw error;
      const message = error.body?.message;
      return withSessionEntries(async () => {
        // Another tab has begun a session meanwhile: the request goes on with that.
        if ((await getRefreshToken()) !== refreshToken) return isVaultOfThisPerson();
        // The device was removed: the next sign-in has to register it anew.
        if (typeof message === 'string' && message.includes('Device session has ended')) {
          await clearLocalDeviceState().catch(() => {});
        }
        await endRefusedSession();
        return false;
      });
    }
  });
}

setUnauthorizedHandler((refused) =>
  renewTokens(refused).catch((error) => {
    log('renewing the tokens failed', { error: String(error) });
    noticeFullDevice(error);
    if (isTransientNetworkError(error)) passingFailures++;
    return false;
  }),
);

// --- Neighbours

const SESSION_ENTRIES: string[] = [
  SecureVaultKeys.accessToken,
  SecureVaultKeys.cachedUser,
  SecureVaultKeys.leaving,
];

/** Somebody signed in or out in another tab: this one starts afresh as that person. */
secureItemsChanged((name) => {
  if (!SESSION_ENTRIES.includes(name)) return;
  void withSessionEntries(async () => {
    const [accessToken, user, hasLeft] = await Promise.all([getAccessToken(), getCachedUser(), isLeaving()]);
    const signedIn = accessToken && !hasLeft ? (user?.id ?? null) : null;
    if (signedIn === getActiveAccountScope()) return;
    currentSession++; // what still runs here must not touch the entries of the other session
    forgetUnsavedWork(); // it was the former person's, and nobody else is to be asked
    reloadPage();
  });
});

/** Another device may have changed the profile. */
function readProfileAgain() {
  if (useAuthStore.getState().status === 'authenticated') void refreshProfile();
}
whenChanged('profile.changed', readProfileAgain);
onAppStateChange((state) => {
  if (state === 'active') readProfileAgain();
});

/** The profile's wish to be found rules over the device's own setting. */
useAuthStore.subscribe(({ user }) => {
  const { discoverEnabled, setSwitch } = useThemeStore.getState();
  if (typeof user?.discoverEnabled === 'boolean' && user.discoverEnabled !== discoverEnabled) {
    setSwitch('discoverEnabled', user.discoverEnabled);
  }
});
