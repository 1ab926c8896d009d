import type { EditState, EditStroke } from '@/model/types/media';
import { PaintedPicture } from '@/platform/painted-picture';
import { paintingOf } from './stroke-paths';

interface EditCanvasProps {
  state: EditState;
  /** The stroke being drawn. */
  live?: EditStroke | null;
  width: number;
  height: number;
}

export function EditCanvas({ state, live, width, height }: EditCanvasProps) {
  return <PaintedPicture picture={state} painting={paintingOf(state, live)} width={width} height={height} />;
}
