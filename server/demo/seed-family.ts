/** The first user's daughter: one pending request of each kind, one approved person and one declined. */

import { findChild, startParentalControl } from '../api/parental-store.ts';
import { findAccount, isUsernameFree, setAvatar } from '../core/accounts.ts';
import { requestAs, say } from './api-requests.ts';
import { createDemoActions, type DemoTools, findPeople } from './demo-actions.ts';
import { generateAvatar } from './generate-avatar.ts';

const HOUR_MS = 3_600_000;
const CHILDREN = [
  { username: 'liza_vetrova', displayName: 'Лиза Ветрова', bio: 'Рисую котов' },
  { username: 'gosha_larin', displayName: 'Гоша Ларин', bio: 'Шахматы и самокат' },
];

export async function seedFamily(tools: DemoTools) {
  const { core, api, people, password } = tools;
  const [mother, igor, sonya, , pyotr, lena] = findPeople(tools);
  const isTaken = CHILDREN.some(({ username }) => !isUsernameFree(core, username));
  if (!mother || findChild(core, mother.id) || isTaken) return;

  core.clock.set(core.clock.now() - 65 * HOUR_MS); // the feed, which is written later, starts after that
  const birthday = `${Number(core.clock.iso().slice(0, 4)) - 11}-05-17`;
  const accounts = [mother];
  for (const [index, options] of CHILDREN.entries()) {
    const { userId } = await people.create({ ...options, birthday, password });
    setAvatar(core, userId, generateAvatar(50 + index, 256), generateAvatar(50 + index, 400));
    accounts.push(findAccount(core, userId)!);
  }
  const [, liza, gosha] = accounts;
  const [MOTHER, LIZA, GOSHA] = [0, 1, 2];
  const { request, openDirect } = createDemoActions(tools, accounts);
  startParentalControl(core, liza!, mother);

  // Each of these requests is refused and sent to her mother for approval.
  for (const [person, decision] of [[lena, 'approve'], [pyotr, 'decline'], [igor]] as const) {
    if (!person) continue;
    await requestAs(core, api, liza!, 'POST', '/conversations/direct', { userId: person.id });
    const { approvals } = await request(MOTHER, 'GET', `/parental/children/${liza!.id}/approvals`);
    if (decision) await request(MOTHER, 'POST', `/parental/approvals/${approvals[0].id}/${decision}`);
  }
  if (sonya) await request(LIZA, 'POST', `/contacts/${sonya.id}`);
  await say(core, api, gosha!, await openDirect(GOSHA, LIZA), 'Привет! Придёшь в субботу на шахматы?');
}
