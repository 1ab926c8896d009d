import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from '@jest/globals';
import { AppState } from 'react-native';
import {
  connectPresenceSocket,
  disconnectPresenceSocket,
  setBackgroundConnectionWanted,
} from '@/session/realtime';
import { useAuthStore } from '@/store/auth-store';
import { usePresenceStore } from '@/store/presence-store';
import { screen, signIn, startApp, stopApp } from './app';
import { goToBackground, resumeTimers } from './platform/app-state';

const PASSWORD = 'demo-pass-1';

async function waitUntilTrue(condition: () => unknown) {
  for (let attempt = 0; attempt < 150 && !(await condition()); attempt++) await sleep(100);
  expect(await condition()).toBe(true);
}

const isConnected = () => usePresenceStore.getState().isSocketConnected;
let appearsOnline: () => Promise<boolean>;

beforeAll(async () => {
  const fetchJson = async (path: string, options: RequestInit) =>
    (await fetch(process.env.EXPO_PUBLIC_API_URL + path, options)).json();
  await startApp();
  // No other test brings this user online.
  await signIn('igor_sokolov@example.com', PASSWORD);
  await screen.findByText('Марина Ветрова');
  const { accessToken } = await fetchJson('/auth/login', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ email: 'marina_v@example.com', password: PASSWORD }),
  });
  const path = `/users/${useAuthStore.getState().user!.id}/public-profile`;
  const headers = { Authorization: `Bearer ${accessToken}` };
  appearsOnline = async () => (await fetchJson(path, { headers })).user.isOnline;
  await waitUntilTrue(appearsOnline);
});
afterAll(async () => {
  resumeTimers();
  await stopApp();
});

test('a phone without push notifications stays connected in the background, but does not appear online', async () => {
  goToBackground();
  await waitUntilTrue(async () => !(await appearsOnline()));
  await waitUntilTrue(isConnected);
});

test('a phone with push notifications closes its channel as soon as the app goes to the background', async () => {
  resumeTimers();
  disconnectPresenceSocket();
  AppState.currentState = 'active';
  connectPresenceSocket();
  await waitUntilTrue(appearsOnline);
  setBackgroundConnectionWanted(false);
  goToBackground();
  expect(isConnected()).toBe(false);
  await waitUntilTrue(async () => !(await appearsOnline()));
});
