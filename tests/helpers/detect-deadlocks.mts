/**
 * A turn (an entry of a serial queue) may only wait for turns below it in the table of
 * `docs/design/structure.md`. Two turns that wait for each other deadlock only if they run at the same time,
 * which may never happen in a test. So here, a turn that requests one that is not below it receives the
 * result only after it has ended itself: if it waits for that result, it deadlocks every time.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout } from 'node:timers'; // the real one, even if a test replaces it
import { WAIT_TIMEOUT_MS } from './time-limit.mts';

const TABLE_PAGE = 'docs/design/structure.md';

interface Turn {
  name: string;
  /** Position from the top of the table. */
  level: number;
  finished: PromiseWithResolvers<void>;
}

const currentTurn = new AsyncLocalStorage<Turn>();

/** Wraps `run`, which requests a turn and resolves when that turn has ended. */
export function watch<Args extends unknown[]>(name: string, level: number, run: (...args: Args) => unknown) {
  return (...args: Args) => {
    const turn: Turn = { name, level, finished: Promise.withResolvers() };
    const result = currentTurn.run(turn, () => run(...args));
    Promise.allSettled([result]).then(() => turn.finished.resolve());
    const caller = currentTurn.getStore();
    const mustNotWait = caller !== undefined && caller.level >= level;
    return mustNotWait ? resolveAfterTurn(caller, name, result) : result;
  };
}

async function resolveAfterTurn({ name, finished }: Turn, requestedTurn: string, result: unknown) {
  // Only logged, because a long turn may have made the request without waiting. A test of one that does wait
  // fails anyway.
  const warn = () =>
    console.error(
      `${name} is still busy. Does it wait for ${requestedTurn}, which is not below it in ${TABLE_PAGE}?`,
    );
  const timer = setTimeout(warn, WAIT_TIMEOUT_MS / 2); // before the test times out
  await finished.promise;
  clearTimeout(timer);
  return result;
}

/** Wraps the turns that the table names with `watch`. Throws if one of them no longer exists. */
export function detectDeadlocks() {
  const root = path.resolve(import.meta.dirname, '../..');
  const rows = readFileSync(path.join(root, TABLE_PAGE), 'utf8').matchAll(
    /`(src\/[^`]+)`: (`\w+`(?:, `\w+`)*)/g,
  );
  const queues = [...rows].flatMap(([, file, names]) =>
    names!.match(/\w+/g)!.map((name) => ({ file: file!, name })),
  );

  function transform(code: string, id: string) {
    let instrumented = code;
    for (const [level, { file, name }] of queues.entries()) {
      if (!id.endsWith(`/${file}`)) continue;
      const before = instrumented;
      const wrap = (run: string) => `${name} = watch('${name}', ${level}, ${run})`;
      instrumented = instrumented
        .replace(`const ${name} = createKeyedQueue()`, `const ${wrap('createKeyedQueue()')}`)
        .replace(new RegExp(`^.*function ${name}\\b`, 'm'), `${wrap(name)}; $&`);
      if (instrumented === before) throw new Error(`${TABLE_PAGE}: ${file} has no queue ${name}`);
    }
    if (instrumented === code) return null;
    return {
      code: `import { watch } from ${JSON.stringify(import.meta.filename)}; ${instrumented}`,
      map: null,
    };
  }
  // Checks the whole table, even if the tests of this run do not load all files.
  for (const { file } of queues) transform(readFileSync(path.join(root, file), 'utf8'), `/${file}`);
  return { name: 'watch-turns', enforce: 'pre' as const, transform };
}
