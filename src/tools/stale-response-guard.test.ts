import { expect, test } from 'vitest';
import { createStaleResponseGuard } from './stale-response-guard';

/** Sends requests, and responds only when told to. */
function createServer() {
  const { ask, outdate } = createStaleResponseGuard();
  const shown: Record<string, string> = {};
  const held: PromiseWithResolvers<string>[] = [];
  return {
    shown,
    held,
    outdate,
    ask: (key = 'list') =>
      ask(
        () => {
          held.push(Promise.withResolvers());
          return held.at(-1)!.promise;
        },
        (answer) => {
          shown[key] = answer;
        },
        key,
      ),
  };
}

test('only responses newer than the last one are accepted, separately for each key', async () => {
  const { ask, held, shown } = createServer();
  const asked = [ask(), ask(), ask(), ask('other')];
  held[1]!.resolve('second');
  held[3]!.resolve('other');
  await Promise.all([asked[1], asked[3]]);
  held[0]!.reject(new Error('too late to matter'));
  await asked[0];
  expect(shown).toEqual({ list: 'second', other: 'other' });
  held[2]!.resolve('third');
  await asked[2];
  expect(shown.list).toBe('third');
});

test('a request sent before a change is repeated, and its failure is reported', async () => {
  const { ask, held, outdate, shown } = createServer();
  const asked = ask();
  outdate('list');
  held[0]!.resolve('before the change');
  await expect.poll(() => held.length).toBe(2);
  expect(shown).toEqual({});
  held[1]!.resolve('after it');
  await asked;
  expect(shown).toEqual({ list: 'after it' });

  const failing = ask();
  outdate('list');
  held[2]!.reject(new Error('also before a change'));
  await expect.poll(() => held.length).toBe(4);
  held[3]!.reject(new Error('no line'));
  await expect(failing).rejects.toThrow('no line');
});
