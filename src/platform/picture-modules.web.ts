export const hasPictureModules = (): boolean => true;
