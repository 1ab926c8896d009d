import { getActiveAccountScope, onAccountScopeChange, signInWatch } from '@/core/account-scope';
import { learnServerTime, serverNow } from '@/core/clock';
import { accountGuard, ownUserId, refuseDecoy } from '@/core/this-account';
import { ifTold, isText, orNull, type ReadRecord, readOne, recordReader } from '@/model/readers/reader';
import { appVersion } from '@/platform/device-info';
import { randomUuid } from '@/platform/random';
import { settings } from '@/settings';
import { isOver } from '@/tools/is-over';
import { namesDecoy } from './decoy-data';
import { askAgain, once } from './repeats';
import { ApiError, TimeoutError } from './request-errors';
import { getAccessToken } from './secure-vault';

const DEFAULT_TIMEOUT_MS = 20_000;
/** For the body, once the headers are there: long enough for a long list on a slow line. */
const BODY_TIMEOUT_MS = 60_000;
/** A token with less life than this is renewed before it is used. */
const EXPIRY_WINDOW_MS = 30_000;
/** With a wrong clock every new token looks expiring; this keeps the client from renewing all the time. */
const MIN_PROACTIVE_REFRESH_INTERVAL_MS = 20_000;

export interface RequestOptions extends Omit<RequestInit, 'headers'> {
  /** Send the access token, and renew it when the server refuses it. */
  auth?: boolean;
  /** Leaves also while the made-up chats are on show. Without it a request fails there as on a broken line. */
  behindDecoy?: true;
  timeoutMs?: number;
  headers?: Record<string, string>;
  /**
   * Sent twice it does no more than once, on any server, so it is sent again when the answer is lost. True for PUT and PATCH
   * unless they say otherwise; a POST has to say so, and is taken for something that may be done once only.
   */
  isRepeatable?: boolean;
  /** What a repeated request is known by, where the body differs each time, as encrypted texts do. */
  wish?: string;
}

/** What the signed-in person asks for. */
export const AUTH: RequestOptions = { auth: true };
/** The same for a POST that only reads, or sets a value. */
export const REPEATABLE: RequestOptions = { auth: true, isRepeatable: true };
/**
 * What goes on unseen behind the decoy PIN: the session itself, the keys, and what was done before the PIN was given.
 * Whoever sends it sees to its repeats himself, as queues do.
 * src/api/behind-decoy.test.ts lists all of it.
 */
export const ALWAYS: RequestOptions = { auth: true, behindDecoy: true };

export {
  ApiError,
  ifRefused,
  isRetriableRequestFailure,
  isTransientNetworkError,
  TimeoutError,
} from './request-errors';

/**
 * Renews the tokens; true when there are new ones. Never rejects. `refused` is the token that the server did not take:
 * another one may have come in its place while the request was under way.
 */
export type UnauthorizedHandler = (refused: string | null) => Promise<boolean>;

export interface UpdateRequiredDetails {
  reason?: string;
  rustoreUrl?: string;
  desktopUrl?: string;
}

const readUpdateRequired: ReadRecord<UpdateRequiredDetails & { apkUrl: string | null }> = recordReader(
  {},
  { apkUrl: orNull(isText), reason: ifTold(isText), rustoreUrl: ifTold(isText), desktopUrl: ifTold(isText) },
);

export type UpdateRequiredHandler = (apkUrl: string | null, details: UpdateRequiredDetails) => void;

let unauthorizedHandler: UnauthorizedHandler | null = null;
let updateRequiredHandler: UpdateRequiredHandler | null = null;
let refreshInFlight: Promise<boolean> | null = null;
let lastRefreshAt = 0;
/** Such a server knows a request by its id and does nothing twice. Others would, so not every request is repeated there. */
let doesServerKeepAnswers = false;

export function setUnauthorizedHandler(handler: UnauthorizedHandler) {
  unauthorizedHandler = handler;
}

export function setUpdateRequiredHandler(handler: UpdateRequiredHandler) {
  updateRequiredHandler = handler;
}

// Whoever signs in next must not wait for, or take, the answer meant for the former account.
onAccountScopeChange((scope) => {
  if (!scope) refreshInFlight = null;
});

function joinRefresh(handler: UnauthorizedHandler, refused: string | null): Promise<boolean> {
  if (refreshInFlight) return refreshInFlight;
  const refresh = handler(refused).finally(() => {
    if (refreshInFlight === refresh) refreshInFlight = null;
  });
  refreshInFlight = refresh;
  return refresh;
}

export async function refreshAccessTokenNow(): Promise<boolean> {
  if (!unauthorizedHandler) return false;
  const startedHere = !refreshInFlight;
  const renewed = await joinRefresh(unauthorizedHandler, null);
  if (renewed && startedHere) lastRefreshAt = Date.now();
  return renewed;
}

function isAccessTokenExpiring(token: string): boolean {
  const payload = token.split('.')[1];
  if (!payload) return false;
  try {
    const { exp } = JSON.parse(atob(payload.replace(/-/g, '+').replace(/_/g, '/')));
    return typeof exp === 'number' && exp * 1000 - serverNow() < EXPIRY_WINDOW_MS;
  } catch {
    return false; // a token of another form: the server's 401 decides
  }
}

