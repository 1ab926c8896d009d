// Applies fixes that installed packages still lack. Runs after every install, because no build may go without
// them, and before each of our commands.
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

// npm also runs this for a dry run.
if (process.env.npm_config_dry_run) process.exit();

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));
const env = { ...process.env, GIT_CEILING_DIRECTORIES: path.dirname(root) };
const apply = (...options) => spawnSync('git', ['apply', ...options], { cwd: root, env }).status === 0;

for (const name of readdirSync(path.join(root, 'patches'))) {
  const file = path.join('patches', name);
  // A patch that can be reverted has already been applied.
  if (apply('--reverse', '--check', file) || apply(file)) continue;
  console.error(`${file} does not apply to the installed package.`);
  process.exit(1);
}
