import { createContext, type ReactNode, use } from 'react';
import { View } from 'react-native';
import { useAudioStripHeight } from '@/features/media/playback/audio-strips';

const PlayerInsetContext = createContext(0);

/** Height of the messages that the audio player covers. */
export const usePlayerInset = () => use(PlayerInsetContext);

interface PlayerInsetProps {
  /** Messages scroll behind the player, and do not move when playback starts. */
  onlyMessages?: boolean;
  children: ReactNode;
}

/** Lays out content below the chat header, so that it need not know about the audio player. */
export function PlayerInset({ onlyMessages = false, children }: PlayerInsetProps) {
  const stripHeight = useAudioStripHeight();
  return (
    <View style={{ flex: 1, paddingTop: onlyMessages ? 0 : stripHeight }}>
      <PlayerInsetContext value={onlyMessages ? stripHeight : 0}>{children}</PlayerInsetContext>
    </View>
  );
}
