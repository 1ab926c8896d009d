import { beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { runWebDbOperation } from './db-queues';
import { getLocalDb } from './local-db';
import { listAllUnsentPendingOutgoing, upsertPendingOutgoing } from './messages';
import { signInNewUser, unsent } from './test-fixtures';

const asStorage = {
  getItem(name: string) {
    return (this as Record<string, unknown>)[name] ?? null;
  },
  setItem(name: string, text: string) {
    Object.assign(this, { [name]: text });
  },
  removeItem(name: string) {
    delete (this as Record<string, unknown>)[name];
  },
};
const copies = () => Object.keys(localStorage);

let letDeviceGoOn: () => void;
let scope: string;

/** Writes a message while the device is busy. */
async function writeOne() {
  scope = signInNewUser();
  await getLocalDb();
  const busy = Promise.withResolvers<void>();
  letDeviceGoOn = busy.resolve;
  void runWebDbOperation(() => busy.promise);
  const written = upsertPendingOutgoing(unsent('1', { draftText: 'Успеть до темноты', attachments: [] }));
  return { written };
}

beforeEach(() => {
  vi.stubGlobal('localStorage', Object.create(asStorage));
});

test('a message that was not stored when the page closed is in the outbox of the next one', async () => {
  await writeOne();
  vi.resetModules();
  const [next, { listAllUnsentPendingOutgoing: list }] = await Promise.all([
    import('@/core/account-scope'),
    import('./messages'),
  ]);
  next.setActiveAccountScope('somebody-else');
  expect(await list()).toEqual([]);
  next.setActiveAccountScope(scope);
  expect(await list()).toEqual([unsent('1', { draftText: 'Успеть до темноты' })]);
  expect(copies()).toEqual([]);
  letDeviceGoOn();
});

test('the copy is removed once the message is stored', async () => {
  const { written } = await writeOne();
  expect(copies()).toHaveLength(1);
  letDeviceGoOn();
  await written;
  expect(copies()).toEqual([]);
  expect(await listAllUnsentPendingOutgoing()).toHaveLength(1);
});

test('signing out deletes the copies', async () => {
  await writeOne();
  expect(copies()).toHaveLength(1);
  setActiveAccountScope(null);
  expect(copies()).toEqual([]);
  letDeviceGoOn();
});

test('the message is stored even if there is no room for a copy', async () => {
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const { written } = await writeOne();
  letDeviceGoOn();
  await written;
  expect(await listAllUnsentPendingOutgoing()).toHaveLength(1);
});
