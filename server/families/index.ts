/** The families of endpoints. A new one adds its routes here, and its `connect…` when it fills the directory. */
import type { Core } from '../core/core.ts';
import type { Route } from '../core/routes.ts';
import { authRoutes } from './auth.ts';
import { accountRoutes } from './auth-account.ts';
import { qrRoutes } from './auth-qr.ts';
import { registrationRoutes } from './auth-registration.ts';
import { deviceRoutes } from './devices.ts';
import { accountKeyRoutes } from './keys-account.ts';
import { chatKeyRoutes } from './keys-chats.ts';
import { miscRoutes } from './misc.ts';
import { notBuiltYetRoutes } from './not-built-yet.ts';

export const routes: Route[] = [
  ...authRoutes,
  ...qrRoutes,
  ...registrationRoutes,
  ...accountRoutes,
  ...deviceRoutes,
  ...accountKeyRoutes,
  ...chatKeyRoutes,
  ...miscRoutes,
  ...notBuiltYetRoutes,
];

export function connectFamilies(_core: Core) {}
