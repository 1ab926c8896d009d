import { spawnSync } from 'node:child_process';
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';

test('a first start without a network reports the problem, even if npm exits successfully', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-'));
  for (const name of ['scripts/prepare.mjs', 'package-lock.json', 'patches']) {
    cpSync(name, path.join(folder, name), { recursive: true });
  }
  const npm = '#!/bin/sh\necho "npm error Exit handler never called!" >&2\n';
  writeFileSync(path.join(folder, 'npm'), npm, { mode: 0o755 });
  const result = spawnSync(process.execPath, [path.join(folder, 'scripts/prepare.mjs')], {
    env: { ...process.env, PATH: folder },
    encoding: 'utf8',
  });
  expect([result.status, result.stderr]).toEqual([1, expect.stringContaining('check the network')]);
  rmSync(folder, { recursive: true });
});

test('the test tools can be installed in a folder whose name contains a space', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrup tools-'));
  const commands = { 'apt-get': 'touch package.deb', dpkg: 'mkdir -p "$3/usr/share/java"' };
  for (const [name, script] of Object.entries(commands)) {
    writeFileSync(path.join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  }
  const result = spawnSync(process.execPath, [path.resolve('scripts/test-tools.mjs')], {
    cwd: folder,
    env: { ...process.env, PATH: `${folder}:${process.env.PATH}` },
    encoding: 'utf8',
  });
  expect([result.status, result.stderr]).toEqual([0, '']);
  rmSync(folder, { recursive: true });
});
