/** The place above the screens for an offer to install the app; browsers make their own. */
export function InstallBanner() {
  return null;
}
