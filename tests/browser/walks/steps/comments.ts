import type { Step } from './step.ts';
import { goByPin } from './ways.ts';

/** Leaving the comments leads back to their post. */
export const COMMENTS: Step[] = [
  {
    weight: 3,
    isPossible: ({ device }) => device.place?.name === 'channel',
    async take(moment) {
      const { world, device, tell } = moment;
      const comments = world.places.find(({ post }) => post)!;
      await goByPin(moment, comments.post!);
      tell('opens the comments on it');
      await device.openComments(comments);
    },
  },
];
