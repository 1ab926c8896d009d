/**
 * Measures how fast the app feels, in Chromium with the release build of the web app:
 *
 *   npm run bench            everything, in a few minutes
 *   npm run bench open       one scenario of scenarios.ts
 *
 * It never fails a build. README.md explains what affects the results.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { cpus, loadavg, tmpdir } from 'node:os';
import path from 'node:path';
import { buildWeb } from '../scripts/build-web.mjs';
import { serveWebApp } from '../server/web-server.ts';
import { buildClientFile } from '../tests/helpers/build-client.ts';
import { importDatabase, openBrowser, signIn } from './page.ts';
import { scenarios } from './scenarios.ts';
import { type Bench, type Measurement, measureReferenceWorkload, percentile } from './steps.ts';
import { createWorld } from './world.ts';

const PORT = Number(process.env.KESTRUP_BENCH_PORT ?? 8340);
const BUILD_FOLDER = 'dist/web-bench';

const requestedNames = process.argv.slice(2);
// Always in the defined order: some scenarios leave data behind that would affect others.
const scenarioNames = Object.keys(scenarios).filter(
  (name) => requestedNames.length === 0 || requestedNames.includes(name),
);
const unknownNames = requestedNames.filter((name) => !scenarios[name]);
if (unknownNames.length > 0) {
  console.error(
    `Unknown scenario: ${unknownNames.join(', ')}. Available: ${Object.keys(scenarios).join(', ')}`,
  );
  process.exit(1);
}

const resultsFolder = path.join(import.meta.dirname, 'results');
mkdirSync(resultsFolder, { recursive: true });

const url = `http://localhost:${PORT}`;
process.env.EXPO_PUBLIC_API_URL = `http://localhost:${PORT + 1}`;
process.env.EXPO_PUBLIC_SHORT_LINK_SITE = url;
await buildWeb(BUILD_FOLDER);

console.log('Writing 1,000 chats …');
const client = await buildClientFile();
const world = await createWorld(PORT + 1, url, client.file);
const webServer = await serveWebApp({ folder: BUILD_FOLDER, port: PORT, apiUrl: world.server.url });
const profilesFolder = mkdtempSync(path.join(tmpdir(), 'kestrup-bench-'));
const context = await openBrowser(path.join(profilesFolder, 'reader'));
const page = context.pages()[0]!;
const bench: Bench = {
  url,
  buildFolder: BUILD_FOLDER,
  world,
  page,
  openFreshPage: async () =>
    (await openBrowser(mkdtempSync(path.join(profilesFolder, 'fresh-')))).pages()[0]!,
};

const COLUMN_WIDTH = 9;

function formatNumber(value: number) {
  const hasDecimal = value < 10 && !Number.isInteger(value);
  return value.toFixed(hasDecimal ? 1 : 0).padStart(COLUMN_WIDTH);
}

const rows: object[] = [];
let referenceMs = 0;
function print(scenario: string, { name, values, unit, target, slowTarget }: Measurement) {
  const minimum = Math.min(...values);
  const median = percentile(values, 0.5);
  const percentile95 = percentile(values, 0.95);
  const isReached = median <= target && percentile95 <= (slowTarget ?? Number.POSITIVE_INFINITY);
  rows.push({ scenario, name, unit, minimum, median, percentile95, target, slowTarget, isReached, values });
  const columns = [minimum, median, percentile95, target].map(formatNumber).join('');
  const slowColumn = slowTarget === undefined ? ''.padStart(COLUMN_WIDTH) : formatNumber(slowTarget);
  const verdict = isReached ? 'reached' : 'NOT reached';
  console.log(`${scenario.padEnd(14)}${name.padEnd(44)}${columns}${slowColumn} ${unit.padEnd(3)} ${verdict}`);
}

try {
  await importDatabase(page, url, world.device);
  await signIn(page, url, world.reader.email, world.reader.password!);
  // The service worker caches the app once, while the first screens load.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.evaluate(() => window.meter.waitUntilIdle());
  referenceMs = await measureReferenceWorkload(page);
  console.log(`\nA fixed reference workload takes ${referenceMs.toFixed(1)} ms on this machine.`);
  const columns = ['min', 'median', 'p95', 'target', 'for p95']
    .map((title) => title.padStart(COLUMN_WIDTH))
    .join('');
  console.log(`\n${'scenario'.padEnd(14)}${'measurement'.padEnd(44)}${columns}`);
  for (const scenario of scenarioNames) {
    try {
      for (const measurement of await scenarios[scenario]!(bench)) print(scenario, measurement);
    } catch (error) {
      console.error(`${scenario} failed:`, error);
      await page.screenshot({ path: path.join(resultsFolder, `${scenario}.png`) });
    }
  }
} finally {
  await context.close();
  await webServer.close();
  await world.server.close();
  client.remove();
  rmSync(profilesFolder, { recursive: true, force: true });
}

const [load] = loadavg();
console.log(
  `\nSystem load: ${load!.toFixed(1)} on ${cpus().length} cores. Results are slower on a busy machine.`,
);

const finishedAt = new Date().toISOString();
writeFileSync(
  path.join(resultsFolder, `${finishedAt.replace(/[:.]/g, '-')}.json`),
  JSON.stringify({ at: finishedAt, load, work: referenceMs, rows }, null, 2),
);
process.exit();
