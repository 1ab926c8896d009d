type Unsubscribe = () => void;

/** A request from a mini app to the main window. The mini apps define the actions. */
export interface MiniAppDelegateRequest {
  callId: string;
  action: string;
  payload: unknown;
  session: unknown;
}

/** The services of the desktop app whose window displays this page. */
export interface DesktopShell {
  appVersion: string;
  /** Called when the user asks the desktop app to check for updates. */
  onCheckForUpdate?(callback: () => void): Unsubscribe | undefined;
  /** Reports the progress in percent. */
  onUpdateProgress(callback: (percent: number) => void): Unsubscribe;
  installUpdate(url: string): Promise<boolean>;
  isWindowHidden(): boolean;
  hasFile(attachmentId: string): Promise<boolean>;
  /** Resolves with null if the file could not be saved. */
  saveFile(attachmentId: string, name: string, bytes: Uint8Array): Promise<unknown>;
  showInFolder(attachmentId: string): Promise<void>;
  /** Resolves with true if the mini app got its own window. */
  openMiniAppWindow?(launch: unknown): Promise<boolean>;
  /** Only in the window of a mini app. */
  miniAppWindow?: {
    session(): unknown;
    close(): void;
    delegate(action: string, payload?: unknown): Promise<unknown>;
  };
  onMiniAppDelegate?(handler: (request: MiniAppDelegateRequest) => void): Unsubscribe | undefined;
  answerMiniAppDelegate?(callId: string, result: unknown): void;
}

/** Returns null in a browser and on a phone. */
export function getDesktopShell(): DesktopShell | null {
  const page = globalThis as { window?: { kestrupDesktop?: DesktopShell } };
  return page.window?.kestrupDesktop ?? null;
}

/** Makes sure that the shell has stored the attachment's file. Returns false if the file is unavailable. */
export async function ensureDesktopFile(
  shell: DesktopShell,
  attachmentId: string,
  name: string,
  fileUrl: string,
): Promise<boolean> {
  if (await shell.hasFile(attachmentId)) return true;
  const response = await fetch(fileUrl);
  if (!response.ok) return false;
  const bytes = new Uint8Array(await response.arrayBuffer());
  return (await shell.saveFile(attachmentId, name, bytes)) !== null;
}

/** Returns the label for saving a photo or video, either as a file or in the phone's gallery. */
export function saveMediaLabel(isSavedAsFile: boolean): string {
  if (!isSavedAsFile) return 'Сохранить в галерею';
  return getDesktopShell() ? 'Сохранить' : 'Скачать';
}
