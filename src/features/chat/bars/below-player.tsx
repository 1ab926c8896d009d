import { createContext, type ReactNode, use } from 'react';
import { View } from 'react-native';
import { useAudioStripRoom } from '@/features/media/playback/audio-strips';

const CoveredRoomContext = createContext(0);

/** What the player covers of the messages. */
export const usePlayerRoom = () => use(CoveredRoomContext);

interface BelowPlayerProps {
  /** They run on behind the player, and stay where they are when a sound begins. */
  onlyMessages?: boolean;
  children: ReactNode;
}

/** The place under a chat's header. What stands here needs to know nothing of the player. */
export function BelowPlayer({ onlyMessages = false, children }: BelowPlayerProps) {
  const room = useAudioStripRoom();
  return (
    <View style={{ flex: 1, paddingTop: onlyMessages ? 0 : room }}>
      <CoveredRoomContext value={onlyMessages ? room : 0}>{children}</CoveredRoomContext>
    </View>
  );
}
