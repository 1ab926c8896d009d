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
  const room = useAudioStripHeight();
  return (
    <View style={{ flex: 1, paddingTop: onlyMessages ? 0 : room }}>
      <PlayerInsetContext value={onlyMessages ? room : 0}>{children}</PlayerInsetContext>
    </View>
  );
}
