import { useEffect, useState, useSyncExternalStore } from 'react';
import { getBotInfo, queryInlineBot, reportInlineChosen } from '@/api/bot-platform-api';
import { getPublicProfileByUsername } from '@/api/users-api';
import { perAccountAndMode } from '@/core/account-store';
import type { InlineResult } from '@/model/types/bots';
import { isRetriableRequestFailure } from '@/session/api-client';
import { isOver } from '@/tools/is-over';
import { type ChatView, useChatState } from '../../chat-view';
import { claimReply, sendOrShowError } from '../../sends/send-content';
import type { ComposerDocument } from '../composer-document';

const DEBOUNCE_MS = 400;
const CACHE_TTL_MS = 5 * 60_000;
const MAX_CACHED_BOTS = 200;

interface InlineBot {
  botUserId: string;
  username: string;
  /** Describes what to type after the bot's name. */
  placeholder: string;
}

interface InlineBotState {
  bot: InlineBot | null;
  query: string;
  queryId: string;
  results: InlineResult[];
  loading: boolean;
}

const NO_BOT: InlineBotState = { bot: null, query: '', queryId: '', results: [], loading: false };

/** By lower-case username; null if no inline bot has that name. */
const getBotCache = perAccountAndMode(() => new Map<string, { fetchedAt: number; bot: InlineBot | null }>());

async function findInlineBot(username: string): Promise<InlineBot | null> {
  const cache = getBotCache();
  const key = username.toLowerCase();
  const cached = cache.get(key);
  if (cached && !isOver(cached.fetchedAt, CACHE_TTL_MS)) return cached.bot;
  let bot: InlineBot | null = null;
  try {
    bot = await fetchInlineBot(username);
  } catch (error) {
    if (isRetriableRequestFailure(error)) return null; // the next keystroke retries
  }
  if (cache.size >= MAX_CACHED_BOTS) cache.clear();
  cache.set(key, { fetchedAt: Date.now(), bot });
  return bot;
}

async function fetchInlineBot(username: string): Promise<InlineBot | null> {
  const profile = await getPublicProfileByUsername(username);
  const inline = profile.isBot && (await getBotInfo(profile.id)).inline;
  if (!inline) return null;
  return {
    botUserId: profile.id,
    username: profile.username ?? username,
    placeholder: inline.placeholder ?? '',
  };
}

/** Parses a message that starts with a username and a space: the rest is a query for that bot. */
function parseInlineQuery(text: string): { username: string; query: string } | null {
  const [, username, query] = /^@([A-Za-z0-9_]{3,32})\s([\s\S]*)$/.exec(text) ?? [];
  return username ? { username, query: query! } : null;
}

/** Returns the bot whose name starts the message, and its results for the rest. */
export function useInlineBot(message: ComposerDocument): InlineBotState {
  const canQuery = useChatState(({ detail, editTarget }) => !editTarget && detail?.type !== 'system');
  const chatType = useChatState(({ detail }) => (detail?.type === 'direct' ? 'private' : 'group'));
  const text = useSyncExternalStore(message.subscribe, () => {
    const { doc } = message;
    return canQuery && parseInlineQuery(doc.text) ? doc.text : null;
  });
  const [state, setState] = useState(NO_BOT);

  useEffect(() => {
    const typed = parseInlineQuery(text ?? '');
    if (!typed) return setState(NO_BOT);
    const { username, query } = typed;
    let isOutdated = false;
    const runQuery = async () => {
      const bot = await findInlineBot(username);
      if (isOutdated) return;
      if (!bot) return setState(NO_BOT);
      setState((previous) => ({
        ...(previous.bot?.botUserId === bot.botUserId ? previous : NO_BOT),
        bot,
        query,
        loading: true,
      }));
      const response = await queryInlineBot({ botUserId: bot.botUserId, query, chatType }).catch(() => null);
      if (isOutdated) return;
      const { placeholder = bot.placeholder, queryId = '', results = [] } = response ?? {};
      setState({ bot: { ...bot, placeholder }, query, queryId, results, loading: false });
    };
    const timer = setTimeout(() => void runQuery(), DEBOUNCE_MS);
    return () => {
      isOutdated = true;
      clearTimeout(timer);
    };
  }, [text, chatType]);
  return text === null ? NO_BOT : state;
}

export function handleSendInline(
  view: ChatView,
  { bot, queryId, query }: InlineBotState,
  { id: resultId, text }: InlineResult,
) {
  if (!bot) return;
  const { botUserId } = bot;
  const message = { text, replyTo: claimReply(view), viaBotUserId: botUserId };
  void sendOrShowError(view, 'Не удалось отправить сообщение', message);
  if (queryId) void reportInlineChosen({ botUserId, queryId, resultId, query });
}
