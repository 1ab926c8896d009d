import { create, type StateCreator, type StoreApi, type UseBoundStore } from 'zustand';
import { createDevLogger } from '../tools/dev-logger';
import { onAccountScopeChange } from './account-scope';
import { noteForReload } from './notes';
import { isDecoyMode, onDecoyModeChange } from './this-account';

const log = createDevLogger('account-store');

interface AccountStoreOptions<State> {
  /** Fills the empty store with what belongs to the account and the world that are open now. */
  load?(store: StoreApi<State>): unknown;
  /** Fields that exist nowhere else: set aside while the made-up chats are shown, and back with the real ones. */
  keep?: readonly (keyof State)[];
  /** Those of them that a reloaded page goes on with. Plain values only; the name is for the device. */
  reload?: { name: string; fields: readonly (keyof State)[] };
}

interface Belonging {
  empty(): void;
  changeWorld(): void;
  load?(): unknown;
}

const belongings = new Set<Belonging>();
/** Screens show an account: whatever is emptied is filled again. */
let isOpen = false;

function add(belonging: Belonging) {
  belongings.add(belonging);
  // A store of a screen that comes later is filled now, but not before the constant exists that `load` may use.
  if (isOpen) queueMicrotask(() => take(belonging, 'load'));
}

/** Whatever fails keeps none of the others from its turn. */
function take(belonging: Belonging, step: keyof Belonging) {
  const failed = (error: unknown) => log(`${step} failed`, { error: String(error) });
  try {
    Promise.resolve(belonging[step]?.()).catch(failed);
  } catch (error) {
    failed(error);
  }
}

const takeAll = (step: keyof Belonging) => {
  for (const belonging of belongings) take(belonging, step);
};

/**
 * A store of what one person sees. It begins anew as soon as the account ends or the PIN opens the other world (the
 * real chats, or the made-up ones), and no caller has to think of it.
 *
 * `initialize` runs again each time: its own variables, like a running request, go with the person, too, and what still
 * waits there for an answer can change nothing any more. So subscriptions stand beside the store, and its verbs are
 * taken from `getState()` when they are needed, not once for all. Writes to the device need a guard of their own.
 */
export function createAccountStore<State extends object>(
  initialize: StateCreator<State>,
  { load, keep = [], reload }: AccountStoreOptions<State> = {},
): UseBoundStore<StoreApi<State>> {
  /** The store as the present account and world may change it. */
  let open: StoreApi<State>;
  let setAside: Partial<State> = {};

  const begin = (api: StoreApi<State>): State => {
    const own: StoreApi<State> = {
      ...api,
      setState: (...change: unknown[]) => {
        if (own === open) (api.setState as (...change: unknown[]) => void)(...change);
        else log('a late change was refused');
      },
    };
    open = own;
    return initialize(own.setState, own.getState, own);
  };
  const store = create<State>()((_set, _get, api) => begin(api));

  const empty = () => store.setState(begin(store), true);

  const readLeft =
    reload &&
    noteForReload(reload.name, () => pick(isDecoyMode() ? setAside : store.getState(), reload.fields));
  /** The made-up chats never see it. */
  const takeOver = () => {
    const left = readLeft?.();
    if (!left) return;
    if (isDecoyMode()) setAside = left;
    else store.setState(left);
  };
  takeOver();

  add({
    empty() {
      setAside = {};
      empty();
      takeOver();
    },
    changeWorld() {
      const kept = pick(store.getState(), keep);
      empty();
      store.setState(setAside);
      setAside = isDecoyMode() ? kept : {};
    },
    load: () => load?.(open),
  });
  return store;
}

const pick = <State extends object>(state: Partial<State>, fields: readonly (keyof State)[]) =>
  Object.fromEntries(fields.map((field) => [field, state[field]])) as Partial<State>;

/**
 * Memory beside the stores that belongs to one account and world, like a cache or a running request. Ask for it once
 * at the start of a piece of work: late answers then land where nobody reads them any more. `end` stops timers.
 */
export function perWorld<Memory extends object>(
  createMemory: () => Memory,
  end?: (memory: Memory) => void,
): () => Memory {
  return remember(createMemory, end, true);
}

/** The same for what both worlds of an account share, like keys. */
export function perAccount<Memory extends object>(
  createMemory: () => Memory,
  end?: (memory: Memory) => void,
): () => Memory {
  return remember(createMemory, end, false);
}

function remember<Memory extends object>(
  createMemory: () => Memory,
  end: ((memory: Memory) => void) | undefined,
  endsWithWorld: boolean,
): () => Memory {
  let memory: Memory | null = null;
  const forget = () => {
    const former = memory;
    memory = null;
    if (former) end?.(former);
  };
  add({ empty: forget, changeWorld: endsWithWorld ? forget : () => {} });
  return () => {
    memory ??= createMemory();
    return memory;
  };
}

/** Fills all stores, now and after each change of the world, until the answer is called. */
export function openAccountStores(): () => void {
  isOpen = true;
  takeAll('load'); // whatever could not be loaded stays empty; the screens that need it ask again
  return () => {
    isOpen = false;
  };
}

onAccountScopeChange(() => takeAll('empty'));

onDecoyModeChange(() => {
  takeAll('changeWorld');
  if (isOpen) takeAll('load');
});
