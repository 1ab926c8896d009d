/** Browsers send videos unchanged. */
export async function compressVideo(
  _uri: string,
  _onProgress: (fraction: number) => void,
): Promise<string | null> {
  return null;
}
