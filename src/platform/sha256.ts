import { CryptoDigestAlgorithm, digest } from 'expo-crypto';

/** Runs off the JavaScript thread, which can continue to render. */
export async function sha256(bytes: Uint8Array): Promise<Uint8Array> {
  return new Uint8Array(await digest(CryptoDigestAlgorithm.SHA256, bytes as Uint8Array<ArrayBuffer>));
}
