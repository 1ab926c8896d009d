import { useMiniAppStore } from '@/store/mini-app-store';
import { dispatchPushOpen, type PushOpenTarget, stashPushOpen } from './push-open';

/** Fixed routes under /chats/ that are not conversation ids. */
const RESERVED_CHAT_WORDS = new Set(['archived', 'new-group', 'scheduled', 'secret']);

const CHAT_LINK = /^kestrup:\/\/chats\/([^/?#]+)\/?$/i;
/** Only brings the app to the foreground; the shared content arrives separately. */
const SHARE_LINK = /^kestrup:\/\/expo-sharing\b/i;
const STICKER_PACK_LINK = /(?:^|\/)getstickers\/([0-9a-f-]{36})\/?$/i;
const MINI_APP_LINK = /(?:^|\/)miniapp\/([^/?#]+)/i;
const HANDLE = /^@([A-Za-z0-9._-]+)$/;

/** Links with a token, identified by a word in the URL. */
const TOKEN_LINKS = [
  ['verify', '/onboarding/verify'],
  ['group-invite', '/group-invite'],
  ['space-invite', '/space-invite'],
] as const;

/**
 * Converts an external URL into a path of the app. Chat links bypass the router: the chat opens through
 * `push-open` once the user is signed in. An empty path keeps the current screen, so it is never returned for
 * the `initial` link that started the app.
 */
export function redirectSystemPath({ path, initial }: { path: string; initial: boolean }): string {
  useMiniAppStore.getState().minimize(); // it covers every screen
  try {
    return findAppPath(path, initial) ?? path;
  } catch {
    return path; // malformed percent-encoding: the router shows its not-found page
  }
}

/** Returns null for a link that the router handles as it is. */
function findAppPath(path: string, initial: boolean): string | null {
  const queryIndex = path.indexOf('?');
  const address = queryIndex < 0 ? path : path.slice(0, queryIndex);
  const query = new URLSearchParams(queryIndex < 0 ? '' : path.slice(queryIndex + 1));

  const conversationId = CHAT_LINK.exec(address)?.[1];
  if (conversationId && !RESERVED_CHAT_WORDS.has(conversationId.toLowerCase())) {
    return openChatLink(decodeURIComponent(conversationId), query.get('messageId'), initial);
  }

  if (SHARE_LINK.test(address)) return initial ? '/' : '';

  const token = query.get('token');
  const tokenLink = token && TOKEN_LINKS.find(([word]) => address.toLowerCase().includes(word));
  if (tokenLink) return `${tokenLink[1]}?token=${encodeURIComponent(token)}`;

  const packId = STICKER_PACK_LINK.exec(address)?.[1];
  if (packId) return `/stickers/pack/${packId.toLowerCase()}`;

  const botId = MINI_APP_LINK.exec(address)?.[1];
  if (botId) return `/miniapp/${encodeURIComponent(validateId(decodeURIComponent(botId)))}`;

  const lastSegment = address.toLowerCase().split('/').filter(Boolean).at(-1) ?? '';
  return getProfilePath(decodeURIComponent(lastSegment), query.get('startapp'));
}

function openChatLink(conversationId: string, messageId: string | null, initial: boolean): string {
  const target: PushOpenTarget = { conversationId: validateId(conversationId) };
  if (messageId) target.messageId = validateId(messageId);
  if (initial) {
    stashPushOpen(target);
    return '/';
  }
  dispatchPushOpen(target);
  return '';
}

/** Ids from links become part of request paths, so each must be exactly one path segment. */
function validateId(id: string): string {
  if (/[/\\?#]/.test(id) || id === '.' || id === '..') throw new Error('not an id');
  return id;
}

/** Returns the profile route of "@name", or null if the text is not a handle. */
export function getProfilePath(handle: string, startApp: string | null | undefined): string | null {
  const name = HANDLE.exec(handle)?.[1];
  if (!name || name === '.' || name === '..') return null;
  const startQuery = typeof startApp === 'string' ? `?startapp=${encodeURIComponent(startApp)}` : '';
  return `/profile/u/${encodeURIComponent(name)}${startQuery}`;
}
