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
  const inTurn = createKeyedQueue();
  const choices = new Map<Field, { value: Settings[Field] }>();
  const toldAt = new Map<Field, number>();
  let told: Settings | null = null;
  let now = 0;

  return createStore<ServerSettings<Settings>>((set) => {
    /** Ignores the response for fields that a later request has already updated. */
    function take(answer: Partial<Settings>, fields: Field[], askedAt: number) {
      const news = fields.filter((field) => field in answer && (toldAt.get(field) ?? 0) < askedAt);
      for (const field of news) toldAt.set(field, askedAt);
      told = { ...told, ...Object.fromEntries(news.map((field) => [field, answer[field]])) } as Settings;
    }
    function show() {
      const chosen = Object.fromEntries([...choices].map(([field, { value }]) => [field, value]));
      set({ settings: told && { ...told, ...chosen }, saving: new Set(choices.keys()) });
    }
    return {
      settings: null,
      saving: new Set(),

      async load() {
        const askedAt = ++now;
        const answer = await requests.load();
        take(answer, Object.keys(answer) as Field[], askedAt);
        show();
      },

      async choose(field, value) {
        const choice = { value };
        const isLast = () => choices.get(field) === choice;
        choices.set(field, choice);
        show();
        try {
          await inTurn(String(field), async () => {
            if (!isLast()) return;
            const answer = await requests.save({ [field]: value } as unknown as Partial<Settings>);
            // A load that started while this was in flight may have returned the previous value.
            take(answer, [field], ++now);
          });
        } catch (error) {
          // A later choice reports its own outcome.
          if (isLast()) throw error;
        } finally {
          if (isLast()) choices.delete(field);
          show();
        }
      },
    };
  });
}
