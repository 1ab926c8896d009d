import { AsyncLocalStorage } from 'node:async_hooks';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout } from 'node:timers'; // the real one, also where a test has another
import { PATIENCE_MS } from './time-limit.mts';

/**
 * Waits lead only downwards in the table of turns. Two parts that wait for each other stand still only when they meet, which
 * may happen in no test. So here whoever has a turn gets the answer of an upper one only after his own has ended: if he
 * waits for it, he stands still each time.
 */

const PAGE = 'docs/design/structure.md';

interface Turn {
  name: string;
  /** Counted from the top of the table. */
  place: number;
  end: PromiseWithResolvers<void>;
}

const held = new AsyncLocalStorage<Turn>();

/** `take` asks for a turn. Its answer comes when that has ended. */
export function watch<Wish extends unknown[]>(name: string, place: number, take: (...wish: Wish) => unknown) {
  return (...wish: Wish) => {
    const turn: Turn = { name, place, end: Promise.withResolvers() };
    const answer = held.run(turn, () => take(...wish));
    Promise.allSettled([answer]).then(() => turn.end.resolve());
    const holder = held.getStore();
    return holder && holder.place >= place ? answerAfter(holder, name, answer) : answer;
  };
}

async function answerAfter({ name, end }: Turn, upper: string, answer: unknown) {
  // Only told: a long turn may have asked without waiting. The test of one that waits fails by itself.
  const tell = () =>
    console.error(`${name} still has its turn. Does it wait for ${upper}, not below it in ${PAGE}?`);
  const timer = setTimeout(tell, PATIENCE_MS / 2); // before the test gives up
  await end.promise;
  clearTimeout(timer);
  return answer;
}

/** Puts `watch` around the turns that the table names. Fails when one of them is no longer there. */
export function watchTurns() {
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
      if (watched === before) throw new Error(`${PAGE}: ${file} has no turn ${name}`);
    }
    if (watched === code) return null;
    return { code: `import { watch } from ${JSON.stringify(import.meta.filename)}; ${watched}`, map: null };
  }
  for (const { file } of turns) transform(readFileSync(path.join(root, file), 'utf8'), `/${file}`);
  return { name: 'watch-turns', enforce: 'pre' as const, transform };
}
