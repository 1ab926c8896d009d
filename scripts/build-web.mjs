// Builds the web app when its sources have changed since the last build.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { brotliCompress } from 'node:zlib';
import { mergeChunks } from './merge-chunks.mjs';

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));
const SOURCES = [
  'src',
  'public',
  'assets',
  'patches',
  'app.config.ts',
  'babel.config.js',
  'metro.config.js',
  'index.ts',
  'index.web.ts',
  'package-lock.json',
  'scripts/build-web.mjs',
  'scripts/merge-chunks.mjs',
  'scripts/package-stubs',
];

function hashSources() {
  const hash = createHash('sha256');
  // Environment variables that end up in the build count as sources, too.
  for (const [name, value] of Object.entries(process.env).sort()) {
    if (name.startsWith('EXPO_PUBLIC_')) hash.update(`${name}=${value}\n`);
  }
  const add = (relative) => {
    const full = path.join(root, relative);
    const entries = existsSync(full) ? readdirSync(full, { withFileTypes: true }) : [];
    for (const entry of entries.sort((a, b) => (a.name < b.name ? -1 : 1))) {
      const name = path.join(relative, entry.name);
      if (entry.isDirectory()) add(name);
      else if (!/\.test\.tsx?$/.test(name)) hash.update(name).update(readFileSync(path.join(root, name)));
    }
  };
  for (const source of SOURCES) {
    if (path.extname(source)) hash.update(source).update(readFileSync(path.join(root, source)));
    else add(source);
  }
  return hash.digest('hex');
}

export async function buildWeb(folder = 'dist/web') {
  const output = path.join(root, folder);
  const stamp = path.join(output, '.sources');
  const sourceHash = hashSources();
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === sourceHash) return;
  console.log('Building the web app …');
  rmSync(output, { recursive: true, force: true });
  const modules = `${output}.modules`;
  const expo = spawnSync('expo', ['export', '--platform', 'web', '--output-dir', folder], {
    cwd: root,
    encoding: 'utf8',
    env: {
      ...process.env,
      EXPO_OFFLINE: '1',
      EXPO_NO_TELEMETRY: '1',
      CI: '1',
      KESTRUP_BUILD: 'page',
      KESTRUP_MODULES: modules,
    },
  });
  if (expo.status !== 0) {
    console.error([expo.error?.message, expo.stdout, expo.stderr].filter(Boolean).join('\n').trim());
    console.error('Building the web app failed.');
    process.exit(1);
  }
  preloadFirstScreen(output, mergeChunks(output));
  preloadDatabase(output);
  allowOwnScripts(output);
  listBuiltFiles(output);
  addLicences(output, JSON.parse(readFileSync(modules, 'utf8')));
  rmSync(modules);
  await compressScripts(output);
  writeFileSync(stamp, sourceHash);
}

/**
 * The app requests the scripts of a screen when it is about to render it, and React delays content that
 * arrives late by 300 ms. The scripts of the first screen therefore load together with the app: the chats for
 * a user who was signed in before, otherwise the login.
 */
function preloadFirstScreen(output, { _layout, login, chats }) {
  const page = path.join(output, 'index.html');
  const scripts = [];
  const html = readFileSync(page, 'utf8').replace(/<script src="([^"]+)" defer><\/script>/g, (_, script) => {
    scripts.push(script);
    return '';
  });
  // The bundler's runtime must come before all other scripts. The last script starts the app.
  const [runtime, ...appScripts] = scripts;
  const listScripts = (...screens) => JSON.stringify([runtime, ...new Set(screens.flat()), ...appScripts]);
  const start = `
      // A script failed to load: without some of them nothing is rendered.
      var reloadIfEmpty = () => setTimeout(() => root.firstChild || location.reload(), 3000);
      for (const src of lastDatabase ? ${listScripts(_layout, chats)} : ${listScripts(login)}) {
        document.body.append(Object.assign(document.createElement('script'), { src, async: false, onerror: reloadIfEmpty }));
      }
    `;
  writeFileSync(
    page,
    html.replace('</body>', () => `  <script>${start}</script>\n  </body>`),
  );
}

/**
 * Loads the database engine in parallel with the app's scripts, because both take equally long. A first-time
 * visitor has to sign in anyway, so for them it loads afterwards.
 */
