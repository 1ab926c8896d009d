/**
 * Verified e-mail addresses and phone numbers. Each can be used once, for a few minutes, and only from the
 * client address that verified it.
 */
import type { Core } from './core.ts';
import { perServer } from './memory.ts';

export type VerificationKind = 'registration_email' | 'reset_email' | 'phone';

const proofs = perServer(() => new Map<string, number>());
const nameOf = (kind: VerificationKind, subject: string, ip: string) => `${kind}|${subject}|${ip}`;

export function saveVerification(
  core: Core,
  kind: VerificationKind,
  subject: string,
  ip: string,
  validMinutes: number,
) {
  const now = core.clock.now();
  for (const [name, until] of proofs(core)) if (until + 86_400_000 < now) proofs(core).delete(name);
  proofs(core).set(nameOf(kind, subject, ip), now + validMinutes * 60_000);
}

export function getVerificationState(core: Core, kind: VerificationKind, subject: string, ip: string) {
  const until = proofs(core).get(nameOf(kind, subject, ip));
  if (until === undefined) return 'none';
  return until > core.clock.now() ? 'valid' : 'expired';
}

export function consumeVerification(core: Core, kind: VerificationKind, subject: string, ip: string) {
  proofs(core).delete(nameOf(kind, subject, ip));
}
