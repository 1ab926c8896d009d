import { LINK, linkLength } from '@/model/links';
import { MENTION_PATTERN } from '@/model/mentions';
import { PROFILE_HOSTS } from '@/model/profile-links';
import { settings } from '@/settings';

/** A part of unformatted text. Every kind except `text` is tappable. */
export type TextToken =
  | { kind: 'text'; text: string }
  | { kind: 'email'; text: string }
  /** `name` is without "@", in lower case. */
  | { kind: 'mention'; text: string; name: string }
  | { kind: 'link'; text: string; url: string }
  /** `number` can be dialled. */
  | { kind: 'phone'; text: string; number: string }
  | { kind: 'hashtag'; text: string }
  /** A bot command. */
  | { kind: 'command'; text: string }
  /** An access token, copied by a tap. */
  | { kind: 'token'; text: string };

// Matched only at the start of a word: otherwise a long word without "@" would take seconds.
const EMAIL = '(?<![A-Za-z0-9._%+-])[A-Za-z0-9._%+-]+@[A-Za-z0-9-]+(?:\\.[A-Za-z0-9-]+)*\\.[A-Za-z]{2,}';
const PHONE = '\\+?\\d(?:[\\s\\-()]*\\d){6,}';
// Not the beginning of a path or a file name.
const COMMAND =
  '(?<!\\S)\\/[A-Za-z][A-Za-z0-9_]{0,31}(?:@[A-Za-z0-9_]{3,32})?(?![A-Za-z0-9_\\-/]|\\.[A-Za-z0-9_])';
const HASHTAG = '#[0-9A-Za-z_\\u0400-\\u04FF]+';
const escapeRegExp = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
const TOKEN = `\\b(?:${settings.accessTokenPrefixes.map(escapeRegExp).join('|')})[A-Za-z0-9_-]{20,}`;
// The first match wins: a number before "@" and a domain is an email address, not a phone number.
const TOKENS = new RegExp(
  `(${EMAIL})|(${MENTION_PATTERN})|(${LINK})|(${PHONE})|(${COMMAND})|(${TOKEN})|(${HASHTAG})`,
  'g',
);

const WORD_CHARACTER = /[0-9A-Za-z_\u0400-\u04FF&]/;
const DATE = /\d{4}-\d{2}-\d{2}/;

/** Splits a text into tappable and plain parts; a text without any tappable part is returned in one piece. */
export function splitTextTokens(text: string): TextToken[] {
  const tokens: TextToken[] = [];
  let plain = '';
  let end = 0;
  const add = (token: TextToken) => {
    if (plain) tokens.push({ kind: 'text', text: plain });
    plain = '';
    tokens.push(token);
  };
  for (const match of text.matchAll(TOKENS)) {
    const [fullMatch, email, mention, name, link, phone, command, token] = match;
    plain += text.slice(end, match.index);
    end = match.index + fullMatch.length;
    const isInsideWord = WORD_CHARACTER.test(text.charAt(match.index - 1));

    if (email) {
      add({ kind: 'email', text: email });
    } else if (mention) {
      if (isInsideWord) plain += fullMatch;
      else add({ kind: 'mention', text: mention, name: name!.toLowerCase() });
    } else if (link) {
      const url = link.slice(0, linkLength(link));
      add({ kind: 'link', text: url, url: normalizeUrl(url) });
      plain = link.slice(url.length);
    } else if (phone) {
      if (isPhoneLike(phone)) add({ kind: 'phone', text: phone, number: dialableNumber(phone) });
      else plain += fullMatch;
    } else if (command) {
      add({ kind: 'command', text: command });
    } else if (token) {
      add({ kind: 'token', text: token });
    } else if (isInsideWord || /^#\d+$/.test(fullMatch)) {
      plain += fullMatch;
    } else {
      add({ kind: 'hashtag', text: fullMatch });
    }
  }
  plain += text.slice(end);
  if (plain || tokens.length === 0) tokens.push({ kind: 'text', text: plain });
  return tokens;
}

export function normalizeUrl(link: string): string {
  return /^https?:\/\//i.test(link) ? link : `https://${link}`;
}

/** "10 000 000" */
const AMOUNT = /^\d{1,3}(?:\s\d{3})+$/;
const MAX_PHONE_DIGITS = 15;

/** Rejects dates, amounts, account numbers and unbalanced brackets. */
export function isPhoneLike(text: string): boolean {
  if (DATE.test(text) || AMOUNT.test(text) || text.replace(/\D/g, '').length > MAX_PHONE_DIGITS) return false;
  let openBrackets = 0;
  for (const character of text) {
    if (character === '(') openBrackets += 1;
    if (character === ')') openBrackets -= 1;
    if (openBrackets < 0) return false;
  }
  return openBrackets === 0;
}

export function dialableNumber(text: string): string {
  return (text.trim().startsWith('+') ? '+' : '') + text.replace(/\D/g, '');
}

const PROFILE_LINK = new RegExp(`^https?://(?:www\\.)?(?:${PROFILE_HOSTS})/@([A-Za-z0-9._-]+)/?$`, 'i');

/** Returns the username in a link to a profile; null for any other link. */
export function getProfileLinkUsername(url: string): string | null {
  return PROFILE_LINK.exec(url)?.[1] ?? null;
}
