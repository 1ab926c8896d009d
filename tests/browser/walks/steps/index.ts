import { COMMENTS } from './comments.ts';
import { IN_CHAT } from './in-chat.ts';
import { INTERRUPTIONS } from './interruptions.ts';
import { LOCK } from './lock.ts';
import { LOST_RESPONSES } from './lost-responses.ts';
import { NAVIGATION } from './navigation.ts';
import { OTHER_USERS } from './other-users.ts';
import { PHOTOS } from './photos.ts';

export const STEPS = [
  ...IN_CHAT,
  ...NAVIGATION,
  ...COMMENTS,
  ...PHOTOS,
  ...OTHER_USERS,
  ...INTERRUPTIONS,
  ...LOCK,
  ...LOST_RESPONSES,
];
