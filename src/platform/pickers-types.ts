export interface PickedFile {
  uri: string;
  mime?: string;
  name?: string | null;
  width?: number;
  height?: number;
  /** In bytes, if the system reports it. */
  size?: number;
}

/** In browsers, files that cannot be displayed have a size of 0 × 0, whether they are images or not. */
export const isDrawable = ({ width }: PickedFile): boolean => width === undefined || width > 0;
