/**
 * What every client asks after signing in of areas that this server does not have yet. Nobody can make a call
 * here, so the list is empty. Each answer moves to its own family when that is built.
 */
import { defineRoutes } from '../core/routes.ts';

export const notBuiltYetRoutes = defineRoutes((api) => {
  api.get('/calls', () => ({ calls: [], nextCursor: null }));
});
