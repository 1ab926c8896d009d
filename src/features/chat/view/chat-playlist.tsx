import { useIsFocused } from 'expo-router';
import { useEffect } from 'react';
import { View } from 'react-native';
import { findVoiceMessage, listChatAudio } from '@/features/media/playback/chat-audio';
import { removeDeletedSongs } from '@/features/media/playback/deleted-songs';
import type { MessageRow } from '@/model/types/timeline';
import { selectPlayingSongId, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { TOPIC_LIST } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../chat-view';
import { SentFile } from '../contents/files';
import { useShownBotThreads } from '../threads/bot-threads';
import { filterRowsByThread } from '../threads/topic-view';
import { useTopics } from '../threads/use-topics';

/** Provides the audio player with the songs and voice messages of this chat. Renders nothing visible. */
export function ChatPlaylist() {
  const { chatId } = useChatView();
  const isFocused = useIsFocused();
  const rows = useMessageStore((state) => state.byConversation[chatId]?.rows);
  const topics = useTopics();
  const threads = useShownBotThreads() ?? topics;
  // While the list of topics is displayed, playback continues in the topic in which it started.
  const displayedRows = rows && threads.view !== TOPIC_LIST ? filterRowsByThread(rows, threads) : null;
  const song = useAudioPlaybackStore(selectPlayingSongId);
  const source = useAudioPlaybackStore((state) => state.playlistSource);
  const title = useChatState(({ detail, groupTitle, people }) =>
    detail?.participant ? people.names[detail.participant.id] : (groupTitle ?? detail?.title),
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: offers a playlist again that was refused while another song played
  useEffect(() => {
    if (!isFocused || !rows) return;
    const { setOrder, offerPlaylist } = useAudioPlaybackStore.getState();
    if (displayedRows) setOrder(listChatAudio(chatId, displayedRows).order);
    offerPlaylist(listChatAudio(chatId, rows).songs, chatId);
    const deletedIds = new Set(rows.flatMap(({ isDeleted, messageId }) => (isDeleted && messageId) || []));
    removeDeletedSongs(({ messageId }) => deletedIds.has(messageId));
  }, [chatId, isFocused, rows, displayedRows, song]);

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
  return rows ? <NextVoice rows={rows} /> : null;
}

/** Plays the next voice message even if its row is not rendered, as it is far away or behind another page. */
function NextVoice({ rows }: { rows: MessageRow[] }) {
  const nextAttachmentId = useAudioPlaybackStore((state) => state.autoClaimedAt && state.playingAttachmentId);
  const voice = nextAttachmentId ? findVoiceMessage(rows, nextAttachmentId) : null;
  if (!voice) return null;
  return (
    <View style={{ display: 'none' }}>
      <SentFile {...voice} ownSide={voice.row.isOwn} />
    </View>
  );
}
