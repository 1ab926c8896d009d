import { inject } from 'vitest';
import { AppClient } from './app-client.ts';

export type TestClient = AppClient;

/** Starts clients from the bundle that Vitest has built for all tests. */
export const TestClient = {
  start: (serverUrl: string, folder?: string) => AppClient.start(inject('clientFile'), serverUrl, folder),
};
