export const openedUrls: string[] = [];

export async function openUrl(url: string): Promise<void> {
  openedUrls.push(url);
}

export async function shareText(_text: string): Promise<void> {}

export const openInAppBrowser = openUrl;

export async function openAppSettings(): Promise<void> {}
