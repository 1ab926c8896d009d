import { createContext, type ReactNode, use } from 'react';
import { View } from 'react-native';
import { useAudioStripHeight } from '@/features/media/playback/audio-strips';

const PlayerInsetContext = createContext(0);

/** Returns how much of the messages the audio player covers. */
export const usePlayerInset = () => use(PlayerInsetContext);

interface PlayerInsetProps {
  /** The children are only messages. They scroll behind the player, and do not move when playback starts. */
  onlyMessages?: boolean;
  children: ReactNode;
}

/** Places the children below the audio player, or messages behind it. */
export function PlayerInset({ onlyMessages = false, children }: PlayerInsetProps) {
  const stripHeight = useAudioStripHeight();
  return (
    <View style={{ flex: 1, paddingTop: onlyMessages ? 0 : stripHeight }}>
      <PlayerInsetContext value={onlyMessages ? stripHeight : 0}>{children}</PlayerInsetContext>
    </View>
  );
}
