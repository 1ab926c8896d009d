// @vitest-environment jsdom
import { act, createElement } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import type { SharedMediaEntry } from '@/model/types/groups';
import { type AudioPlaybackSession, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { openPage } from '../../../tests/helpers/page';
import { usePageSongs } from './use-page-songs';

vi.mock('expo-router', () => ({ useIsFocused: () => true }));

const { show } = openPage();
const song = (attachmentId: string) => ({ attachmentId }) as NonNullable<SharedMediaEntry['attachment']>;
const entries = [{ attachment: song('shared') }] as SharedMediaEntry[];
const owner = { source: 'profile:anna', title: 'Анна' };
const player = useAudioPlaybackStore.getState;
const listSongs = () => player().playlist.map(({ attachmentId }) => attachmentId);

function Profile() {
  usePageSongs(entries, owner);
  return null;
}

beforeEach(() => {
  setDecoyMode(false);
  player().setPlaylist([song('previous')], 'chat');
  show(createElement(Profile));
  expect(listSongs()).toEqual(['shared']);
});

test('leaving a profile restores the previous playlist', () => {
  show();
  expect([listSongs(), player().playlistSource]).toEqual([['previous'], 'chat']);
});

test('a profile that closes after the decoy PIN was entered leaves no songs in the player', () => {
  act(() => player().startSession({ attachmentId: 'shared' } as AudioPlaybackSession));
  act(() => setDecoyMode(true));
  show();
  expect(listSongs()).toEqual([]);
});
