const HEAD = 12;
const CHUNK_HEAD = 8;
const MOST_LOOPS = 0xffff;
/** The shortest time for which viewers display a frame. */
const SHORTEST_FRAME_MS = 10;

/** Changes an animated WebP in place, so that it plays at least this often and this long, and then stops. */
export function patchLoopCount(bytes: Uint8Array, minLoops: number, minDurationMs = 0) {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const nameAt = (offset: number) => String.fromCharCode(...bytes.subarray(offset, offset + 4));
  if (bytes.length < HEAD || nameAt(0) !== 'RIFF' || nameAt(8) !== 'WEBP') throw new Error('Invalid WebP');

  let animation: number | null = null;
  let frames = 0;
  let lastsMs = 0;
  for (let offset = HEAD; offset + CHUNK_HEAD <= bytes.length; ) {
    const name = nameAt(offset);
    const size = view.getUint32(offset + 4, true);
    const content = offset + CHUNK_HEAD;
    if (content + size > bytes.length) throw new Error('Invalid WebP chunk');
    if (name === 'ANIM' && size >= 6) animation = content;
    if (name === 'ANMF' && size >= 16) {
      frames += 1;
      lastsMs += Math.max(SHORTEST_FRAME_MS, view.getUint32(content + 12, true) & 0xffffff);
    }
    offset = content + size + (size % 2);
  }
  if (animation === null || frames < 2) throw new Error('WebP is not animated');

  const loops = Math.max(minLoops, Math.ceil(minDurationMs / lastsMs));
  if (loops > MOST_LOOPS) throw new Error('WebP loop count out of range');
  view.setUint16(animation + 4, loops, true);
  return { bytes, durationMs: lastsMs * loops };
}
