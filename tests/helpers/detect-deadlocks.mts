import { AsyncLocalStorage } from 'node:async_hooks';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout } from 'node:timers'; // the real one, even if a test replaces it
import { PATIENCE_MS } from './time-limit.mts';

/**
 * Waits may only lead downwards in the table of turns. Two turns that wait for each other deadlock only when
 * they meet, which may never happen in a test. So here, a turn gets the result of an upper one only after it
 * has ended itself: if it waits for that result, it deadlocks every time.
 */

const PAGE = 'docs/design/structure.md';

interface HeldLock {
  name: string;
  /** Position from the top of the table. */
  place: number;
  end: PromiseWithResolvers<void>;
}

const held = new AsyncLocalStorage<HeldLock>();

/** `take` requests a turn. Its result arrives when that turn has ended. */
export function watch<Wish extends unknown[]>(name: string, place: number, take: (...wish: Wish) => unknown) {
  return (...wish: Wish) => {
    const turn: HeldLock = { name, place, end: Promise.withResolvers() };
    const answer = held.run(turn, () => take(...wish));
    Promise.allSettled([answer]).then(() => turn.end.resolve());
    const holder = held.getStore();
    return holder && holder.place >= place ? answerAfter(holder, name, answer) : answer;
  };
}

async function answerAfter({ name, end }: HeldLock, upper: string, answer: unknown) {
  // Only logged, because a long turn may have made the request without waiting. A test of one that does wait
  // fails anyway.
  const tell = () =>
    console.error(`${name} is still busy. Does it wait for ${upper}, which is not below it in ${PAGE}?`);
  const timer = setTimeout(tell, PATIENCE_MS / 2); // before the test times out
  await end.promise;
  clearTimeout(timer);
  return answer;
}

/** Wraps the turns that the table names with `watch`. Throws if one of them no longer exists. */
export function detectDeadlocks() {
  const root = path.resolve(import.meta.dirname, '../..');
  const rows = readFileSync(path.join(root, PAGE), 'utf8').matchAll(/`(src\/[^`]+)`: (`\w+`(?:, `\w+`)*)/g);
  const turns = [...rows].flatMap(([, file, names]) =>
    names!.match(/\w+/g)!.map((name) => ({ file: file!, name })),
  );

  function transform(code: string, id: string) {
    let watched = code;
    for (const [place, { file, name }] of turns.entries()) {
      if (!id.endsWith(`/${file}`)) continue;
      const before = watched;
      const around = (take: string) => `${name} = watch('${name}', ${place}, ${take})`;
      watched = watched
        .replace(`const ${name} = createKeyedQueue()`, `const ${around('createKeyedQueue()')}`)
        .replace(new RegExp(`^.*function ${name}\\b`, 'm'), `${around(name)}; $&`);
      if (watched === before) throw new Error(`${PAGE}: ${file} has no queue ${name}`);
    }
    if (watched === code) return null;
    return { code: `import { watch } from ${JSON.stringify(import.meta.filename)}; ${watched}`, map: null };
  }
  for (const { file } of turns) transform(readFileSync(path.join(root, file), 'utf8'), `/${file}`);
  return { name: 'watch-turns', enforce: 'pre' as const, transform };
}
