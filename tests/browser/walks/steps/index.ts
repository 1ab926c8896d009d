import { AROUND } from './around.ts';
import { COMMENTS } from './comments.ts';
import { INSIDE } from './inside.ts';
import { LOCK } from './lock.ts';
import { OTHERS } from './others.ts';
import { PICTURES } from './pictures.ts';
import { SILENCE } from './silence.ts';
import { WAYS } from './ways.ts';

export const STEPS = [
  ...INSIDE,
  ...WAYS,
  ...COMMENTS,
  ...PICTURES,
  ...OTHERS,
  ...AROUND,
  ...LOCK,
  ...SILENCE,
];
