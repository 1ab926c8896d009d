import { createStore } from 'zustand/vanilla';
import { createKeyedQueue } from '@/tools/keyed-queue';

export interface ServerSettings<Settings extends object> {
  /** The user's own choices immediately, the rest as returned by the server. Null until loaded. */
  settings: Settings | null;
  /** Fields whose choice is being saved. */
  saving: ReadonlySet<keyof Settings>;
  load(): Promise<void>;
  /** Rejects if the server refuses the change, and restores the server's value. */
  choose<Field extends keyof Settings>(field: Field, value: Settings[Field]): Promise<void>;
}

interface SavedSettingsRequests<Settings extends object> {
  load(): Promise<Settings>;
  /** Resolves with the settings after the change. */
  save(change: Partial<Settings>): Promise<Partial<Settings>>;
}

/**
 * Creates a store for settings kept on the server. Each field is independent: neither a failure nor a
 * response affects another one.
 */
export function createServerSettingsStore<Settings extends object>(
  requests: SavedSettingsRequests<Settings>,
) {
  type Field = keyof Settings;
  const inFieldOrder = createKeyedQueue();
  const choices = new Map<Field, { value: Settings[Field] }>();
  const updatedByRequest = new Map<Field, number>();
  let serverSettings: Settings | null = null;
  let lastRequestNumber = 0;

  return createStore<ServerSettings<Settings>>((set) => {
    /** Ignores the response for fields that a later request has already updated. */
    function applyResponse(response: Partial<Settings>, fields: Field[], requestNumber: number) {
      const updatedFields = fields.filter(
        (field) => field in response && (updatedByRequest.get(field) ?? 0) < requestNumber,
      );
      for (const field of updatedFields) updatedByRequest.set(field, requestNumber);
      serverSettings = {
        ...serverSettings,
        ...Object.fromEntries(updatedFields.map((field) => [field, response[field]])),
      } as Settings;
    }
    function show() {
      const pendingValues = Object.fromEntries([...choices].map(([field, { value }]) => [field, value]));
      set({
        settings: serverSettings && { ...serverSettings, ...pendingValues },
        saving: new Set(choices.keys()),
      });
    }
    return {
      settings: null,
      saving: new Set(),

      async load() {
        const requestNumber = ++lastRequestNumber;
        const response = await requests.load();
        applyResponse(response, Object.keys(response) as Field[], requestNumber);
        show();
      },

      async choose(field, value) {
        const choice = { value };
        const isLatest = () => choices.get(field) === choice;
        choices.set(field, choice);
        show();
        try {
          await inFieldOrder(String(field), async () => {
            if (!isLatest()) return;
            const response = await requests.save({ [field]: value } as unknown as Partial<Settings>);
            // A load that started while this was in flight may have returned the previous value.
            applyResponse(response, [field], ++lastRequestNumber);
          });
        } catch (error) {
          // A later choice reports its own outcome.
          if (isLatest()) throw error;
        } finally {
          if (isLatest()) choices.delete(field);
          show();
        }
      },
    };
  });
}
