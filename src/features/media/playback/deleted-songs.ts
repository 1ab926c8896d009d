import { perAccountAndMode } from '@/core/account-store';
import { onServerEvent } from '@/session/server-events';
import { onLocalMessagesChanged } from '@/storage/messages';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { type SongRef, songRefOf } from './song-refs';

/** Attachment ids of songs whose message was deleted. */
const deletedIds = perAccountAndMode(() => new Set<string>());

/**
 * Removes songs from the playlist whose message was deleted, either just now or earlier. The current song
 * stays until it has ended.
 */
export function removeDeletedSongs(isJustDeleted: (message: SongRef) => boolean = () => false) {
  const { playlist, playlistSource, session, setPlaylist } = useAudioPlaybackStore.getState();
  for (const { attachmentId } of playlist) {
    const message = songRefOf(attachmentId);
    if (message && isJustDeleted(message)) deletedIds().add(attachmentId);
  }
  const remaining = playlist.filter(
    ({ attachmentId }) => attachmentId === session?.attachmentId || !deletedIds().has(attachmentId),
  );
  if (remaining.length < playlist.length) setPlaylist(remaining, playlistSource);
}

onServerEvent('message.deleted', (event) =>
  removeDeletedSongs(({ messageId }) => messageId === event.messageId),
);
onLocalMessagesChanged((change) => {
  if (!change.conversationIds || !change.areCleared) return;
  removeDeletedSongs(({ conversationId }) => change.conversationIds.includes(conversationId));
});
