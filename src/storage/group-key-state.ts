import { createSignInCheck } from '@/core/account-scope';
import { perAccount } from '@/core/account-store';
import { getAccountDb } from './local-db';

/** Direct chats have no key versions. */
export const DIRECT_KEY_VERSION = 0;

export interface GroupKeyState {
  conversationId: string;
  /** The last known group state version. */
  activeVersion: number;
  status: string;
  updatedAt: string;
}

export async function readGroupKeyState(conversationId: string): Promise<GroupKeyState | null> {
  const db = await getAccountDb();
  return db.getFirst<GroupKeyState>('SELECT * FROM local_group_key_state WHERE conversationId = ?', [
    conversationId,
  ]);
}

export async function writeGroupKeyState(state: GroupKeyState): Promise<void> {
  const db = await getAccountDb();
  await db.run(
    `INSERT OR REPLACE INTO local_group_key_state (conversationId, activeVersion, status, updatedAt)
      VALUES (?, ?, ?, ?)`,
    [state.conversationId, state.activeVersion, state.status, state.updatedAt],
  );
}

/** The last stored version of each group, cached because every message needs it. */
const storedVersions = perAccount(() => new Map<string, number>());

/** Stores a group's current version and returns the one to encrypt with. */
export async function ensureActiveKeyState(
  conversationId: string,
  conversationType: 'direct' | 'group',
  activeVersion: number | null | undefined,
): Promise<number> {
  if (conversationType === 'direct' || activeVersion == null) return DIRECT_KEY_VERSION;
  const versions = storedVersions();
  if (versions.get(conversationId) === activeVersion) return activeVersion;
  const isSameSignIn = createSignInCheck();
  const state = await readGroupKeyState(conversationId);
  const isStored = state?.activeVersion === activeVersion && state.status === 'active';
  // Another user may have signed in meanwhile, whose database does not know this group.
  if (!isStored && isSameSignIn()) {
    await writeGroupKeyState({
      conversationId,
      activeVersion,
      status: 'active',
      updatedAt: new Date().toISOString(),
    });
  }
  versions.set(conversationId, activeVersion);
  return activeVersion;
}

export async function getActiveKeyVersion(conversationId: string): Promise<number> {
  return (await readGroupKeyState(conversationId))?.activeVersion ?? DIRECT_KEY_VERSION;
}
