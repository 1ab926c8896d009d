export type Headset = 'WIRED_HEADSET' | 'BLUETOOTH';

/** Of all ways of the sound, as JSON text, and of the one in use. */
export interface AudioDeviceNames {
  availableAudioDeviceList: string;
  selectedAudioDevice: string;
}
