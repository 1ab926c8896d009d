import { getSecretaries, saveSecretaries } from '@/api/secretaries-api';
import { createAccountStore } from '@/core/account-store';
import { serverNow } from '@/core/clock';
import { accountGuard, accountWatch } from '@/core/this-account';
import { sealRecentHistoryToBot } from '@/messaging/assistant-history';
import { effectiveSecretary, isOfScope, ruleOf, type SecretaryScope } from '@/model/secretaries';
import type { SecretariesSettings } from '@/model/types/bots';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { useConversationListStore } from './conversation-list-store';

const log = createDevLogger('secretaries');

/** Chats that have been silent for longer need no answer. */
const RECENT_MS = 7 * 24 * 60 * 60 * 1000;

type Choice = Pick<SecretariesSettings, 'paused' | 'rules'>;

interface SecretariesState extends SecretariesSettings {
  loaded: boolean;
  load(): Promise<void>;
  /** Undefined: the scope has no rule of its own. Null: nobody answers there. */
  setRule(scope: SecretaryScope, botUserId: string | null | undefined): Promise<void>;
  setPaused(paused: boolean): Promise<void>;
}

/** Which bots answer in the user's name. */
export const useSecretariesStore = createAccountStore<SecretariesState>((set) => {
  const inTurn = createKeyedQueue();
  /** Shown at once, on top of what the server has. */
  let changes: ((choice: Choice) => Choice)[] = [];
  let told: SecretariesSettings = { paused: false, rules: [], botUserIds: [] };

  const show = () => set({ ...told, ...changes.reduce<Choice>((choice, change) => change(choice), told) });

  /**
   * The server knows only whole lists: each change is made to the list that it has just told, so that no rule of
   * another device is lost.
   */
  async function save(change: (choice: Choice) => Choice) {
    // It may wait for others while somebody else signs in.
    const guard = accountGuard();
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

/** A bot that begins to answer in a chat gets to read its last days. */
async function openHistoryToNewOnes(before: Choice, after: Choice) {
  const isStillHere = accountWatch();
  const since = serverNow() - RECENT_MS;
  for (const chat of useConversationListStore.getState().conversations) {
    if (chat.type === 'system' || !chat.lastMessageAt || Date.parse(chat.lastMessageAt) < since) continue;
    const answering = ({ paused, rules }: Choice) =>
      paused ? null : effectiveSecretary(rules, chat)?.botUserId;
    const botUserId = answering(after);
    if (!botUserId || botUserId === answering(before)) continue;
    if (!isStillHere()) return;
    await sealRecentHistoryToBot(chat.conversationId, botUserId).catch((error) =>
      log('sealing history to the assistant failed (non-fatal)', {
        conversationId: chat.conversationId,
        error: String(error),
      }),
    );
  }
}
