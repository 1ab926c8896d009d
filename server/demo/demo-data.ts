/** People and chats to try the app with. */
import type { FastifyInstance } from 'fastify';
import type { Core } from '../core/core.ts';
import type { DemoPeople } from './demo-people.ts';

export interface DemoTools {
  core: Core;
  api: FastifyInstance;
  people: DemoPeople;
  /** One for everybody; without it each gets its own. */
  password?: string;
}

export async function fillDemoData({ people, password }: DemoTools) {
  await people.create({ username: 'marina_v', displayName: 'Марина Ветрова', password });
}
