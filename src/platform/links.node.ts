export const openedUrls: string[] = [];

export async function openUrl(url: string): Promise<void> {
  openedUrls.push(url);
}

export const openAppLink = async (_url: string): Promise<boolean> => false;

export const shareText = async (_text: string): Promise<'shared' | 'copied'> => 'shared';

export const openInAppBrowser = openUrl;

export const hasAppSettings: boolean = true;

export async function openAppSettings(): Promise<void> {}
