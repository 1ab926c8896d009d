import { beforeEach, expect, test, vi } from 'vitest';
import type { Contact } from '@/model/types/people';

/** Storage that outlives the page. */
const items = vi.hoisted(() => new Map<string, string>());
const device = vi.hoisted(() => ({ isFull: false }));
vi.mock('@/platform/secure-store', () => ({
  getItem: async (name: string) => items.get(name) ?? null,
  async setItem(name: string, value: string) {
    if (device.isFull) throw new DOMException('no room', 'QuotaExceededError');
    items.set(name, value);
  },
  deleteItem: async (name: string) => void items.delete(name),
  getItemSync: () => null,
  onSecureItemChange: () => {},
}));

beforeEach(() => items.clear());

async function start(account: string) {
  vi.resetModules();
  const [{ setActiveAccountScope }, { useConversationListStore }, { useSpacesStore }, records, revealed] =
    await Promise.all([
      import('@/core/account-scope'),
      import('./conversation-list-store'),
      import('./spaces-store'),
      import('@/storage/test-fixtures'),
      import('./revealed-spaces'),
      import('./startup-snapshot.web'),
    ]);
  setActiveAccountScope(account);
  const show = (...ids: string[]) => {
    const conversations = ids.map((conversationId) =>
      records.chat({ conversationId, lastMessageSenderId: 'author' }),
    );
    useConversationListStore.setState({ conversations, isLoadingInitial: false });
    useSpacesStore.setState({ isLoaded: true });
  };
  const listIds = () => useConversationListStore.getState().conversations.map((chat) => chat.conversationId);
  return { show, listIds, setActiveAccountScope, ...revealed };
}

const getSnapshot = () => items.get('first_view') ?? '';

test('a start shows the chats that were last in view, but not to another user, and not those hidden since', async () => {
  const first = await start('anna');
  first.show('friends', 'hidden now', 'work');
  await expect.poll(getSnapshot).toContain('work');
  vi.useFakeTimers({ toFake: ['setTimeout'] }); // this must not wait for a timer
  first.show('friends', 'work');
  await expect.poll(getSnapshot).not.toContain('hidden now');
  vi.useRealTimers();

  const second = await start('anna');
  await expect.poll(second.listIds).toEqual(['friends', 'work']);

  const other = await start('boris');
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(other.listIds()).toEqual([]);

  other.setActiveAccountScope(null);
  await expect.poll(getSnapshot).toBe('');
});

/** Returns the stores of the page that was started last. */
async function importNameStores() {
  const [{ useContactsStore }, { useGroupMemberNamesStore }] = await Promise.all([
    import('./contacts-store'),
    import('./group-member-names-store'),
  ]);
  return { contacts: useContactsStore, authors: useGroupMemberNamesStore };
}

test('the first view shows the same names as the chat list did', async () => {
  const { show } = await start('anna');
  const firstPage = await importNameStores();
  const contact = { id: 'author', displayName: 'Нина Петровна', displayAlias: 'Мама' } as Contact;
  firstPage.contacts.setState({ contactsById: { author: contact, other: { ...contact, id: 'other' } } });
  show('work');
  firstPage.authors.setState({ namesByConversation: { work: { author: 'Нина', other: 'Олег' } } });
  await expect.poll(getSnapshot).toContain('Нина"');

  const { listIds } = await start('anna');
  await expect.poll(listIds).toEqual(['work']);
  const { contacts, authors } = await importNameStores();
  expect(contacts.getState().contactsById).toEqual({ author: expect.objectContaining(contact) });
  expect(authors.getState().namesByConversation).toEqual({ work: { author: 'Нина' } });
});

test('a chat removed while the device is full does not reappear at the next start', async () => {
  const { show } = await start('anna');
  show('friends', 'hidden now');
  await expect.poll(getSnapshot).toContain('hidden now');
  device.isFull = true;
  show('friends');
  await expect.poll(getSnapshot).toBe('');
  device.isFull = false;
});

test('while spaces are revealed, no snapshot is stored, and an earlier one is deleted', async () => {
  const { show, rememberRevealedSpaces } = await start('anna');
  show('friends', 'work');
  await expect.poll(getSnapshot).toContain('work');
  await rememberRevealedSpaces(['hidden']);
  items.set('first_view', 'from before'); // it would still show what has been hidden since
  show('revealed', 'work');
  await expect.poll(getSnapshot).toBe('');
});
