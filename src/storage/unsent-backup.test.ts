import { beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { runWebDbOperation } from './db-queues';
import { getLocalDb } from './local-db';
import { listAllUnsentPendingOutgoing, upsertPendingOutgoing } from './messages';
import { signInNewUser, unsent } from './test-fixtures';

/** Stores items as properties of the object, as browsers do: `Object.keys(localStorage)` lists them. */
const storageMock = {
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
const listCopies = () => Object.keys(localStorage);

let unblockDatabase: () => void;
let scope: string;

/** Writes a message that waits until `unblockDatabase` is called. */
async function writeMessage() {
  scope = signInNewUser();
  await getLocalDb();
  const busy = Promise.withResolvers<void>();
  unblockDatabase = busy.resolve;
  void runWebDbOperation(() => busy.promise);
  const writing = upsertPendingOutgoing(unsent('1', { draftText: 'Успеть до темноты', attachments: [] }));
  return { writing }; // in an object, or `await writeMessage()` would also wait for the write
}

beforeEach(() => {
  vi.stubGlobal('localStorage', Object.create(storageMock));
});

test('a message that was not stored when the page closed is in the outbox when it opens again', async () => {
  await writeMessage();
  vi.resetModules();
  const [accountScope, { listAllUnsentPendingOutgoing: list }] = await Promise.all([
    import('@/core/account-scope'),
    import('./messages'),
  ]);
  accountScope.setActiveAccountScope('another-user');
  expect(await list()).toEqual([]);
  accountScope.setActiveAccountScope(scope);
  expect(await list()).toEqual([unsent('1', { draftText: 'Успеть до темноты' })]);
  expect(listCopies()).toEqual([]);
  unblockDatabase();
});

test('the copy is removed once the message is stored', async () => {
  const { writing } = await writeMessage();
  expect(listCopies()).toHaveLength(1);
  unblockDatabase();
  await writing;
  expect(listCopies()).toEqual([]);
  expect(await listAllUnsentPendingOutgoing()).toHaveLength(1);
});

test('signing out deletes the copies', async () => {
  await writeMessage();
  expect(listCopies()).toHaveLength(1);
  setActiveAccountScope(null);
  expect(listCopies()).toEqual([]);
  unblockDatabase();
});

test('the message is stored even if there is no space for a copy', async () => {
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const { writing } = await writeMessage();
  unblockDatabase();
  await writing;
  expect(await listAllUnsentPendingOutgoing()).toHaveLength(1);
});
