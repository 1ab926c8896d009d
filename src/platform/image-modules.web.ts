export const hasImageModules = (): boolean => true;
