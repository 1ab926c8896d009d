import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type CodeReader, createCodeReader } from './code-reader';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Reports codes as the camera does while they are in view. */
function show(reader: CodeReader, ms: number, ...codes: string[]) {
  for (let elapsed = 0; elapsed < ms; elapsed += 300) {
    for (const code of codes) reader.onScan(code);
    vi.advanceTimersByTime(300);
  }
}

test('a code is handled once, until it has left the view or may be retried', () => {
  const handled: string[] = [];
  const reader = createCodeReader((text) => handled.push(text));
  const expectHandled = (...codes: string[]) => expect(handled.splice(0)).toEqual(codes);

  show(reader, 9000, 'a', 'b');
  expectHandled('a'); // 'b' waits
  reader.release(); // declined
  show(reader, 9000, 'a', 'b');
  expectHandled('b');
  reader.release();
  show(reader, 9000, 'a', 'b');
  expectHandled(); // both are still in view

  vi.advanceTimersByTime(2000); // both have left the view
  show(reader, 600, 'a');
  expectHandled('a');
  reader.release(5000); // the connection was lost
  show(reader, 4800, 'a');
  expectHandled();
  show(reader, 600, 'a');
  expectHandled('a');

  reader.release();
  reader.handleSelected('a');
  expectHandled('a');
});
