import { argon2idAsync } from '@noble/hashes/argon2.js';
import sodium from 'react-native-libsodium';
import type { Argon2Options } from './argon2-types';

export type { Argon2Options } from './argon2-types';

const SODIUM_SALT_BYTES = 16;

export async function argon2id(
  password: Uint8Array,
  salt: Uint8Array,
  { memoryKiB, passes, parallelism, length }: Argon2Options,
): Promise<Uint8Array> {
  // The native library supports only one lane and one salt length. Anything else uses the slow
  // implementation.
  if (parallelism === 1 && salt.length === SODIUM_SALT_BYTES) {
    return sodium.crypto_pwhash(
      length,
      password as unknown as string,
      salt,
      passes,
      memoryKiB * 1024,
      sodium.crypto_pwhash_ALG_ARGON2ID13,
    );
  }
  return argon2idAsync(password, salt, { m: memoryKiB, t: passes, p: parallelism, dkLen: length });
}
