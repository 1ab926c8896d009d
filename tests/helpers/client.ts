import { inject } from 'vitest';
import { AppClient } from './app-client.ts';

export type TestClient = AppClient;

/** For tests: Vitest has built the app's file for all of them. */
export const TestClient = {
  start: (serverUrl: string, folder?: string) => AppClient.start(inject('clientFile'), serverUrl, folder),
};
