/** An icon on the home screen that opens a link in the app. */
export interface HomeShortcut {
  id: string;
  label: string;
  uri: string;
  iconUri: string | null;
  /** Used if there is no icon: the first letter of the text on this colour. */
  fallbackColor: string;
  fallbackText: string;
}

export interface HomeShortcutModule {
  isSupported(): boolean;
  /** "added", or any other state that the system reports. */
  getStatus(id: string): Promise<string>;
  /** Returns true if the system now asks the user. */
  requestPin(shortcut: HomeShortcut): Promise<boolean>;
  addListener(event: 'onShortcutPinned', listener: (event: { id: string }) => void): { remove(): void };
}
