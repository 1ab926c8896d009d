import { expect, test } from 'vitest';
import { documentPath, readTextSync, writeText } from '@/platform/files';
import { useBotThreadsLayoutStore as store } from './layout-store';

const FILE = documentPath('bot-threads-layout.txt');

test.each([
  ['left\n', 'left', 'top'],
  ['LEFT', 'top', 'left'],
] as const)(
  'a file containing %j puts the threads at the %s until the user chooses another layout',
  async (content, layout, other) => {
    store.setState({ hydrated: false });
    await writeText(FILE, content);
    store.getState().hydrate();
    expect(store.getState().layout).toBe(layout);
    store.getState().setLayout(other);
    store.getState().hydrate();
    expect(store.getState().layout).toBe(other);
    expect(readTextSync(FILE)).toBe(other);
  },
);
