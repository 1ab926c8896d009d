import { Image } from 'expo-image';
import { type ReactElement, useId, useState } from 'react';
import { PixelRatio, StyleSheet, useWindowDimensions, View } from 'react-native';
import Svg, { Defs, G, LinearGradient, Path, RadialGradient, Rect, Stop, Use } from 'react-native-svg';
import {
  type ColorThemeId,
  DEFAULT_PATTERNS,
  type ThemeScheme,
  useThemeStore,
  type WallpaperChoice,
  type WallpaperPatternId,
} from '@/store/theme-store';
import { colorThemeById, type WallpaperLook } from './palettes';
import { useThemeScheme } from './use-theme';
import { WALLPAPER_PATTERNS } from './wallpaper-patterns';
import { useWallpaperPhoto } from './wallpaper-photo';
import { tilePositions } from './wallpaper-tiles';

/**
 * Layout units per pattern unit: the same number of pixels on every phone. On the coarse pixels of an
 * ordinary monitor, that would make the drawings huge.
 */
const PATTERN_SCALE = 3.2 / Math.max(2, PixelRatio.get());

export interface ChatWallpaperProps {
  /** Without these three, the user's wallpaper in the current theme. */
  choice?: WallpaperChoice;
  scheme?: ThemeScheme;
  colorTheme?: ColorThemeId;
  /** Shrinks the pattern for previews. */
  zoom?: number;
  /** Approximate preview size: until it is measured, tiles for the whole window would be rendered. */
  size?: WallpaperSize;
}

export interface WallpaperSize {
  width: number;
  height: number;
}

/** The background of a chat. Fills its parent and ignores touches. */
export function ChatWallpaper({ choice, scheme, colorTheme, zoom = 1, size }: ChatWallpaperProps) {
  const currentScheme = useThemeScheme();
  const usedScheme = scheme ?? currentScheme;
  const userChoice = useThemeStore((state) => state.wallpapers[usedScheme].choice);
  const userColorTheme = useThemeStore((state) => state.colorTheme);
  const usedChoice = choice ?? userChoice;
  const look = colorThemeById(colorTheme ?? userColorTheme).looks[usedScheme];

  const renderPattern = (id: WallpaperPatternId) => (
    <PatternWallpaper id={id} look={look} scale={PATTERN_SCALE * zoom} size={size} />
  );
  if (usedChoice.kind === 'photo') {
    return (
      <PhotoWallpaper
        key={usedChoice.uri}
        path={usedChoice.uri}
        dim={look.photoDim}
        fallback={renderPattern(DEFAULT_PATTERNS[usedScheme])}
      />
    );
  }
  if (usedChoice.kind === 'color')
    return <ColorWallpaper color={usedChoice.color} color2={usedChoice.color2} />;
  return renderPattern(usedChoice.id);
}

interface PhotoWallpaperProps {
  path: string;
  dim: string | null;
  /** Replaces a photo that no longer exists, or cannot be displayed. */
  fallback: ReactElement;
}

function PhotoWallpaper({ path, dim, fallback }: PhotoWallpaperProps) {
  const uri = useWallpaperPhoto(path);
  const [isBroken, setBroken] = useState(false);
  if (uri === null || isBroken) return fallback;
  return (
    <View style={styles.layer}>
      {uri ? (
        <Image
          source={uri}
          style={styles.layer}
          contentFit="cover"
          accessible={false}
          onError={() => setBroken(true)}
        />
      ) : null}
      {dim ? <View style={[styles.layer, { backgroundColor: dim }]} /> : null}
    </View>
  );
}

/** In browsers, the whole page shares IDs. They must not contain the special characters of React's IDs. */
const useDrawingId = () => `wallpaper${useId().replace(/\W/g, '')}`;

