type Remover = () => void;

/** What a mini app asks of the main window; the mini apps know the actions. */
export interface MiniAppDelegateRequest {
  callId: string;
  action: string;
  payload: unknown;
  session: unknown;
}

/** The services of the desktop application whose window shows this page. */
export interface DesktopShell {
  appVersion: string;
  /** The person asked the application to look for an update. */
  onCheckForUpdate?(callback: () => void): Remover | undefined;
  /** Progress in percent. */
  onUpdateProgress(callback: (percent: number) => void): Remover;
  installUpdate(url: string): Promise<boolean>;
  isWindowHidden(): boolean;
  hasFile(attachmentId: string): Promise<boolean>;
  /** Null when the file could not be kept. */
  saveFile(attachmentId: string, name: string, bytes: Uint8Array): Promise<unknown>;
  showInFolder(attachmentId: string): Promise<void>;
  /** True when the mini app got a window of its own. */
  openMiniAppWindow?(launch: unknown): Promise<boolean>;
  /** Only in such a window. */
  miniAppWindow?: {
    session(): unknown;
    close(): void;
    delegate(action: string, payload?: unknown): Promise<unknown>;
  };
  onMiniAppDelegate?(handler: (request: MiniAppDelegateRequest) => void): Remover | undefined;
  answerMiniAppDelegate?(callId: string, result: unknown): void;
}

/** Null in a browser and on a phone. */
export function getDesktopShell(): DesktopShell | null {
  const page = globalThis as { window?: { kestrupDesktop?: DesktopShell } };
  return page.window?.kestrupDesktop ?? null;
}

/** Makes sure that the shell keeps the attachment's file; false when the file could not be had. */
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

export function saveMediaLabel(isFile: boolean): string {
  if (!isFile) return 'Сохранить в галерею';
  return getDesktopShell() ? 'Сохранить' : 'Скачать';
}
