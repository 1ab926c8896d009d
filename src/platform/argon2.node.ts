import { argon2 } from 'node:crypto';
import type { Argon2Options } from './argon2-types';

export type { Argon2Options } from './argon2-types';

export function argon2id(
  password: Uint8Array,
  salt: Uint8Array,
  { memoryKiB, passes, parallelism, length }: Argon2Options,
): Promise<Uint8Array> {
  const parameters = {
    message: password,
    nonce: salt,
    memory: memoryKiB,
    passes,
    parallelism,
    tagLength: length,
  };
  return new Promise((resolve, reject) => {
    argon2('argon2id', parameters, (error, key) => (error ? reject(error) : resolve(new Uint8Array(key))));
  });
}
