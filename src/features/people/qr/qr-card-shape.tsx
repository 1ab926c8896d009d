import { useMemo } from 'react';
import { ClipPath, Defs, G, Image, Path, Rect, Text } from 'react-native-svg';
import { layoutQrCard } from './qr-card';
import { finderPositions, modulesPath, type QrMatrix } from './qr-matrix';

export const QR_LOGO = require('../../../../assets/logo.png');

interface QrCardShapeProps {
  x: number;
  y: number;
  width: number;
  matrix: QrMatrix;
  label: string;
  color: string;
}

/** White card with the code, for use inside an `Svg`. */
export function QrCardShape({ x, y, width, matrix, label, color }: QrCardShapeProps) {
  const path = useMemo(() => modulesPath(matrix), [matrix]);
  const card = layoutQrCard(width, matrix.count, label);
  const { plate, logo } = card;
  return (
    <G transform={`translate(${x} ${y})`}>
      <Defs>
        <ClipPath id="qr-logo">
          <Rect x={logo.offset} y={logo.offset} width={logo.side} height={logo.side} rx={logo.radius} />
        </ClipPath>
      </Defs>
      <Rect width={card.width} height={card.height} rx={card.radius} fill="#FFFFFF" />
      <G transform={`translate(${card.quietZone} ${card.quietZone}) scale(${card.moduleSide})`}>
        <Path d={path} fill={color} />
        {finderPositions(matrix.count).map(([left, top]) => (
          <G key={`${left}-${top}`}>
            <Rect
              x={left + 0.5}
              y={top + 0.5}
              width={6}
              height={6}
              rx={1.9}
              fill="none"
              stroke={color}
              strokeWidth={1}
            />
            <Rect x={left + 2} y={top + 2} width={3} height={3} rx={0.95} fill={color} />
          </G>
        ))}
      </G>
      <Rect
        x={plate.offset}
        y={plate.offset}
        width={plate.side}
        height={plate.side}
        rx={plate.radius}
        fill="#FFFFFF"
      />
      <Image
        x={logo.offset}
        y={logo.offset}
        width={logo.side}
        height={logo.side}
        href={QR_LOGO}
        preserveAspectRatio="xMidYMid slice"
        clipPath="url(#qr-logo)"
      />
      <Text
        x={card.width / 2}
        y={card.baseline}
        fill={color}
        fontSize={card.fontSize}
        fontWeight="700"
        fontFamily="Roboto, system-ui, -apple-system, 'Segoe UI', sans-serif"
        textAnchor="middle"
      >
        {label}
      </Text>
    </G>
  );
}
