import { act, createElement, type ReactNode } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { VoterInfo } from '@/features/cards/poll-option-row';
import type { Contact } from '@/model/types/people';
import type { MessageRow } from '@/model/types/timeline';
import { useContactsStore } from '@/store/contacts-store';
import type { ContentProps } from '../bubble/message-renderer';
import { type ChatView, ChatViewContext, type ChatViewState, EMPTY_PEOPLE } from '../chat-view';
import { pollRenderer } from './poll';

/** The latest props of the card and the sheet. */
const { latestProps, captureProps } = vi.hoisted(() => {
  const latestProps = {} as { voterInfo: VoterInfo; onOpenVoters(): void };
  return { latestProps, captureProps: (props: object) => void Object.assign(latestProps, props) };
});
vi.mock('react-native', () => ({ View: 'View' }));
vi.mock('@/features/cards/poll-card', () => ({ PollCard: captureProps }));
vi.mock('@/ui/lazy-component', () => ({ lazyComponent: () => captureProps }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
const respondWithUser = (userId: string) => Response.json({ user: { id: userId, displayName: 'Борис' } });

/** Opens the voter list of a poll, in a chat that knows no names. */
async function openVoters(userIds: string[]) {
  const reactions = userIds.map((userId) => ({ userId, attachmentId: 'poll:0' }));
  const row = { messageId: 'm', poll: { options: [{}] }, reactions } as MessageRow;
  const store = createStore(() => ({ people: EMPTY_PEOPLE, selectedIds: null }) as ChatViewState);
  const value = { chatId: 'chat', store } as ChatView;
  const root = createRoot();
  const show = (node: ReactNode) =>
    act(async () => root.render(createElement(ChatViewContext, { value }, node)));
  await show(createElement(pollRenderer.Body, { row, ownSide: false } as ContentProps));
  latestProps.onOpenVoters();
  await show(store.getState().sheet);
  return { close: () => show(null) };
}

test('voters unknown to the chat are displayed with their names', async () => {
  vi.stubGlobal('fetch', async () => respondWithUser('boris'));
  const anna = { id: 'anna', displayName: 'Анна', displayAlias: 'Аня' } as Contact;
  useContactsStore.setState({ contactsById: { anna } });
  await openVoters(['anna', 'boris']);
  expect(latestProps.voterInfo('anna').name).toBe('Аня');
  await vi.waitFor(() => expect(latestProps.voterInfo('boris').name).toBe('Борис'));
});

test('closing a long list of voters stops requesting them', async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  const fetch = vi.fn(() => promise.then(() => respondWithUser('somebody')));
  vi.stubGlobal('fetch', fetch);
  const voters = await openVoters(Array.from({ length: 100 }, (_, number) => `voter-${number}`));
  await vi.waitFor(() => expect(fetch).toHaveBeenCalled());
  await voters.close();
  const { length } = fetch.mock.calls;
  resolve();
  await new Promise((done) => setTimeout(done, 100));
  expect(fetch).toHaveBeenCalledTimes(length);
});