function preloadDatabase(output) {
  const page = path.join(output, 'index.html');
  const folder = '_expo/static/js/web';
  const worker = readdirSync(path.join(output, folder)).find((name) => name.startsWith('sql-worker-'));
  const start = `
      var lastDatabase = '';
      var isFirstVisit = false;
      try {
        lastDatabase = localStorage.getItem('kestrup:database') || '';
        isFirstVisit = localStorage.length === 0;
      } catch {}
      var sqlWorker;
      var startDatabase = () => {
        if (sqlWorker === null) return; // the app has already started its own worker
        sqlWorker = new Worker('/${folder}/${worker}', { name: lastDatabase });
        sqlWorker.onerror = () => (sqlWorker = null);
      };
      if (isFirstVisit) addEventListener('load', startDatabase);
      else startDatabase();
    `;
  const html = readFileSync(page, 'utf8');
  // Below a style sheet, the script would wait for it.
  writeFileSync(page, html.replace(/<meta charset.*?>/, `$&\n    <script>${start}</script>`));
}

/**
 * An injected script could read the keys of all chats. The policy is part of the page, so it applies on any
 * web server; its hashes change with every build.
 */
function allowOwnScripts(output) {
  const page = path.join(output, 'index.html');
  const html = readFileSync(page, 'utf8');
  const scriptHashes = [...html.matchAll(/<script>([\s\S]*?)<\/script>/g)].map(
    ([, script]) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
  );
  const policy = [
    `script-src 'self' 'wasm-unsafe-eval' ${scriptHashes.join(' ')}`,
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'self'",
  ].join('; ');
  const tag = `<meta http-equiv="Content-Security-Policy" content="${policy}" />`;
  // It applies only to what follows it.
  writeFileSync(page, html.replace(/<meta charset.*?>/, `$&\n    ${tag}`));
}

/**
 * Many or large files that not every user needs: images of single emoji, the player for animated stickers,
 * and the icons of the installed app.
 */
const FETCHED_WHEN_USED = /^assets\/assets\/(emoji|reactions)\/|^vendor\/dotlottie|^icons\/.*512/;

/** Compressing smaller scripts makes no difference. */
const MIN_COMPRESSED_BYTES = 20_000;

/** Lists the built files for the service worker, which caches them. */
function listBuiltFiles(output) {
  const files = readdirSync(output, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.map$|^metadata\.json$|^service-worker\.js$/.test(entry.name))
    .map((entry) => path.relative(output, path.join(entry.parentPath, entry.name)).split(path.sep).join('/'))
    .sort();
  const hash = createHash('sha256');
  for (const file of files) hash.update(file).update(readFileSync(path.join(output, file)));
  const build = {
    version: hash.digest('hex').slice(0, 16),
    files: files.filter((file) => !FETCHED_WHEN_USED.test(file)).map((file) => `/${file}`),
    fetchedWhenUsed: files.filter((file) => FETCHED_WHEN_USED.test(file)).map((file) => `/${file}`),
  };
  writeFileSync(path.join(output, 'built-files.js'), `self.BUILD = ${JSON.stringify(build)};\n`);
}

/** Publishes the licences of all third-party code in the web app. The app itself never loads this file. */
function addLicences(output, modules) {
  const folders = new Set(
    modules.flatMap((file) => /.*node_modules\/(@[^/]+\/)?[^/]+/.exec(file)?.[0] ?? []),
  );
  // These are copied as plain files (scripts/prepare.mjs).
  for (const name of ['@lottiefiles/dotlottie-web', 'hash-wasm']) folders.add(`${root}/node_modules/${name}`);
  const readAsset = (name) => readFileSync(path.join(root, 'assets', name), 'utf8');
  const packagesByLicence = new Map([
    [readAsset('noto-emoji-license.txt'), ['Noto Emoji', 'Material Design Icons']],
    [readAsset('icons/license.txt'), ['Feather', 'Ionicons']],
  ]);
  for (const folder of [...folders].sort()) {
    const { name, license } = JSON.parse(readFileSync(path.join(folder, 'package.json'), 'utf8'));
    const file = readdirSync(folder).find((entry) => /^(licen[cs]e|copying)/i.test(entry));
    const text = file ? readFileSync(path.join(folder, file), 'utf8') : `${license}\n`;
    packagesByLicence.set(text, [...(packagesByLicence.get(text) ?? []), name]);
  }
  const parts = [...packagesByLicence].map(([text, names]) => `${names.join(', ')}\n\n${text}`);
  writeFileSync(path.join(output, 'licenses.txt'), parts.join(`\n${'-'.repeat(80)}\n\n`));
}

/**
 * Compresses at build time, since the best Brotli level takes seconds and saves a tenth. Web servers that
 * support such files send them instead of the originals (server/web-server.ts; nginx with `brotli_static`).
 */
async function compressScripts(output) {
  const scripts = readdirSync(output, { recursive: true }).filter((name) => /\.(js|wasm)$/.test(name));
  const compress = async (name) => {
    const script = readFileSync(path.join(output, name));
    if (script.length > MIN_COMPRESSED_BYTES)
      writeFileSync(path.join(output, `${name}.br`), await promisify(brotliCompress)(script));
  };
  await Promise.all(scripts.map(compress));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildWeb(process.argv[2]);
