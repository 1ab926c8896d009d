import { gunzipSync, strFromU8 } from 'fflate';

/** Animations are small; one that unpacks to more than this is malicious. */
export const MAX_LOTTIE_BYTES = 4 * 1024 * 1024;

const staticValue = (k: number | number[]) => ({ a: 0, k });
const DEFAULT_LAYER_TRANSFORM = {
  o: staticValue(100),
  r: staticValue(0),
  p: staticValue([0, 0, 0]),
  a: staticValue([0, 0, 0]),
  s: staticValue([100, 100, 100]),
};

type Fields = Record<string, unknown>;
const isObject = (value: unknown): value is Fields => typeof value === 'object' && value !== null;

/** Returns the JSON text of an animation, compressed or not, repaired for playback. */
export function unpackLottie(bytes: Uint8Array): string {
  const animation: unknown = JSON.parse(strFromU8(unpack(bytes)));
  if (!repairLottie(animation)) throw new Error('a malformed animation');
  removeExpressions(animation);
  return JSON.stringify(animation);
}

function unpack(bytes: Uint8Array): Uint8Array {
  const isCompressed = bytes[0] === 0x1f && bytes[1] === 0x8b; // gzip signature
  // A compressed file ends with its size, and no more than that is unpacked.
  const size = isCompressed
    ? new DataView(bytes.buffer, bytes.byteOffset + bytes.length - 4).getUint32(0, true)
    : bytes.length;
  if (size > MAX_LOTTIE_BYTES) throw new Error(`the animation is too large: ${size} bytes`);
  return isCompressed ? gunzipSync(bytes) : bytes;
}

/** Expressions are programs, stored as text in `x`. An endless one would stop every sticker. */
function removeExpressions(value: unknown) {
  if (!isObject(value)) return;
  if (typeof value.x === 'string') delete value.x;
  for (const key in value) removeExpressions(value[key]);
}

/**
 * Gives every layer without a transform a default one, because players crash on it. Returns false if the
 * animation cannot be played.
 */
export function repairLottie(animation: unknown): boolean {
  if (!isObject(animation) || !repairLayers(animation.layers)) return false;
  const assets = animation.assets ?? [];
  return (
    Array.isArray(assets) &&
    assets.every((asset) => asset?.layers === undefined || repairLayers(asset.layers))
  );
}

function repairLayers(layers: unknown): boolean {
  if (!Array.isArray(layers)) return false;
  return layers.every((layer) => {
    if (!isObject(layer)) return false;
    if (!isObject(layer.ks)) layer.ks = DEFAULT_LAYER_TRANSFORM;
    return true;
  });
}
