import { requireOptionalNativeModule } from 'expo';
import type { MediaProxyModule, MediaProxyRequest } from './media-proxy-types';

/** Serves files to this device's players. Null in a build without the module. */
const proxy = requireOptionalNativeModule<MediaProxyModule>('MediaProxy');
let started: Promise<string> | null = null;

/** Check before each use: in browsers, the proxy becomes available while the app is running. */
export const isMediaProxyAvailable = (): boolean => proxy !== null;

/** Resolves with the base URL that paths are appended to. */
export function startMediaProxy(): Promise<string> {
  if (!proxy) return Promise.reject(new Error('this build has no media proxy'));
  started ??= proxy.start().then(
    (port) => `http://127.0.0.1:${port}`,
    (error) => {
      started = null;
      throw error;
    },
  );
  return started;
}

export function onMediaProxyRequest(listener: (request: MediaProxyRequest) => void): () => void {
  const subscription = proxy?.addListener('onRequest', listener);
  return () => subscription?.remove();
}

/** Fires when the player has closed a connection, for example to request other bytes. */
export function onMediaProxyClose(listener: (requestId: string) => void): () => void {
  const subscription = proxy?.addListener('onClose', ({ requestId }) => listener(requestId));
  return () => subscription?.remove();
}

/** Returns false if no one is waiting for the response any more, as does `writeMediaProxy`. */
export const respondMediaProxy = async (
  requestId: string,
  status: number,
  headers: Record<string, string>,
): Promise<boolean> => proxy?.respond(requestId, status, headers) ?? false;

/** Resolves when the next piece can be sent. */
export const writeMediaProxy = async (requestId: string, bytes: Uint8Array): Promise<boolean> =>
  proxy?.write(requestId, bytes) ?? false;

export const endMediaProxy = async (requestId: string): Promise<void> => proxy?.end(requestId);