export function ColorWallpaper({ color, color2 }: { color: string; color2?: string | null }) {
  const id = useDrawingId();
  if (!color2) return <View style={[styles.layer, { backgroundColor: color }]} />;
  return (
    <View style={styles.layer}>
      <Svg width="100%" height="100%" viewBox="0 0 100 100" preserveAspectRatio="none">
        <Defs>
          <LinearGradient id={id} x1="0" y1="0" x2="1" y2="1">
            <Stop offset="0" stopColor={color} />
            <Stop offset="1" stopColor={color2} />
          </LinearGradient>
        </Defs>
        <Rect width="100" height="100" fill={`url(#${id})`} />
      </Svg>
    </View>
  );
}

interface PatternWallpaperProps {
  id: WallpaperPatternId;
  look: WallpaperLook;
  /** Layout units per pattern unit. */
  scale: number;
  size?: WallpaperSize;
}

export function PatternWallpaper({ id, look, scale, size }: PatternWallpaperProps) {
  const window = useWindowDimensions();
  const [measured, setMeasured] = useState<WallpaperSize | undefined>(size);
  return (
    <View
      aria-hidden
      style={styles.layer}
      onLayout={({ nativeEvent: { layout } }) => {
        if (layout.width !== measured?.width || layout.height !== measured?.height) {
          setMeasured({ width: layout.width, height: layout.height });
        }
      }}
    >
      <LookBackground look={look} />
      <PatternTiles
        id={id}
        scale={scale}
        tint={look.patternTint}
        opacity={look.patternOpacity}
        width={measured?.width ?? window.width}
        height={measured?.height ?? window.height}
      />
    </View>
  );
}

function LookBackground({ look }: { look: WallpaperLook }) {
  const id = useDrawingId();
  return (
    <Svg style={styles.layer} width="100%" height="100%" viewBox="0 0 100 100" preserveAspectRatio="none">
      <Defs>
        <LinearGradient id={`${id}base`} x1="0" y1="0" x2="0" y2="1">
          {look.base.map((color, index) => (
            <Stop key={color} offset={index / (look.base.length - 1)} stopColor={color} />
          ))}
        </LinearGradient>
        {look.glows.map(({ color, opacity }, index) => (
          <RadialGradient key={color} id={`${id}glow${index}`} cx="0.5" cy="0.5" r="0.5">
            <Stop offset="0" stopColor={color} stopOpacity={opacity} />
            <Stop offset="1" stopColor={color} stopOpacity={0} />
          </RadialGradient>
        ))}
      </Defs>
      <Rect width="100" height="100" fill={`url(#${id}base)`} />
      {look.glows.map(({ cx, cy, rx, ry, color }, index) => (
        // The gradient adapts to its box, which makes it an ellipse.
        <Rect
          key={color}
          x={(cx - rx) * 100}
          y={(cy - ry) * 100}
          width={2 * rx * 100}
          height={2 * ry * 100}
          fill={`url(#${id}glow${index})`}
        />
      ))}
    </Svg>
  );
}

interface PatternTilesProps {
  id: WallpaperPatternId;
  scale: number;
  tint: string | null;
  opacity: number;
  width: number;
  height: number;
}

function PatternTiles({ id, scale, tint, opacity, width, height }: PatternTilesProps) {
  const tileId = useDrawingId();
  const pattern = WALLPAPER_PATTERNS[id];
  const tile = { width: pattern.width * scale, height: pattern.height * scale };
  return (
    <Svg style={styles.layer} width={width} height={height}>
      <Defs>
        <G id={tileId}>
          {pattern.layers.map((layer) => (
            <Path
              key={`${layer.fill}${layer.opacity}`}
              d={layer.d}
              fill={tint ?? layer.fill}
              fillOpacity={layer.opacity * opacity}
              fillRule={layer.fillRule}
            />
          ))}
        </G>
      </Defs>
      {tilePositions({ width, height }, tile).map(({ x, y }) => (
        <Use key={`${x} ${y}`} href={`#${tileId}`} transform={`translate(${x} ${y}) scale(${scale})`} />
      ))}
    </Svg>
  );
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, overflow: 'hidden', pointerEvents: 'none' },
});
