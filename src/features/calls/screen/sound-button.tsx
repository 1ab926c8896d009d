import { useCallStore } from '@/store/call-store';
import { setAudioMenuOpen, toggleSpeaker } from '../call-service';
import { CallButton } from './call-button';
import { hasManyRoutes, selectedBluetoothDevice } from './call-looks';
import { AUDIO_ROUTES } from './call-texts';
import type { SoundButtonProps } from './sound-button-props';

/** Button for choosing the audio output. */
export function SoundButton({ compact, disabled }: SoundButtonProps) {
  const route = useCallStore((state) => state.audioRoute);
  const device = useCallStore(selectedBluetoothDevice);
  const isMenu = useCallStore(hasManyRoutes);
  const label = device?.name ?? (isMenu ? 'Звук' : 'Динамик');
  return (
    <CallButton
      compact={compact}
      disabled={disabled}
      icon={AUDIO_ROUTES[route].icon}
      label={compact ? 'Звук' : label}
      onPress={() => (isMenu ? setAudioMenuOpen(true) : toggleSpeaker())}
    />
  );
}
