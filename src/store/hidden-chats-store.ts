import { create } from 'zustand';
import { getActiveAccountScope, onAccountScopeChange, sanitizeAccountScope } from '@/core/account-scope';
import { derivePasswordKeys, newKdf, type PasswordKdf } from '@/crypto/password-keys';
import { getAppState, onAppStateChange, onWindowInput } from '@/platform/app-state';
import { deleteFile, documentPath, readText, writeText } from '@/platform/files';
import { apiClient } from '@/session/api-client';

/** The fewest characters of a phrase, as typed. */
export const HIDDEN_CHATS_PHRASE_MIN = 8;

const IDLE_LIMIT_MS = 600_000;
const IDLE_CHECK_MS = 30_000;
const AUTH = { auth: true };

/** A salted slow hash: the phrase itself is neither stored nor sent. */
export interface HiddenChatsVerifier {
  kdf: PasswordKdf;
  hash: string;
}

interface HiddenChatsState {
  verifier: HiddenChatsVerifier | null;
  revealed: boolean;
  load(): Promise<void>;
  verifyPhrase(phrase: string): Promise<boolean>;
  tryReveal(phrase: string): Promise<boolean>;
  hide(): void;
  setPhraseWithCode(requestId: string, code: string, phrase: string | null): Promise<void>;
}

let lastActivityAt = 0;
let idleWatch: ReturnType<typeof setInterval> | undefined;
/** Raised by every change of the phrase, so that an answer from before it is dropped. */
let verifierVersion = 0;

export function noteHiddenChatsActivity() {
  lastActivityAt = Date.now();
}

export const useHiddenChatsStore = create<HiddenChatsState>()((set, get) => ({
  verifier: null,
  revealed: false,

  load: async () => {
    const scope = getActiveAccountScope();
    const version = verifierVersion;
    try {
      const answer = await apiClient.get<{ verifier?: HiddenChatsVerifier | null }>(
        '/users/me/hidden-chats',
        AUTH,
      );
      if (scope !== getActiveAccountScope() || version !== verifierVersion) return;
      const verifier = answer.verifier ?? null;
      set({ verifier });
      await writeCache(verifier);
    } catch {
      // Without a server the verifier of the last answer serves.
    }
  },

  verifyPhrase: async (phrase) => {
    const { verifier } = get();
    if (!verifier || phrase.length < HIDDEN_CHATS_PHRASE_MIN) return false;
    try {
      return (await hashPhrase(phrase, verifier.kdf)) === verifier.hash;
    } catch {
      return false; // a derivation that this version does not know
    }
  },

  tryReveal: async (phrase) => {
    if (get().revealed) return true;
    const scope = getActiveAccountScope();
    if (!(await get().verifyPhrase(phrase)) || scope !== getActiveAccountScope()) return false;
    noteHiddenChatsActivity();
    set({ revealed: true });
    startIdleWatch();
    return true;
  },

  hide: () => {
    clearInterval(idleWatch);
    if (get().revealed) set({ revealed: false });
  },

  setPhraseWithCode: async (requestId, code, phrase) => {
    const scope = getActiveAccountScope();
    const verifier = phrase === null ? null : await makeVerifier(phrase);
    await apiClient.post(
      '/spaces/visibility/hidden-chats/confirm',
      verifier ? { requestId, code, verifier } : { requestId, code, remove: true },
      AUTH,
    );
    if (scope !== getActiveAccountScope()) return;
    verifierVersion += 1;
    set(verifier ? { verifier } : { verifier, revealed: false });
    await writeCache(verifier).catch(() => {}); // the next load writes it
  },
}));

async function makeVerifier(phrase: string): Promise<HiddenChatsVerifier> {
  const kdf = newKdf();
  return { kdf, hash: await hashPhrase(phrase, kdf) };
}

async function hashPhrase(phrase: string, kdf: PasswordKdf): Promise<string> {
  return (await derivePasswordKeys(phrase, kdf)).loginKey;
}

function startIdleWatch() {
  clearInterval(idleWatch);
  idleWatch = setInterval(() => {
    if (Date.now() - lastActivityAt >= IDLE_LIMIT_MS) useHiddenChatsStore.getState().hide();
  }, IDLE_CHECK_MS);
}

function cachePath(scope: string) {
  return documentPath(`hidden-chats-verifier-${sanitizeAccountScope(scope)}.json`);
}

async function writeCache(verifier: HiddenChatsVerifier | null) {
  const scope = getActiveAccountScope();
  if (!scope) return;
  if (verifier) await writeText(cachePath(scope), JSON.stringify(verifier));
  else await deleteFile(cachePath(scope));
}

async function readCache(scope: string) {
  const version = verifierVersion;
  try {
    const text = await readText(cachePath(scope));
    if (!text || scope !== getActiveAccountScope() || version !== verifierVersion) return;
    // An answer of the server may have come while the file was read; it is newer.
    if (!useHiddenChatsStore.getState().verifier)
      useHiddenChatsStore.setState({ verifier: JSON.parse(text) });
  } catch {
    // An unreadable file counts as none; the server has the verifier.
  }
}

// The phrase and what it revealed belong to one account.
onAccountScopeChange((scope) => {
  verifierVersion += 1;
  useHiddenChatsStore.getState().hide();
  useHiddenChatsStore.setState({ verifier: null });
  if (scope) void readCache(scope);
});

onWindowInput(noteHiddenChatsActivity);

let leftAt: number | null = getAppState() === 'active' ? null : Date.now();
onAppStateChange((state) => {
  if (state !== 'active') {
    leftAt ??= Date.now();
    return;
  }
  if (leftAt !== null && Date.now() - leftAt >= IDLE_LIMIT_MS) useHiddenChatsStore.getState().hide();
  leftAt = null;
});
