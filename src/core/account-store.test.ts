import { beforeEach, expect, test } from 'vitest';
import { setActiveAccountScope } from './account-scope';
import { createAccountStore, openAccountStores, perWorld } from './account-store';
import { accountWatch, isDecoyMode, setDecoyMode } from './this-account';

interface Notes {
  shown: string[];
  drafts: Record<string, string>;
}

const useNotes = createAccountStore<Notes>(() => ({ shown: [], drafts: {} }), {
  keep: ['drafts'],
  load: ({ setState }) => setState({ shown: isDecoyMode() ? ['made up'] : ['real'] }),
});
const memory = perWorld(() => ({ requests: 0 }));

beforeEach(() => {
  setDecoyMode(false);
  setActiveAccountScope(null);
  setActiveAccountScope('anna');
});

test('with the other PIN a store shows the other world, and what was being written waits for the first one', () => {
  const close = openAccountStores();
  useNotes.setState({ drafts: { chat: 'Привет' } });
  memory().requests = 1;

  setDecoyMode(true);
  expect(useNotes.getState()).toEqual({ shown: ['made up'], drafts: {} });
  expect(memory().requests).toBe(0);
  useNotes.setState({ drafts: { chat: 'Никому' } });

  setDecoyMode(false);
  expect(useNotes.getState()).toEqual({ shown: ['real'], drafts: { chat: 'Привет' } });
  close();
});

test('a store whose script comes with a later screen fills itself, too', async () => {
  const close = openAccountStores();
  const useLate = createAccountStore<Notes>(() => ({ shown: [], drafts: {} }), {
    load: () => void useLate.setState({ shown: ['real'] }),
  });
  await Promise.resolve();
  expect(useLate.getState().shown).toEqual(['real']);
  close();
});

test('the next person finds nothing, also when the last one left behind the made-up chats', () => {
  useNotes.setState({ shown: ['real'], drafts: { chat: 'Привет' } });
  setDecoyMode(true);
  setActiveAccountScope('boris');
  setDecoyMode(false);
  expect(useNotes.getState()).toEqual({ shown: [], drafts: {} });
});

test('an answer is late once the account or the world has changed, even if it has changed back', () => {
  const changes = [
    () => [setDecoyMode(true), setDecoyMode(false)],
    () => [setActiveAccountScope('boris'), setActiveAccountScope('anna')],
  ];
  for (const change of changes) {
    const isInTime = accountWatch();
    expect(isInTime()).toBe(true);
    change();
    expect(isInTime()).toBe(false);
  }
});
