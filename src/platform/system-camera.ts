import { toPickedFile } from './pickers';
import type { PickedFile } from './pickers-types';

/** Loaded on demand, so that a build without the module lacks only this feature. */
const loadImagePicker = (): typeof import('expo-image-picker') => require('expo-image-picker');

interface SystemCamera {
  requestAccess(): Promise<boolean>;
  /** Returns null if the user cancels. */
  takePhoto(): Promise<PickedFile | null>;
  /**
   * Returns files that were taken or picked while the system had killed the app behind the camera or gallery.
   * Each file is returned only once.
   */
  consumeLostFiles(): Promise<PickedFile[]>;
}

/** The phone's own camera app. */
export const systemCamera: SystemCamera | null = {
  requestAccess: async () => (await loadImagePicker().requestCameraPermissionsAsync()).granted,
  async takePhoto() {
    const { assets } = await loadImagePicker().launchCameraAsync({ mediaTypes: ['images'], quality: 1 });
    return assets?.[0] ? toPickedFile(assets[0]) : null;
  },
  async consumeLostFiles() {
    const result = await loadImagePicker().getPendingResultAsync();
    return result && 'assets' in result ? (result.assets ?? []).map(toPickedFile) : [];
  },
};
