import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { MediaProxyRequest } from './media-proxy-types';
import { parseRange } from './media-range';

/** Does what the native module of the phone app does, so that a test can send requests like a player. */
const responses = new Map<string, ServerResponse>();
const requestListeners: ((request: MediaProxyRequest) => void)[] = [];
const closeListeners: ((requestId: string) => void)[] = [];
let lastRequestId = 0;
let started: Promise<string> | null = null;

const server = createServer((request, response) => {
  const requestId = String(++lastRequestId);
  responses.set(requestId, response);
  response.on('close', () => {
    if (responses.delete(requestId)) for (const listener of closeListeners) listener(requestId);
  });
  const { url: path = '/', method = 'GET', headers } = request;
  const proxyRequest = { requestId, path, method, ...parseRange(headers.range) };
  for (const listener of requestListeners) listener(proxyRequest);
});

export const isMediaProxyAvailable = (): boolean => true;

export function startMediaProxy(): Promise<string> {
  started ??= new Promise((resolve) => {
    server.listen(0, '127.0.0.1', () =>
      resolve(`http://127.0.0.1:${(server.address() as AddressInfo).port}`),
    );
  });
  return started;
}

export function onMediaProxyRequest(listener: (request: MediaProxyRequest) => void): void {
  requestListeners.push(listener);
}

export function onMediaProxyClose(listener: (requestId: string) => void): void {
  closeListeners.push(listener);
}

export async function respondMediaProxy(
  requestId: string,
  status: number,
  headers: Record<string, string>,
): Promise<boolean> {
  // Makes an aborted response end immediately, too.
  return responses.get(requestId)?.writeHead(status, { ...headers, Connection: 'close' }) !== undefined;
}

export async function writeMediaProxy(requestId: string, bytes: Uint8Array): Promise<boolean> {
  const response = responses.get(requestId);
  if (!response) return false;
  await new Promise((resolve) => response.write(bytes, resolve));
  return responses.has(requestId);
}

export async function endMediaProxy(requestId: string): Promise<void> {
  const response = responses.get(requestId);
  responses.delete(requestId);
  response?.end();
}
