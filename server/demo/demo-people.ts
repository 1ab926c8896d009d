/**
 * Users of the demo data and of tests. Their passwords are generated and stored next to the database, so that
 * they are still available after a restart. Accounts created by registration are not listed.
 */
import { randomBytes, randomInt } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { createPasswordHash } from '../api/auth.ts';
import {
  type Account,
  createAccount,
  findAccount,
  findAccountByUsername,
  type RequestedBotRights,
} from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { writePrivateFile } from '../core/secrets.ts';

export interface PersonOptions {
  username?: string;
  displayName?: string;
  email?: string;
  phone?: string;
  birthday?: string;
  bio?: string;
  password?: string;
  /** Makes the account a bot. No one can sign in as a bot. */
  bot?: Partial<RequestedBotRights>;
}

export interface Person {
  userId: string;
  email: string;
  phone: string | null;
  username: string;
  displayName: string;
  /** null if the user has changed it since. */
  password: string | null;
  isBot: boolean;
}

interface StoredPassword {
  password: string;
  loginHash: string;
}

export class DemoPeople {
  readonly #core: Core;
  readonly #file: string | undefined;
  #passwords: Record<string, StoredPassword> = {};

  constructor(core: Core, { file }: { file?: string }) {
    this.#core = core;
    this.#file = file;
    if (file && existsSync(file)) this.#passwords = JSON.parse(readFileSync(file, 'utf8'));
  }

  async create(options: PersonOptions = {}): Promise<Person> {
    const username = options.username ?? `person_${randomBytes(4).toString('hex')}`;
    if (options.bot) return this.#createBot(username, options, options.bot);
    const password = options.password ?? randomBytes(6).toString('base64url');
    const loginFields = await createPasswordHash(password);
    const account = createAccount(this.#core, {
      username,
      displayName: options.displayName ?? username,
      email: (options.email ?? `${username}@example.com`).toLowerCase(),
      phone: options.phone?.replace(/\D/g, '') ?? `7900${String(randomInt(10_000_000)).padStart(7, '0')}`,
      phoneVerified: 1,
      birthday: options.birthday ?? '1990-05-17',
      bio: options.bio ?? null,
      isDemo: 1,
      ...loginFields,
    });
    this.#passwords[account.id] = { password, loginHash: loginFields.loginHash };
    this.#save();
    return this.#describe(account);
  }

  #createBot(
    username: string,
    { displayName = username, bio }: PersonOptions,
    bot: Partial<RequestedBotRights>,
  ) {
    return this.#describe(
      createAccount(this.#core, {
        username,
        displayName,
        bio: bio ?? null,
        isBot: 1,
        isDemo: 1,
        email: `${username}@bots.example.com`,
        botWishes: JSON.stringify({ group: [], channel: [], space: [], ...bot }),
      }),
    );
  }

  list(): Person[] {
    return this.#core.db
      .all<Account>('SELECT * FROM accounts WHERE isDemo = 1 AND deletedAt IS NULL ORDER BY createdAt, rowid')
      .map((account) => this.#describe(account));
  }

  find(username: string) {
    const account = findAccountByUsername(this.#core, username);
    return account?.isDemo ? account : undefined;
  }

  clearPasswords() {
    this.#passwords = {};
    this.#save();
  }

  #describe({ id }: Pick<Account, 'id'>): Person {
    const account = findAccount(this.#core, id)!;
    const stored = this.#passwords[id];
    return {
      userId: id,
      email: account.email,
      phone: account.phone && `+${account.phone}`,
      username: account.username,
      displayName: account.displayName,
      password: stored && stored.loginHash === account.loginHash ? stored.password : null,
      isBot: account.isBot === 1,
    };
  }

  #save() {
    if (this.#file) writePrivateFile(this.#file, this.#passwords);
  }
}
