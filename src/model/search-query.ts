import { PROFILE_HOSTS } from './profile-links';

const PROFILE_LINK = new RegExp(
  `^(?:https?://)?(?:www\\.)?(?:${PROFILE_HOSTS})/@([a-z0-9._-]+)/?(?:[?#].*)?$`,
  'i',
);

/** Returns the query for typed or pasted text. A profile link stands for its username. */
export function normalizeSearchQuery(text: string): string {
  const trimmed = text.trim();
  return PROFILE_LINK.exec(trimmed)?.[1] ?? trimmed.replace(/^@+/, '').trim();
}

const HANDLE = /^@([a-z0-9._-]{3,})$/i;

/** Returns the username if the text names exactly one. */
export function extractHandle(text: string): string | null {
  const trimmed = text.trim();
  return (PROFILE_LINK.exec(trimmed) ?? HANDLE.exec(trimmed))?.[1] ?? null;
}
