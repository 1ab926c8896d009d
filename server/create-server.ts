/**
 * Starts a local server: the API and the real-time channel on one port, the control port for developers and
 * tests on another. `createServer({ apiPort: 0, clientOrigins: [], demoData: false })` runs one in memory.
 */
import { mkdirSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { clientEvents, initFeatures, routes, tables } from './api/index.ts';
import { Clock } from './core/clock.ts';
import type { Core } from './core/core.ts';
import { Database } from './core/database.ts';
import { createDirectory } from './core/directory.ts';
import { Events } from './core/events.ts';
import { createApi } from './core/http.ts';
import { Mails } from './core/mails.ts';
import { VerificationCalls } from './core/phone-verification.ts';
import { openRealtime } from './core/realtime.ts';
import { RequestLog } from './core/request-log.ts';
import { loadSecrets } from './core/secrets.ts';
import { StoredFiles } from './core/stored-files.ts';
import { DEFAULT_SWITCHES, type Switches } from './core/switches.ts';
import { seedDemoData } from './demo/demo-data.ts';
import { DemoPeople, type Person, type PersonOptions } from './demo/demo-people.ts';
import { openControlPort } from './local-control/control-port.ts';
import { serveThirdPartyApps } from './mini-apps/third-party-apps.ts';

export interface ServerOptions {
  /** Without it everything is kept in memory, and stored files in a temporary folder. */
  dataFolder?: string;
  /** 0 = any free port. */
  apiPort: number;
  /** No control port if omitted. */
  controlPort?: number;
  /** For third-party mini apps; any free port if omitted. */
  thirdPartyAppsPort?: number;
  /** Origins that may call the API, such as "http://localhost:8080". */
  clientOrigins: string[];
  /** Creates demo users and chats unless they already exist. */
  demoData: boolean;
  /** One password for all demo accounts, for automated runs; without it each account gets its own. */
  demoPassword?: string;
  switches?: Partial<Switches>;
  now?: () => number;
  /** Receives a line for every request. */
  print?: (line: string) => void;
}

export interface LocalServer {
  url: string;
  controlUrl: string | null;
  core: Core;
  people: DemoPeople;
  /** Creates a user who can sign in with the returned password. */
  createAccount(options?: PersonOptions): Promise<Person>;
  close(): Promise<void>;
}

export async function createServer(options: ServerOptions): Promise<LocalServer> {
  const { dataFolder, clientOrigins } = options;
  if (dataFolder) mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
  const lock = dataFolder ? lockData(dataFolder) : undefined;

  let [url, thirdPartyAppsUrl] = ['', ''];
  const clock = new Clock(options.now);
  const directory = createDirectory();
  const switches: Switches = { ...DEFAULT_SWITCHES, ...options.switches };
  const log = new RequestLog(options.print);
  const events = new Events({ clock, directory, switches, log });
  const core: Core = {
    db: new Database(tables, dataFolder && path.join(dataFolder, 'kestrup.db'), events.sendAfterCommit),
    files: new StoredFiles(dataFolder && path.join(dataFolder, 'files')),
    clock,
    directory,
    switches,
    log,
    events,
    mails: new Mails(clock),
    phoneCalls: new VerificationCalls(clock),
    secrets: loadSecrets(dataFolder),
    memory: new Map(),
    apiUrl: () => url,
    thirdPartyAppsUrl: () => thirdPartyAppsUrl,
    clientOrigins,
    isClosed: false,
  };
  if (dataFolder) raiseCounters(core);
  initFeatures(core);

  const api = await createApi(core, routes, clientOrigins);
  const people = new DemoPeople(core, { file: dataFolder && path.join(dataFolder, 'demo-accounts.json') });
  const seedData = async () => seedDemoData({ core, api, people, password: options.demoPassword });

  const channel = openRealtime(core, api.server, clientOrigins, clientEvents);
  // No connections until the demo data is complete: it is written with the clock set back.
  api.server.maxConnections = 0;
  await api.listen({ port: options.apiPort, host: '127.0.0.1' });
  url = `http://localhost:${(api.server.address() as AddressInfo).port}`;
  const thirdPartyApps = await serveThirdPartyApps(api, options.thirdPartyAppsPort);
  thirdPartyAppsUrl = thirdPartyApps.url;
  if (options.demoData) await seedData();
  api.server.maxConnections = Number.POSITIVE_INFINITY;

  const control =
    options.controlPort === undefined
      ? null
      : await openControlPort({
          core,
          api,
          people,
          port: options.controlPort,
          switches: { ...switches },
          seedDemoData: seedData,
        });

  return {
    url,
    controlUrl: control?.url ?? null,
    core,
    people,
    createAccount: (personOptions) => people.create(personOptions),
    async close() {
      core.isClosed = true;
      clock.stop();
      core.events.stop();
      channel.close();
      await control?.close();
      await thirdPartyApps.close();
      await api.close();
      core.db.close();
      core.files.close();
      lock?.close();
    },
  };
}

/** Users of a second server on the same data would not be notified of changes made through this one. */
function lockData(folder: string) {
  const lock = new DatabaseSync(path.join(folder, 'lock.db'));
  lock.exec('BEGIN EXCLUSIVE'); // held until the process ends, even if it crashes
  return lock;
}

/**
 * Devices ignore anything with a lower number than what they have. After a backup was restored, they may have
 * higher numbers than the server, but none above the current time in seconds: counters grow more slowly.
 */
function raiseCounters({ db, clock }: Core) {
  const seconds = Math.floor(clock.now() / 1000);
  db.run("UPDATE sqlite_sequence SET seq = max(seq, ?) WHERE name = 'messages'", seconds);
  db.run('UPDATE inboxes SET revision = max(revision, ?)', seconds);
  db.run('UPDATE conversations SET changeNumber = max(changeNumber, ?)', seconds);
}
