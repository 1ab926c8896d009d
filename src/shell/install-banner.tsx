/** Slot above the screens for an offer to install the app. Empty, because browsers show their own. */
export function InstallBanner() {
  return null;
}
