/**
 * Test files run in parallel threads of one process, which share locks and channels. This gives each file
 * separate ones.
 */

const mark = `${crypto.randomUUID()} `;

globalThis.BroadcastChannel = class extends BroadcastChannel {
  constructor(name: string) {
    super(mark + name);
  }
};

const locks = globalThis.navigator?.locks; // simulated pages have none
if (locks) {
  const request = locks.request.bind(locks) as (name: string, ...how: unknown[]) => Promise<unknown>;
  const query = locks.query.bind(locks);
  const own = (all: LockInfo[] = []) =>
    all.flatMap((lock) =>
      lock.name?.startsWith(mark) ? { ...lock, name: lock.name.slice(mark.length) } : [],
    );
  locks.request = (name: string, ...how: unknown[]) => request(mark + name, ...how) as Promise<never>;
  locks.query = async () => {
    const { held, pending } = await query();
    return { held: own(held), pending: own(pending) };
  };
}
