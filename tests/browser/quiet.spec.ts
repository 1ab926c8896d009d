import { expect, type Page } from '@playwright/test';
import { newPerson, say } from './control.ts';
import { atRest, chatRow, newFriends, send, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

/** What the page tells of its frames. */
type Watched = Window & { framesAsked: number; firstTop: number };
const watched = <Answer>(page: Page, ask: (watched: Watched) => Answer) =>
  page.evaluate(`(${ask})(window)`) as Promise<Answer>;

const countFrames = () => {
  const { requestAnimationFrame } = window;
  const watch = Object.assign(window, { framesAsked: 0 });
  window.requestAnimationFrame = (draw) => {
    watch.framesAsked += 1;
    return requestAnimationFrame(draw);
  };
};

/** Where the first chat stood when it was first painted. */
const noteFirstTop = () => {
  const painted = new IntersectionObserver(([entry]) => {
    Object.assign(window, { firstTop: entry!.boundingClientRect.top });
    painted.disconnect();
  });
  const drawn = new MutationObserver(() => {
    const row = document.querySelector('[id^=chat-row-]');
    if (!row) return;
    drawn.disconnect();
    painted.observe(row);
  });
  drawn.observe(document, { childList: true, subtree: true });
};

/** Names what still moves once the page asks for no more frames, which it does as long as it draws a motion itself. */
async function stillMoving(page: Page) {
  const { moving } = await atRest(() =>
    watched(page, ({ framesAsked }) => ({
      framesAsked,
      moving: document
        .getAnimations()
        .filter(({ playState }) => playState === 'running')
        .map(({ effect }) => (effect as KeyframeEffect).target!)
        .filter((element) => element.checkVisibility())
        .map(({ outerHTML }) => outerHTML),
    })),
  );
  return moving;
}

const openTab = (page: Page, name: string) => page.getByRole('tab', { name }).click();
const isHeld = () => {};

for (const [size, options] of Object.entries({ wide: WIDE, narrow: {} })) {
  test(`a ${size} window draws nothing that nobody sees`, async ({ browser, baseURL }) => {
    const { igor, marina } = await newFriends(baseURL);
    const page = await openWindow(browser, options);
    await page.addInitScript(countFrames);
    await page.route(/suggested-bots|open-groups/, isHeld); // bars pulse in the place of what is offered
    await page.route('**/messages', (route) =>
      route.request().method() === 'POST' ? isHeld() : route.continue(),
    );
    await signIn(page, marina.email, marina.password);
    await expect(page.getByText('Вам может быть интересно')).toBeVisible();
    for (const tab of ['Контакты', 'Лента', 'Звонки', 'Профиль']) {
      await openTab(page, tab);
      expect(await stillMoving(page), tab).toEqual([]);
    }

    await openTab(page, 'Чаты');
    await chatRow(page, igor.displayName).click();
    if (size === 'narrow') expect(await stillMoving(page)).toEqual([]); // the chat covers the others
    await send(page, 'Ещё в пути');
    await expect(page.getByLabel('Отправляется').last()).toBeVisible();
    if (size === 'narrow') await page.goBack();
    await openTab(page, 'Лента');
    expect(await stillMoving(page)).toEqual([]);
  });

  test(`a reload of a ${size} window draws the chats where they stay`, async ({ browser, baseURL }) => {
    const [igor, marina] = await Promise.all([
      newPerson(baseURL, { displayName: 'Игорь Соколов' }),
      newPerson(baseURL, { birthday: '' }), // a card above the chats asks for it
    ]);
    await say(baseURL, igor.username, marina.username, ['Привет!']);
    const page = await openWindow(browser, options);
    await page.addInitScript(noteFirstTop);
    await signIn(page, marina.email, marina.password);
    for (const _ of ['signed in', 'reloaded']) {
      await expect(chatRow(page, igor.displayName)).toBeVisible();
      await expect(page.getByText('Укажите свой день рождения!')).toBeVisible();
      await atRest(() => page.content());
      await page.reload();
    }
    await expect(chatRow(page, igor.displayName)).toBeVisible();
    await atRest(() => page.content());
    const { first, now } = await watched(page, ({ firstTop, document }) => ({
      first: firstTop,
      now: document.querySelector('[id^=chat-row-]')!.getBoundingClientRect().top,
    }));
    expect(first).toBe(now);
  });
}
