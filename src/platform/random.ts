import { getRandomValues, randomUUID } from 'expo-crypto';

export function randomBytes(length: number): Uint8Array {
  return getRandomValues(new Uint8Array(length));
}

export function randomUuid(): string {
  return randomUUID();
}
