import { takePicture } from './pickers';
import type { PickedFile } from './pickers-types';

/** Loaded when it is needed: in a build without it, only this fails. */
const imagePicker = (): typeof import('expo-image-picker') => require('expo-image-picker');

interface SystemCamera {
  requestAccess(): Promise<boolean>;
  /** Null when the person has changed his mind. */
  takePhoto(): Promise<PickedFile | null>;
  /** What was taken or picked while the system ended the app behind the camera or the gallery. Given once. */
  takeLostFiles(): Promise<PickedFile[]>;
}

/** The phone's own app for photos. */
export const systemCamera: SystemCamera | null = {
  requestAccess: async () => (await imagePicker().requestCameraPermissionsAsync()).granted,
  async takePhoto() {
    const { assets } = await imagePicker().launchCameraAsync({ mediaTypes: ['images'], quality: 1 });
    return assets?.[0] ? takePicture(assets[0]) : null;
  },
  async takeLostFiles() {
    const result = await imagePicker().getPendingResultAsync();
    return result && 'assets' in result ? (result.assets ?? []).map(takePicture) : [];
  },
};
