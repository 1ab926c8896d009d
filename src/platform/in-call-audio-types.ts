export type Headset = 'WIRED_HEADSET' | 'BLUETOOTH';

/** The names of all audio devices, as a JSON list, and of the one in use. */
export interface AudioDeviceNames {
  availableAudioDeviceList: string;
  selectedAudioDevice: string;
}
