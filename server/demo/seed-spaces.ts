/** A studio with an administrator, a group for new members and a bot, and users who cannot be invited. */
import {
  createDemoActions,
  type DemoTools,
  findPeople,
  MARINA,
  PYOTR,
  SONYA,
  TIMUR,
} from './demo-actions.ts';
import { spaceStub } from './stub-text.ts';

const [OWNER, ADMINISTRATOR, JOINER, RECLUSE] = [MARINA, SONYA, TIMUR, PYOTR];

export async function seedSpaces(tools: DemoTools) {
  const accounts = findPeople(tools);
  const { request, getId } = createDemoActions(tools, accounts);
  const name = (spaceId: string, title: string) =>
    ({ nameCiphertext: spaceStub(spaceId, title), nameCryptoFormat: 'STUB_V1' }) as const;

  if (accounts[RECLUSE]) await request(RECLUSE, 'PATCH', '/users/me/privacy', { spaceInvites: 'NOBODY' });
  // A member of three spaces cannot join another. The global space does not count.
  if (accounts[JOINER]) {
    const spaceCount = (await request(JOINER, 'GET', '/spaces')).length - 1;
    for (const title of ['Велоклуб', 'Мастерская', 'Дача'].slice(0, 3 - spaceCount)) {
      const { id } = await request(JOINER, 'POST', '/spaces', {});
      await request(JOINER, 'PATCH', `/spaces/${id}`, name(id, title));
    }
  }

  if (!accounts[OWNER] || !accounts[ADMINISTRATOR]) return;
  const spaces: { id: string; myRole: string }[] = await request(OWNER, 'GET', '/spaces');
  const studio = spaces.find(({ myRole }) => myRole === 'OWNER');
  if (!studio) return;
  const path = `/spaces/${studio.id}`;
  await request(OWNER, 'PATCH', path, {
    descriptionCiphertext: spaceStub(
      studio.id,
      'Снимаем мосты, реки и людей. Планы — в группе, идеи — в чат',
    ),
  });
  const groups: { id: string; eligibleForAutoJoin: boolean }[] = await request(
    OWNER,
    'GET',
    `${path}/groups`,
  );
  const groupIds = groups.filter(({ eligibleForAutoJoin }) => eligibleForAutoJoin).map(({ id }) => id);
  await request(OWNER, 'PATCH', `${path}/auto-join-groups`, { groupIds: groupIds.slice(0, 1) });
  const { token } = await request(OWNER, 'GET', `${path}/invite-link`);
  await request(ADMINISTRATOR, 'POST', `/space-invite-links/${token}/accept`);
  await request(OWNER, 'PATCH', `${path}/members/${getId(ADMINISTRATOR)}/role`, { role: 'ADMIN' });
  const bot = tools.people.find('door_keeper_bot');
  const members: { userId: string }[] = await request(OWNER, 'GET', `${path}/members`);
  if (bot && !members.some(({ userId }) => userId === bot.id))
    await request(OWNER, 'POST', `${path}/members`, { userId: bot.id });
}
