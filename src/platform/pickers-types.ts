export interface PickedFile {
  uri: string;
  mime?: string;
  name?: string | null;
  width?: number;
  height?: number;
  /** In bytes, if the system reports it. */
  size?: number;
}

/** Browsers report 0 × 0 for what they cannot draw: an image, or another file chosen instead of one. */
export const isDrawable = ({ width }: PickedFile): boolean => width === undefined || width > 0;
