import { createContext, type ReactNode, use } from 'react';
import { View } from 'react-native';
import { useAudioStripRoom } from '@/features/media/playback/audio-strips';

const CoveredRoomContext = createContext(0);

/** Height of the messages that the audio player covers. */
export const usePlayerRoom = () => use(CoveredRoomContext);

interface BelowPlayerProps {
  /** Messages scroll behind the player, and do not move when playback starts. */
  onlyMessages?: boolean;
  children: ReactNode;
}

/** Lays out content below the chat header, so that it need not know about the audio player. */
export function BelowPlayer({ onlyMessages = false, children }: BelowPlayerProps) {
  const room = useAudioStripRoom();
  return (
    <View style={{ flex: 1, paddingTop: onlyMessages ? 0 : room }}>
      <CoveredRoomContext value={onlyMessages ? room : 0}>{children}</CoveredRoomContext>
    </View>
  );
}
