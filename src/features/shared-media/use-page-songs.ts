import { useIsFocused } from 'expo-router';
import { useEffect, useState } from 'react';
import { createAccountCheck } from '@/core/current-account';
import { rememberSongRef } from '@/features/media/playback/song-refs';
import type { SharedMediaEntry } from '@/model/types/groups';
import { selectPlayingSongId, useAudioPlaybackStore } from '@/store/audio-playback-store';

/** Owner of the songs on a page. */
export interface SongOwner {
  /** Identifies the playlist in the player. */
  source: string;
  title: string;
}

/** Makes the songs of a page the player's playlist, and restores the previous one when the page is left. */
export function usePageSongs(entries: readonly SharedMediaEntry[], owner: SongOwner | undefined) {
  const isFocused = useIsFocused();
  const playingSongId = useAudioPlaybackStore(selectPlayingSongId);
  const [previousState] = useState(() => useAudioPlaybackStore.getState());
  const [isSameAccount] = useState(createAccountCheck);
  const { source, title } = owner ?? {};

  useEffect(() => {
    if (!source) return;
    const player = useAudioPlaybackStore.getState();
    const songs = entries.flatMap(({ attachment, messageId, conversationId, senderId, createdAt }) => {
      if (!attachment) return [];
      rememberSongRef(attachment.attachmentId, { messageId, conversationId, senderId, createdAt });
      return [attachment];
    });
    const isPlayingHere = songs.some(({ attachmentId }) => attachmentId === playingSongId);
    if (isFocused && isPlayingHere) player.setPlaylist(songs, source);
    else if (songs.length > 0) player.offerPlaylist(songs, source);
    if (useAudioPlaybackStore.getState().playlistSource === source) player.setPlaylistTitle(title ?? null);
  }, [entries, playingSongId, isFocused, source, title]);

  useEffect(() => {
    if (!source) return;
    return () => {
      const player = useAudioPlaybackStore.getState();
      // The player was reset: neither the previous songs nor those of this page may appear there.
      if (!isSameAccount()) return player.releasePlaylist(source);
      const playingId = selectPlayingSongId(player);
      const isPlaylistPlaying = player.playlist.some(({ attachmentId }) => attachmentId === playingId);
      if (!isPlaylistPlaying) {
        player.setPlaylist(previousState.playlist, previousState.playlistSource);
        player.setPlaylistTitle(previousState.playlistTitle);
      }
      player.setPlaylistOpen(false);
    };
  }, [source, previousState, isSameAccount]);
}
