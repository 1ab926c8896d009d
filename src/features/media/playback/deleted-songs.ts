import { perAccountAndMode } from '@/core/account-store';
import { onServerEvent } from '@/session/server-events';
import { onLocalMessagesChanged } from '@/storage/messages';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { type SongRef, songRefOf } from './song-refs';

/** Attachment ids. */
const deleted = perAccountAndMode(() => new Set<string>());

/** Removes songs from the playlist with their message. The one playing is removed once it has ended. */
export function removeDeletedSongs(isGone: (message: SongRef) => boolean = () => false) {
  const { playlist, playlistSource, session, setPlaylist } = useAudioPlaybackStore.getState();
  const left = playlist.filter(({ attachmentId }) => {
    const message = songRefOf(attachmentId);
    if (message && isGone(message)) deleted().add(attachmentId);
    return attachmentId === session?.attachmentId || !deleted().has(attachmentId);
  });
  if (left.length < playlist.length) setPlaylist(left, playlistSource);
}

onServerEvent('message.deleted', (event) =>
  removeDeletedSongs(({ messageId }) => messageId === event.messageId),
);
onLocalMessagesChanged((change) => {
  if (!change.conversationIds || !change.areCleared) return;
  removeDeletedSongs(({ conversationId }) => change.conversationIds.includes(conversationId));
});
