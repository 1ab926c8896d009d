import { getActiveAccountScope, onAccountScopeChange } from '@/core/account-scope';
import { perAccount } from '@/core/account-store';
import { isDecoyMode } from '@/core/current-account';
import { parseAll } from '@/model/parsers/parser';
import { parseProfile } from '@/model/parsers/people';
import type { PublicProfile } from '@/model/types/people';
import { deleteFile, documentPath, readText, writeText } from '@/platform/files';

/*
 * Caches profiles, so that a profile screen appears immediately, and full-size avatars. Both belong to the
 * signed-in user and are removed at sign-out.
 */

const FILE_NAME = 'public-profiles.json';
const WRITE_DELAY_MS = 2000;
const MAX_PROFILES = 400;
const MAX_AVATAR_LENGTH = 80_000;
const MAX_PENDING_FULL_AVATARS = 8;

const accountCache = perAccount(
  () => ({
    /** Oldest first. */
    profiles: new Map<string, PublicProfile>(),
    hydration: null as Promise<void> | null,
    writeTimer: undefined as ReturnType<typeof setTimeout> | undefined,
    /**
     * Full-size images of newly picked avatars, by small avatar. The request that saves an avatar sends both.
     */
    pendingFullAvatars: new Map<string, string>(),
    /** Each full-size image with the small avatar it belongs to. */
    loadedFullAvatars: new Map<string, { avatar: string; avatarFull: string | null }>(),
  }),
  ({ writeTimer }) => clearTimeout(writeTimer),
);
/** Runs reads, writes and the deletion of the file one after another. */
let fileQueue: Promise<void> = Promise.resolve();

function enqueueFileTask(task: () => Promise<void>): Promise<void> {
  // Losing the cache only means that the next profile is fetched before it is displayed.
  fileQueue = fileQueue.then(task).catch(() => {});
  return fileQueue;
}

/** Loads the stored profiles once. */
export function hydrateProfileCache(): Promise<void> {
  const cache = accountCache();
  cache.hydration ??= enqueueFileTask(async () => {
    const stored: unknown = JSON.parse((await readText(documentPath(FILE_NAME))) ?? '[]');
    for (const profile of parseAll(stored, parseProfile)) {
      if (!cache.profiles.has(profile.id)) cache.profiles.set(profile.id, profile);
    }
  });
  return cache.hydration;
}

export function rememberProfile(profile: PublicProfile) {
  void hydrateProfileCache();
  const cache = accountCache();
  const { profiles } = cache;
  const isTooBig = (profile.avatar?.length ?? 0) > MAX_AVATAR_LENGTH;
  profiles.delete(profile.id);
  profiles.set(profile.id, isTooBig ? { ...profile, avatar: null } : profile);
  for (const oldest of profiles.keys()) {
    if (profiles.size <= MAX_PROFILES) break;
    profiles.delete(oldest);
  }
  cache.writeTimer ??= setTimeout(() => {
    cache.writeTimer = undefined;
    void enqueueFileTask(async () => {
      // After a sign-out the file must stay deleted.
      if (cache === accountCache())
        await writeText(documentPath(FILE_NAME), JSON.stringify([...profiles.values()]));
    });
  }, WRITE_DELAY_MS);
}

export function peekCachedProfile(userId: string): PublicProfile | null {
  if (isDecoyMode()) return null;
  void hydrateProfileCache();
  return accountCache().profiles.get(userId) ?? null;
}

export function rememberAvatarFull(avatar: string, avatarFull: string) {
  const cache = accountCache();
  const { pendingFullAvatars } = cache;
  // The same small avatar may now belong to another full-size image.
  cache.loadedFullAvatars = new Map();
  if (pendingFullAvatars.size >= MAX_PENDING_FULL_AVATARS) {
    pendingFullAvatars.delete(pendingFullAvatars.keys().next().value!);
  }
  pendingFullAvatars.set(avatar, avatarFull);
}

export function takeAvatarFull(avatar: string | null | undefined): string | undefined {
  return avatar ? accountCache().pendingFullAvatars.get(avatar) : undefined;
}

/** Keys are "user:", "conversation:" or "space:" followed by the id. */
export async function loadAvatarFullCached(
  key: string,
  avatar: string,
  load: () => Promise<string | null | undefined>,
): Promise<string | null> {
  // An image that arrives after the cache was cleared must not enter the new one.
  const loadedFullAvatars = accountCache().loadedFullAvatars;
  const cached = loadedFullAvatars.get(key);
  if (cached?.avatar === avatar) return cached.avatarFull;
  const avatarFull = (await load()) ?? null;
  loadedFullAvatars.set(key, { avatar, avatarFull });
  return avatarFull;
}

export function deleteStoredProfiles() {
  void enqueueFileTask(() => deleteFile(documentPath(FILE_NAME)));
}

let previousScope = getActiveAccountScope();
onAccountScopeChange((scope) => {
  // At startup the file belongs to the user who is still signed in.
  if (previousScope) deleteStoredProfiles();
  previousScope = scope;
});
