/**
 * Verified email addresses and phone numbers. Each can be used once, for a few minutes, and only from the
 * client address that verified it.
 */
import type { Core } from './core.ts';
import { perServer } from './memory.ts';

export type VerificationKind = 'registration_email' | 'reset_email' | 'phone';

/** For a day, an expired verification is still reported as expired instead of missing. */
const EXPIRED_RETENTION_MS = 86_400_000;

const expiryTimes = perServer(() => new Map<string, number>());
const getKey = (kind: VerificationKind, subject: string, ip: string) => `${kind}|${subject}|${ip}`;

export function saveVerification(
  core: Core,
  kind: VerificationKind,
  subject: string,
  ip: string,
  validMinutes: number,
) {
  const now = core.clock.now();
  for (const [name, expiresAt] of expiryTimes(core)) {
    if (expiresAt + EXPIRED_RETENTION_MS < now) expiryTimes(core).delete(name);
  }
  expiryTimes(core).set(getKey(kind, subject, ip), now + validMinutes * 60_000);
}

export function getVerificationState(core: Core, kind: VerificationKind, subject: string, ip: string) {
  const expiresAt = expiryTimes(core).get(getKey(kind, subject, ip));
  if (expiresAt === undefined) return 'none';
  return expiresAt > core.clock.now() ? 'valid' : 'expired';
}

export function consumeVerification(core: Core, kind: VerificationKind, subject: string, ip: string) {
  expiryTimes(core).delete(getKey(kind, subject, ip));
}
