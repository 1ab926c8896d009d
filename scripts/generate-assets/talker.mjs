// A person speaking into the camera of a video note, in front of a landscape.
import { paint, SCENES } from './scenery.mjs';

export const TALKER_SIZE = 384;

const isInside = (x, y, [centreX, centreY, radiusX, radiusY]) =>
  Math.hypot((x - centreX) / radiusX, (y - centreY) / radiusY) < 1;

/** `loudness` from 0 to 1 opens the mouth. */
export function paintTalker(time, loudness) {
  const pixels = paint(SCENES.sunset, TALKER_SIZE, TALKER_SIZE, time);
  const sway = Math.sin(time * 1.7) * 0.008;
  const isBlinking = time % 2.6 < 0.14;
  const mouth = [0.5 + sway, 0.62, 0.055, 0.008 + loudness * 0.04];
  /** Ellipses as [x, y, horizontal radius, vertical radius], and their colours. The last one is in front. */
  const shapes = [
    [
      [0.5, 1.08, 0.36, 0.3],
      [44, 110, 122],
    ], // jacket
    [
      [0.5, 0.78, 0.08, 0.12],
      [214, 160, 130],
    ], // neck
    [
      [0.5 + sway, 0.41, 0.205, 0.2],
      [70, 42, 32],
    ], // hair
    [
      [0.5 + sway, 0.5, 0.17, 0.22],
      [236, 186, 154],
    ], // face
    [
      [0.5 + sway, 0.295, 0.2, 0.1],
      [196, 74, 58],
    ], // hat
    [
      [0.5 + sway, 0.19, 0.032, 0.032],
      [240, 232, 214],
    ], // pompom
    [
      [0.435 + sway, 0.48, 0.018, isBlinking ? 0.003 : 0.02],
      [44, 34, 34],
    ], // eyes
    [
      [0.565 + sway, 0.48, 0.018, isBlinking ? 0.003 : 0.02],
      [44, 34, 34],
    ],
    [
      [0.5 + sway, 0.55, 0.014, 0.01],
      [214, 150, 120],
    ], // nose
    [mouth, [122, 42, 44]],
  ];
  for (let row = 0; row < TALKER_SIZE; row += 1) {
    for (let column = 0; column < TALKER_SIZE; column += 1) {
      const shape = shapes.findLast(([ellipse]) =>
        isInside(column / TALKER_SIZE, row / TALKER_SIZE, ellipse),
      );
      if (shape) pixels.set(shape[1], (row * TALKER_SIZE + column) * 3);
    }
  }
  return pixels;
}
