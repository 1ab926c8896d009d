import type { StateCreator, StoreApi } from 'zustand';
import { createAccountStore } from '@/core/account-store';
import { ownUserId } from '@/core/current-account';
import { derivePasswordKeys, newKdf, type PasswordKdf } from '@/crypto/password-keys';
import { getAppState, onAppStateChange, onWindowInput } from '@/platform/app-state';
import { type ApiError, AUTH, apiClient, isRetriableRequestFailure } from '@/session/api-client';
import { accountFile, type DecoyAwareFile } from '@/storage/decoy-aware-files';
import { isOver } from '@/tools/is-over';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import { useConversationListStore } from './conversation-list-store';

/** Minimum length of a phrase, as typed. */
export const HIDDEN_CHATS_PHRASE_MIN = 8;

const IDLE_LIMIT_MS = 600_000;
const IDLE_CHECK_MS = 30_000;

/** A salted slow hash. The phrase itself is neither stored nor sent. */
export interface HiddenChatsVerifier {
  kdf: PasswordKdf;
  hash: string;
}

interface HiddenChatsState {
  verifier: HiddenChatsVerifier | null;
  revealed: boolean;
  /**
   * The user was sent to the privacy page to choose a phrase: the page opens the sheet for it immediately.
   */
  shouldOpenPhraseSheet: boolean;
  /**
   * Loads the phrase's verifier, as another device may have changed it. Resolves to false if the server did
   * not respond.
   */
  load(): Promise<boolean>;
  verifyPhrase(phrase: string): Promise<boolean>;
  /** Called once the user has typed the phrase. */
  reveal(): void;
  hide(): void;
  setPhraseWithCode(requestId: string, code: string, phrase: string | null): Promise<void>;
}

let lastActivityAt = 0;

export function noteHiddenChatsActivity() {
  lastActivityAt = Date.now();
}

const initialize: StateCreator<HiddenChatsState> = (set, get) => {
  const responseGuard = createStaleResponseGuard();

  async function load(): Promise<boolean> {
    const cache = cacheFile();
    try {
      await responseGuard.request(fetchVerifier, async (verifier) => {
        set({ verifier });
        await writeCache(cache, verifier).catch(() => {}); // the next load writes it
      });
      return true;
    } catch (error) {
      return !isRetriableRequestFailure(error); // the last known verifier still applies
    }
  }

  async function isPhraseActive(phrase: string | null): Promise<boolean> {
    responseGuard.invalidate();
    if (!(await load())) return false;
    return phrase === null ? get().verifier === null : get().verifyPhrase(phrase);
  }

  return {
    verifier: null,
    revealed: false,
    shouldOpenPhraseSheet: false,

    load,

    verifyPhrase: async (phrase) => {
      const { verifier } = get();
      if (!verifier || phrase.length < HIDDEN_CHATS_PHRASE_MIN) return false;
      try {
        return (await hashPhrase(phrase, verifier.kdf)) === verifier.hash;
      } catch {
        return false; // a key derivation that this version does not support
      }
    },

    reveal: () => {
      noteHiddenChatsActivity();
      set({ revealed: true });
    },

    hide: () => {
      if (get().revealed) set({ revealed: false });
    },

    setPhraseWithCode: async (requestId, code, phrase) => {
      const cache = cacheFile();
      const verifier = phrase === null ? null : await createVerifier(phrase);
      const path = '/spaces/visibility/hidden-chats/confirm';
      const body = verifier ? { requestId, code, verifier } : { requestId, code, remove: true };
      try {
        await apiClient.post(path, body, AUTH);
      } catch (error) {
        if (!mayHaveSucceeded(error) || !(await isPhraseActive(phrase))) throw error;
        if (phrase === null) get().hide();
        return;
      }
      responseGuard.invalidate();
      set(verifier ? { verifier } : { verifier: null, revealed: false });
      await writeCache(cache, verifier).catch(() => {}); // the next load writes it
    },
  };
};

export const useHiddenChatsStore = createAccountStore(initialize, {
  async load(store) {
    await showCached(store);
    await store.getState().load();
  },
});

/**
 * Returns whether the server may have applied the change although the request failed: the response was lost,
 * or an earlier attempt, whose response was lost, has used up the code.
 */
const mayHaveSucceeded = (error: unknown) =>
  isRetriableRequestFailure(error) ||
  (error as ApiError).body?.errorCode === 'SPACE_VISIBILITY_REQUEST_NOT_FOUND';

async function createVerifier(phrase: string): Promise<HiddenChatsVerifier> {
  const kdf = newKdf();
  return { kdf, hash: await hashPhrase(phrase, kdf) };
}

async function hashPhrase(phrase: string, kdf: PasswordKdf): Promise<string> {
  return (await derivePasswordKeys(phrase, kdf)).loginKey;
}

async function fetchVerifier(): Promise<HiddenChatsVerifier | null> {
  const path = '/users/me/hidden-chats';
  return (await apiClient.get<{ verifier?: HiddenChatsVerifier | null }>(path, AUTH)).verifier ?? null;
}

const cacheFile = () => accountFile('hidden-chats-verifier');

const writeCache = (cache: DecoyAwareFile, verifier: HiddenChatsVerifier | null) =>
  verifier ? cache.write(JSON.stringify(verifier)) : cache.remove();

async function showCached({ setState }: StoreApi<HiddenChatsState>) {
  try {
    const text = await cacheFile().read();
    if (text) setState({ verifier: JSON.parse(text) });
  } catch {
    // Treats an unreadable file as missing; the server has the verifier.
  }
}

let idleTimer: ReturnType<typeof setInterval> | undefined;
useHiddenChatsStore.subscribe(({ revealed, hide }) => {
  clearInterval(idleTimer);
  if (!revealed) return;
  idleTimer = setInterval(() => {
    if (isOver(lastActivityAt, IDLE_LIMIT_MS)) hide();
  }, IDLE_CHECK_MS);
});

onWindowInput(noteHiddenChatsActivity);

let backgroundedAt: number | null = getAppState() === 'active' ? null : Date.now();
onAppStateChange((state) => {
  if (state !== 'active') {
    backgroundedAt ??= Date.now();
    return;
  }
  if (backgroundedAt !== null && isOver(backgroundedAt, IDLE_LIMIT_MS)) useHiddenChatsStore.getState().hide();
  backgroundedAt = null;
  reload();
});

// A chat hidden on another device may come with a new phrase, even if this window is never left.
useConversationListStore.subscribe(({ secretIds }, previous) => {
  if (secretIds !== previous.secretIds && [...secretIds].some((id) => !previous.secretIds.has(id))) reload();
});

function reload() {
  if (ownUserId()) void useHiddenChatsStore.getState().load();
}
