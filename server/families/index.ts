/** The families of endpoints. A new one adds its routes here, and its `connect…` when it fills the directory. */
import type { Core } from '../core/core.ts';
import type { Route } from '../core/routes.ts';

export const routes: Route[] = [];

export function connectFamilies(_core: Core) {}
