import { create, type StateCreator, type StoreApi, type UseBoundStore } from 'zustand';
import { onAccountScopeChange } from './account-scope';
import { createDevLogger } from './dev-logger';
import { isDecoyMode, onDecoyModeChange } from './this-account';

const log = createDevLogger('account-store');

interface AccountStoreOptions<State> {
  /** Fills the empty store with what belongs to the account and the world that are open now. */
  load?(store: StoreApi<State>): unknown;
  /** Fields that exist nowhere else: set aside while the made-up chats are shown, and back with the real ones. */
  keep?: readonly (keyof State)[];
  /** Stops timers and the like, before the store is emptied. */
  end?(state: State): void;
}

interface AccountStore {
  empty(): void;
  changeWorld(): void;
  load(): unknown;
}

const stores = new Set<AccountStore>();
/** Screens show an account: whatever is emptied is filled again. */
let isOpen = false;

function addStore(store: AccountStore) {
  stores.add(store);
  // Many come with the script of a later screen. `load` may name the store, which has its name in a moment.
  if (isOpen) queueMicrotask(() => loadStore(store));
}

/**
 * A store of what one person sees. It is empty again as soon as the account ends or the PIN opens the other world
 * (the real chats, or the made-up ones), and no caller has to think of it.
 */
export function createAccountStore<State extends object>(
  initialize: StateCreator<State>,
  { load, keep = [], end }: AccountStoreOptions<State> = {},
): UseBoundStore<StoreApi<State>> {
  const store = create<State>()(initialize);
  let setAside: Partial<State> = {};

  const empty = () => {
    end?.(store.getState());
    store.setState(store.getInitialState(), true);
  };

  addStore({
    empty() {
      setAside = {};
      empty();
    },
    changeWorld() {
      const state = store.getState();
      const kept = Object.fromEntries(keep.map((field) => [field, state[field]])) as Partial<State>;
      empty();
      store.setState(setAside);
      setAside = isDecoyMode() ? kept : {};
    },
    load: () => load?.(store),
  });
  return store;
}

/** Memory beside the stores that belongs to one account and world, like a cache or a running request. */
export function perWorld<Memory extends object>(createMemory: () => Memory): () => Memory {
  let memory: Memory | null = null;
  const forget = () => {
    memory = null;
  };
  addStore({ empty: forget, changeWorld: forget, load() {} });
  return () => {
    memory ??= createMemory();
    return memory;
  };
}

/** Fills all stores, now and after each change of the world, until the answer is called. */
export function openAccountStores(): () => void {
  isOpen = true;
  loadStores();
  return () => {
    isOpen = false;
  };
}

function loadStores() {
  for (const store of stores) loadStore(store);
}

function loadStore(store: AccountStore) {
  // Whatever could not be loaded stays empty; the screens that need it ask again.
  new Promise((resolve) => resolve(store.load())).catch((error) =>
    log('a store was not loaded', { error: String(error) }),
  );
}

onAccountScopeChange(() => {
  for (const store of stores) store.empty();
});

onDecoyModeChange(() => {
  for (const store of stores) store.changeWorld();
  if (isOpen) loadStores();
});
