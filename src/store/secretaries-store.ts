import { getSecretaries, saveSecretaries } from '@/api/secretaries-api';
import { createAccountStore } from '@/core/account-store';
import { serverNow } from '@/core/clock';
import { createAccountCheck, createAccountGuard } from '@/core/current-account';
import { sealRecentHistoryToBot } from '@/messaging/assistant-history';
import { createRule, effectiveSecretary, matchesScope, type SecretaryScope } from '@/model/secretaries';
import type { SecretariesSettings } from '@/model/types/bots';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { useConversationListStore } from './conversation-list-store';

const log = createDevLogger('secretaries');

/** Chats that have been silent for longer need no reply. */
const RECENT_MS = 7 * 24 * 60 * 60 * 1000;

type Settings = Pick<SecretariesSettings, 'paused' | 'rules'>;

interface SecretariesState extends SecretariesSettings {
  loaded: boolean;
  load(): Promise<void>;
  /** Undefined: the scope has no rule of its own. Null: no bot replies there. */
  setRule(scope: SecretaryScope, botUserId: string | null | undefined): Promise<void>;
  setPaused(paused: boolean): Promise<void>;
}

/** The bots that reply on the user's behalf. */
export const useSecretariesStore = createAccountStore<SecretariesState>((set) => {
  const withLock = createKeyedQueue();
  /** Pending changes, displayed immediately on top of the server's settings. */
  let changes: ((current: Settings) => Settings)[] = [];
  let serverSettings: SecretariesSettings = { paused: false, rules: [], botUserIds: [] };

  function show() {
    let settings: Settings = serverSettings;
    for (const change of changes) settings = change(settings);
    set({ ...serverSettings, ...settings });
  }

  /**
   * The server only stores complete lists. Each change is applied to the list that it has just returned, so
   * that no rule from another device is lost.
   */
  async function save(change: (current: Settings) => Settings) {
    // The change may wait for others while another user signs in.
    const checkAccount = createAccountGuard();
    changes = [...changes, change];
    show();
    try {
      await withLock('rules', async () => {
        checkAccount();
        const before = await getSecretaries();
        checkAccount();
        serverSettings = await saveSecretaries(change(before));
        checkAccount();
        set({ loaded: true });
        void shareHistoryWithNewBots(before, serverSettings);
      });
    } finally {
      changes = changes.filter((other) => other !== change);
      show();
    }
  }

  return {
    loaded: false,
    ...serverSettings,

    load: () =>
      withLock('rules', async () => {
        serverSettings = await getSecretaries();
        set({ loaded: true });
        show();
      }),
    setRule: (scope, botUserId) =>
      save(({ paused, rules }) => {
        const others = rules.filter((rule) => !matchesScope(rule, scope));
        // Without a default rule, no bot replies either.
        const needsRule = botUserId || (botUserId === null && scope.kind !== 'default');
        return { paused, rules: needsRule ? [...others, createRule(scope, botUserId)] : others };
      }),
    setPaused: (paused) => save(({ rules }) => ({ rules, paused })),
  };
});

/** Gives each bot that starts to reply in a chat access to the last days of that chat. */
async function shareHistoryWithNewBots(before: Settings, after: Settings) {
  const isSameAccount = createAccountCheck();
  const since = serverNow() - RECENT_MS;
  for (const chat of useConversationListStore.getState().conversations) {
    if (chat.type === 'system' || !chat.lastMessageAt || Date.parse(chat.lastMessageAt) < since) continue;
    const findSecretary = ({ paused, rules }: Settings) =>
      paused ? null : effectiveSecretary(rules, chat)?.botUserId;
    const botUserId = findSecretary(after);
    if (!botUserId || botUserId === findSecretary(before)) continue;
    if (!isSameAccount()) return;
    await sealRecentHistoryToBot(chat.conversationId, botUserId).catch((error) =>
      log('encrypting the history for the assistant failed (non-fatal)', {
        conversationId: chat.conversationId,
        error: String(error),
      }),
    );
  }
}
