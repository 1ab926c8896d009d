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
 * `push-open` once the user is signed in.
 */
export function redirectSystemPath({ path, initial }: { path: string; initial: boolean }): string {
  useMiniAppStore.getState().minimize(); // it covers every screen
  try {
    return rewrite(path, initial) ?? path;
  } catch {
    return path; // malformed percent-encoding: the router shows its not-found page
  }
}

function rewrite(path: string, initial: boolean): string | null {
  const queryIndex = path.indexOf('?');
  const base = queryIndex < 0 ? path : path.slice(0, queryIndex);
  const query = new URLSearchParams(queryIndex < 0 ? '' : path.slice(queryIndex + 1));

  const chat = CHAT_LINK.exec(base)?.[1];
  if (chat && !RESERVED_CHAT_WORDS.has(chat.toLowerCase())) {
    return openChatLink(decodeURIComponent(chat), query.get('messageId'), initial);
  }

  if (SHARE_LINK.test(base)) return initial ? '/' : '';

  const token = query.get('token');
  const tokenLink = token && TOKEN_LINKS.find(([word]) => base.toLowerCase().includes(word));
  if (tokenLink) return `${tokenLink[1]}?token=${encodeURIComponent(token)}`;

  const pack = STICKER_PACK_LINK.exec(base)?.[1];
  if (pack) return `/stickers/pack/${pack.toLowerCase()}`;

  const bot = MINI_APP_LINK.exec(base)?.[1];
  if (bot) return `/miniapp/${encodeURIComponent(validateId(decodeURIComponent(bot)))}`;

  const lastSegment = base.toLowerCase().split('/').filter(Boolean).at(-1) ?? '';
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
  const startQuery =
    startApp === null || startApp === undefined ? '' : `?startapp=${encodeURIComponent(startApp)}`;
  return `/profile/u/${encodeURIComponent(name)}${startQuery}`;
}
