import { useIsFocused } from 'expo-router';
import { useEffect } from 'react';
import { dropDeletedSongs } from '@/features/media/playback/deleted-songs';
import { soundsOfChat } from '@/features/media/playback/sounds-of-chat';
import { playingSong, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../contract';

/** Tells the player what follows in the chat in front. Draws nothing, however often messages come. */
export function ChatSounds() {
  const { chatId } = useChatView();
  const focused = useIsFocused();
  const rows = useMessageStore((state) => state.byConversation[chatId]?.rows);
  const song = useAudioPlaybackStore(playingSong);
  const source = useAudioPlaybackStore((state) => state.playlistSource);
  const title = useChatState(({ detail, groupTitle, people }) =>
    detail?.participant ? people.names[detail.participant.id] : (groupTitle ?? detail?.title),
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: a playlist that was refused while another song played
  useEffect(() => {
    if (!focused || !rows) return;
    const { order, songs } = soundsOfChat(chatId, rows);
    const { setOrder, offerPlaylist } = useAudioPlaybackStore.getState();
    setOrder(order);
    offerPlaylist(songs, chatId);
    const deleted = new Set(rows.flatMap(({ isDeleted, messageId }) => (isDeleted && messageId) || []));
    dropDeletedSongs(({ messageId }) => deleted.has(messageId));
  }, [chatId, focused, rows, song]);

  useEffect(() => {
    const { playlist, setPlaylistTitle } = useAudioPlaybackStore.getState();
    if (source === null || source === chatId || playlist.length === 0) setPlaylistTitle(title ?? null);
  }, [chatId, source, title]);

  useEffect(
    () => () => {
      const { setOrder, releasePlaylist } = useAudioPlaybackStore.getState();
      setOrder([]);
      releasePlaylist(chatId);
    },
    [chatId],
  );
  return null;
}
