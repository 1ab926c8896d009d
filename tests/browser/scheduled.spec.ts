import { expect } from '@playwright/test';
import { act, moveClock } from './control.ts';
import { composer, openFriends } from './people.ts';
import { test } from './test.ts';
import { finger } from './touch.ts';

test('a message is sent later: once, at its time, and gone from the list', async ({ browser, baseURL }) => {
  const { igor, marina, friends } = await openFriends(browser);
  await composer(marina).pressSequentially('Не забудь ключи');
  const send = await marina.getByRole('button', { name: 'Отправить', exact: true }).boundingBox();
  await (await finger(marina)).hold({ x: send!.x + 18, y: send!.y + 18 });
  await marina.getByRole('menuitem', { name: 'Отправить позже' }).tap();
  await marina.getByRole('button', { name: /^Отправить (сегодня|завтра) в/ }).tap();
  await expect(marina.getByText(/^Сообщение будет отправлено/)).toBeVisible();
  await expect(composer(marina)).toHaveText('');

  await marina.getByRole('button', { name: 'Отложенные сообщения' }).tap();
  const row = marina.getByRole('button', { name: /Не забудь ключи/ });
  await expect(row).toHaveCount(1);

  // Another device of hers puts it forward.
  const ask = <Answer>(method: string, path: string, body?: object) =>
    act<Answer>(baseURL, friends.marina.username, method, path, body);
  const summary = await ask<{ countsByConversation: object }>('GET', '/scheduled-messages/summary');
  const path = `/conversations/${Object.keys(summary.countsByConversation)[0]}/scheduled-messages`;
  const { scheduled } = await ask<{ scheduled: { id: string; scheduledAt: string }[] }>('GET', path);
  const sooner = new Date(Date.parse(scheduled[0]!.scheduledAt) - 8 * 60_000).toISOString();
  await ask('PATCH', `${path}/${scheduled[0]!.id}`, { trigger: 'AT_TIME', scheduledAt: sooner });

  await moveClock(baseURL, 2 * 60_000);
  // The empty list leads back to the chat.
  for (const page of [igor, marina]) {
    await expect(page.getByRole('log').getByText('Не забудь ключи')).toHaveCount(1);
  }
  await expect(marina.getByRole('button', { name: 'Отложенные сообщения' })).toHaveCount(0);
});
