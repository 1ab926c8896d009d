/** Some browsers share only URLs, some nothing at all. */
export const canShareFiles = (): boolean =>
  navigator.canShare?.({ files: [new File([], 'photo.png', { type: 'image/png' })] }) ?? false;

export async function shareFile(uri: string, name: string, mime: string): Promise<void> {
  const content = await (await fetch(uri)).blob();
  const files = [new File([content], name, { type: mime })];
  if (!navigator.canShare?.({ files })) return;
  try {
    await navigator.share({ files });
  } catch (error) {
    // The user closed the share sheet, or the click was too long ago. The next click finds the file already
    // loaded.
    if (!['AbortError', 'NotAllowedError'].includes((error as Error).name)) throw error;
  }
}
