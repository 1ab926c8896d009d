/** Sign-in with a QR code that a signed-in device confirms. */
import { randomBytes } from 'node:crypto';
import type { AuthResponse } from '../../src/model/types/session';
import { findAccount } from '../core/accounts.ts';
import { fail } from '../core/errors.ts';
import { text } from '../core/input.ts';
import { perServer } from '../core/memory.ts';
import { defineRoutes } from '../core/routes.ts';
import { startSession } from '../core/tokens.ts';

const VALID_MS = 120_000;
/** How long a confirmed sign-in returns the same tokens again: polls overlap, and a response may get lost. */
const REPEAT_MS = 10_000;

interface QrSignIn {
  ip: string;
  expiresAt: number;
  confirmedBy?: string;
  response?: AuthResponse;
  respondedAt?: number;
}

const signIns = perServer(() => new Map<string, QrSignIn>());

export const qrRoutes = defineRoutes((api) => {
  api.post(
    '/auth/qr/create',
    ({ core, ip }) => {
      const now = core.clock.now();
      for (const [token, { expiresAt }] of signIns(core)) {
        if (expiresAt + REPEAT_MS < now) signIns(core).delete(token);
      }
      const token = randomBytes(24).toString('base64url');
      signIns(core).set(token, { ip, expiresAt: now + VALID_MS });
      return { token, expiresAt: core.clock.iso(VALID_MS), expiresInMs: VALID_MS };
    },
    { noToken: true },
  );

  api.post(
    '/auth/qr/status',
    ({ core, body, ip }) => {
      const signIn = signIns(core).get(text(body, 'token', { max: 200 }));
      const now = core.clock.now();
      if (!signIn || signIn.ip !== ip) return { status: 'expired' };
      if (signIn.response) {
        if (now >= signIn.respondedAt! + REPEAT_MS) return { status: 'expired' };
        return { status: 'confirmed', ...signIn.response };
      }
      if (signIn.expiresAt <= now) return { status: 'expired' };
      if (!signIn.confirmedBy) return { status: 'waiting' };
      const account = findAccount(core, signIn.confirmedBy);
      if (!account || account.bannedAt) return { status: 'expired' };
      signIn.response = startSession(core, account);
      signIn.respondedAt = now;
      return { status: 'confirmed', ...signIn.response };
    },
    { noToken: true },
  );

  api.post('/auth/qr/confirm', ({ core, account, body }) => {
    const signIn = signIns(core).get(text(body, 'token', { max: 200 }));
    if (!signIn || signIn.expiresAt <= core.clock.now() || signIn.confirmedBy) {
      throw fail(400, 'QR code unknown, expired or already used');
    }
    signIn.confirmedBy = account.id;
  });
});
