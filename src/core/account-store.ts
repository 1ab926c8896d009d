import { create, type StateCreator, type StoreApi, type UseBoundStore } from 'zustand';
import { createDevLogger } from '../tools/dev-logger';
import { onAccountScopeChange } from './account-scope';
import { isDecoyMode, onDecoyModeChange } from './current-account';
import { persistAcrossReload } from './reload-state';

const log = createDevLogger('account-store');

interface AccountStoreOptions<State> {
  /** Fills the empty store with the data of the current account and mode. */
  load?(store: StoreApi<State>): unknown;
  /**
   * Fields that exist nowhere else: set aside while the decoy chats are shown, and restored with the real
   * ones.
   */
  restoreAfterDecoyMode?: readonly (keyof State)[];
  /** Fields that also survive a page reload. Plain values only; `name` is their key on the device. */
  restoreAfterReload?: { name: string; fields: readonly (keyof State)[] };
}

interface AccountResource {
  reset(): void;
  switchMode(): void;
  load?(): unknown;
}

const accountResources = new Set<AccountResource>();
/** True while screens show an account: emptied stores are then loaded again. */
let isOpen = false;

function registerResource(resource: AccountResource) {
  accountResources.add(resource);
  // A microtask, because `load` may use the constant that the new store is about to be assigned to.
  if (isOpen) queueMicrotask(() => runStep(resource, 'load'));
}

/** Runs a step and logs its error, so that one failure does not stop the others. */
function runStep(resource: AccountResource, step: keyof AccountResource) {
  const logFailure = (error: unknown) => log(`${step} failed`, { error: String(error) });
  try {
    Promise.resolve(resource[step]?.()).catch(logFailure);
  } catch (error) {
    logFailure(error);
  }
}

const runStepForAll = (step: keyof AccountResource) => {
  for (const resource of accountResources) runStep(resource, step);
};

/**
 * Creates a store for the data of one user. It resets automatically when the account changes, or the mode: a
 * PIN opens the real chats or the decoy ones.
 *
 * `initialize` runs again on each reset: its local variables, such as a running request, are dropped as well,
 * and late responses can no longer change the store. So keep subscriptions outside the store, and read its
 * actions from `getState()` on each use instead of holding on to them. Writes to the device need their own
 * guard.
 */
export function createAccountStore<State extends object>(
  initialize: StateCreator<State>,
  { load, restoreAfterDecoyMode = [], restoreAfterReload }: AccountStoreOptions<State> = {},
): UseBoundStore<StoreApi<State>> {
  /** The store API of the current account and mode. Changes through earlier ones are ignored. */
  let currentApi: StoreApi<State>;
  /** While the decoy chats are shown: the real values of `restoreAfterDecoyMode`. Otherwise empty. */
  let suspendedState: Partial<State> = {};

  const initializeStore = (api: StoreApi<State>): State => {
    const guardedApi: StoreApi<State> = {
      ...api,
      setState: (...change: unknown[]) => {
        if (guardedApi === currentApi) (api.setState as (...change: unknown[]) => void)(...change);
        else log('ignored a late change to an earlier account or mode');
      },
    };
    currentApi = guardedApi;
    return initialize(guardedApi.setState, guardedApi.getState, guardedApi);
  };
  const store = create<State>()((_set, _get, api) => initializeStore(api));

  const reset = () => store.setState(initializeStore(store), true);

  const readPersisted =
    restoreAfterReload &&
    persistAcrossReload(restoreAfterReload.name, () =>
      pick(isDecoyMode() ? suspendedState : store.getState(), restoreAfterReload.fields),
    );
  /** Restores what the last page left, but never into the decoy chats. */
  const restorePersisted = () => {
    const restored = readPersisted?.();
    if (!restored) return;
    if (isDecoyMode()) suspendedState = restored;
    else store.setState(restored);
  };
  restorePersisted();

  registerResource({
    reset() {
      suspendedState = {};
      reset();
      restorePersisted();
    },
    switchMode() {
      const preserved = pick(store.getState(), restoreAfterDecoyMode);
      reset();
      store.setState(suspendedState);
      suspendedState = isDecoyMode() ? preserved : {};
    },
    load: () => load?.(currentApi),
  });
  return store;
}

const pick = <State extends object>(state: Partial<State>, fields: readonly (keyof State)[]) =>
  Object.fromEntries(fields.map((field) => [field, state[field]])) as Partial<State>;

/**
 * Creates memory outside the stores that belongs to one account and mode, such as a cache or a running
 * request. Get it once at the start of an operation: late results then end up where nothing reads them.
 * `cleanUp` stops timers.
 */
export function perAccountAndMode<Memory extends object>(
  createMemory: () => Memory,
  cleanUp?: (memory: Memory) => void,
): () => Memory {
  return createScopedMemory(createMemory, cleanUp, { resetsWithMode: true });
}

/** Like `perAccountAndMode`, but for what both modes of an account share, such as keys. */
export function perAccount<Memory extends object>(
  createMemory: () => Memory,
  cleanUp?: (memory: Memory) => void,
): () => Memory {
  return createScopedMemory(createMemory, cleanUp, { resetsWithMode: false });
}

function createScopedMemory<Memory extends object>(
  createMemory: () => Memory,
  cleanUp: ((memory: Memory) => void) | undefined,
  { resetsWithMode }: { resetsWithMode: boolean },
): () => Memory {
  let memory: Memory | null = null;
  const reset = () => {
    const previous = memory;
    memory = null;
    if (previous) cleanUp?.(previous);
  };
  registerResource({ reset, switchMode: resetsWithMode ? reset : () => {} });
  return () => {
    memory ??= createMemory();
    return memory;
  };
}

/** Loads all stores, now and after each change of mode, until the returned function is called. */
export function openAccountStores(): () => void {
  isOpen = true;
  runStepForAll('load'); // a store that fails to load stays empty; the screens that need it try again
  return () => {
    isOpen = false;
  };
}

onAccountScopeChange(() => runStepForAll('reset'));

onDecoyModeChange(() => {
  runStepForAll('switchMode');
  if (isOpen) runStepForAll('load');
});
