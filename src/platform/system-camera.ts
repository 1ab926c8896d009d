import type { PickedFile } from './pickers-types';

/** Loaded when it is needed: in a build without it, only this fails. */
const imagePicker = (): typeof import('expo-image-picker') => require('expo-image-picker');

interface SystemCamera {
  requestAccess(): Promise<boolean>;
  /** Null when the person has changed his mind. */
  takePhoto(): Promise<PickedFile | null>;
}

/** The phone's own app for photos. */
export const systemCamera: SystemCamera | null = {
  requestAccess: async () => (await imagePicker().requestCameraPermissionsAsync()).granted,
  async takePhoto() {
    const { assets } = await imagePicker().launchCameraAsync({ mediaTypes: ['images'], quality: 1 });
    if (!assets?.[0]) return null;
    const { uri, mimeType: mime, fileName: name, width, height } = assets[0];
    return { uri, mime, name, width, height };
  },
};
