/**
 * Clients prove the password with a login key derived from it and never send the password itself. The server
 * stores a hash of that key, and derives the key itself when it knows the password.
 */
import { argon2, createHash, hkdfSync, randomBytes, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

export interface Kdf {
  alg: 'argon2id';
  salt: string;
  memoryKiB: number;
  iterations: number;
  parallelism: number;
}

const MEMORY_KIB = 19_456;
const ITERATIONS = 2;

export const generateSalt = () => randomBytes(16).toString('base64');

export function createKdf(salt: string): Kdf {
  return { alg: 'argon2id', salt, memoryKiB: MEMORY_KIB, iterations: ITERATIONS, parallelism: 1 };
}

export async function deriveLoginKey(password: string, salt: string) {
  const key = await promisify(argon2)('argon2id', {
    message: Buffer.from(password.normalize('NFKC'), 'utf8'),
    nonce: Buffer.from(salt, 'base64'),
    memory: MEMORY_KIB,
    passes: ITERATIONS,
    parallelism: 1,
    tagLength: 32,
  });
  return Buffer.from(hkdfSync('sha256', key, new Uint8Array(), 'kp-login-v1', 32)).toString('base64');
}

/** The login key has 256 bits from a slow derivation, so a plain hash is enough. */
export function hashLoginKey(loginKey: string) {
  return createHash('sha256').update('login-key:').update(loginKey).digest('base64');
}

export function isSameSecret(left: string, right: string) {
  const digest = (value: string) => createHash('sha256').update(value).digest();
  return timingSafeEqual(digest(left), digest(right));
}
