const HEADER_BYTES = 12;
const CHUNK_HEADER_BYTES = 8;
const MAX_LOOPS = 0xffff;
/** The shortest time for which viewers display a frame. */
const MIN_FRAME_MS = 10;
/** Offset in the content of an ANIM chunk. */
const LOOP_COUNT_OFFSET = 4;
/** Offset in the content of an ANMF chunk. */
const FRAME_DURATION_OFFSET = 12;

/** Changes an animated WebP in place, so that it plays at least this often and this long, and then stops. */
export function patchLoopCount(bytes: Uint8Array, minLoops: number, minDurationMs = 0) {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const readChunkName = (offset: number) => String.fromCharCode(...bytes.subarray(offset, offset + 4));
  if (bytes.length < HEADER_BYTES || readChunkName(0) !== 'RIFF' || readChunkName(8) !== 'WEBP')
    throw new Error('Invalid WebP');

  let animationOffset: number | null = null;
  let frames = 0;
  let durationMs = 0;
  for (let offset = HEADER_BYTES; offset + CHUNK_HEADER_BYTES <= bytes.length; ) {
    const name = readChunkName(offset);
    const size = view.getUint32(offset + 4, true);
    const contentOffset = offset + CHUNK_HEADER_BYTES;
    if (contentOffset + size > bytes.length) throw new Error('Invalid WebP chunk');
    if (name === 'ANIM' && size >= 6) animationOffset = contentOffset;
    if (name === 'ANMF' && size >= 16) {
      frames += 1;
      const frameMs = view.getUint32(contentOffset + FRAME_DURATION_OFFSET, true) & 0xffffff; // 3 bytes
      durationMs += Math.max(MIN_FRAME_MS, frameMs);
    }
    offset = contentOffset + size + (size % 2);
  }
  if (animationOffset === null || frames < 2) throw new Error('WebP is not animated');

  const loops = Math.max(minLoops, Math.ceil(minDurationMs / durationMs));
  if (loops > MAX_LOOPS) throw new Error('WebP loop count out of range');
  view.setUint16(animationOffset + LOOP_COUNT_OFFSET, loops, true);
  return { bytes, durationMs: durationMs * loops };
}
