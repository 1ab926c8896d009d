import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { type Browser, chromium } from '@playwright/test';
import { test } from './test.ts';

/**
 * Creates a browser that can be killed like any process, and restarts with what is on its disk. Playwright's
 * own browsers clean up when they close.
 */
export async function createKillableBrowser() {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-browser-'));
  const { executablePath, args = [] } = test.info().project.use.launchOptions ?? {};
  let kill = async () => {};

  const start = async (): Promise<Browser> => {
    const flags = ['--headless', '--remote-debugging-port=0', `--user-data-dir=${folder}`, ...args];
    const browser = spawn(executablePath ?? chromium.executablePath(), [...flags, 'about:blank'], {
      detached: true, // leads a process group, so that its helpers die with it
      stdio: ['ignore', 'ignore', 'pipe'],
    });
    const exited = new Promise<void>((resolve) => browser.on('exit', () => resolve()));
    kill = async () => {
      if (browser.exitCode === null && browser.signalCode === null) process.kill(-browser.pid!, 'SIGKILL');
      await exited;
    };
    const address = await new Promise<string>((resolve) => {
      let stderr = '';
      browser.stderr.on('data', (chunk) => {
        stderr += chunk;
        const match = /DevTools listening on (\S+)/.exec(stderr);
        if (match) resolve(match[1]!);
      });
    });
    return chromium.connectOverCDP(address);
  };

  return {
    start,
    kill: () => kill(),
    async dispose() {
      await kill();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
