/**
 * Six-digit codes by mail, the same rules for every purpose:
 *
 *   sendCode(core, 'delete', account.id, { to: account.email, kind: 'delete_code', subject: '…', intro: '…' });
 *   checkCode(core, 'delete', account.id, code);     // throws 400 when wrong; right codes work once
 *
 * A code opens only the purpose it was sent for. Where nobody has to sign in first, `ip` is the client's address:
 * wrong codes from elsewhere leave whoever asked his own tries.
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
  /** Each client address that has asked for the code has its own; all others share those of `undefined`. */
  attemptsLeft: Map<string | undefined, number>;
}

/** The page of a forgotten password offers another code sooner than the others. */
const RESET_COOLDOWN_SECONDS = 30;

const codes = perServer(() => new Map<string, SentCode>());

/** `key` is what the code is for: an address or an account id. Refuses with 429 while the last one is fresh. */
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

/** Makes a code that nobody is told: the waiting time must not show whether an account exists. */
export function reserveCode(core: Core, purpose: CodePurpose, key: string, ip?: string) {
  const now = core.clock.now();
  const map = codes(core);
  for (const [name, sent] of map) if (sent.expiresAt + 86_400_000 < now) map.delete(name);
  const last = map.get(`${purpose}:${key}`);
  const { codeAttempts, codeCooldownSeconds } = core.switches;
  const cooldownSeconds =
    purpose === 'reset' ? Math.min(codeCooldownSeconds, RESET_COOLDOWN_SECONDS) : codeCooldownSeconds;
  const waitMs = last ? last.sentAt + cooldownSeconds * 1000 - now : 0;
  if (waitMs > 0) {
    throw fail(429, 'a code was sent a moment ago', {
      errorCode: 'EMAIL_CODE_COOLDOWN',
      retryAfterSeconds: Math.ceil(waitMs / 1000),
    });
  }
  // Where anybody may ask for a mail, another one must not end the code that its reader is just typing, nor his tries.
  const known = ip && last && last.expiresAt > now ? last : null;
  map.set(`${purpose}:${key}`, {
    code: known?.code ?? String(randomInt(1_000_000)).padStart(6, '0'),
    sentAt: now,
    expiresAt: now + core.switches.codeMinutes * 60_000,
    attemptsLeft: new Map(known?.attemptsLeft).set(ip, codeAttempts).set(undefined, codeAttempts),
  });
}

/** Those of the purposes for which a code was sent there, the latest one last. */
export function sentPurposes<Purpose extends CodePurpose>(core: Core, purposes: Purpose[], key: string) {
  const sentAt = (purpose: Purpose) => codes(core).get(`${purpose}:${key}`)?.sentAt ?? 0;
  return purposes.filter(sentAt).toSorted((left, right) => sentAt(left) - sentAt(right));
}

/** `noneText` = the refusal when no code was sent. */
export function checkCode(
  core: Core,
  purpose: CodePurpose,
  key: string,
  code: string,
  { ip, noneText = 'no verification code' }: { ip?: string; noneText?: string } = {},
) {
  const name = `${purpose}:${key}`;
  const sent = codes(core).get(name);
  if (!sent) throw fail(400, noneText);
  if (sent.expiresAt <= core.clock.now()) throw fail(400, 'code expired', { errorCode: 'CODE_EXPIRED' });
  const { attemptsLeft } = sent;
  const guesser = attemptsLeft.has(ip) ? ip : undefined;
  const left = attemptsLeft.get(guesser)!;
  if (left <= 0) throw fail(400, 'too many attempts', { errorCode: 'CODE_ATTEMPTS_EXCEEDED' });
  if (!isSameSecret(sent.code, code.trim())) {
    attemptsLeft.set(guesser, left - 1);
    throw fail(400, 'Invalid verification code', { errorCode: 'CODE_INVALID', attemptsLeft: left - 1 });
  }
  codes(core).delete(name);
}
