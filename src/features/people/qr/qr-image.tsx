import { useImperativeHandle, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Defs, Image, LinearGradient, Rect, Stop } from 'react-native-svg';
import { LOCAL_NOTO_EMOJI } from '@/features/emoji/noto-images';
import { QrCardShape } from './qr-card-shape';
import { getQrImageScale, projectVisibleEmojis, type QrImageProps } from './qr-image-props';

/** Time for the images inside to load; no event reports when they have. */
const RENDER_DELAY_MS = 700;

/** Drawing that is exported as the saved image. It is hidden below everything else. */
export function QrImage(props: QrImageProps) {
  const { ref, width, height, theme, matrix, label, card } = props;
  const drawing = useRef<Svg>(null);
  const scale = getQrImageScale(width);
  useImperativeHandle(ref, () => ({
    async render() {
      await new Promise((resolve) => setTimeout(resolve, RENDER_DELAY_MS));
      const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
      return new Promise((resolve, reject) => {
        if (!drawing.current) return reject(new Error('no drawing'));
        drawing.current.toDataURL((text) => resolve(text.replace(/^data:.*?,/, '')), size);
      });
    },
  }));
  return (
    <View style={StyleSheet.absoluteFill}>
      <Svg ref={drawing} width={width} height={height} viewBox={`0 0 ${width} ${height}`}>
        <Defs>
          <LinearGradient
            id="qr-ground"
            gradientUnits="userSpaceOnUse"
            x1={0}
            y1={0}
            x2={0.35 * width}
            y2={height}
          >
            <Stop offset={0} stopColor={theme.top} />
            <Stop offset={1} stopColor={theme.bottom} />
          </LinearGradient>
        </Defs>
        <Rect width={width} height={height} fill="url(#qr-ground)" />
        {projectVisibleEmojis(props).map(({ key, emoji, x, y, size, scale: emojiScale, opacity }) => (
          <Image
            key={key}
            x={x - (size * emojiScale) / 2}
            y={y - (size * emojiScale) / 2}
            width={size * emojiScale}
            height={size * emojiScale}
            opacity={opacity}
            href={LOCAL_NOTO_EMOJI[emoji]}
          />
        ))}
        <QrCardShape {...card} matrix={matrix} label={label} color={theme.qr} />
      </Svg>
    </View>
  );
}
