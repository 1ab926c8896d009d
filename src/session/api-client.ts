import { createSignInCheck, getActiveAccountScope, onAccountScopeChange } from '@/core/account-scope';
import { perAccount } from '@/core/account-store';
import { recordServerTime, serverNow } from '@/core/clock';
import { createAccountGuard, ownUserId, throwInDecoyMode } from '@/core/current-account';
import { isText, optional, orNull, parseOne, type RecordParser, recordParser } from '@/model/parsers/parser';
import { appVersion } from '@/platform/device-info';
import { randomUuid } from '@/platform/random';
import { settings } from '@/settings';
import { isOver } from '@/tools/is-over';
import { hasDecoyId } from './decoy-data';
import { ApiError, TimeoutError } from './request-errors';
import { retryRequest, sendIdempotent } from './retries';
import { getAccessToken } from './secure-vault';

const DEFAULT_TIMEOUT_MS = 20_000;
/** For the body, once the headers have arrived: enough for a long list on a slow connection. */
const BODY_TIMEOUT_MS = 60_000;
/** A token that expires sooner than this is refreshed before it is used. */
const EXPIRY_WINDOW_MS = 30_000;
/** With a wrong clock, every new token seems to expire. This prevents constant refreshes. */
const MIN_PROACTIVE_REFRESH_INTERVAL_MS = 20_000;
/** If a request is rejected even with a new token, further rejections of it cause no refresh for this long. */
const USELESS_REFRESH_PAUSE_MS = 300_000;

export interface RequestOptions extends Omit<RequestInit, 'headers'> {
  /** Sends the access token, and refreshes it if the server rejects it. */
  auth?: boolean;
  /** Allows the request while the decoy chats are displayed. Otherwise it fails there as if offline. */
  isAllowedInDecoyMode?: true;
  timeoutMs?: number;
  headers?: Record<string, string>;
  /**
   * Sending the request twice has the same effect as sending it once, on any server, so it is repeated if the
   * response is lost. Defaults to true for PUT and PATCH. A POST has to set it, and otherwise counts as a
   * request that may take effect only once.
   */
  isIdempotent?: boolean;
  /** Identifies a repeated request whose body differs each time, as with encrypted texts. */
  idempotencyKey?: string;
}

/** For requests of the signed-in user. */
export const AUTH: RequestOptions = { auth: true };
/** Like `AUTH`, for a POST that only reads or sets a value. */
export const AUTH_IDEMPOTENT: RequestOptions = { auth: true, isIdempotent: true };
/**
 * For requests that continue unnoticed behind the decoy PIN: the session itself, the keys, and what was done
 * before the PIN was entered. Their senders are responsible for retries, as queues are.
 * src/api/decoy-mode-requests.test.ts lists all of them.
 */
export const AUTH_IN_DECOY_MODE: RequestOptions = { auth: true, isAllowedInDecoyMode: true };

export {
  ApiError,
  fallbackIfRefused,
  isRetriableRequestFailure,
  isTransientNetworkError,
  TimeoutError,
} from './request-errors';

/**
 * Refreshes the tokens. Resolves with true if there are new ones, and never rejects. Another token may have
 * replaced `rejectedToken` while the request was in flight.
 */
export type UnauthorizedHandler = (rejectedToken: string | null) => Promise<boolean>;

export interface UpdateRequiredDetails {
  reason?: string;
  rustoreUrl?: string;
  desktopUrl?: string;
}

const parseUpdateRequired: RecordParser<UpdateRequiredDetails & { apkUrl: string | null }> = recordParser(
  {},
  {
    apkUrl: orNull(isText),
    reason: optional(isText),
    rustoreUrl: optional(isText),
    desktopUrl: optional(isText),
  },
);

export type UpdateRequiredHandler = (apkUrl: string | null, details: UpdateRequiredDetails) => void;

let unauthorizedHandler: UnauthorizedHandler | null = null;
let updateRequiredHandler: UpdateRequiredHandler | null = null;
let refreshInFlight: Promise<boolean> | null = null;
let lastRefreshAt = 0;
/** By path, when the server last rejected a request right after a refresh: the token is not the reason. */
const accountRejections = perAccount(() => new Map<string, number>());
/** Such a server recognises a repeated request by its id. Others do not, so not every request is repeated. */
let doesServerDeduplicate = false;

