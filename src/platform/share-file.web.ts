/** Some browsers share addresses only, some nothing. */
export const canShareFiles = (): boolean =>
  navigator.canShare?.({ files: [new File([], 'photo.png', { type: 'image/png' })] }) ?? false;

export async function shareFile(uri: string, name: string, mime: string): Promise<void> {
  const content = await (await fetch(uri)).blob();
  const files = [new File([content], name, { type: mime })];
  if (!navigator.canShare?.({ files })) return;
  try {
    await navigator.share({ files });
  } catch (error) {
    // Closed by the user, or the press was too long ago: the next one finds the file at hand.
    if (!['AbortError', 'NotAllowedError'].includes((error as Error).name)) throw error;
  }
}
