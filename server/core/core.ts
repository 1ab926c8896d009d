/**
 * The context passed to every part of the server: one `Core` per running server. There is no other shared
 * state, so several servers can run in one process. Functions that modules export to each other take it as
 * their first argument: `findAccount(core, userId)`.
 */
import type { Clock } from './clock.ts';
import type { Database } from './database.ts';
import type { Directory } from './directory.ts';
import type { Events } from './events.ts';
import type { Mails } from './mails.ts';
import type { Memory } from './memory.ts';
import type { VerificationCalls } from './phone-verification.ts';
import type { RequestLog } from './request-log.ts';
import type { Secrets } from './secrets.ts';
import type { StoredFiles } from './stored-files.ts';
import type { Switches } from './switches.ts';

export interface Core {
  db: Database;
  files: StoredFiles;
  clock: Clock;
  events: Events;
  directory: Directory;
  switches: Switches;
  mails: Mails;
  phoneCalls: VerificationCalls;
  log: RequestLog;
  secrets: Secrets;
  /** Storage behind `perServer` in memory.ts. */
  memory: Memory;
  /** Base URL of the API as seen by clients, without a trailing slash. */
  apiUrl: () => string;
  /** Base URL of third-party mini apps, without a trailing slash. */
  thirdPartyAppsUrl: () => string;
  /** Origins that may call the API and embed mini apps, such as "http://localhost:8080". */
  clientOrigins: string[];
  /** Set during shutdown: late work must not touch the database. */
  isClosed: boolean;
}
