/**
 * Test files run in parallel threads of one process, which share locks and channels. This gives each file
 * separate ones.
 */

const prefix = `${crypto.randomUUID()} `;

globalThis.BroadcastChannel = class extends BroadcastChannel {
  constructor(name: string) {
    super(prefix + name);
  }
};

const locks = globalThis.navigator?.locks; // jsdom has none
if (locks) {
  const request = locks.request.bind(locks) as (name: string, ...args: unknown[]) => Promise<unknown>;
  const query = locks.query.bind(locks);
  const withoutPrefix = (lockInfos: LockInfo[] = []) =>
    lockInfos.flatMap((lock) =>
      lock.name?.startsWith(prefix) ? { ...lock, name: lock.name.slice(prefix.length) } : [],
    );
  locks.request = (name: string, ...args: unknown[]) => request(prefix + name, ...args) as Promise<never>;
  locks.query = async () => {
    const { held, pending } = await query();
    return { held: withoutPrefix(held), pending: withoutPrefix(pending) };
  };
}
