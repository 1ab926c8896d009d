export function setNavigationBarHidden(_isHidden: boolean) {}
export function setNavigationBarStyle(_isDark: boolean) {}

export const onNavigationBarShown =
  (_listener: () => void): (() => void) =>
  () => {};
