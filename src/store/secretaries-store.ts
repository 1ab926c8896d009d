import { getSecretaries, saveSecretaries } from '@/api/secretaries-api';
import { createAccountStore } from '@/core/account-store';
import { serverNow } from '@/core/clock';
import { createAccountCheck, createAccountGuard } from '@/core/current-account';
import { sealRecentHistoryToBot } from '@/messaging/assistant-history';
import { effectiveSecretary, isOfScope, ruleOf, type SecretaryScope } from '@/model/secretaries';
import type { SecretariesSettings } from '@/model/types/bots';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { useConversationListStore } from './conversation-list-store';

const log = createDevLogger('secretaries');

/** Chats that have been silent for longer need no reply. */
const RECENT_MS = 7 * 24 * 60 * 60 * 1000;

type Choice = Pick<SecretariesSettings, 'paused' | 'rules'>;

interface SecretariesState extends SecretariesSettings {
  loaded: boolean;
  load(): Promise<void>;
  /** Undefined: the scope has no rule of its own. Null: no bot replies there. */
  setRule(scope: SecretaryScope, botUserId: string | null | undefined): Promise<void>;
  setPaused(paused: boolean): Promise<void>;
}

/** The bots that reply on the user's behalf. */
export const useSecretariesStore = createAccountStore<SecretariesState>((set) => {
  const inTurn = createKeyedQueue();
  /** Pending changes, displayed immediately on top of the server's settings. */
  let changes: ((choice: Choice) => Choice)[] = [];
  let told: SecretariesSettings = { paused: false, rules: [], botUserIds: [] };

  const show = () => set({ ...told, ...changes.reduce<Choice>((choice, change) => change(choice), told) });

  /**
   * The server only stores complete lists. Each change is applied to the list that it has just returned, so
   * that no rule from another device is lost.
   */
  async function save(change: (choice: Choice) => Choice) {
    // The change may wait for others while another user signs in.
    const guard = createAccountGuard();
    changes = [...changes, change];
    show();
    try {
      await inTurn('rules', async () => {
        guard();
        const before = await getSecretaries();
        guard();
        told = await saveSecretaries(change(before));
        guard();
        set({ loaded: true });
        void openHistoryToNewOnes(before, told);
      });
    } finally {
      changes = changes.filter((other) => other !== change);
      show();
    }
  }

  return {
    loaded: false,
    ...told,

    load: () =>
      inTurn('rules', async () => {
        told = await getSecretaries();
        set({ loaded: true });
        show();
      }),
    setRule: (scope, botUserId) =>
      save(({ paused, rules }) => {
        const others = rules.filter((rule) => !isOfScope(rule, scope));
        const isRule = botUserId || (botUserId === null && scope.kind !== 'default');
        return { paused, rules: isRule ? [...others, ruleOf(scope, botUserId)] : others };
      }),
    setPaused: (paused) => save(({ rules }) => ({ rules, paused })),
  };
});

/** Gives a bot that starts to reply in a chat access to its last days. */
async function openHistoryToNewOnes(before: Choice, after: Choice) {
  const isStillHere = createAccountCheck();
  const since = serverNow() - RECENT_MS;
  for (const chat of useConversationListStore.getState().conversations) {
    if (chat.type === 'system' || !chat.lastMessageAt || Date.parse(chat.lastMessageAt) < since) continue;
    const answering = ({ paused, rules }: Choice) =>
      paused ? null : effectiveSecretary(rules, chat)?.botUserId;
    const botUserId = answering(after);
    if (!botUserId || botUserId === answering(before)) continue;
    if (!isStillHere()) return;
    await sealRecentHistoryToBot(chat.conversationId, botUserId).catch((error) =>
      log('encrypting the history for the assistant failed (non-fatal)', {
        conversationId: chat.conversationId,
        error: String(error),
      }),
    );
  }
}
