/**
 * Six-digit codes sent by email, with the same rules for every purpose:
 *
 *   sendCode(core, 'delete', account.id, { to: account.email, kind: 'delete_code', subject: '…', intro: '…' });
 *   checkCode(core, 'delete', account.id, code);     // throws 400 when wrong; a correct code works once
 *
 * A code is valid only for the purpose it was sent for. For flows without sign-in, `ip` is the client's
 * address: wrong codes from other addresses do not use up the attempts of the client that requested the code.
 */
import { randomInt } from 'node:crypto';
import type { Core } from './core.ts';
import { fail } from './errors.ts';
import { isSameSecret } from './login-key.ts';
import type { MailKind } from './mails.ts';
import { perServer } from './memory.ts';

export type CodePurpose =
  'registration' | 'reset' | 'email_change' | 'delete' | 'visibility' | 'phrase' | 'code_word' | 'child_link';

interface SentCode {
  code: string;
  sentAt: number;
  expiresAt: number;
  /** One count per client address that requested the code; `undefined` is shared by all others. */
  attemptsLeft: Map<string | undefined, number>;
}

/** The password reset page offers a new code sooner than the other pages. */
const RESET_COOLDOWN_SECONDS = 30;
/** For a day, an expired code is still reported as expired instead of missing. */
const EXPIRED_CODE_RETENTION_MS = 86_400_000;

const codes = perServer(() => new Map<string, SentCode>());

/** Sends a code by email. `key` is the address or account it is for. Throws 429 during the cooldown. */
export function sendCode(
  core: Core,
  purpose: CodePurpose,
  key: string,
  {
    intro,
    advice = 'Никому его не сообщайте.',
    ...mail
  }: { to: string; kind: MailKind; subject: string; intro: string; advice?: string },
  ip?: string,
) {
  reserveCode(core, purpose, key, ip);
  const code = codes(core).get(`${purpose}:${key}`)!.code;
  core.mails.send({
    ...mail,
    text: `${intro}\n\n${code}\n\nКод действует ${core.switches.codeMinutes} мин. ${advice}`,
    code,
  });
}

/** Creates a code without sending it, so that the cooldown does not reveal whether an account exists. */
export function reserveCode(core: Core, purpose: CodePurpose, key: string, ip?: string) {
  const now = core.clock.now();
  const sentCodes = codes(core);
  for (const [name, sent] of sentCodes) {
    if (sent.expiresAt + EXPIRED_CODE_RETENTION_MS < now) sentCodes.delete(name);
  }
  const previous = sentCodes.get(`${purpose}:${key}`);
  const { codeAttempts, codeCooldownSeconds } = core.switches;
  const cooldownSeconds =
    purpose === 'reset' ? Math.min(codeCooldownSeconds, RESET_COOLDOWN_SECONDS) : codeCooldownSeconds;
  const waitMs = previous ? previous.sentAt + cooldownSeconds * 1000 - now : 0;
  if (waitMs > 0) {
    throw fail(429, 'a code was sent a moment ago', {
      errorCode: 'EMAIL_CODE_COOLDOWN',
      retryAfterSeconds: Math.ceil(waitMs / 1000),
    });
  }
  // In flows without sign-in anyone can request another code. The one the user is typing must stay valid, and
  // keep its remaining attempts.
  const reusableCode = ip && previous && previous.expiresAt > now ? previous : null;
  sentCodes.set(`${purpose}:${key}`, {
    code: reusableCode?.code ?? String(randomInt(1_000_000)).padStart(6, '0'),
    sentAt: now,
    expiresAt: now + core.switches.codeMinutes * 60_000,
    attemptsLeft: new Map(reusableCode?.attemptsLeft).set(ip, codeAttempts).set(undefined, codeAttempts),
  });
}

/** Returns those of the purposes for which a code was sent to this key, the latest last. */
export function listSentPurposes<Purpose extends CodePurpose>(core: Core, purposes: Purpose[], key: string) {
  const sentAt = (purpose: Purpose) => codes(core).get(`${purpose}:${key}`)?.sentAt ?? 0;
  return purposes
    .filter((purpose) => sentAt(purpose) > 0)
    .toSorted((left, right) => sentAt(left) - sentAt(right));
}

/** `missingCodeMessage` is the error message when no code was sent. */
export function checkCode(
  core: Core,
  purpose: CodePurpose,
  key: string,
  code: string,
  { ip, missingCodeMessage = 'no verification code' }: { ip?: string; missingCodeMessage?: string } = {},
) {
  const name = `${purpose}:${key}`;
  const sentCode = codes(core).get(name);
  if (!sentCode) throw fail(400, missingCodeMessage);
  if (sentCode.expiresAt <= core.clock.now()) throw fail(400, 'code expired', { errorCode: 'CODE_EXPIRED' });
  const { attemptsLeft } = sentCode;
  const attemptsKey = attemptsLeft.has(ip) ? ip : undefined;
  const remainingAttempts = attemptsLeft.get(attemptsKey)!;
  if (remainingAttempts <= 0) throw fail(400, 'too many attempts', { errorCode: 'CODE_ATTEMPTS_EXCEEDED' });
  if (!isSameSecret(sentCode.code, code.trim())) {
    attemptsLeft.set(attemptsKey, remainingAttempts - 1);
    throw fail(400, 'Invalid verification code', {
      errorCode: 'CODE_INVALID',
      attemptsLeft: remainingAttempts - 1,
    });
  }
  codes(core).delete(name);
}
