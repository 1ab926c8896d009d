// Scenes for all emoji with a face. `parts` lists the shapes of each part by their index in the drawing; `at`
// returns the state of the parts at a moment.
import {
  blink,
  burst,
  cloud,
  drop,
  flake,
  flying,
  gleam,
  heart,
  paper,
  shake,
  span,
  swell,
  through,
  twinkle,
} from './motion.mjs';

const tears = (t, moments, from, to) =>
  moments
    .map((since) => flying(drop(), t, { since, until: since + 0.16, from, to, arc: 10, size: 0.8 }))
    .join('');

export const FACES = {
  '😳': {
    ms: 2600,
    parts: {
      blushes: [3, 4],
      mouth: [5],
      brows: [6],
      rightEye: [7],
      rightPupil: [8],
      leftEye: [9],
      leftPupil: [10, 11],
    },
    at: (t) => {
      const wide = 1 + 0.14 * swell(t, 0.05, 0.95);
      const look = { x: through(t, 0, 0, -7, -7, 7, 7, 0, 0), y: through(t, 0, 0, 3, 3, 3, 3, 0, 0) };
      return {
        whole: { y: through(t, 0, -5, 2, 2, 2, 2, 2, 0) },
        blushes: { scaleX: 1 + 0.12 * swell(t), scaleY: 1 + 0.4 * swell(t) },
        mouth: { scaleX: 1 - 0.4 * swell(t), x: 2 * shake(t, 5) },
        brows: { y: through(t, 0, -7, -7, -7, -7, -7, 0) },
        rightEye: { scale: wide },
        rightPupil: look,
        leftEye: { scale: wide },
        leftPupil: look,
      };
    },
  },
  '😂': {
    ms: 3620,
    parts: { rightTear: [4, 5], leftTear: [6, 7], laugh: [8, 9, 10, 11] },
    at: (t) => {
      // Two fits of laughter with a breath between them.
      const fit =
        Math.sin(Math.PI * 4 * span(t, 0.02, 0.42)) ** 2 + Math.sin(Math.PI * 4 * span(t, 0.52, 0.92)) ** 2;
      return {
        whole: {
          turn: through(t, 0, -13, -13, -13, 0, 0, 13, 13, 13, 0, 0),
          y: -7 * fit,
          over:
            tears(t, [0.06, 0.16, 0.26], [16, 74], [-8, 112]) +
            tears(t, [0.56, 0.66, 0.76], [112, 74], [136, 112]),
        },
        laugh: { scaleY: 1 + 0.12 * fit },
        rightTear: { scale: 1 + 0.2 * fit, around: [0, 0] },
        leftTear: { scale: 1 + 0.2 * fit, around: [1, 0] },
      };
    },
  },
  '😍': {
    ms: 2880,
    parts: { mouth: [3], rightHeart: [4, 5, 6], leftHeart: [7, 8, 9] },
    at: (t) => {
      const beat = 1 + 0.32 * (swell(t, 0.05, 0.25) + swell(t, 0.3, 0.5) + swell(t, 0.6, 0.85));
      return {
        whole: {
          turn: through(t, 0, -6, 6, -5, 0),
          over: [
            [0.12, 20, 4],
            [0.34, 104, 122],
            [0.56, 30, 12],
            [0.62, 96, 112],
          ]
            .map(([since, x, to]) =>
              flying(heart(), t, { since, until: since + 0.36, from: [x, 40], to: [to, -2] }),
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
    ms: 3000,
    parts: { brows: [3], rightStream: [4, 5], leftStream: [6, 7], mouth: [9, 10, 11] },
    at: (t, part) => {
      const running = Array.from({ length: 6 }, (_, index) => {
        const share = t * 4 + index / 6;
        const y = 40 + 84 * (share % 1);
        return `M${index % 2 ? 29 : 38} ${y}v14M${index % 2 ? 99 : 90} ${y}v14`;
      }).join('');
      const seen = Math.min(0.7, t * 8, (1 - t) * 8);
      const clip = `<clipPath id="streams">${part('rightStream')}${part('leftStream')}</clipPath>`;
      return {
        whole: {
          x: 1.6 * shake(t, 14),
          y: through(t, 0, -4, 2, -4, 2, -4, 0),
          over: [0.1, 0.3, 0.5, 0.7]
            .map(
              (since) =>
                flying(drop(), t, {
                  since,
                  until: since + 0.2,
                  from: [24, 116],
                  to: [0, 128],
                  arc: 14,
                  size: 0.7,
                }) +
                flying(drop(), t, {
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
        brows: { y: through(t, 0, -4, 0, -4, 0, -4, 0) },
        leftStream: {
          over: `${clip}<path clip-path="url(#streams)" stroke="#e1f5fe" stroke-width="4" stroke-linecap="round" opacity="${seen}" d="${running}"/>`,
        },
        mouth: { scaleY: 1 + 0.16 * shake(t, 6), scaleX: 1 + 0.08 * swell(t), around: [0.5, 0] },
      };
    },
  },
  '😲': {
    ms: 2080,
    parts: { eyes: [3, 4], mouth: [5, 6, 7] },
    at: (t) => ({
      whole: {
        y: through(t, 0, 5, -10, -4, -5, -5, -3, 0),
        scale: through(t, 1, 0.93, 1.07, 1.02, 1.02, 1.02, 1),
      },
      eyes: { y: through(t, 0, 2, -6, -5, -5, -5, 0), scaleY: blink(t, 0.8) },
      mouth: { scale: through(t, 1, 0.6, 1.4, 1.25, 1.3, 1.25, 1), around: [0.5, 0.3] },
    }),
  },
  '🤔': {
    ms: 3400,
    parts: { looks: [4, 5], brows: [6], hand: [7, 8, 9] },
    at: (t) => ({
      whole: {
        turn: through(t, 0, 7, 7, 7, -5, -5, 0),
        over: twinkle(t, 110, 12, 0.72, 0.94, 1.3, '#ffca28'),
      },
      looks: { x: through(t, 0, 0, 2, 2, -2, -2, 0) },
      brows: { y: through(t, 0, -6, 0, -6, -6, 0, 0) },
      hand: {
        x: through(t, 0, 5, -2, 5, -2, 5, 0),
        turn: through(t, 0, -5, 3, -5, 3, -5, 0),
        around: [0.3, 1],
      },
    }),
  },
  '😎': {
    ms: 2700,
    parts: { smile: [3], glasses: [4, 5] },
    at: (t, part) => {
      const eyes = `<g fill="#422b0d"><ellipse cx="40" cy="52" rx="7" ry="${9 * blink(t, 0.38)}"/><ellipse cx="88" cy="52" rx="7" ry="${9 * blink(t, 0.38)}"/></g>`;
      return {
        whole: { turn: through(t, 0, 0, 6, 6, 0, -5, -5, 0), y: through(t, 0, 3, 3, 0, -4, 0, 0, 0) },
        smile: { scaleX: 1 + 0.12 * swell(t, 0.5, 1) },
        glasses: {
          y: through(t, 0, 21, 21, 21, -3, 0, 0, 0, 0),
          under: t > 0 && t < 0.55 ? eyes : '',
          over: t > 0.6 ? gleam(part('glasses'), t, 0.6, 0.95) : '',
        },
      };
    },
  },
  '😱': {
    ms: 2300,
    parts: {
      rightHand: [6, 7, 8, 9],
      leftHand: [10, 11, 12, 13],
      leftEye: [14],
      rightEye: [16],
      mouth: [18],
    },
    at: (t) => {
      const fear = swell(t, 0, 1);
      return {
        whole: { x: 3 * shake(t, 12), scale: 1 + 0.05 * fear },
        rightHand: { x: 3 * fear, y: -5 * fear, turn: 3 * shake(t, 8) },
        leftHand: { x: -3 * fear, y: -5 * fear, turn: -3 * shake(t, 8) },
        leftEye: { scale: 1 + 0.16 * fear },
        rightEye: { scale: 1 + 0.16 * fear },
        mouth: { scaleY: 1 + 0.3 * fear, scaleX: 1 - 0.1 * fear, around: [0.5, 0.2] },
      };
    },
  },
  '😃': {
    ms: 2080,
    parts: { eyes: [3, 4], laugh: [5, 6, 7, 8] },
    at: (t) => ({
      whole: {
        y: through(t, 0, 4, -10, 2, -6, 1, 0),
        scaleY: through(t, 1, 0.94, 1.03, 0.95, 1.02, 0.99, 1),
        around: [0.5, 1],
      },
      eyes: { scaleY: through(t, 1, 1, 0.4, 0.4, 0.4, 1, 1) },
      laugh: { scale: through(t, 1, 0.92, 1.14, 1.14, 1.14, 1.04, 1), around: [0.5, 0.2] },
    }),
  },
  '🤗': {
    ms: 2500,
    parts: { leftHand: [7, 8], rightHand: [9, 10], smile: [6], eyes: [11] },
    at: (t) => {
      const open = through(t, 0, 1, 1, -1, -0.8, -1, 0);
      return {
        whole: {
          scale: through(t, 1, 0.94, 0.94, 0.95, 0.93, 0.95, 1),
          turn: through(t, 0, 0, 0, -5, 5, -5, 0),
          over:
            flying(heart(), t, { since: 0.45, until: 0.85, from: [18, 34], to: [2, 0] }) +
            flying(heart(), t, { since: 0.55, until: 0.95, from: [110, 34], to: [124, 0] }),
        },
        leftHand: { x: open > 0 ? -3 * open : -12 * open, y: -9 * open, turn: -14 * open, around: [0.5, 1] },
        rightHand: { x: open > 0 ? 3 * open : 12 * open, y: -9 * open, turn: 14 * open, around: [0.5, 1] },
        smile: { scaleX: 1 + 0.12 * swell(t) },
        eyes: { y: -2 * swell(t) },
      };
    },
  },
  '👀': {
    ms: 2900,
    parts: { left: [0, 1], leftPupil: [3], right: [4, 5, 6], rightPupil: [8] },
    at: (t) => {
      const scaleY = blink(t, 0.5, 0.6);
      const look = {
        x: through(t, 0, 24, 24, 24, 24, 0, 0, 12, 0),
        y: through(t, 0, 0, 0, 0, 0, 0, -16, -16, 0),
      };
      return {
        whole: { scaleY, x: through(t, 0, 4, 4, 4, 4, -3, -3, 0, 0) },
        leftPupil: look,
        rightPupil: look,
      };
    },
  },
  '🤡': {
    ms: 2600,
    parts: {
      mouth: [5],
      nose: [13],
      leftHair: [17, 18],
      rightHair: [19, 20],
      rightBrow: [16],
      leftBrow: [21],
    },
    at: (t) => {
      const honk = swell(t, 0.12, 0.32) + swell(t, 0.4, 0.6);
      return {
        whole: {
          turn: through(t, 0, 0, -7, 7, -7, 7, 0),
          under: burst(['#ffca28', '#29b6f6', '#66bb6a', '#ec407a', '#ffca28', '#29b6f6'].map(paper), t, {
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
        leftHair: { turn: -12 * honk, y: -5 * honk, around: [1, 1] },
        rightHair: { turn: 12 * honk, y: -5 * honk, around: [0, 1] },
        rightBrow: { y: -5 * honk },
        leftBrow: { y: -5 * honk },
      };
    },
  },
  '😈': {
    ms: 2700,
    parts: { horns: [1, 2], grin: [5], eyes: [6, 7] },
    at: (t) => ({
      whole: { turn: through(t, 0, -9, -9, 9, 9, 0), y: through(t, 0, 4, 4, 4, 4, 0) },
      horns: { scaleY: 1 + 0.12 * (swell(t, 0.1, 0.5) + swell(t, 0.5, 0.9)), around: [0.5, 1] },
      grin: {
        scaleX: through(t, 1, 1.25, 1.25, 1.25, 1.25, 1),
        scaleY: through(t, 1, 1.1, 1.1, 1.1, 1.1, 1),
      },
      eyes: {
        scaleY: Math.min(through(t, 1, 0.75, 0.75, 0.75, 0.75, 1), blink(t, 0.5)),
        y: through(t, 0, 2, 2, 2, 2, 0),
      },
    }),
  },
  '👻': {
    ms: 3200,
    parts: { leftArm: [1, 2], rightArm: [3, 4], tongue: [12, 13], eye: [8, 9, 10] },
    at: (t) => ({
      whole: {
        x: through(t, 0, -7, 0, 7, 0),
        y: through(t, 0, -9, 0, -9, 0),
        turn: through(t, 0, -6, 0, 6, 0),
        opacity: through(t, 1, 1, 0.55, 1, 1),
      },
      leftArm: { turn: 26 * shake(t, 3), around: [1, 0.5] },
      rightArm: { turn: -26 * shake(t, 3), around: [0, 0.5] },
      tongue: { scaleY: 1 + 0.25 * shake(t, 5), around: [0.5, 0] },
      eye: { scale: 1 + 0.25 * swell(t, 0.3, 0.7) },
    }),
  },
  '💀': {
    ms: 4320,
    parts: { leftSocket: [2], rightSocket: [3], nose: [4], teeth: [5] },
    at: (t) => {
      const laugh = Math.abs(Math.sin(Math.PI * 8 * span(t, 0.5, 0.9)));
      const stare = 1 + 0.14 * swell(t, 0.45, 0.95);
      return {
        whole: {
          turn: 11 * shake(t, 6, 0.04, 0.36) + through(t, 0, 0, 0, -8, -8, -8, 0),
          y: -7 * laugh,
          scaleY: 1 + 0.07 * laugh,
          around: [0.5, 0.9],
        },
        leftSocket: { scale: stare },
        rightSocket: { scale: stare },
        teeth: { y: 3 * laugh },
      };
    },
  },
  '🥶': {
    ms: 2400,
    parts: { eyes: [8, 9], teeth: [14, 15, 16, 17, 18] },
    at: (t) => ({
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
            flying(flake(), t, {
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
    ms: 2900,
    parts: { muzzle: [4], arms: [6, 7, 8] },
    at: (t) => {
      const peek = through(t, 0, 0, 1, 1, 1, 0, 0, 0);
      const eye = (x) =>
        `<g transform="translate(${x} 50)"><ellipse rx="8" ry="${9 * blink(t, 0.42)}" fill="#4e342e"/><circle cx="-2.5" cy="-3" r="2.4" fill="#fff"/></g>`;
      return {
        whole: {
          turn: through(t, 0, 0, -5, -5, -5, 0, 4, 0),
          y: through(t, 0, -8, -8, -8, -8, 4, 0, 0),
          scale: through(t, 1, 0.95, 0.93, 0.93, 0.93, 1, 1, 1),
        },
        muzzle: { scaleX: 1 + 0.2 * swell(t, 0.2, 0.7) },
        arms: { y: 24 * peek, under: peek > 0 ? eye(46) + eye(82) : '' },
      };
    },
  },
  '😔': {
    ms: 3300,
    parts: { mouth: [3], lids: [4] },
    at: (t) => ({
      whole: {
        y: through(t, 0, -4, -4, 7, 7, 7, 0),
        turn: through(t, 0, 0, 0, -5, -5, -5, 0),
        over: flying(cloud(), t, { since: 0.4, until: 0.88, from: [84, 104], to: [122, 96], size: 0.9 }),
      },
      mouth: {
        scaleX: through(t, 1, 0.9, 0.9, 0.6, 0.6, 0.8, 1),
        scaleY: through(t, 1, 1, 1, 1.5, 1.5, 1, 1),
      },
      lids: { y: through(t, 0, -3, -3, 4, 4, 4, 0) },
    }),
  },
  '🤓': {
    ms: 2500,
    parts: { laugh: [3, 4, 5, 6], rightEye: [7, 8], leftEye: [9, 10], glasses: [11] },
    at: (t) => {
      const large = through(t, 1, 1, 1, 1.35, 1.35, 1.35, 1);
      return {
        whole: { turn: through(t, 0, 4, 4, -5, -5, -5, 0), over: twinkle(t, 108, 34, 0.45, 0.8, 1.6) },
        laugh: { scaleY: through(t, 1, 0.85, 0.85, 1.1, 1.1, 1.1, 1), around: [0.5, 0] },
        rightEye: { scale: large, scaleY: large * blink(t, 0.2) },
        leftEye: { scale: large, scaleY: large * blink(t, 0.2) },
        glasses: { y: through(t, 0, 12, 12, -3, 0, 0, 0), turn: through(t, 0, 4, 4, -2, 0, 0, 0) },
      };
    },
  },
  '💩': {
    ms: 2400,
    parts: { leftPupil: [3, 4], rightPupil: [6, 7], smile: [8] },
    at: (t) => {
      const jelly = shake(t, 4);
      const angle = t * Math.PI * 6;
      const fly = `<g transform="translate(${64 + 56 * Math.sin(angle)} ${24 + 16 * Math.cos(angle * 1.5)})" opacity="${Math.min(1, t * 10, (1 - t) * 10)}"><ellipse cx="-3" cy="-4" rx="4" ry="3" fill="#b0bec5"/><ellipse cx="3" cy="-4" rx="4" ry="3" fill="#b0bec5"/><circle r="3.6" fill="#37474f"/></g>`;
      const look = { x: 4 * Math.sin(angle) * Math.min(1, t * 8, (1 - t) * 8), y: -3 * swell(t) };
      return {
        whole: {
          scaleX: 1 + 0.08 * jelly,
          scaleY: 1 - 0.09 * jelly,
          around: [0.5, 0.95],
          over: t > 0 && t < 1 ? fly : '',
        },
        leftPupil: look,
        rightPupil: look,
        smile: { scaleX: 1 + 0.1 * swell(t) },
      };
    },
  },
  '😡': {
    ms: 2200,
    parts: { face: [1, 2], scowl: [3, 4] },
    at: (t) => {
      const rage = through(t, 0, 0.6, 1, 1, 1, 0.6, 0);
      const steam = [0.25, 0.38, 0.51]
        .map(
          (since) =>
            flying(cloud('#b0bec5'), t, { since, until: since + 0.34, from: [20, 44], to: [-2, 2] }) +
            flying(cloud('#b0bec5'), t, { since, until: since + 0.34, from: [108, 44], to: [130, 2] }),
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
    ms: 2080,
    parts: { mouth: [3], eyes: [5, 6, 7, 8], shadow: [4], hand: [9, 10, 11, 12] },
    at: (t) => {
      const away = through(t, 0, 1, 1, -0.12, 0, 0, 0, 0, 0);
      return {
        whole: { y: through(t, 0, 3, 3, -4, 0, 0, 0, 0, 0), turn: through(t, 0, -4, -4, 2, 0, 0, 0, 0, 0) },
        hand: { x: 2 * away, y: 46 * away, turn: -34 * away, around: [0.3, 1] },
        shadow: { opacity: Math.max(0, 1 - 2 * Math.abs(away)) },
        eyes: { scaleY: blink(t, 0.7) },
        mouth: { scaleX: 1 - 0.12 * swell(t, 0.3, 1) },
      };
    },
  },
  '🙄': {
    ms: 2800,
    parts: { mouth: [3], leftIris: [5], rightIris: [8] },
    at: (t) => {
      const angle = 2 * Math.PI * span(t, 0.1, 0.75);
      const look = { x: 10 * Math.sin(angle), y: 9 * (1 - Math.cos(angle)) };
      return {
        whole: { turn: through(t, 0, 5, 5, -6, -6, 0), y: through(t, 0, 0, 2, -3, -3, 0) },
        mouth: { x: through(t, 0, 0, 5, -5, -5, 0), turn: through(t, 0, 0, -6, 6, 6, 0) },
        leftIris: look,
        rightIris: look,
      };
    },
  },
  '🎃': {
    ms: 2600,
    parts: { stalk: [3], mouth: [4, 5, 6], nose: [7, 8], rightEye: [10], leftEye: [12] },
    at: (t) => {
      const light = t === 0 || t === 1 ? 1 : 0.62 + 0.38 * Math.abs(Math.cos(t * 23) * Math.cos(t * 9));
      const laugh = Math.abs(Math.sin(Math.PI * 4 * span(t, 0.2, 0.85)));
      return {
        whole: {
          y: -9 * laugh,
          turn: through(t, 0, 0, -7, 7, -7, 0, 0),
          scaleY: 1 - 0.05 * shake(t, 6),
          around: [0.5, 1],
        },
        stalk: { turn: 12 * shake(t, 4), around: [0.5, 1] },
        mouth: { scaleY: 1 + 0.14 * laugh, opacity: light },
        nose: { opacity: light },
        rightEye: { opacity: light },
        leftEye: { opacity: light },
      };
    },
  },
  '🎅': {
    ms: 2900,
    parts: { hat: [1, 2], eyes: [8, 9], beard: [12, 14], mouth: [15], nose: [16], brim: [17] },
    at: (t) => {
      const laugh = Math.abs(Math.sin(Math.PI * 3 * span(t, 0.08, 0.72)));
      return {
        whole: {
          y: -5 * laugh,
          turn: through(t, 0, -5, 5, -5, 0, 0),
          over: [
            [0.05, 4],
            [0.25, 118],
            [0.45, 10],
            [0.58, 108],
          ]
            .map(([since, x]) =>
              flying(flake(), t, {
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
        hat: { turn: 3 * shake(t, 3) },
        eyes: { scaleY: blink(t, 0.8) },
        beard: { scaleY: 1 + 0.07 * laugh, around: [0.5, 0] },
        mouth: { scaleY: 1 + 0.9 * laugh, around: [0.5, 0] },
      };
    },
  },
  '⛄': {
    ms: 2700,
    parts: { rightArm: [0], leftArm: [1], hat: [2, 3] },
    at: (t) => ({
      whole: {
        turn: through(t, 0, -5, 5, -5, 0),
        around: [0.5, 1],
        under: [
          [0.02, 14],
          [0.16, 112],
          [0.3, 20],
          [0.42, 104],
          [0.55, 6],
          [0.6, 120],
        ]
          .map(([since, x]) =>
            flying(flake(), t, {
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
      rightArm: { turn: -32 * Math.abs(shake(t, 3)), around: [0, 1] },
      leftArm: { turn: 14 * shake(t, 2), around: [1, 1] },
      hat: { y: -13 * swell(t, 0.3, 0.7), turn: 14 * swell(t, 0.3, 0.7) },
    }),
  },
  '🦄': {
    ms: 2800,
    parts: { mane: [11, 12], forelock: [0], eye: [10] },
    at: (t) => ({
      whole: {
        turn: through(t, 0, 7, -9, 4, -3, 0),
        y: through(t, 0, 3, -4, 0, 0, 0),
        around: [0.6, 1],
        over:
          twinkle(t, 30, 8, 0.2, 0.5, 1.5, '#ffd54f') +
          twinkle(t, 6, 26, 0.35, 0.65, 1.2, '#f48fb1') +
          twinkle(t, 22, 34, 0.5, 0.8, 1, '#81d4fa') +
          twinkle(t, 50, 2, 0.6, 0.95, 1.2, '#b39ddb'),
      },
      mane: { turn: 7 * shake(t, 3), scaleX: 1 + 0.08 * shake(t, 3), around: [0.2, 0] },
      forelock: { turn: 9 * shake(t, 3), around: [0.5, 1] },
      eye: { scaleY: blink(t, 0.45, 0.85) },
    }),
  },
  '🐨': {
    ms: 2600,
    parts: { rightEar: [1, 3], leftEar: [4, 6], eyes: [7], nose: [12] },
    at: (t) => ({
      whole: { turn: through(t, 0, -8, -8, 8, 8, 0), y: through(t, 0, 2, 0, 2, 0, 0) },
      rightEar: { turn: 12 * shake(t, 5, 0.1, 0.5) },
      leftEar: { turn: -12 * shake(t, 5, 0.5, 0.9) },
      eyes: { scaleY: blink(t, 0.3, 0.42, 0.8) },
      nose: { scale: 1 + 0.1 * shake(t, 6) },
    }),
  },
};
