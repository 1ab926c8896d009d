import type { PictureFile } from '@/model/types/media';

interface ImageEditorProps {
  sourceUri: string;
  onClose(): void;
  /** With a text that was written under the picture. */
  onSend?(picture: PictureFile, caption: string): void;
  /** In place of the last look with its text: takes the picture as soon as it is finished. */
  onDone?(picture: PictureFile): void;
}

export function ImageEditor(_props: ImageEditorProps) {
  return null;
}
