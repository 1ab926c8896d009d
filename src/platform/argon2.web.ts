import type { Argon2Options } from './argon2-types';

export type { Argon2Options } from './argon2-types';

type Answer = { id: number; key?: Uint8Array; error?: string };

let worker: Worker | null = null;
let lastId = 0;
const waiting = new Map<number, { resolve(key: Uint8Array): void; reject(error: Error): void }>();

export function argon2id(
  password: Uint8Array,
  salt: Uint8Array,
  options: Argon2Options,
): Promise<Uint8Array> {
  worker ??= startWorker();
  const id = ++lastId;
  const key = new Promise<Uint8Array>((resolve, reject) => waiting.set(id, { resolve, reject }));
  worker.postMessage({ id, password, salt, ...options });
  return key;
}

function startWorker(): Worker {
  const started = new Worker('/argon2-worker.js');
  started.onmessage = ({ data }: MessageEvent<Answer>) => {
    const caller = waiting.get(data.id);
    waiting.delete(data.id);
    if (data.key) caller?.resolve(data.key);
    else caller?.reject(new Error(data.error ?? 'key derivation failed'));
  };
  started.onerror = () => {
    worker = null;
    for (const caller of waiting.values()) caller.reject(new Error('key derivation could not be started'));
    waiting.clear();
  };
  return started;
}
