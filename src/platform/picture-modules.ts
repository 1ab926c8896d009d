import { requireOptionalNativeModule } from 'expo';

/** A build may lack what picks pictures or what cuts them. */
export const hasPictureModules = (): boolean =>
  ['ExponentImagePicker', 'ExpoImageManipulator'].every((name) => requireOptionalNativeModule(name) !== null);
