/**
 * What every part of the server is handed: one `Core` per running server. Nothing else is shared, so
 * several servers can run in one process. Functions that families offer each other take it as their
 * first argument: `findAccount(core, userId)`.
 */
import type { Clock } from './clock.ts';
import type { Database } from './database.ts';
import type { Directory } from './directory.ts';
import type { Events } from './events.ts';
import type { Mails } from './mails.ts';
import type { Memory } from './memory.ts';
import type { PhoneCalls } from './phone-calls.ts';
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
  phoneCalls: PhoneCalls;
  log: RequestLog;
  secrets: Secrets;
  /** Behind `perServer` in memory.ts. */
  memory: Memory;
  /** Address of the API as clients reach it, no slash at the end. */
  apiUrl: () => string;
  /** Where mini apps of strangers are, no slash at the end. */
  foreignAppsUrl: () => string;
  /** Pages that may call the API and show mini apps, such as "http://localhost:8080". */
  clientOrigins: string[];
  /** Set while the server shuts down: late work must leave the database alone. */
  isClosed: boolean;
}
