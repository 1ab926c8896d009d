import { Image, type ImageSource } from 'expo-image';
import { View } from 'react-native';
import Svg, { Path, Rect } from 'react-native-svg';
import { encodeQrCode } from './qr-modules';

/** Quiet zone on each side of the code, in modules. */
const QUIET_ZONE = 2;
/** Slightly larger than a module, to avoid hairlines between neighbours. */
const MODULE_SIZE = 1.02;

interface QrCodeProps {
  value: string;
  size: number;
  color?: string;
  background?: string;
  /** Image on a plate over the centre. */
  logo?: ImageSource;
}

export function QrCode({ value, size, color = '#000000', background = '#FFFFFF', logo }: QrCodeProps) {
  const { side, dark } = encodeQrCode(value, logo !== undefined);
  const totalSide = side + 2 * QUIET_ZONE;
  const path = dark
    .map(({ x, y }) => `M${x + QUIET_ZONE} ${y + QUIET_ZONE}h${MODULE_SIZE}v${MODULE_SIZE}h-${MODULE_SIZE}z`)
    .join('');
  return (
    <View
      style={{ width: size, height: size }}
      accessible
      accessibilityRole="image"
      accessibilityLabel="QR-код"
    >
      <Svg width={size} height={size} viewBox={`0 0 ${totalSide} ${totalSide}`}>
        <Rect width={totalSide} height={totalSide} fill={background} />
        <Path d={path} fill={color} />
      </Svg>
      {logo ? <CentreLogo size={size} logo={logo} /> : null}
    </View>
  );
}

function CentreLogo({ size, logo }: { size: number; logo: ImageSource }) {
  const side = Math.round(size * 0.22);
  const gap = Math.round(Math.max(3, size * 0.022));
  const plate = side + 2 * gap;
  const radius = Math.round(plate * 0.26);
  const offset = (size - plate) / 2;
  return (
    <View
      style={{
        position: 'absolute',
        left: offset,
        top: offset,
        width: plate,
        height: plate,
        padding: gap,
        borderRadius: radius,
        backgroundColor: '#FFFFFF',
      }}
    >
      <Image
        source={logo}
        contentFit="cover"
        style={{ width: side, height: side, borderRadius: radius - gap }}
      />
    </View>
  );
}
