import { spawnSync } from 'node:child_process';
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';

test('a first start without a network says so, even when npm calls it a success', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-'));
  for (const name of ['scripts/prepare.mjs', 'package-lock.json']) cpSync(name, path.join(folder, name));
  const npm = '#!/bin/sh\necho "npm error Exit handler never called!" >&2\n';
  writeFileSync(path.join(folder, 'npm'), npm, { mode: 0o755 });
  const preparing = spawnSync(process.execPath, [path.join(folder, 'scripts/prepare.mjs')], {
    env: { ...process.env, PATH: folder },
    encoding: 'utf8',
  });
  expect([preparing.status, preparing.stderr]).toEqual([1, expect.stringContaining('check the network')]);
  rmSync(folder, { recursive: true });
});
