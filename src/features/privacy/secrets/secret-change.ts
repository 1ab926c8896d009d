import { createStore } from 'zustand/vanilla';
import { getEmailCooldownSeconds } from '@/features/auth/account-errors';
import { readPersistedState, writePersistedState } from '@/features/auth/use-persisted-state';
import { CODE_LENGTH, extractCode } from '@/model/account-rules';
import type { EmailCodeRequest } from '@/model/types/spaces';
import { isCodeInvalidated } from './secret-errors';

/** How a secret is validated, and how it is saved on the server. */
export interface SecretKind {
  /** Key under which the requested code is remembered. */
  codeNote: string;
  minLength: number;
  /** Returns the significant part of the typed text. */
  clean(text: string): string;
  mismatchText: string;
  requestCode(): Promise<EmailCodeRequest>;
  requestError(reason: unknown): string;
  /** Null removes the secret. */
  save(requestId: string, code: string, secret: string | null): Promise<void>;
  saveError(reason: unknown): string;
  /** Also called if the sheet was closed in the meantime. */
  onSaved(secret: string | null): void;
}

interface SecretChange {
  step: 'entry' | 'code' | 'saved';
  text: string;
  repeat: string;
  code: string;
  /** Address to which the code was sent. */
  email: string | null;
  /** The code confirms the removal of the secret. */
  isRemoval: boolean;
  isBusy: boolean;
  error: string | null;
  type(texts: { text?: string; repeat?: string }): void;
  requestCode(wish: 'save' | 'remove'): Promise<void>;
  /** Submits the code once it has six digits. */
  typeCode(text: string): Promise<void>;
  back(): void;
}

/** An e-mail outlives the page: if the server refuses to send another right away, its code still counts. */
async function askForCode({ codeNote, requestCode }: SecretKind): Promise<EmailCodeRequest> {
  try {
    const request = await requestCode();
    writePersistedState(codeNote, request);
    return request;
  } catch (reason) {
    const sent = getEmailCooldownSeconds(reason) ? readPersistedState<EmailCodeRequest>(codeNote) : null;
    if (!sent) throw reason;
    return sent;
  }
}

/**
 * Creates the state for one opening of a sheet that changes a secret: the user types it, then confirms it
 * with a code sent by e-mail. The code stays bound to the secret it was requested for, whatever is typed
 * later.
 */
export function createSecretChange(kind: SecretKind) {
  let asked: { requestId: string; secret: string | null } | null = null;

  return createStore<SecretChange>((set, get) => {
    function findFault(): string | null {
      const { text, repeat } = get();
      if (kind.clean(text).length < kind.minLength) return `Не меньше ${kind.minLength} символов`;
      return text === repeat ? null : kind.mismatchText;
    }

    async function save() {
      const { code, isBusy } = get();
      if (!asked || code.length < CODE_LENGTH || isBusy) return;
      const { requestId, secret } = asked;
      set({ isBusy: true, error: null });
      try {
        await kind.save(requestId, code, secret);
      } catch (reason) {
        if (isCodeInvalidated(reason)) writePersistedState(kind.codeNote, null);
        return set({ isBusy: false, code: '', error: kind.saveError(reason) });
      }
      writePersistedState(kind.codeNote, null);
      set({ isBusy: false, step: 'saved' });
      kind.onSaved(secret);
    }

    return {
      step: 'entry',
      text: '',
      repeat: '',
      code: '',
      email: null,
      isRemoval: false,
      isBusy: false,
      error: null,

      type: (texts) => set(texts),

      async requestCode(wish) {
        if (get().isBusy) return;
        const error = wish === 'save' ? findFault() : null;
        if (error) return set({ error });
        const secret = wish === 'save' ? kind.clean(get().text) : null;
        set({ isBusy: true, error: null });
        try {
          const { requestId, email } = await askForCode(kind);
          asked = { requestId, secret };
          set({ isBusy: false, step: 'code', email: email ?? null, isRemoval: secret === null });
        } catch (reason) {
          set({ isBusy: false, error: kind.requestError(reason) });
        }
      },

      async typeCode(text) {
        if (get().isBusy) return;
        set({ code: extractCode(text) });
        await save();
      },

      back: () => get().isBusy || set({ step: 'entry', error: null }),
    };
  });
}
