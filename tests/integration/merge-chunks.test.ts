import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';

test.each([
  ['has another script, which the page would lose', ['runtime', 'shared', 'index'], 'chats'],
  ['does not name the first screens as expected', ['runtime', 'index'], 'unknown'],
])('the web build fails if the output of the bundler %s', async (_, pageScripts, screen) => {
  const { mergeChunks } = await import(path.resolve('scripts/merge-chunks.mjs'));
  const output = mkdtempSync(path.join(tmpdir(), 'kestrup-'));
  mkdirSync(path.join(output, '_expo/static/js/web'), { recursive: true });
  const getUrl = (name: string) => `/_expo/static/js/web/${name}-${'0'.repeat(32)}.js`;
  for (const name of [...pageScripts, screen])
    writeFileSync(path.join(output, getUrl(name)), `{"1":["${getUrl(screen)}"]}`);
  const tags = pageScripts.map((name) => `<script src="${getUrl(name)}" defer></script>`);
  writeFileSync(path.join(output, 'index.html'), tags.join(''));
  expect(() => mergeChunks(output)).toThrow('adapt scripts/merge-chunks.mjs');
  rmSync(output, { recursive: true });
});
