/**
 * What every client asks after signing in of areas that this server does not have yet. Nobody can make a call
 * or schedule a message here, so the lists are empty. Each answer moves to its own family when that is built.
 */
import { fail } from '../core/errors.ts';
import { defineRoutes } from '../core/routes.ts';

export const notBuiltYetRoutes = defineRoutes((api) => {
  api.get('/calls', () => ({ calls: [], nextCursor: null }));
  api.get('/scheduled-messages/summary', () => ({ countsByConversation: {} }));
  api.get('/conversations/:id/scheduled-messages', () => ({ scheduled: [] }));
  // Clients then offer no parental control.
  api.get('/parental/me', () => {
    throw fail(404, 'no parental control');
  });
});
