export interface PickedFile {
  uri: string;
  mime?: string;
  name?: string | null;
  width?: number;
  height?: number;
  /** In bytes, if the system tells it. */
  size?: number;
}

/** Browsers tell 0 × 0 of what they cannot draw: a picture, or another file that was chosen in place of one. */
export const isDrawable = ({ width }: PickedFile): boolean => width === undefined || width > 0;
