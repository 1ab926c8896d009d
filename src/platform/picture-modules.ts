import { requireOptionalNativeModule } from 'expo';

/** A build may lack the modules for picking or cropping images. */
export const hasPictureModules = (): boolean =>
  ['ExponentImagePicker', 'ExpoImageManipulator'].every((name) => requireOptionalNativeModule(name) !== null);
