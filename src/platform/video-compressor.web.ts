/** Browsers send videos unchanged. */
export async function compressVideo(
  _uri: string,
  _onProgress: (part: number) => void,
): Promise<string | null> {
  return null;
}
