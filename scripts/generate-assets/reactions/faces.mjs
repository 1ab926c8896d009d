// Scenes for all emoji with a face. `parts` lists the shapes of each part by their index in the drawing;
// `animate` returns how each part, and the drawing as a `whole`, is transformed at a moment (stage.mjs).
import {
  blink,
  burst,
  cloud,
  confetti,
  drop,
  fly,
  getProgress,
  gleam,
  heart,
  keyframes,
  shake,
  snowflake,
  swell,
  twinkle,
} from './motion.mjs';

const tears = (t, moments, from, to) =>
  moments
    .map((since) => fly(drop(), t, { since, until: since + 0.16, from, to, arc: 10, size: 0.8 }))
    .join('');

export const FACES = {
  '😳': {
    durationMs: 2600,
    parts: {
      blushes: [3, 4],
      mouth: [5],
      brows: [6],
      rightEye: [7],
      rightPupil: [8],
      leftEye: [9],
      leftPupil: [10, 11],
    },
    animate: (t) => {
      const wide = 1 + 0.14 * swell(t, 0.05, 0.95);
      const look = { x: keyframes(t, 0, 0, -7, -7, 7, 7, 0, 0), y: keyframes(t, 0, 0, 3, 3, 3, 3, 0, 0) };
      return {
        whole: { y: keyframes(t, 0, -5, 2, 2, 2, 2, 2, 0) },
        blushes: { scaleX: 1 + 0.12 * swell(t), scaleY: 1 + 0.4 * swell(t) },
        mouth: { scaleX: 1 - 0.4 * swell(t), x: 2 * shake(t, 5) },
        brows: { y: keyframes(t, 0, -7, -7, -7, -7, -7, 0) },
        rightEye: { scale: wide },
        rightPupil: look,
        leftEye: { scale: wide },
        leftPupil: look,
      };
    },
  },
  '😂': {
    durationMs: 3620,
    parts: { rightTear: [4, 5], leftTear: [6, 7], laugh: [8, 9, 10, 11] },
    animate: (t) => {
      // Two fits of laughter with a breath between them.
      const fit =
        Math.sin(Math.PI * 4 * getProgress(t, 0.02, 0.42)) ** 2 +
        Math.sin(Math.PI * 4 * getProgress(t, 0.52, 0.92)) ** 2;
      return {
        whole: {
          rotate: keyframes(t, 0, -13, -13, -13, 0, 0, 13, 13, 13, 0, 0),
          y: -7 * fit,
          over:
            tears(t, [0.06, 0.16, 0.26], [16, 74], [-8, 112]) +
            tears(t, [0.56, 0.66, 0.76], [112, 74], [136, 112]),
        },
        laugh: { scaleY: 1 + 0.12 * fit },
        rightTear: { scale: 1 + 0.2 * fit, origin: [0, 0] },
        leftTear: { scale: 1 + 0.2 * fit, origin: [1, 0] },
      };
    },
  },
  '😍': {
    durationMs: 2880,
    parts: { mouth: [3], rightHeart: [4, 5, 6], leftHeart: [7, 8, 9] },
    animate: (t) => {
      const beat = 1 + 0.32 * (swell(t, 0.05, 0.25) + swell(t, 0.3, 0.5) + swell(t, 0.6, 0.85));
      return {
        whole: {
          rotate: keyframes(t, 0, -6, 6, -5, 0),
          over: [
            [0.12, 20, 4],
            [0.34, 104, 122],
            [0.56, 30, 12],
            [0.62, 96, 112],
          ]
            .map(([since, x, to]) =>
              fly(heart(), t, { since, until: since + 0.36, from: [x, 40], to: [to, -2] }),
            )
            .join(''),
        },
        mouth: { scaleY: 1 + 0.15 * swell(t, 0.3, 0.9) },
        rightHeart: { scale: beat },
        leftHeart: { scale: beat },
      };
    },
  },
  '😭': {
    durationMs: 3000,
    parts: { brows: [3], rightStream: [4, 5], leftStream: [6, 7], mouth: [9, 10, 11] },
    animate: (t, getPart) => {
      const streaks = Array.from({ length: 6 }, (_, index) => {
        const y = 40 + 84 * ((t * 4 + index / 6) % 1);
        return `M${index % 2 ? 29 : 38} ${y}v14M${index % 2 ? 99 : 90} ${y}v14`;
      }).join('');
      const opacity = Math.min(0.7, t * 8, (1 - t) * 8);
      const clip = `<clipPath id="streams">${getPart('rightStream')}${getPart('leftStream')}</clipPath>`;
      return {
        whole: {
          x: 1.6 * shake(t, 14),
          y: keyframes(t, 0, -4, 2, -4, 2, -4, 0),
          over: [0.1, 0.3, 0.5, 0.7]
            .map(
              (since) =>
                fly(drop(), t, {
                  since,
                  until: since + 0.2,
                  from: [24, 116],
                  to: [0, 128],
                  arc: 14,
                  size: 0.7,
                }) +
                fly(drop(), t, {
                  since: since + 0.07,
                  until: since + 0.27,
                  from: [104, 116],
                  to: [128, 128],
                  arc: 14,
                  size: 0.7,
                }),
            )
            .join(''),
        },
        brows: { y: keyframes(t, 0, -4, 0, -4, 0, -4, 0) },
        leftStream: {
          over: `${clip}<path clip-path="url(#streams)" stroke="#e1f5fe" stroke-width="4" stroke-linecap="round" opacity="${opacity}" d="${streaks}"/>`,
        },
        mouth: { scaleY: 1 + 0.16 * shake(t, 6), scaleX: 1 + 0.08 * swell(t), origin: [0.5, 0] },
      };
    },
  },
  '😲': {
    durationMs: 2080,
    parts: { eyes: [3, 4], mouth: [5, 6, 7] },
    animate: (t) => ({
      whole: {
        y: keyframes(t, 0, 5, -10, -4, -5, -5, -3, 0),
        scale: keyframes(t, 1, 0.93, 1.07, 1.02, 1.02, 1.02, 1),
      },
      eyes: { y: keyframes(t, 0, 2, -6, -5, -5, -5, 0), scaleY: blink(t, 0.8) },
      mouth: { scale: keyframes(t, 1, 0.6, 1.4, 1.25, 1.3, 1.25, 1), origin: [0.5, 0.3] },
    }),
  },
  '🤔': {
    durationMs: 3400,
    parts: { looks: [4, 5], brows: [6], hand: [7, 8, 9] },
    animate: (t) => ({
      whole: {
        rotate: keyframes(t, 0, 7, 7, 7, -5, -5, 0),
        over: twinkle(t, 110, 12, 0.72, 0.94, 1.3, '#ffca28'),
      },
      looks: { x: keyframes(t, 0, 0, 2, 2, -2, -2, 0) },
      brows: { y: keyframes(t, 0, -6, 0, -6, -6, 0, 0) },
      hand: {
        x: keyframes(t, 0, 5, -2, 5, -2, 5, 0),
        rotate: keyframes(t, 0, -5, 3, -5, 3, -5, 0),
        origin: [0.3, 1],
      },
    }),
  },
  '😎': {
    durationMs: 2700,
    parts: { smile: [3], glasses: [4, 5] },
    animate: (t, getPart) => {
      const eyes = `<g fill="#422b0d"><ellipse cx="40" cy="52" rx="7" ry="${9 * blink(t, 0.38)}"/><ellipse cx="88" cy="52" rx="7" ry="${9 * blink(t, 0.38)}"/></g>`;
      return {
        whole: { rotate: keyframes(t, 0, 0, 6, 6, 0, -5, -5, 0), y: keyframes(t, 0, 3, 3, 0, -4, 0, 0, 0) },
        smile: { scaleX: 1 + 0.12 * swell(t, 0.5, 1) },
        glasses: {
          y: keyframes(t, 0, 21, 21, 21, -3, 0, 0, 0, 0),
          under: t > 0 && t < 0.55 ? eyes : '',
          over: t > 0.6 ? gleam(getPart('glasses'), t, 0.6, 0.95) : '',
        },
      };
    },
  },
  '😱': {
    durationMs: 2300,
    parts: {
      rightHand: [6, 7, 8, 9],
      leftHand: [10, 11, 12, 13],
      leftEye: [14],
      rightEye: [16],
      mouth: [18],
    },
    animate: (t) => {
      const fear = swell(t, 0, 1);
      return {
        whole: { x: 3 * shake(t, 12), scale: 1 + 0.05 * fear },
        rightHand: { x: 3 * fear, y: -5 * fear, rotate: 3 * shake(t, 8) },
        leftHand: { x: -3 * fear, y: -5 * fear, rotate: -3 * shake(t, 8) },
        leftEye: { scale: 1 + 0.16 * fear },
        rightEye: { scale: 1 + 0.16 * fear },
        mouth: { scaleY: 1 + 0.3 * fear, scaleX: 1 - 0.1 * fear, origin: [0.5, 0.2] },
      };
    },
  },
  '😃': {
    durationMs: 2080,
    parts: { eyes: [3, 4], laugh: [5, 6, 7, 8] },
    animate: (t) => ({
      whole: {
        y: keyframes(t, 0, 4, -10, 2, -6, 1, 0),
        scaleY: keyframes(t, 1, 0.94, 1.03, 0.95, 1.02, 0.99, 1),
        origin: [0.5, 1],
      },
      eyes: { scaleY: keyframes(t, 1, 1, 0.4, 0.4, 0.4, 1, 1) },
      laugh: { scale: keyframes(t, 1, 0.92, 1.14, 1.14, 1.14, 1.04, 1), origin: [0.5, 0.2] },
    }),
  },
  '🤗': {
    durationMs: 2500,
    parts: { leftHand: [7, 8], rightHand: [9, 10], smile: [6], eyes: [11] },
    animate: (t) => {
      const open = keyframes(t, 0, 1, 1, -1, -0.8, -1, 0);
      return {
        whole: {
          scale: keyframes(t, 1, 0.94, 0.94, 0.95, 0.93, 0.95, 1),
          rotate: keyframes(t, 0, 0, 0, -5, 5, -5, 0),
          over:
            fly(heart(), t, { since: 0.45, until: 0.85, from: [18, 34], to: [2, 0] }) +
            fly(heart(), t, { since: 0.55, until: 0.95, from: [110, 34], to: [124, 0] }),
        },
        leftHand: {
          x: open > 0 ? -3 * open : -12 * open,
          y: -9 * open,
          rotate: -14 * open,
          origin: [0.5, 1],
        },
        rightHand: { x: open > 0 ? 3 * open : 12 * open, y: -9 * open, rotate: 14 * open, origin: [0.5, 1] },
        smile: { scaleX: 1 + 0.12 * swell(t) },
        eyes: { y: -2 * swell(t) },
      };
    },
  },
  '👀': {
    durationMs: 2900,
    parts: { left: [0, 1], leftPupil: [3], right: [4, 5, 6], rightPupil: [8] },
    animate: (t) => {
      const scaleY = blink(t, 0.5, 0.6);
      const look = {
        x: keyframes(t, 0, 24, 24, 24, 24, 0, 0, 12, 0),
        y: keyframes(t, 0, 0, 0, 0, 0, 0, -16, -16, 0),
      };
      return {
        whole: { scaleY, x: keyframes(t, 0, 4, 4, 4, 4, -3, -3, 0, 0) },
        leftPupil: look,
        rightPupil: look,
      };
    },
  },
  '🤡': {
    durationMs: 2600,
    parts: {
      mouth: [5],
      nose: [13],
      leftHair: [17, 18],
      rightHair: [19, 20],
      rightBrow: [16],
      leftBrow: [21],
    },
    animate: (t) => {
      const honk = swell(t, 0.12, 0.32) + swell(t, 0.4, 0.6);
      return {
        whole: {
          rotate: keyframes(t, 0, 0, -7, 7, -7, 7, 0),
          under: burst(['#ffca28', '#29b6f6', '#66bb6a', '#ec407a', '#ffca28', '#29b6f6'].map(confetti), t, {
            since: 0.55,
            until: 0.98,
            at: [64, 66],
            near: 50,
            reach: 82,
            spin: 200,
            size: 1.2,
          }),
        },
        nose: { scaleX: 1 + 0.45 * honk, scaleY: 1 + 0.3 * honk },
        mouth: { scaleX: 1 + 0.1 * honk },
        leftHair: { rotate: -12 * honk, y: -5 * honk, origin: [1, 1] },
        rightHair: { rotate: 12 * honk, y: -5 * honk, origin: [0, 1] },
        rightBrow: { y: -5 * honk },
        leftBrow: { y: -5 * honk },
      };
    },
  },
  '😈': {
    durationMs: 2700,
    parts: { horns: [1, 2], grin: [5], eyes: [6, 7] },
    animate: (t) => ({
      whole: { rotate: keyframes(t, 0, -9, -9, 9, 9, 0), y: keyframes(t, 0, 4, 4, 4, 4, 0) },
      horns: { scaleY: 1 + 0.12 * (swell(t, 0.1, 0.5) + swell(t, 0.5, 0.9)), origin: [0.5, 1] },
      grin: {
        scaleX: keyframes(t, 1, 1.25, 1.25, 1.25, 1.25, 1),
        scaleY: keyframes(t, 1, 1.1, 1.1, 1.1, 1.1, 1),
      },
      eyes: {
        scaleY: Math.min(keyframes(t, 1, 0.75, 0.75, 0.75, 0.75, 1), blink(t, 0.5)),
        y: keyframes(t, 0, 2, 2, 2, 2, 0),
      },
    }),
  },
  '👻': {
    durationMs: 3200,
    parts: { leftArm: [1, 2], rightArm: [3, 4], tongue: [12, 13], eye: [8, 9, 10] },
    animate: (t) => ({
      whole: {
        x: keyframes(t, 0, -7, 0, 7, 0),
        y: keyframes(t, 0, -9, 0, -9, 0),
        rotate: keyframes(t, 0, -6, 0, 6, 0),
        opacity: keyframes(t, 1, 1, 0.55, 1, 1),
      },
      leftArm: { rotate: 26 * shake(t, 3), origin: [1, 0.5] },
      rightArm: { rotate: -26 * shake(t, 3), origin: [0, 0.5] },
      tongue: { scaleY: 1 + 0.25 * shake(t, 5), origin: [0.5, 0] },
      eye: { scale: 1 + 0.25 * swell(t, 0.3, 0.7) },
    }),
  },
  '💀': {
    durationMs: 4320,
    parts: { leftSocket: [2], rightSocket: [3], nose: [4], teeth: [5] },
    animate: (t) => {
      const laugh = Math.abs(Math.sin(Math.PI * 8 * getProgress(t, 0.5, 0.9)));
      const stare = 1 + 0.14 * swell(t, 0.45, 0.95);
      return {
        whole: {
          rotate: 11 * shake(t, 6, 0.04, 0.36) + keyframes(t, 0, 0, 0, -8, -8, -8, 0),
          y: -7 * laugh,
          scaleY: 1 + 0.07 * laugh,
          origin: [0.5, 0.9],
        },
        leftSocket: { scale: stare },
        rightSocket: { scale: stare },
        teeth: { y: 3 * laugh },
      };
    },
  },
  '🥶': {
    durationMs: 2400,
    parts: { eyes: [8, 9], teeth: [14, 15, 16, 17, 18] },
    animate: (t) => ({
      whole: {
        x: 2.6 * shake(t, 16),
        over: [
          [0.02, 8],
          [0.2, 112],
          [0.36, 30],
          [0.5, 96],
          [0.6, 10],
        ]
          .map(([since, x]) =>
            fly(snowflake(), t, {
              since,
              until: since + 0.4,
              from: [x, -4],
              to: [x + 8, 90],
              spin: 120,
              size: 1.2,
            }),
          )
          .join(''),
      },
      eyes: { scaleY: blink(t, 0.3, 0.7) },
      teeth: { scaleY: 1 + 0.2 * shake(t, 12) },
    }),
  },
  '🙈': {
    durationMs: 2900,
    parts: { muzzle: [4], arms: [6, 7, 8] },
    animate: (t) => {
      const peek = keyframes(t, 0, 0, 1, 1, 1, 0, 0, 0);
      const eye = (x) =>
        `<g transform="translate(${x} 50)"><ellipse rx="8" ry="${9 * blink(t, 0.42)}" fill="#4e342e"/><circle cx="-2.5" cy="-3" r="2.4" fill="#fff"/></g>`;
      return {
        whole: {
          rotate: keyframes(t, 0, 0, -5, -5, -5, 0, 4, 0),
          y: keyframes(t, 0, -8, -8, -8, -8, 4, 0, 0),
          scale: keyframes(t, 1, 0.95, 0.93, 0.93, 0.93, 1, 1, 1),
        },
        muzzle: { scaleX: 1 + 0.2 * swell(t, 0.2, 0.7) },
        arms: { y: 24 * peek, under: peek > 0 ? eye(46) + eye(82) : '' },
      };
    },
  },
  '😔': {
    durationMs: 3300,
    parts: { mouth: [3], lids: [4] },
    animate: (t) => ({
      whole: {
        y: keyframes(t, 0, -4, -4, 7, 7, 7, 0),
        rotate: keyframes(t, 0, 0, 0, -5, -5, -5, 0),
        over: fly(cloud(), t, { since: 0.4, until: 0.88, from: [84, 104], to: [122, 96], size: 0.9 }),
      },
      mouth: {
        scaleX: keyframes(t, 1, 0.9, 0.9, 0.6, 0.6, 0.8, 1),
        scaleY: keyframes(t, 1, 1, 1, 1.5, 1.5, 1, 1),
      },
      lids: { y: keyframes(t, 0, -3, -3, 4, 4, 4, 0) },
    }),
  },
  '🤓': {
    durationMs: 2500,
    parts: { laugh: [3, 4, 5, 6], rightEye: [7, 8], leftEye: [9, 10], glasses: [11] },
    animate: (t) => {
      const large = keyframes(t, 1, 1, 1, 1.35, 1.35, 1.35, 1);
      return {
        whole: { rotate: keyframes(t, 0, 4, 4, -5, -5, -5, 0), over: twinkle(t, 108, 34, 0.45, 0.8, 1.6) },
        laugh: { scaleY: keyframes(t, 1, 0.85, 0.85, 1.1, 1.1, 1.1, 1), origin: [0.5, 0] },
        rightEye: { scale: large, scaleY: large * blink(t, 0.2) },
        leftEye: { scale: large, scaleY: large * blink(t, 0.2) },
        glasses: { y: keyframes(t, 0, 12, 12, -3, 0, 0, 0), rotate: keyframes(t, 0, 4, 4, -2, 0, 0, 0) },
      };
    },
  },
  '💩': {
    durationMs: 2400,
    parts: { leftPupil: [3, 4], rightPupil: [6, 7], smile: [8] },
    animate: (t) => {
      const jelly = shake(t, 4);
      const angle = t * Math.PI * 6;
      const insect = `<g transform="translate(${64 + 56 * Math.sin(angle)} ${24 + 16 * Math.cos(angle * 1.5)})" opacity="${Math.min(1, t * 10, (1 - t) * 10)}"><ellipse cx="-3" cy="-4" rx="4" ry="3" fill="#b0bec5"/><ellipse cx="3" cy="-4" rx="4" ry="3" fill="#b0bec5"/><circle r="3.6" fill="#37474f"/></g>`;
      const look = { x: 4 * Math.sin(angle) * Math.min(1, t * 8, (1 - t) * 8), y: -3 * swell(t) };
      return {
        whole: {
          scaleX: 1 + 0.08 * jelly,
          scaleY: 1 - 0.09 * jelly,
          origin: [0.5, 0.95],
          over: t > 0 && t < 1 ? insect : '',
        },
        leftPupil: look,
        rightPupil: look,
        smile: { scaleX: 1 + 0.1 * swell(t) },
      };
    },
  },
  '😡': {
    durationMs: 2200,
    parts: { face: [1, 2], scowl: [3, 4] },
    animate: (t) => {
      const rage = keyframes(t, 0, 0.6, 1, 1, 1, 0.6, 0);
      const steam = [0.25, 0.38, 0.51]
        .map(
          (since) =>
            fly(cloud('#b0bec5'), t, { since, until: since + 0.34, from: [20, 44], to: [-2, 2] }) +
            fly(cloud('#b0bec5'), t, { since, until: since + 0.34, from: [108, 44], to: [130, 2] }),
        )
        .join('');
      return {
        whole: { x: 3 * shake(t, 11, 0.15, 0.95), y: 8 * rage, scale: 1 - 0.12 * rage, under: steam },
        face: {
          over: `<circle cx="64" cy="64" r="58" fill="#d50000" opacity="${(0.5 * rage).toFixed(2)}"/>`,
        },
        scowl: { y: 5 * rage, scale: 1 + 0.1 * rage },
      };
    },
  },
  '🫡': {
    durationMs: 2080,
    parts: { mouth: [3], eyes: [5, 6, 7, 8], shadow: [4], hand: [9, 10, 11, 12] },
    animate: (t) => {
      const away = keyframes(t, 0, 1, 1, -0.12, 0, 0, 0, 0, 0);
      return {
        whole: {
          y: keyframes(t, 0, 3, 3, -4, 0, 0, 0, 0, 0),
          rotate: keyframes(t, 0, -4, -4, 2, 0, 0, 0, 0, 0),
        },
        hand: { x: 2 * away, y: 46 * away, rotate: -34 * away, origin: [0.3, 1] },
        shadow: { opacity: Math.max(0, 1 - 2 * Math.abs(away)) },
        eyes: { scaleY: blink(t, 0.7) },
        mouth: { scaleX: 1 - 0.12 * swell(t, 0.3, 1) },
      };
    },
  },
  '🙄': {
    durationMs: 2800,
    parts: { mouth: [3], leftIris: [5], rightIris: [8] },
    animate: (t) => {
      const angle = 2 * Math.PI * getProgress(t, 0.1, 0.75);
      const look = { x: 10 * Math.sin(angle), y: 9 * (1 - Math.cos(angle)) };
      return {
        whole: { rotate: keyframes(t, 0, 5, 5, -6, -6, 0), y: keyframes(t, 0, 0, 2, -3, -3, 0) },
        mouth: { x: keyframes(t, 0, 0, 5, -5, -5, 0), rotate: keyframes(t, 0, 0, -6, 6, 6, 0) },
        leftIris: look,
        rightIris: look,
      };
    },
  },
  '🎃': {
    durationMs: 2600,
    parts: { stalk: [3], mouth: [4, 5, 6], nose: [7, 8], rightEye: [10], leftEye: [12] },
    animate: (t) => {
      const light = t === 0 || t === 1 ? 1 : 0.62 + 0.38 * Math.abs(Math.cos(t * 23) * Math.cos(t * 9));
      const laugh = Math.abs(Math.sin(Math.PI * 4 * getProgress(t, 0.2, 0.85)));
      return {
        whole: {
          y: -9 * laugh,
          rotate: keyframes(t, 0, 0, -7, 7, -7, 0, 0),
          scaleY: 1 - 0.05 * shake(t, 6),
          origin: [0.5, 1],
        },
        stalk: { rotate: 12 * shake(t, 4), origin: [0.5, 1] },
        mouth: { scaleY: 1 + 0.14 * laugh, opacity: light },
        nose: { opacity: light },
        rightEye: { opacity: light },
        leftEye: { opacity: light },
      };
    },
  },
  '🎅': {
    durationMs: 2900,
    parts: { hat: [1, 2], eyes: [8, 9], beard: [12, 14], mouth: [15], nose: [16], brim: [17] },
    animate: (t) => {
      const laugh = Math.abs(Math.sin(Math.PI * 3 * getProgress(t, 0.08, 0.72)));
      return {
        whole: {
          y: -5 * laugh,
          rotate: keyframes(t, 0, -5, 5, -5, 0, 0),
          over: [
            [0.05, 4],
            [0.25, 118],
            [0.45, 10],
            [0.58, 108],
          ]
            .map(([since, x]) =>
              fly(snowflake(), t, {
                since,
                until: since + 0.42,
                from: [x, -6],
                to: [x + 6, 110],
                spin: 150,
                size: 1.1,
              }),
            )
            .join(''),
        },
        hat: { rotate: 3 * shake(t, 3) },
        eyes: { scaleY: blink(t, 0.8) },
        beard: { scaleY: 1 + 0.07 * laugh, origin: [0.5, 0] },
        mouth: { scaleY: 1 + 0.9 * laugh, origin: [0.5, 0] },
      };
    },
  },
  '⛄': {
    durationMs: 2700,
    parts: { rightArm: [0], leftArm: [1], hat: [2, 3] },
    animate: (t) => ({
      whole: {
        rotate: keyframes(t, 0, -5, 5, -5, 0),
        origin: [0.5, 1],
        under: [
          [0.02, 14],
          [0.16, 112],
          [0.3, 20],
          [0.42, 104],
          [0.55, 6],
          [0.6, 120],
        ]
          .map(([since, x]) =>
            fly(snowflake(), t, {
              since,
              until: since + 0.4,
              from: [x, -6],
              to: [x + 5, 118],
              spin: 150,
              size: 1.1,
            }),
          )
          .join(''),
      },
      rightArm: { rotate: -32 * Math.abs(shake(t, 3)), origin: [0, 1] },
      leftArm: { rotate: 14 * shake(t, 2), origin: [1, 1] },
      hat: { y: -13 * swell(t, 0.3, 0.7), rotate: 14 * swell(t, 0.3, 0.7) },
    }),
  },
  '🦄': {
    durationMs: 2800,
    parts: { mane: [11, 12], forelock: [0], eye: [10] },
    animate: (t) => ({
      whole: {
        rotate: keyframes(t, 0, 7, -9, 4, -3, 0),
        y: keyframes(t, 0, 3, -4, 0, 0, 0),
        origin: [0.6, 1],
        over:
          twinkle(t, 30, 8, 0.2, 0.5, 1.5, '#ffd54f') +
          twinkle(t, 6, 26, 0.35, 0.65, 1.2, '#f48fb1') +
          twinkle(t, 22, 34, 0.5, 0.8, 1, '#81d4fa') +
          twinkle(t, 50, 2, 0.6, 0.95, 1.2, '#b39ddb'),
      },
      mane: { rotate: 7 * shake(t, 3), scaleX: 1 + 0.08 * shake(t, 3), origin: [0.2, 0] },
      forelock: { rotate: 9 * shake(t, 3), origin: [0.5, 1] },
      eye: { scaleY: blink(t, 0.45, 0.85) },
    }),
  },
  '🐨': {
    durationMs: 2600,
    parts: { rightEar: [1, 3], leftEar: [4, 6], eyes: [7], nose: [12] },
    animate: (t) => ({
      whole: { rotate: keyframes(t, 0, -8, -8, 8, 8, 0), y: keyframes(t, 0, 2, 0, 2, 0, 0) },
      rightEar: { rotate: 12 * shake(t, 5, 0.1, 0.5) },
      leftEar: { rotate: -12 * shake(t, 5, 0.5, 0.9) },
      eyes: { scaleY: blink(t, 0.3, 0.42, 0.8) },
      nose: { scale: 1 + 0.1 * shake(t, 6) },
    }),
  },
};
