import type { EditState, EditStroke } from '@/model/types/media';
import { EditedImage } from '@/platform/edited-image';
import { getImageLayers } from './stroke-paths';

interface EditCanvasProps {
  state: EditState;
  /** The stroke being drawn. */
  live?: EditStroke | null;
  width: number;
  height: number;
}

export function EditCanvas({ state, live, width, height }: EditCanvasProps) {
  return <EditedImage image={state} layers={getImageLayers(state, live)} width={width} height={height} />;
}
