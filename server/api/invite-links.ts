/** Tokens of invite links to groups, channels and spaces. Only one per target is valid at a time. */
import { randomBytes } from 'node:crypto';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';

interface InviteLink {
  token: string;
  targetId: string;
  revokedAt: string | null;
}

export function getOrCreateInviteToken(core: Core, targetId: string) {
  const link = core.db.one<InviteLink>(
    'SELECT * FROM invite_links WHERE targetId = ? AND revokedAt IS NULL',
    targetId,
  );
  if (link) return { token: link.token };
  const token = randomBytes(18).toString('base64url');
  core.db.run('INSERT INTO invite_links (token, targetId) VALUES (?, ?)', token, targetId);
  return { token };
}

export function resetInviteToken(core: Core, targetId: string) {
  core.db.run(
    'UPDATE invite_links SET revokedAt = ? WHERE targetId = ? AND revokedAt IS NULL',
    core.clock.iso(),
    targetId,
  );
  return getOrCreateInviteToken(core, targetId);
}

/** Also finds replaced links, which have `revokedAt` set. */
export function requireInviteLink(core: Core, token: string) {
  const link = core.db.one<InviteLink>('SELECT * FROM invite_links WHERE token = ?', token);
  if (!link) throw fail(404, 'no such link');
  return link;
}
