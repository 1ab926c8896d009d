import type { Locator } from '@playwright/test';

/** Draws photos, and drops them on the target like files from the desktop. */
export async function dropPhotos(target: Locator, count: number) {
  await target.evaluate(async (element, photoCount) => {
    const dataTransfer = new DataTransfer();
    for (let index = 0; index < photoCount; index++) {
      const canvas = new OffscreenCanvas(1600, 1200);
      const context = canvas.getContext('2d')!;
      context.fillStyle = `hsl(${index * 80}, 80%, 50%)`;
      context.fillRect(0, 0, 1600, 1200);
      const photo = await canvas.convertToBlob({ type: 'image/jpeg' });
      dataTransfer.items.add(new File([photo], `${index}.jpg`, { type: 'image/jpeg' }));
    }
    for (const type of ['dragenter', 'dragover', 'drop']) {
      element.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }));
    }
  }, count);
}