export function setUnauthorizedHandler(handler: UnauthorizedHandler) {
  unauthorizedHandler = handler;
}

export function setUpdateRequiredHandler(handler: UpdateRequiredHandler) {
  updateRequiredHandler = handler;
}

// The next user must not wait for, or receive, the response meant for the previous account.
onAccountScopeChange((scope) => {
  if (!scope) refreshInFlight = null;
});

function joinRefresh(handler: UnauthorizedHandler, rejectedToken: string | null): Promise<boolean> {
  if (refreshInFlight) return refreshInFlight;
  const refresh = handler(rejectedToken).finally(() => {
    if (refreshInFlight === refresh) refreshInFlight = null;
  });
  refreshInFlight = refresh;
  return refresh;
}

export async function refreshAccessTokenNow(): Promise<boolean> {
  if (!unauthorizedHandler) return false;
  const isFirstCaller = !refreshInFlight;
  const renewed = await joinRefresh(unauthorizedHandler, null);
  if (renewed && isFirstCaller) lastRefreshAt = Date.now();
  return renewed;
}

function isAccessTokenExpiring(token: string): boolean {
  const payload = token.split('.')[1];
  if (!payload) return false;
  try {
    const { exp } = JSON.parse(atob(payload.replace(/-/g, '+').replace(/_/g, '/')));
    return typeof exp === 'number' && exp * 1000 - serverNow() < EXPIRY_WINDOW_MS;
  } catch {
    return false; // a token in another format: the server's 401 decides
  }
}

async function getFreshAccessToken(): Promise<string | null> {
  const isSameAccount = createSameAccountCheck();
  const token = await getAccessToken();
  const isRefreshDue =
    token &&
    unauthorizedHandler &&
    isOver(lastRefreshAt, MIN_PROACTIVE_REFRESH_INTERVAL_MS) &&
    isAccessTokenExpiring(token);
  const renewed = isRefreshDue && (await refreshAccessTokenNow());
  return renewed && isSameAccount() ? getAccessToken() : token;
}

/**
 * Returns a check that the account is still the same: a request must not be sent with the token of the next
 * one. A request from before the sign-in may use its token.
 */
function createSameAccountCheck(): () => boolean {
  return getActiveAccountScope() === null ? () => true : createSignInCheck();
}

function learnFromHeaders({ headers }: Response) {
  const serverTime = Date.parse(headers.get('date') ?? '');
  if (!Number.isNaN(serverTime)) recordServerTime(serverTime);
  doesServerDeduplicate = headers.has('x-answers-kept');
}

interface ParsedResponse {
  status: number;
  ok: boolean;
  /** Null for an error without a body, undefined for 204. */
  // biome-ignore lint/suspicious/noExplicitAny: callers read the fields that they expect
  body: any;
}

async function send(path: string, options: RequestOptions, token: string | null): Promise<ParsedResponse> {
  const {
    auth: _auth,
    isAllowedInDecoyMode: _isAllowedInDecoyMode,
    isIdempotent: _isIdempotent,
    idempotencyKey: _idempotencyKey,
    timeoutMs = DEFAULT_TIMEOUT_MS,
    headers,
    signal,
    ...init
  } = options;
  const controller = new AbortController();
  const abort = () => controller.abort();
  if (signal?.aborted) abort();
  signal?.addEventListener('abort', abort);
  let hasTimedOut = false;
  const handleTimeout = () => {
    hasTimedOut = true;
    abort();
  };
  let timer = setTimeout(handleTimeout, timeoutMs);
  try {
    const response = await fetch(settings.apiBaseUrl + path, {
      ...init,
      headers: {
        'Content-Type': 'application/json',
        'X-App-Version': appVersion || '0.0.0',
        ...headers,
        ...(token ? { Authorization: `Bearer ${token}` } : {}),
      },
      signal: controller.signal,
    });
    learnFromHeaders(response);
    clearTimeout(timer);
    timer = setTimeout(handleTimeout, Math.max(timeoutMs, BODY_TIMEOUT_MS));
    const { status, ok } = response;
    if (status === 204) return { status, ok, body: undefined };
    return { status, ok, body: await (ok ? response.json() : response.json().catch(() => null)) };
  } catch (error) {
    if (hasTimedOut) throw new TimeoutError(timeoutMs);
    // Callers recognise a lost connection by the error that browsers throw. Phones throw other ones: with a
    // message of the system, or because a truncated body is not JSON.
    throw controller.signal.aborted ? error : new TypeError('Network request failed', { cause: error });
  } finally {
    clearTimeout(timer);
  }
}

