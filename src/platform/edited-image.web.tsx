import { type CSSProperties, useId } from 'react';
import type { EditedImageProps } from './edited-image-props';
import type { ImageStroke } from './image-types';

/** Displays what `renderEditedImage` writes to a file. */
export function EditedImage({ image, layers, width, height, isCropped }: EditedImageProps) {
  const id = useId();
  const { matrix, revealed, lines = [] } = layers;
  return (
    <div style={{ position: 'relative', width, height, overflow: 'hidden', pointerEvents: 'none' }}>
      {matrix ? (
        <svg width={0} height={0} style={{ position: 'absolute' }} aria-hidden>
          <filter id={`${id}colors`} x="0" y="0" width="100%" height="100%" colorInterpolationFilters="sRGB">
            <feColorMatrix type="matrix" values={matrix.join(' ')} />
          </filter>
        </svg>
      ) : null}
      <img
        src={image.uri}
        alt=""
        draggable={false}
        decoding="sync" // otherwise the previous image appears briefly in the shape of this one
        style={{
          ...FILL_PARENT,
          objectFit: isCropped ? 'cover' : 'fill',
          filter: matrix && `url(#${id}colors)`,
          // In its own layer: repainting a photo with every line the user draws takes several frames.
          willChange: 'transform',
        }}
      />
      <svg
        viewBox={`0 0 ${image.width} ${image.height}`}
        preserveAspectRatio={isCropped ? 'xMidYMid slice' : 'none'}
        style={FILL_PARENT}
        aria-hidden
      >
        {revealed ? (
          <>
            <mask
              id={`${id}revealed`}
              maskUnits="userSpaceOnUse"
              x={0}
              y={0}
              width={image.width}
              height={image.height}
            >
              <Lines lines={revealed.lines} />
            </mask>
            <image
              href={revealed.uri}
              width={image.width}
              height={image.height}
              preserveAspectRatio="none"
              mask={`url(#${id}revealed)`}
            />
          </>
        ) : null}
        <Lines lines={lines} />
      </svg>
    </div>
  );
}

function Lines({ lines }: { lines: ImageStroke[] }) {
  return lines.map(({ path, width, color }, index) => (
    <path
      // biome-ignore lint/suspicious/noArrayIndexKey: lines are only added and removed at the end
      key={index}
      d={path}
      fill="none"
      stroke={color}
      strokeWidth={width}
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  ));
}

const FILL_PARENT: CSSProperties = { position: 'absolute', inset: 0, width: '100%', height: '100%' };
