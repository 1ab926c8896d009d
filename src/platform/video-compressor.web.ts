/** Browsers send videos as they are. */
export async function compressVideo(
  _uri: string,
  _onProgress: (part: number) => void,
): Promise<string | null> {
  return null;
}
