import { foldForSearch } from './graphemes';
import type { PersonRecord } from './types/people';

/* How people are displayed throughout the app. Imports no stores, because they and the session use it too. */

const AVATAR_COLORS = ['#FF6B6B', '#4ECDC4', '#FFB84C', '#9B59B6', '#2ECC71', '#3C9FFE'];

// Names and avatars

export function getDisplayName(person: PersonRecord): string {
  return person.displayName?.trim() || person.username?.trim() || person.email?.trim() || '';
}

/** Prefers the user's own name for the person, if there is one. */
export function resolveContactName(person: PersonRecord, alias?: string | null): string {
  return alias || getDisplayName(person);
}

/** Returns the name, followed by the username if that adds information. */
export function formatContactLabel(person: PersonRecord, alias?: string | null): string {
  const name = resolveContactName(person, alias);
  const handle = person.username?.trim();
  return handle && handle.toLowerCase() !== name.toLowerCase() ? `${name} (@${handle})` : name;
}

/** Returns the line below a name: the username if there is one, then other details. */
export const personSubtitle = ({ username }: Omit<PersonRecord, 'id'>, details?: string | null) =>
  [username && `@${username}`, details].filter(Boolean).join(' · ');

/** Returns what follows the "@" when the person is mentioned. */
export function getMentionToken(person: Omit<PersonRecord, 'id'>): string {
  return person.username?.trim() || beforeAt(person.email ?? '');
}

function beforeAt(text: string): string {
  return text.split('@', 1)[0]!;
}

export function getProfileInitials(person: Omit<PersonRecord, 'id'>): string {
  const source = beforeAt(person.displayName?.trim() || person.email || '');
  const pieces = source.split(/[\s._-]+/).filter(Boolean);
  // Splits by code points, since half an emoji is not an initial.
  const initials =
    pieces.length >= 2 ? pieces.slice(0, 2).map((piece) => [...piece][0]) : [...source].slice(0, 2);
  return initials.join('').toUpperCase();
}

let findDevicePhoto: (userId: string) => string | null = () => null;

/** Called by the store of phone book photos when it loads. */
export function setDevicePhotoLookup(lookup: (userId: string) => string | null) {
  findDevicePhoto = lookup;
}

/** Returns the photo of the phone book entry that was matched to the person. */
export function getDeviceContactPhoto(userId: string | null | undefined): string | null {
  return userId ? findDevicePhoto(userId) : null;
}

export function resolveAvatarUri(person: PersonRecord, override?: string | null): string | null {
  return override ?? person.avatar ?? person.avatarUrl ?? getDeviceContactPhoto(person.id);
}

/** Returns the colour behind the initials, which is the same for an id on every device. */
export function getAvatarColor(id: string): string {
  let hash = 0;
  for (let index = 0; index < id.length; index += 1) hash = (hash * 31 + id.charCodeAt(index)) | 0;
  return AVATAR_COLORS[Math.abs(hash) % AVATAR_COLORS.length]!;
}

// Search

/** Both arguments must be normalized with `foldForSearch`. */
export function matchesNameWordPrefix(name: string, query: string): boolean {
  return name.startsWith(query) || name.split(/[\s._@-]+/).some((word) => word.startsWith(query));
}

/** Returns 0 for a match in the alias, 1 in the name, 2 in the username, and null for none. */
export function rankPersonMatch(
  query: string,
  person: PersonRecord,
  alias?: string | null,
  matches: (name: string, query: string) => boolean = matchesNameWordPrefix,
): number | null {
  const foldedQuery = foldForSearch(query);
  if (alias && matches(foldForSearch(alias), foldedQuery)) return 0;
  if (matches(foldForSearch(getDisplayName(person)), foldedQuery)) return 1;
  if (matches(foldForSearch(getMentionToken(person)), foldedQuery)) return 2;
  return null;
}

// Readiness

const READINESS_TEXTS = new Map([
  ['READY', ''],
  [
    'NO_DEVICE',
    'Ещё не завершил(а) настройку защищённой переписки на своём устройстве — переписка станет доступна, как только это произойдёт',
  ],
  ['NO_PREKEYS', 'Временно недоступен(на) для новой переписки'],
  ['DELETED', 'Аккаунт удалён'],
]);

/** Returns why a person cannot receive messages yet, or undefined for a reason this version does not know. */
export function getReadinessText(reason: string): string | undefined {
  return READINESS_TEXTS.get(reason);
}
