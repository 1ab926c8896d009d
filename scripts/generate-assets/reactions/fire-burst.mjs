// Small flames that shoot out of the reaction pill, 140 wide, and leave nothing behind.
import { getDrawing, transform } from '../drawings.mjs';
import { ball, fly, getProgress } from './motion.mjs';

const flame = transform(getDrawing('🔥'), { x: -64, y: -64 });

/** Direction in degrees, distance, size, start time. */
const FLAMES = [
  [-90, 40, 0.46, 0],
  [-128, 50, 0.2, 0.06],
  [-52, 50, 0.2, 0.08],
  [-160, 46, 0.16, 0.14],
  [-20, 46, 0.16, 0.12],
  [-108, 58, 0.15, 0.24],
  [-70, 58, 0.17, 0.28],
  [-145, 56, 0.13, 0.32],
  [-36, 56, 0.13, 0.34],
];
const SPARKS = Array.from({ length: 14 }, (_, index) => [
  index * 25.7 + 8,
  44 + ((index * 17) % 20),
  (index % 5) * 0.07,
]);

/** Returns the point at a direction and distance from the centre. */
const pointAt = (angle, reach) => [
  70 + reach * Math.cos((angle * Math.PI) / 180),
  70 + reach * Math.sin((angle * Math.PI) / 180),
];

export function drawFireBurst(t) {
  const glow = Math.sin(Math.PI * Math.min(1, t * 1.6)) ** 2;
  const ring = getProgress(t, 0, 0.4);
  const sparks = SPARKS.map(([angle, reach, since], index) =>
    fly(ball(index % 2 ? '#ffca28' : '#ff7043', 2.2), t, {
      since,
      until: since + 0.55,
      from: pointAt(angle, 8),
      to: pointAt(angle, reach),
      arc: 6,
    }),
  );
  const flames = FLAMES.map(([angle, reach, size, since]) =>
    fly(flame, t, {
      since,
      until: since + 0.62,
      from: pointAt(angle, 6),
      to: pointAt(angle, reach),
      size,
      rotate: (angle + 90) / 3,
    }),
  );
  return `<radialGradient id="glow"><stop stop-color="#ffb300" stop-opacity=".7"/><stop offset="1" stop-color="#ff6d00" stop-opacity="0"/></radialGradient>
    <circle cx="70" cy="70" r="${20 + 22 * glow}" fill="url(#glow)" opacity="${glow.toFixed(2)}"/>
    <circle cx="70" cy="70" r="${10 + 34 * ring}" fill="none" stroke="#ffab40" stroke-width="${(3 * (1 - ring)).toFixed(2)}" opacity="${ring > 0 ? (1 - ring).toFixed(2) : 0}"/>
    ${sparks.join('')}${flames.join('')}`;
}
