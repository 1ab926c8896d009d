/** A picture on the home screen that opens an address of the app. */
export interface HomeShortcut {
  id: string;
  label: string;
  uri: string;
  iconUri: string | null;
  /** Where there is no picture, the first letter of the text on this colour stands for it. */
  fallbackColor: string;
  fallbackText: string;
}

export interface HomeShortcutModule {
  isSupported(): boolean;
  /** "added", or whatever else the system knows. */
  getStatus(id: string): Promise<string>;
  /** True when the system asks the user now. */
  requestPin(shortcut: HomeShortcut): Promise<boolean>;
  addListener(event: 'onShortcutPinned', listener: (event: { id: string }) => void): { remove(): void };
}
