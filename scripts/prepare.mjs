// Runs before `npm start`, `npm run dev`, `npm run check`, `npm test` and `npm run bench`, on whatever Node
// the machine has, and therefore uses no installed packages. Installs the packages and repairs a broken
// install.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));
const stamp = path.join(root, 'node_modules', '.installed');

function exitWithError(text) {
  console.error(text);
  process.exit(1);
}

// Some packages require a Node that can `require` ES modules. The npm of an older Node skips them, although
// they would run on the project's own Node. A newer Node is therefore downloaded first, from scratch each
// time, because a broken download looks complete.
if (!process.features.require_module) {
  console.log('Downloading a newer version of Node.js …');
  const { devDependencies } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'));
  const folder = path.join(root, 'dist', 'newer-node');
  rmSync(folder, { recursive: true, force: true });
  const bin = path.join(folder, 'node_modules', '.bin');
  const options = ['--ignore-scripts=false', '--no-audit', '--no-fund', '--prefix', folder];
  spawnSync('npm', ['install', ...options, `node@${devDependencies.node}`, 'npm@11'], { stdio: 'ignore' });
  const { status, error } = spawnSync(path.join(bin, 'node'), ['scripts/prepare.mjs'], {
    cwd: root,
    env: { ...process.env, PATH: `${bin}:${process.env.PATH}` },
    stdio: 'inherit',
  });
  rmSync(folder, { recursive: true, force: true });
  if (error)
    exitWithError('Could not download Node.js: check the network connection and run the command again.');
  process.exit(status ?? 1);
}

// The stamp is written last, so an interrupted install is detected and repeated. The patches are part of it,
// because an earlier version of a patch can only be removed by installing the package again.
const hash = createHash('sha256').update(readFileSync(path.join(root, 'package-lock.json')));
for (const name of readdirSync(path.join(root, 'patches')).sort()) {
  hash.update(name).update(readFileSync(path.join(root, 'patches', name)));
}
const currentHash = hash.digest('hex');
const installedHash = existsSync(stamp) ? readFileSync(stamp, 'utf8') : '';

if (installedHash !== currentHash) {
  console.log('Installing packages (this takes a few minutes the first time) …');
  rmSync(stamp, { force: true });
  const npm = spawn('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  // When asked to stop, npm cleans up for half a minute, and the next install would start in the middle of
  // that.
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.on(signal, () => {
      npm.kill('SIGKILL');
      process.exit(130);
    });
  }
  let errors = '';
  npm.stderr.setEncoding('utf8').on('data', (text) => {
    errors += text;
  });
  const [status] = await once(npm, 'close');
  // npm prints this when it stops without a network; some versions still exit successfully.
  const wasInterrupted = errors.includes('Exit handler never called');
  if (status !== 0 || wasInterrupted) {
    const isOffline =
      wasInterrupted || /ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ETIMEDOUT|ENETUNREACH|ECONNRESET/.test(errors);
    if (isOffline)
      exitWithError(
        'Could not download the packages: check the network connection and run the command again.',
      );
    exitWithError(`${errors.trim()}\nInstalling the packages failed. Run the command again to start over.`);
  }
  writeFileSync(stamp, currentHash);
}

const patchResult = spawnSync(process.execPath, ['scripts/patch-packages.mjs'], {
  cwd: root,
  stdio: 'inherit',
});
if (patchResult.status !== 0) {
  rmSync(stamp, { force: true }); // someone may have edited the package
  exitWithError('Run the command again to reinstall the packages.');
}

const VENDOR_FILES = {
  'argon2.js': 'hash-wasm/dist/argon2.umd.min.js',
  'dotlottie.js': '@lottiefiles/dotlottie-web/dist/index.js',
  'dotlottie-player.wasm': '@lottiefiles/dotlottie-web/dist/dotlottie-player.wasm',
};
const vendor = path.join(root, 'public', 'vendor');
mkdirSync(vendor, { recursive: true });
for (const [name, file] of Object.entries(VENDOR_FILES)) {
  copyFileSync(path.join(root, 'node_modules', file), path.join(vendor, name));
}
