import { createAccountStore, perAccountAndMode } from '@/core/account-store';
import { rejectIfAccountChanged } from '@/core/current-account';
import { appVersion } from '@/platform/device-info';
import { openUrl } from '@/platform/links';
import { getItem, setItem } from '@/platform/secure-store';
import { storeUpdate } from '@/platform/store-update';
import { AUTH, apiClient } from '@/session/api-client';
import { isInCall } from '@/store/call-store';
import { createDevLogger } from '@/tools/dev-logger';
import { useAppUpdateStore } from './app-update-store';
import { APP_STORES, type AppStore, getAppStore } from './install-source';
import {
  addActiveDay,
  createReviewState,
  parseReviewState,
  type ReviewPromptState,
  shouldPromptReview,
} from './review-rules';

const log = createDevLogger('app-review');

const STORAGE_KEY = 'kestrup_review_prompt_v1';
const DELAY_MS = 6000;

interface AppReviewState {
  visible: boolean;
  store: AppStore | null;
  sent: boolean;
  sending: boolean;
  errorMessage: string | null;
  /** Asks for a rating when it is due. Never rejects. */
  maybePrompt(): Promise<void>;
  submit(rating: number, comment: string): Promise<void>;
  openStoreReview(): Promise<void>;
  dismiss(): void;
}

async function readRecord(): Promise<ReviewPromptState> {
  const text = await getItem(STORAGE_KEY).catch(() => null);
  return parseReviewState(text, Date.now()) ?? createReviewState(Date.now());
}

const writeRecord = (record: ReviewPromptState) =>
  setItem(STORAGE_KEY, JSON.stringify(record)).catch(() => {});

const getPromptState = perAccountAndMode(
  () => ({ timer: undefined as ReturnType<typeof setTimeout> | undefined }),
  ({ timer }) => clearTimeout(timer),
);

export const useAppReviewStore = createAccountStore<AppReviewState>((set, get) => ({
  visible: false,
  store: null,
  sent: false,
  sending: false,
  errorMessage: null,

  async maybePrompt() {
    const store = getAppStore();
    if (!store) return;
    const record = addActiveDay(await readRecord(), Date.now());
    await writeRecord(record);
    if (!shouldPromptReview(record, Date.now())) return;
    try {
      const status = apiClient.get<{ submitted: boolean }>('/app-feedback/status', AUTH);
      const { submitted } = await rejectIfAccountChanged(status);
      if (submitted) return await writeRecord({ ...record, submitted });
    } catch (error) {
      log('fetching the status failed', { error: String(error) }); // retried at the next start
      return;
    }
    clearTimeout(getPromptState().timer);
    getPromptState().timer = setTimeout(() => {
      if (useAppUpdateStore.getState().availableVersion || isInCall()) return;
      void writeRecord({ ...record, lastPromptAt: Date.now() });
      set({ visible: true, store, sent: false, sending: false, errorMessage: null });
    }, DELAY_MS);
  },

  async submit(rating, comment) {
    const { sending, store } = get();
    if (sending || rating < 1) return;
    set({ sending: true, errorMessage: null });
    const feedback = {
      rating,
      text: comment.trim() || undefined,
      store: store ?? undefined,
      platform: 'android',
      appVersion: appVersion || undefined,
    };
    try {
      await apiClient.post('/app-feedback', feedback, AUTH);
    } catch (error) {
      log('submit failed', { error: String(error) });
      const errorMessage = 'Не удалось отправить. Проверьте соединение и попробуйте ещё раз.';
      set({ sending: false, errorMessage });
      return;
    }
    await writeRecord({ ...(await readRecord()), submitted: true });
    set({ sending: false, sent: true });
  },

  async openStoreReview() {
    const { store } = get();
    set({ visible: false });
    if (!store) return;
    const request =
      store === 'play' ? storeUpdate?.requestPlayReview?.() : storeUpdate?.requestRuStoreReview?.();
    const wasShown = await request?.catch((error) => {
      log('store review failed', { error: String(error) });
      return false;
    });
    if (!wasShown) await openUrl(APP_STORES[store].page).catch(() => {}); // there is no other fallback
  },

  dismiss: () => set({ visible: false }),
}));
