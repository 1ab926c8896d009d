/**
 * Outgoing mail. It is displayed on the control port and never delivered.
 *
 *   core.mails.send({ to: account.email, kind: 'email_change_notice', subject: '…', text: '…' })
 *
 * Use email-codes.ts to send and check codes.
 */
import { randomUUID } from 'node:crypto';
import type { Clock } from './clock.ts';

export type MailKind =
  | 'email_code'
  | 'reset_code'
  | 'email_change'
  | 'email_change_notice'
  | 'delete_code'
  | 'visibility_code'
  | 'phrase_code'
  | 'code_word_code'
  | 'child_link_code'
  | 'child_password';

export interface Mail {
  id: string;
  at: string;
  to: string;
  kind: MailKind;
  subject: string;
  text: string;
  code?: string;
}

const MAX_MAILS = 200;

export class Mails {
  readonly #clock: Clock;
  #mails: Mail[] = [];

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  send(mail: Omit<Mail, 'id' | 'at'>) {
    this.#mails.unshift({ id: randomUUID(), at: this.#clock.iso(), ...mail });
    this.#mails.length = Math.min(this.#mails.length, MAX_MAILS);
  }

  /** Returns mails, newest first. `after` is a mail's id; only later mails are returned. */
  list({ to, after }: { to?: string; after?: string } = {}) {
    const end = after ? this.#mails.findIndex((mail) => mail.id === after) : -1;
    const mails = end < 0 ? this.#mails : this.#mails.slice(0, end);
    return to ? mails.filter((mail) => mail.to === to.toLowerCase()) : mails;
  }

  clear() {
    this.#mails = [];
  }
}
