import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { startServer } from '../tests/helpers/server';

test('one server at a time has a data folder', async () => {
  const dataFolder = mkdtempSync(path.join(tmpdir(), 'kestrup-'));
  const first = await startServer({ dataFolder });
  await expect(startServer({ dataFolder })).rejects.toThrow('database is locked');
  await first.close();
  const next = await startServer({ dataFolder });
  await next.close();
  rmSync(dataFolder, { recursive: true });
});
