import { perWorld } from '@/core/account-store';
import { onServerEvent } from '@/session/server-events';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { songRefOf } from './song-refs';

/** Ids of messages. */
const deleted = perWorld(() => new Set<string>());

/** Songs leave the playlist with their message; the one that plays leaves it when it has ended. */
export function dropDeletedSongs(messageIds: string[] = []) {
  for (const messageId of messageIds) deleted().add(messageId);
  const { playlist, playlistSource, session, setPlaylist } = useAudioPlaybackStore.getState();
  const left = playlist.filter(
    ({ attachmentId }) =>
      attachmentId === session?.attachmentId || !deleted().has(songRefOf(attachmentId)?.messageId ?? ''),
  );
  if (left.length < playlist.length) setPlaylist(left, playlistSource);
}

onServerEvent('message.deleted', ({ messageId }) => dropDeletedSongs([messageId]));
