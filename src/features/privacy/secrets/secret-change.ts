import { createStore } from 'zustand/vanilla';
import { getEmailCooldownSeconds } from '@/features/auth/account-errors';
import { readPersistedState, writePersistedState } from '@/features/auth/use-persisted-state';
import { CODE_LENGTH, extractCode } from '@/model/account-rules';
import type { EmailCodeRequest } from '@/model/types/spaces';
import { isCodeInvalidated } from './secret-errors';

/** How a secret is validated, and how it is saved on the server. */
export interface SecretKind {
  /** Key under which the requested code is remembered. */
  codeRequestKey: string;
  minLength: number;
  /** Returns the secret to validate and save, for example without the spaces around it. */
  normalize(text: string): string;
  mismatchText: string;
  requestCode(): Promise<EmailCodeRequest>;
  getRequestErrorMessage(reason: unknown): string;
  /** Null removes the secret. */
  save(requestId: string, code: string, secret: string | null): Promise<void>;
  getSaveErrorMessage(reason: unknown): string;
  /** Also called if the sheet was closed in the meantime. */
  onSaved(secret: string | null): void;
}

interface SecretChange {
  step: 'entry' | 'code' | 'saved';
  text: string;
  repeatedText: string;
  code: string;
  /** Address to which the code was sent. */
  email: string | null;
  /** The code confirms the removal of the secret. */
  isRemoval: boolean;
  isBusy: boolean;
  error: string | null;
  setTexts(texts: { text?: string; repeatedText?: string }): void;
  requestCode(action: 'save' | 'remove'): Promise<void>;
  /** Submits the code once it has six digits. */
  typeCode(text: string): Promise<void>;
  back(): void;
}

/** Reuses the last code, even after a reload, if the server refuses to send another one so soon. */
async function requestOrReuseCode({ codeRequestKey, requestCode }: SecretKind): Promise<EmailCodeRequest> {
  try {
    const request = await requestCode();
    writePersistedState(codeRequestKey, request);
    return request;
  } catch (reason) {
    const storedRequest = getEmailCooldownSeconds(reason)
      ? readPersistedState<EmailCodeRequest>(codeRequestKey)
      : null;
    if (!storedRequest) throw reason;
    return storedRequest;
  }
}

/**
 * Creates the state for one opening of a sheet that changes a secret: the user types it, then confirms it
 * with a code sent by email. The code stays bound to the secret it was requested for, whatever is typed
 * later.
 */
export function createSecretChange(kind: SecretKind) {
  let pendingRequest: { requestId: string; secret: string | null } | null = null;

  return createStore<SecretChange>((set, get) => {
    function validate(): string | null {
      const { text, repeatedText } = get();
      if (kind.normalize(text).length < kind.minLength) return `Не меньше ${kind.minLength} символов`;
      return text === repeatedText ? null : kind.mismatchText;
    }

    async function save() {
      const { code, isBusy } = get();
      if (!pendingRequest || code.length < CODE_LENGTH || isBusy) return;
      const { requestId, secret } = pendingRequest;
      set({ isBusy: true, error: null });
      try {
        await kind.save(requestId, code, secret);
      } catch (reason) {
        if (isCodeInvalidated(reason)) writePersistedState(kind.codeRequestKey, null);
        return set({ isBusy: false, code: '', error: kind.getSaveErrorMessage(reason) });
      }
      writePersistedState(kind.codeRequestKey, null);
      set({ isBusy: false, step: 'saved' });
      kind.onSaved(secret);
    }

    return {
      step: 'entry',
      text: '',
      repeatedText: '',
      code: '',
      email: null,
      isRemoval: false,
      isBusy: false,
      error: null,

      setTexts: (texts) => set(texts),

      async requestCode(action) {
        if (get().isBusy) return;
        const error = action === 'save' ? validate() : null;
        if (error) return set({ error });
        const secret = action === 'save' ? kind.normalize(get().text) : null;
        set({ isBusy: true, error: null });
        try {
          const { requestId, email } = await requestOrReuseCode(kind);
          pendingRequest = { requestId, secret };
          set({ isBusy: false, step: 'code', email: email ?? null, isRemoval: secret === null });
        } catch (reason) {
          set({ isBusy: false, error: kind.getRequestErrorMessage(reason) });
        }
      },

      async typeCode(text) {
        if (get().isBusy) return;
        set({ code: extractCode(text) });
        await save();
      },

      back() {
        if (!get().isBusy) set({ step: 'entry', error: null });
      },
    };
  });
}
