export function setNavigationBarHidden(_isHidden: boolean) {}

export const onNavigationBarShown =
  (_listener: () => void): (() => void) =>
  () => {};
