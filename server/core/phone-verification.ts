/**
 * Phone numbers are verified by a call from them. There is no telephony here: the control port says which
 * call "came in".
 */
import { randomInt } from 'node:crypto';
import type { Clock } from './clock.ts';

export interface ExpectedCall {
  phone: string;
  callPhone: string;
  requestedAt: number;
  expiresAt: number;
  isReceived: boolean;
}

const VALID_MS = 10 * 60_000;

export class VerificationCalls {
  readonly #clock: Clock;
  /** By requester (a client address or an account) and number. */
  readonly #calls = new Map<string, ExpectedCall>();

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  expect(requesterId: string, phone: string): ExpectedCall {
    const now = this.#clock.now();
    for (const [key, { expiresAt }] of this.#calls) if (expiresAt <= now) this.#calls.delete(key);
    const call = {
      phone,
      callPhone: `7800555${String(randomInt(10_000)).padStart(4, '0')}`,
      requestedAt: now,
      expiresAt: now + VALID_MS,
      isReceived: false,
    };
    this.#calls.set(`${requesterId}:${phone}`, call);
    return call;
  }

  /** Returns the call this requester is waiting for, even if it has expired. */
  find(requesterId: string, phone: string) {
    return this.#calls.get(`${requesterId}:${phone}`);
  }

  forget(requesterId: string, phone: string) {
    this.#calls.delete(`${requesterId}:${phone}`);
  }

  pending() {
    return [...this.#calls.values()].filter((call) => !call.isReceived && call.expiresAt > this.#clock.now());
  }

  receiveCall(phone: string) {
    const calls = this.pending().filter((call) => call.phone === phone);
    for (const call of calls) call.isReceived = true;
    return calls.length > 0;
  }

  clear() {
    this.#calls.clear();
  }
}
