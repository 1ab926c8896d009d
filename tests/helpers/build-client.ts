/** Bundles the app without its screens into one file, from which a client starts in half the time. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { build, type RolldownPluginOption } from 'rolldown';
import type { TestProject } from 'vitest/node';
import { detectDeadlocks } from './detect-deadlocks.mts';

declare module 'vitest' {
  interface ProvidedContext {
    clientFile: string;
  }
}

const root = path.resolve(import.meta.dirname, '../..');

/** Returns the file and its folder, and the functions that rebuild and remove them. */
export async function buildClientFile(plugins: RolldownPluginOption = []) {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-app-'));
  const file = path.join(folder, 'client.mjs');
  const rebuild = async () => {
    await build({
      input: path.join(root, 'tests/helpers/client-process.ts'),
      platform: 'node',
      plugins,
      resolve: {
        alias: { '@': path.join(root, 'src') },
        extensions: ['.node.ts', '.ts', '.tsx', '.js', '.json'],
      },
      transform: { define: { __DEV__: String(Boolean(process.env.KESTRUP_TEST_LOG)) } },
      output: { file, codeSplitting: false, sourcemap: true },
      logLevel: 'silent',
    });
  };
  await rebuild();
  return { folder, file, rebuild, remove: () => rmSync(folder, { recursive: true }) };
}

/**
 * Global setup for Vitest: builds the client once for all tests. Their temporary files are created in the
 * client's folder, and removed with it.
 */
export default async function buildClient(project: TestProject) {
  const { folder, file, rebuild, remove } = await buildClientFile(detectDeadlocks());
  process.env.TMPDIR = folder;
  project.onTestsRerun(rebuild);
  project.provide('clientFile', file);
  return remove;
}
