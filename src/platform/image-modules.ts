import { requireOptionalNativeModule } from 'expo';

/** A build may lack the modules for picking or cropping images. */
export const hasImageModules = (): boolean =>
  ['ExponentImagePicker', 'ExpoImageManipulator'].every((name) => requireOptionalNativeModule(name) !== null);
