import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSystemFormatMenu, type TextFormatMenuModule } from './system-format-menu';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function createMenu(attach: () => Promise<boolean>) {
  type Listener = Parameters<TextFormatMenuModule['addListener']>[1];
  const listeners = new Set<Listener>();
  const module = {
    attach: vi.fn(attach),
    detach: vi.fn(() => Promise.reject(new Error('gone'))),
    addListener: (_event: 'onFormat', listener: Listener) => {
      listeners.add(listener);
      return { remove: () => void listeners.delete(listener) };
    },
  };
  const choose = (viewTag: number, action: string) => {
    for (const listener of listeners) listener({ viewTag, action });
  };
  return { module, choose, menu: createSystemFormatMenu(module) };
}

test('formats chosen in the menu of a field are reported until it unmounts', () => {
  const { module, choose, menu } = createMenu(async () => true);
  const onFormat = vi.fn();
  const stop = menu.attach(7, onFormat);
  choose(7, 'bold');
  choose(8, 'italic');
  choose(7, 'unknown');
  stop();
  choose(7, 'strike');
  expect(onFormat.mock.calls).toEqual([['bold']]);
  expect(module.detach).toHaveBeenCalledWith(7);
  menu.dismiss(7); // older native modules lack this method
});

test.each([
  ['is not ready', async () => false, 60_000, 11],
  ['is ready', async () => true, 60_000, 1],
  ['refuses', () => Promise.reject(new Error('no')), 60_000, 1],
  ['is removed before it is ready', async () => false, 700, 3],
])(
  'attaching to a field that %s takes a limited number of attempts',
  async (_, attach, lifetimeMs, times) => {
    const { module, menu } = createMenu(attach);
    const stop = menu.attach(7, () => {});
    await vi.advanceTimersByTimeAsync(lifetimeMs);
    stop();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(module.attach).toHaveBeenCalledTimes(times);
  },
);
