import type { ImagePickerErrorResult, ImagePickerResult } from 'expo-image-picker';
import type { PickedFile } from './pickers-types';

/** Loaded when it is needed: in a build without it, only this fails. */
const imagePicker = (): typeof import('expo-image-picker') => require('expo-image-picker');

interface SystemCamera {
  requestAccess(): Promise<boolean>;
  /** Null when the person has changed his mind. */
  takePhoto(): Promise<PickedFile | null>;
  /** One that was taken while the system ended the app behind the camera. Given once. */
  takeLostPhoto(): Promise<PickedFile | null>;
}

const photoOf = (result: ImagePickerResult | ImagePickerErrorResult | null): PickedFile | null => {
  const photo = result && 'assets' in result ? result.assets?.[0] : null;
  if (!photo) return null;
  const { uri, mimeType: mime, fileName: name, width, height } = photo;
  return { uri, mime, name, width, height };
};

/** The phone's own app for photos. */
export const systemCamera: SystemCamera | null = {
  requestAccess: async () => (await imagePicker().requestCameraPermissionsAsync()).granted,
  takePhoto: async () =>
    photoOf(await imagePicker().launchCameraAsync({ mediaTypes: ['images'], quality: 1 })),
  takeLostPhoto: async () => photoOf(await imagePicker().getPendingResultAsync()),
};
