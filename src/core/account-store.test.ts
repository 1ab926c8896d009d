import { beforeEach, expect, test, vi } from 'vitest';
import { hidePageForTest } from '@/platform/app-state.node';
import { getActiveAccountScope, setActiveAccountScope } from './account-scope';
import { createAccountStore, openAccountStores, perAccount, perAccountAndMode } from './account-store';
import { createAccountCheck, isDecoyMode, setDecoyMode } from './current-account';

interface Notes {
  shown: string[];
  drafts: Record<string, string>;
}

const useNotes = createAccountStore<Notes>(() => ({ shown: [], drafts: {} }), {
  restoreAfterDecoyMode: ['drafts'],
  load: ({ setState }) => setState({ shown: isDecoyMode() ? ['decoy'] : ['real'] }),
});
const getMemory = perAccountAndMode(() => ({ requests: 0 }));

beforeEach(() => {
  setDecoyMode(false);
  setActiveAccountScope(null);
  setActiveAccountScope('anna');
});

test('the decoy PIN empties a store and loads decoy data, and drafts return with the real data', () => {
  const close = openAccountStores();
  useNotes.setState({ drafts: { chat: 'Привет' } });
  getMemory().requests = 1;

  setDecoyMode(true);
  expect(useNotes.getState()).toEqual({ shown: ['decoy'], drafts: {} });
  expect(getMemory().requests).toBe(0);
  useNotes.setState({ drafts: { chat: 'Никому' } });

  setDecoyMode(false);
  expect(useNotes.getState()).toEqual({ shown: ['real'], drafts: { chat: 'Привет' } });
  close();
});

test('a store that is created while an account is open loads its data, too', async () => {
  const close = openAccountStores();
  const useLate = createAccountStore<Notes>(() => ({ shown: [], drafts: {} }), {
    load: () => void useLate.setState({ shown: ['real'] }),
  });
  await Promise.resolve();
  expect(useLate.getState().shown).toEqual(['real']);
  close();
});

test('the next user starts with empty stores, even if the previous one signed out in decoy mode', () => {
  useNotes.setState({ shown: ['real'], drafts: { chat: 'Привет' } });
  setDecoyMode(true);
  setActiveAccountScope('boris');
  setDecoyMode(false);
  expect(useNotes.getState()).toEqual({ shown: [], drafts: {} });
});

test('a late response for the previous account is ignored, and does not delay requests of the next one', async () => {
  const resolvers: ((text: string) => void)[] = [];
  const useNews = createAccountStore<{ text: string; refresh(): Promise<void> }>((set) => {
    let running: Promise<void> | null = null;
    return {
      text: '',
      refresh() {
        running ??= new Promise<string>((resolve) => resolvers.push(resolve)).then((text) => set({ text }));
        return running;
      },
    };
  });
  const firstRefresh = useNews.getState().refresh();
  setActiveAccountScope('boris');
  const secondRefresh = useNews.getState().refresh();
  resolvers[1]?.('Борису');
  await secondRefresh;
  resolvers[0]?.('Анне');
  await firstRefresh;
  expect(useNews.getState().text).toBe('Борису');
});

test('memory that both modes share survives the decoy PIN, and is cleaned up when another user signs in', () => {
  const cleanedUpOwners: string[] = [];
  const getKeys = perAccount(
    () => ({ owner: getActiveAccountScope() }),
    ({ owner }) => cleanedUpOwners.push(String(owner)),
  );
  getKeys();
  setDecoyMode(true);
  setDecoyMode(false);
  expect(cleanedUpOwners).toEqual([]);
  setActiveAccountScope('boris');
  expect([cleanedUpOwners, getKeys().owner]).toEqual([['anna'], 'boris']);
});

test('an error in one cleanup does not keep other stores from being emptied', () => {
  const broken = perAccount(
    () => ({}),
    () => {
      throw new Error('broken');
    },
  );
  const useLast = createAccountStore(() => ({ text: '' }));
  broken();
  useLast.setState({ text: 'Анне' });
  setActiveAccountScope('boris');
  expect(useLast.getState().text).toBe('');
});

test('a result is outdated once the account or mode has changed, even if it has changed back', () => {
  const changes = [
    () => [setDecoyMode(true), setDecoyMode(false)],
    () => [setActiveAccountScope('boris'), setActiveAccountScope('anna')],
  ];
  for (const change of changes) {
    const isCurrent = createAccountCheck();
    expect(isCurrent()).toBe(true);
    change();
    expect(isCurrent()).toBe(false);
  }
});

test('a reloaded page restores the real drafts, for the same account only', () => {
  const storedItems = new Map<string, string>();
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => storedItems.get(key) ?? null,
    setItem: (key: string, text: string) => storedItems.set(key, text),
    removeItem: (key: string) => storedItems.delete(key),
  });
  const openPage = () =>
    createAccountStore<Notes>(() => ({ shown: [], drafts: {} }), {
      restoreAfterDecoyMode: ['drafts'],
      restoreAfterReload: { name: 'notes', fields: ['drafts'] },
    });
  const reload = () => {
    hidePageForTest();
    return openPage();
  };
  openPage().setState({ shown: ['real'], drafts: { chat: 'Привет' } });
  const reloadedPage = reload();
  expect(reloadedPage.getState()).toEqual({ shown: [], drafts: { chat: 'Привет' } });

  setDecoyMode(true);
  reloadedPage.setState({ drafts: { chat: 'Никому' } });
  const decoyPage = reload();
  expect(decoyPage.getState().drafts).toEqual({});
  setDecoyMode(false);
  expect(decoyPage.getState().drafts).toEqual({ chat: 'Привет' });

  hidePageForTest();
  setActiveAccountScope('boris');
  expect([openPage().getState().drafts, storedItems.size]).toEqual([{}, 0]);
  setActiveAccountScope('anna');
  expect(openPage().getState().drafts).toEqual({});
  vi.unstubAllGlobals();
});
