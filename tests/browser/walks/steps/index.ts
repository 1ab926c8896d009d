import { AROUND } from './around.ts';
import { INSIDE } from './inside.ts';
import { OTHERS } from './others.ts';
import { WAYS } from './ways.ts';

export const STEPS = [...INSIDE, ...WAYS, ...OTHERS, ...AROUND];
