import { useEffect } from 'react';
import { getBotInfo } from '@/api/bot-platform-api';
import { createAccountStore } from '@/core/account-store';
import { createAccountCheck } from '@/core/current-account';
import { asObject } from '@/model/contents/values';
import { parseBotInfo } from '@/model/parsers/bots';
import type { BotInfo } from '@/model/types/bots';
import { getSavedBotCards, saveBotCards } from '@/storage/ui-state';
import { isOver } from '@/tools/is-over';

const CACHE_TTL_MS = 5 * 60_000;
const SAVE_DELAY_MS = 1000;

interface BotCard {
  info: BotInfo;
  /** In milliseconds since the epoch; 0 for a card from an earlier run, displayed until a new one loads. */
  fetchedAt: number;
}

interface BotState {
  /** By `botCardKey`. */
  byKey: Readonly<Record<string, BotCard>>;
  /** Never rejects. `force` also reloads a card that is still fresh. */
  load(botUserId: string, chatId?: string, force?: boolean): Promise<void>;
}

/** A bot's card may depend on the chat. */
export const botCardKey = (botUserId: string, chatId?: string) =>
  chatId ? `${botUserId}:${chatId}` : botUserId;

export const useBotStore = createAccountStore<BotState>(
  (set, get) => {
    const loadingKeys = new Set<string>();
    let saveTimer: ReturnType<typeof setTimeout> | undefined;

    function saveDebounced() {
      clearTimeout(saveTimer);
      const isSameAccount = createAccountCheck();
      saveTimer = setTimeout(() => {
        if (!isSameAccount()) return;
        const infos = Object.entries(get().byKey).map(([key, { info }]) => [key, info]);
        saveBotCards(JSON.stringify(Object.fromEntries(infos))).catch(() => {}); // they can be fetched again
      }, SAVE_DELAY_MS);
    }

    return {
      byKey: {},

      async load(botUserId, chatId, force = false) {
        const key = botCardKey(botUserId, chatId);
        const isFresh = !isOver(get().byKey[key]?.fetchedAt ?? 0, CACHE_TTL_MS);
        if (loadingKeys.has(key) || (isFresh && !force)) return;
        loadingKeys.add(key);
        try {
          const info = await getBotInfo(botUserId, chatId);
          set(({ byKey }) => ({ byKey: { ...byKey, [key]: { info, fetchedAt: Date.now() } } }));
          saveDebounced();
        } catch {
          // The previous card stays, and the next caller tries again.
        }
        loadingKeys.delete(key);
      },
    };
  },
  {
    async load({ setState }) {
      const saved = asObject(JSON.parse((await getSavedBotCards()) ?? '{}')) ?? {};
      const cards = Object.entries(saved).flatMap(([key, value]) => {
        const info = parseBotInfo(value);
        return info ? [[key, { info, fetchedAt: 0 }] as const] : [];
      });
      // Cards fetched in the meantime are newer.
      setState(({ byKey }) => ({ byKey: { ...Object.fromEntries(cards), ...byKey } }));
    },
  },
);

/** Null until the card is loaded, and while not `enabled`. */
export function useBotInfo(
  botUserId: string | null | undefined,
  enabled: boolean,
  chatId?: string,
): BotInfo | null {
  useEffect(() => {
    // The settings of a chat with a bot are reloaded each time it opens.
    if (botUserId && enabled) void useBotStore.getState().load(botUserId, chatId, Boolean(chatId));
  }, [botUserId, enabled, chatId]);
  return useBotStore(({ byKey }) =>
    botUserId && enabled ? (byKey[botCardKey(botUserId, chatId)]?.info ?? null) : null,
  );
}

/** Returns the bots that are already loaded, in the order of the IDs. */
export function useBotInfos(botUserIds: readonly string[]): BotInfo[] {
  const ids = botUserIds.join();
  useEffect(() => {
    for (const id of ids ? ids.split(',') : []) void useBotStore.getState().load(id);
  }, [ids]);
  const byKey = useBotStore((state) => state.byKey);
  return botUserIds.flatMap((id) => byKey[id]?.info ?? []);
}