async function getFreshAccessToken(): Promise<string | null> {
  const isSamePerson = personWatch();
  const token = await getAccessToken();
  const refreshDue =
    token &&
    unauthorizedHandler &&
    isOver(lastRefreshAt, MIN_PROACTIVE_REFRESH_INTERVAL_MS) &&
    isAccessTokenExpiring(token);
  const renewed = refreshDue && (await refreshAccessTokenNow());
  return renewed && isSamePerson() ? getAccessToken() : token;
}

/** One account's request is never sent with the token of the next; a request from before the sign-in may be. */
function personWatch(): () => boolean {
  return getActiveAccountScope() === null ? () => true : signInWatch();
}

function learnFromHeaders({ headers }: Response) {
  const serverTime = Date.parse(headers.get('date') ?? '');
  if (!Number.isNaN(serverTime)) learnServerTime(serverTime);
  doesServerKeepAnswers = headers.has('x-answers-kept');
}

interface Answer {
  status: number;
  ok: boolean;
  /** Null when an error has none, undefined for 204. */
  // biome-ignore lint/suspicious/noExplicitAny: callers read the fields that they expect
  body: any;
}

async function send(path: string, options: RequestOptions, token: string | null): Promise<Answer> {
  const {
    auth: _auth,
    behindDecoy: _behindDecoy,
    isRepeatable: _isRepeatable,
    wish: _wish,
    timeoutMs = DEFAULT_TIMEOUT_MS,
    headers,
    signal,
    ...init
  } = options;
  const controller = new AbortController();
  const abort = () => controller.abort();
  if (signal?.aborted) abort();
  signal?.addEventListener('abort', abort);
  let timedOut = false;
  const giveUp = () => {
    timedOut = true;
    abort();
  };
  let timer = setTimeout(giveUp, timeoutMs);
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
    timer = setTimeout(giveUp, Math.max(timeoutMs, BODY_TIMEOUT_MS));
    const { status, ok } = response;
    if (status === 204) return { status, ok, body: undefined };
    return { status, ok, body: await (ok ? response.json() : response.json().catch(() => null)) };
  } catch (error) {
    if (timedOut) throw new TimeoutError(timeoutMs);
    // As browsers have it. A phone's `fetch` fails in words of its system, and parses an answer that was cut off.
    throw controller.signal.aborted ? error : new TypeError('Network request failed', { cause: error });
  } finally {
    clearTimeout(timer);
  }
}

/** Nothing real is seen, changed or given away behind the decoy PIN, and nothing made up gets out. */
function guardAccount(path: string, { auth, behindDecoy, body }: RequestOptions) {
  if (behindDecoy) {
    // The answer of a server that knows no such chat: nobody tries again later, with the real ones.
    if (namesDecoy(`${path} ${body}`)) throw new ApiError(404);
    return;
  }
  // Some requests act for the account without a token, like that for a new password. Who has signed out may send them.
  if (auth || ownUserId() !== null) refuseDecoy();
}

/** Fails when another account, or the made-up chats, are on show by the time of the answer. */
function request<T>(path: string, options: RequestOptions): Promise<T> {
  const isForShown = options.auth && !options.behindDecoy && getActiveAccountScope() !== null;
  const answer = ask<T>(path, options);
  return isForShown ? answer.finally(accountGuard()) : answer;
}

async function ask<T>(path: string, options: RequestOptions): Promise<T> {
  guardAccount(path, options);
  const isSamePerson = personWatch();
  const token = options.auth ? await getFreshAccessToken() : null;
  let response = await send(path, options, token);

  if (response.status === 401 && options.auth && unauthorizedHandler) {
    const renewed = await joinRefresh(unauthorizedHandler, token);
    if (renewed && isSamePerson()) response = await send(path, options, await getAccessToken());
  }

  if (!response.ok) {
    const { body } = response;
    if (response.status === 426 && body?.errorCode === 'APP_UPDATE_REQUIRED') {
      const { apkUrl, reason, rustoreUrl, desktopUrl } = readOne(body, readUpdateRequired);
      updateRequiredHandler?.(apkUrl, { reason, rustoreUrl, desktopUrl });
    }
    throw new ApiError(response.status, body);
  }
  return response.body;
}

/** Changes something, and finds out by itself whether it is done when the answer is lost. */
function withBody(method: 'POST' | 'PUT' | 'PATCH') {
  const isPost = method === 'POST';
  return <T = unknown>(path: string, body?: unknown, options: RequestOptions = {}): Promise<T> => {
    const text = body ? JSON.stringify(body) : undefined;
    const ask = (query = '') => request<T>(path + query, { method, body: text, ...options });
    if (options.behindDecoy) return ask();
    if (options.isRepeatable ?? !isPost) return askAgain(ask);
    // PUT and PATCH set values, which may have changed since: the same body again is another request.
    const { wish = isPost ? text : randomUuid() } = options;
    return once(`${path} ${wish}`, (id) =>
      askAgain(
        () => ask(`?once=${id}`),
        () => doesServerKeepAnswers,
      ),
    );
  };
}

function withoutBody(method: string) {
  return <T = unknown>(path: string, options?: RequestOptions): Promise<T> =>
    request<T>(path, { method, ...options });
}

/** Every JSON request to the server. Resolves with the parsed answer, with nothing for 204. */
export const apiClient = {
  get: withoutBody('GET'),
  delete: withoutBody('DELETE'),
  post: withBody('POST'),
  patch: withBody('PATCH'),
  put: withBody('PUT'),
};
