import { Asset } from 'expo-asset';
import { useImperativeHandle } from 'react';
import { LOCAL_NOTO_EMOJI } from '@/features/emoji/noto-images';
import { layoutQrCard } from './qr-card';
import { QR_LOGO } from './qr-card-shape';
import { getQrImageScale, projectVisibleEmojis, type QrImageProps } from './qr-image-props';
import { finderPositions, modulesPath } from './qr-matrix';

/** Renders nothing: the browser draws the image on demand. */
export function QrImage(props: QrImageProps) {
  useImperativeHandle(props.ref, () => ({ render: () => renderQrImage(props) }));
  return null;
}

/** Returns null if the image cannot be loaded: the rest is worth saving without it. */
async function loadImage(source: number | undefined): Promise<HTMLImageElement | null> {
  if (source === undefined) return null;
  const image = new Image();
  image.src = Asset.fromModule(source).uri;
  return image.decode().then(
    () => image,
    () => null,
  );
}

async function renderQrImage(input: QrImageProps): Promise<string> {
  const { width, height, theme, emojis } = input;
  const scale = getQrImageScale(width);
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(width * scale);
  canvas.height = Math.round(height * scale);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no canvas');
  const emojiImages = new Map(
    await Promise.all(
      [...new Set(emojis)].map(async (emoji) => [emoji, await loadImage(LOCAL_NOTO_EMOJI[emoji])] as const),
    ),
  );
  const logo = await loadImage(QR_LOGO);

  context.scale(scale, scale);
  const gradient = context.createLinearGradient(0, 0, 0.35 * width, height);
  gradient.addColorStop(0, theme.top);
  gradient.addColorStop(1, theme.bottom);
  context.fillStyle = gradient;
  context.fillRect(0, 0, width, height);
  for (const { emoji, x, y, size, scale: emojiScale, opacity } of projectVisibleEmojis(input)) {
    const emojiImage = emojiImages.get(emoji);
    const side = size * emojiScale;
    context.globalAlpha = opacity;
    if (emojiImage) context.drawImage(emojiImage, x - side / 2, y - side / 2, side, side);
  }
  context.globalAlpha = 1;
  drawCard(context, input, logo);
  return canvas.toDataURL('image/png').replace(/^data:.*?,/, '');
}

function drawCard(
  context: CanvasRenderingContext2D,
  { card: { x, y, width }, matrix, label, theme }: QrImageProps,
  logoImage: HTMLImageElement | null,
) {
  const card = layoutQrCard(width, matrix.count, label);
  const { plate, logo } = card;
  const fill = (color: string, left: number, top: number, w: number, h: number, radius: number) => {
    context.fillStyle = color;
    context.beginPath();
    context.roundRect(left, top, w, h, radius);
    context.fill();
  };
  context.translate(x, y);
  fill('#FFFFFF', 0, 0, card.width, card.height, card.radius);

  context.save();
  context.translate(card.quietZone, card.quietZone);
  context.scale(card.moduleSide, card.moduleSide);
  context.fillStyle = theme.qr;
  context.fill(new Path2D(modulesPath(matrix)));
  context.strokeStyle = theme.qr;
  context.lineWidth = 1;
  for (const [left, top] of finderPositions(matrix.count)) {
    context.beginPath();
    context.roundRect(left + 0.5, top + 0.5, 6, 6, 1.9);
    context.stroke();
    fill(theme.qr, left + 2, top + 2, 3, 3, 0.95);
  }
  context.restore();

  fill('#FFFFFF', plate.offset, plate.offset, plate.side, plate.side, plate.radius);
  if (logoImage) {
    context.save();
    context.beginPath();
    context.roundRect(logo.offset, logo.offset, logo.side, logo.side, logo.radius);
    context.clip();
    context.drawImage(logoImage, logo.offset, logo.offset, logo.side, logo.side);
    context.restore();
  }
  context.fillStyle = theme.qr;
  context.font = `700 ${card.fontSize}px system-ui, -apple-system, 'Segoe UI', Roboto, sans-serif`;
  context.textAlign = 'center';
  context.fillText(label, card.width / 2, card.baseline);
}
