/** Larger images take longer and are read no better. Smaller ones lose codes photographed from afar. */
const WIDTHS = [800, 1600];
/** Set explicitly although it is the default: the package keeps the option that the camera used. */
const ALSO_LIGHT_ON_DARK = { inversionAttempts: 'attemptBoth' } as const;

/** Returns the text of the first QR code in an image, or null if there is none. */
export async function readQrCode(uri: string): Promise<string | null> {
  const { default: jsQR } = await import('jsqr');
  const image = new Image();
  image.src = uri;
  await image.decode();
  for (const width of WIDTHS) {
    const canvas = document.createElement('canvas');
    canvas.width = Math.min(width, image.naturalWidth);
    canvas.height = Math.round((canvas.width * image.naturalHeight) / image.naturalWidth);
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('no canvas');
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    const { data } = context.getImageData(0, 0, canvas.width, canvas.height);
    const text = jsQR(data, canvas.width, canvas.height, ALSO_LIGHT_ON_DARK)?.data;
    if (text) return text;
  }
  return null;
}
