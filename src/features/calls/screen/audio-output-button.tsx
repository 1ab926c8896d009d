import { useCallStore } from '@/store/call-store';
import { setAudioMenuOpen, toggleSpeaker } from '../call-service';
import type { AudioOutputButtonProps } from './audio-output-button-props';
import { CallButton } from './call-button';
import { hasAudioMenu, selectedBluetoothDevice } from './call-selectors';
import { AUDIO_ROUTES } from './call-texts';

/** Button for choosing the audio output. */
export function AudioOutputButton({ compact, disabled }: AudioOutputButtonProps) {
  const route = useCallStore((state) => state.audioRoute);
  const device = useCallStore(selectedBluetoothDevice);
  const hasMenu = useCallStore(hasAudioMenu);
  const label = device?.name ?? (hasMenu ? 'Звук' : 'Динамик');
  return (
    <CallButton
      compact={compact}
      disabled={disabled}
      icon={AUDIO_ROUTES[route].icon}
      label={compact ? 'Звук' : label}
      onPress={() => (hasMenu ? setAudioMenuOpen(true) : toggleSpeaker())}
    />
  );
}
