/**
 * Serves the mini app pages a second time, on an origin that is neither the client's nor the API's: there
 * they count as third-party pages with fewer permissions.
 */
import type { AddressInfo } from 'node:net';
import Fastify, { type FastifyInstance } from 'fastify';
import { PAGE_PATH } from '../api/mini-apps-pages.ts';

const HEADERS = ['content-type', 'cache-control', 'content-security-policy', 'location'];

export async function serveThirdPartyApps(api: FastifyInstance, port = 0) {
  const site = Fastify({ forceCloseConnections: true });
  site.route<{ Params: { file?: string } }>({
    method: ['GET', 'POST'],
    url: '/:file?',
    async handler({ method, headers: { host }, params: { file = '' }, body }, reply) {
      const url = `${PAGE_PATH}/${encodeURIComponent(file)}`;
      const response = await api.inject({
        method: method as 'GET',
        url,
        headers: { host },
        payload: body as object,
      });
      for (const name of HEADERS) if (response.headers[name]) reply.header(name, response.headers[name]);
      return reply.code(response.statusCode).send(response.rawPayload);
    },
  });
  await site.listen({ port, host: '127.0.0.1' });
  return {
    url: `http://localhost:${(site.server.address() as AddressInfo).port}`,
    close: () => site.close(),
  };
}
