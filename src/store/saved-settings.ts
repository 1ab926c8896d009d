import { createStore } from 'zustand/vanilla';
import { createKeyedQueue } from '@/tools/keyed-queue';

export interface SavedSettings<Settings extends object> {
  /** The user's own choices at once, the rest as the server told it. Null until that is known. */
  settings: Settings | null;
  /** Fields whose choice is on its way. */
  saving: ReadonlySet<keyof Settings>;
  load(): Promise<void>;
  /** If the server refuses, this rejects, and the field shows again what the server has. */
  choose<Field extends keyof Settings>(field: Field, value: Settings[Field]): Promise<void>;
}

interface SavedSettingsRequests<Settings extends object> {
  load(): Promise<Settings>;
  /** Answers the settings after the change. */
  save(change: Partial<Settings>): Promise<Partial<Settings>>;
}

/** Settings that the server keeps, each field for itself: neither a failure nor an answer touches another one. */
export function createSavedSettings<Settings extends object>(requests: SavedSettingsRequests<Settings>) {
  type Field = keyof Settings;
  const inTurn = createKeyedQueue();
  const choices = new Map<Field, { value: Settings[Field] }>();
  const toldAt = new Map<Field, number>();
  let told: Settings | null = null;
  let now = 0;

  return createStore<SavedSettings<Settings>>((set) => {
    /** An answer to an earlier request than the one that last told this field says nothing new. */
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
            // A load that began while this was on its way may have met the value before it.
            take(answer, [field], ++now);
          });
        } catch (error) {
          // A later choice tells by itself how it ended.
          if (isLast()) throw error;
        } finally {
          if (isLast()) choices.delete(field);
          show();
        }
      },
    };
  });
}
