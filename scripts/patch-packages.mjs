// What packages lack until they have it themselves. Runs after every installation, since no build may go without it,
// and before each of our commands.
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

// npm runs this also when it only tells what it would install.
if (process.env.npm_config_dry_run) process.exit();

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));
const env = { ...process.env, GIT_CEILING_DIRECTORIES: path.dirname(root) };
const apply = (...options) => spawnSync('git', ['apply', ...options], { cwd: root, env }).status === 0;

for (const name of readdirSync(path.join(root, 'patches'))) {
  const file = path.join('patches', name);
  // A patch that can be taken back is in place already.
  if (apply('--reverse', '--check', file) || apply(file)) continue;
  console.error(`${file} does not fit the installed package.`);
  process.exit(1);
}
