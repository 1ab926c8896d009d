import { perAccountAndMode } from '@/core/account-store';
import { onServerEvent } from '@/session/server-events';
import { onLocalMessagesChanged } from '@/storage/messages';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { type SongRef, songRefOf } from './song-refs';

/** Attachment ids. */
const deletedIds = perAccountAndMode(() => new Set<string>());

/** Removes songs from the playlist with their message. The one playing is removed once it has ended. */
export function removeDeletedSongs(isDeleted: (message: SongRef) => boolean = () => false) {
  const { playlist, playlistSource, session, setPlaylist } = useAudioPlaybackStore.getState();
  const remaining = playlist.filter(({ attachmentId }) => {
    const message = songRefOf(attachmentId);
    if (message && isDeleted(message)) deletedIds().add(attachmentId);
    return attachmentId === session?.attachmentId || !deletedIds().has(attachmentId);
  });
  if (remaining.length < playlist.length) setPlaylist(remaining, playlistSource);
}

onServerEvent('message.deleted', (event) =>
  removeDeletedSongs(({ messageId }) => messageId === event.messageId),
);
onLocalMessagesChanged((change) => {
  if (!change.conversationIds || !change.areCleared) return;
  removeDeletedSongs(({ conversationId }) => change.conversationIds.includes(conversationId));
});