/** Behind the decoy PIN, real data is not shown, changed or disclosed, and decoy data is never sent. */
function enforceDecoyMode(path: string, { auth, isAllowedInDecoyMode, body }: RequestOptions) {
  if (isAllowedInDecoyMode) {
    // Fails like a request to a server that does not know the chat. After any other error, the caller might
    // retry it when the real chats are back.
    if (hasDecoyId(`${path} ${body}`)) throw new ApiError(404);
    return;
  }
  // Some requests act for the account without a token, such as one for a new password. Signed-out users may
  // send them.
  if (auth || ownUserId() !== null) throwInDecoyMode();
}

/** Rejects if another account or the decoy chats are active when the response arrives. */
function request<T>(path: string, options: RequestOptions): Promise<T> {
  const isTiedToAccount = options.auth && !options.isAllowedInDecoyMode && getActiveAccountScope() !== null;
  const response = sendWithRefresh<T>(path, options);
  if (!isTiedToAccount) return response;
  const throwIfAccountChanged = createAccountGuard();
  return response.finally(throwIfAccountChanged);
}

async function sendWithRefresh<T>(path: string, options: RequestOptions): Promise<T> {
  enforceDecoyMode(path, options);
  const isSameAccount = createSameAccountCheck();
  const token = options.auth ? await getFreshAccessToken() : null;
  let response = await send(path, options, token);

  const rejections = accountRejections();
  const [pathname = path] = path.split('?');
  const isRefreshUseless = !isOver(rejections.get(pathname) ?? 0, USELESS_REFRESH_PAUSE_MS);
  if (response.status === 401 && options.auth && unauthorizedHandler && !isRefreshUseless) {
    const renewed = await joinRefresh(unauthorizedHandler, token);
    if (renewed && isSameAccount()) {
      response = await send(path, options, await getAccessToken());
      if (response.status === 401) rejections.set(pathname, Date.now());
    }
  }

  if (!response.ok) {
    const { body } = response;
    if (response.status === 426 && body?.errorCode === 'APP_UPDATE_REQUIRED') {
      const { apkUrl, reason, rustoreUrl, desktopUrl } = parseOne(body, parseUpdateRequired);
      updateRequiredHandler?.(apkUrl, { reason, rustoreUrl, desktopUrl });
    }
    throw new ApiError(response.status, body);
  }
  return response.body;
}

/**
 * Creates the `apiClient` method for requests that change something. It handles lost responses on its own.
 */
function createMethodWithBody(method: 'POST' | 'PUT' | 'PATCH') {
  const isPost = method === 'POST';
  return <T = unknown>(path: string, body?: unknown, options: RequestOptions = {}): Promise<T> => {
    const text = body ? JSON.stringify(body) : undefined;
    const sendRequest = (query = '') => request<T>(path + query, { method, body: text, ...options });
    if (options.isAllowedInDecoyMode) return sendRequest();
    const { isIdempotent = !isPost } = options;
    if (isIdempotent) return retryRequest(sendRequest);
    // PUT and PATCH set values that may have changed since, so the same body is a new request.
    const { idempotencyKey = isPost ? text : randomUuid() } = options;
    return sendIdempotent(`${path} ${idempotencyKey}`, (id) =>
      retryRequest(
        () => sendRequest(`?once=${id}`),
        () => doesServerDeduplicate,
      ),
    );
  };
}

function createMethodWithoutBody(method: string) {
  return <T = unknown>(path: string, options?: RequestOptions): Promise<T> =>
    request<T>(path, { method, ...options });
}

/** Sends all JSON requests to the server. Resolves with the parsed response, or with undefined for 204. */
export const apiClient = {
  get: createMethodWithoutBody('GET'),
  delete: createMethodWithoutBody('DELETE'),
  post: createMethodWithBody('POST'),
  patch: createMethodWithBody('PATCH'),
  put: createMethodWithBody('PUT'),
};
