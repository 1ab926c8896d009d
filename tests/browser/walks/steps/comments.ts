import { openPinnedMessage } from './navigation.ts';
import type { Step } from './step.ts';

/** Opening comments. Leaving them leads back to their post. */
export const COMMENTS: Step[] = [
  {
    weight: 3,
    isPossible: ({ device }) => device.chat?.name === 'channel',
    async run(context) {
      const { world, device, log } = context;
      const comments = world.chats.find(({ post }) => post)!;
      await openPinnedMessage(context, comments.post!);
      log('opens the comments on it');
      await device.openComments(comments);
    },
  },
];
