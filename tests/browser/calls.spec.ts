import { type Browser, expect, type Page } from '@playwright/test';
import { CallNetwork } from '../helpers/call-network.ts';
import { createUser, disconnectUser, sendMessagesAs } from './control.ts';
import { chatRow, composer, createFriends, openFriends, recordingTimer, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';
import { openWindow } from './windows.ts';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** Returns the peak volume of the other user's audio; the fake microphone beeps. */
const measureLoudness = (page: Page) =>
  page.evaluate(async () => {
    const stream = document.querySelector('audio')?.srcObject;
    if (!(stream instanceof MediaStream)) return 0;
    const context = new AudioContext();
    const analyser = context.createAnalyser();
    context.createMediaStreamSource(stream).connect(analyser);
    const samples = new Float32Array(analyser.fftSize);
    const end = Date.now() + 1500;
    let loudest = 0;
    while (Date.now() < end && loudest < 0.01) {
      await new Promise((resolve) => setTimeout(resolve, 20));
      analyser.getFloatTimeDomainData(samples);
      loudest = Math.max(loudest, ...samples.map(Math.abs));
    }
    await context.close();
    return loudest;
  });

const expectAudible = (page: Page) => expect.poll(() => measureLoudness(page)).toBeGreaterThan(0.01);

/** Expects the other user's video to be playing. */
const expectVideo = (page: Page) =>
  expect
    .poll(() =>
      page.evaluate(async () => {
        // Only the other user's stream is also played as audio.
        const stream = document.querySelector('audio')?.srcObject;
        const video = [...document.querySelectorAll('video')].find(({ srcObject }) => srcObject === stream);
        const countFrames = () => video?.getVideoPlaybackQuality().totalVideoFrames ?? 0;
        const framesBefore = countFrames();
        await new Promise((resolve) => setTimeout(resolve, 300));
        return countFrames() - framesBefore;
      }),
    )
    .toBeGreaterThan(1);

/** Opens the chat of two users, and waits until both are online. */
async function openCallers(browser: Browser) {
  const people = await openFriends(browser);
  for (const page of [people.igor, people.marina]) await expect(page.getByText('В сети')).toBeVisible();
  return people;
}

async function startCall(caller: Page, callee: Page) {
  await button(caller, 'Позвонить').click();
  await expect(caller.getByText('Вызов…')).toBeVisible();
  await expect(callee.getByText('Входящий аудиозвонок')).toBeVisible();
  await button(callee, 'Ответить').dblclick(); // the second click hits another button in the same place
  await Promise.all([expectAudible(caller), expectAudible(callee)]);
}

test('two users talk, see each other and keep chatting; the call appears in the chat and in both call logs', async ({
  browser,
}) => {
  const { igor, marina } = await openCallers(browser);
  await startCall(igor, marina);

  const viewport = marina.viewportSize()!;
  await marina.setViewportSize({ width: 180, height: 400 }); // as if the browser were zoomed in
  for (const label of ['Выкл. звук', 'Вкл. звук']) {
    const { width } = (await button(marina, label).boundingBox())!;
    // Does not hit the end button next to it.
    await button(marina, label).click({ position: { x: width - 2, y: 20 } });
  }
  await marina.setViewportSize(viewport);

  await button(marina, 'Свернуть звонок').click();
  await composer(marina).fill('Слышу и пишу');
  await button(marina, 'Отправить').click();
  await expectAudible(marina);
  await button(marina, 'Прикрепить').click();
  await expect(marina.getByRole('dialog')).toBeVisible();
  await button(marina, 'Вернуться к звонку').click(); // also visible above the attachment dialog
  await button(marina, 'Свернуть звонок').click();
  await marina.keyboard.press('Escape');
  await expect(marina.getByRole('dialog')).toHaveCount(0);
  await button(marina, 'Назад').click();
  await marina.getByRole('tab', { name: 'Звонки' }).click();
  await expect(marina.getByText(/^Здесь появятся ваши звонки/)).toBeVisible();
  await button(marina, 'Меню').last().click(); // the chat list behind it has one, too
  await expect(marina.getByRole('menu')).toBeVisible();
  await marina.keyboard.press('Escape');
  await button(marina, 'Вернуться к звонку').click();

  await button(igor, 'Видео').click();
  await expectVideo(marina);
  await button(marina, 'Видео').click();
  await expectVideo(igor);
  await button(marina, 'Свернуть звонок').click();
  await marina.getByRole('tab', { name: 'Профиль' }).click(); // the minimised call does not cover the tabs
  await marina.getByRole('tab', { name: 'Чаты' }).click();
  await chatRow(marina, 'Игорь Соколов').click();
  await composer(marina).fill('Вижу и пишу');
  await button(marina, 'Отправить').click();
  await button(marina, 'Завершить').click();
  await button(marina, 'Назад').click();

  await expect(igor.getByText('Звонок завершён')).toBeVisible();
  await expect(igor.getByRole('log').getByText('Слышу и пишу')).toBeVisible();
  await expect(igor.getByRole('log').getByText('Вижу и пишу')).toBeVisible();
  const timeAndLength = await igor
    .getByRole('log')
    .getByText(/^\d\d:\d\d\s{3}/)
    .innerText();
  const length = timeAndLength.slice('22:34   '.length);
  for (const page of [igor, marina]) {
    await page.getByRole('tab', { name: 'Звонки' }).click();
    await expect(page.getByText(` · ${length}`)).toHaveCount(1);
  }
});

test('a call interrupts a voice or video message being recorded in another chat, and does not send it', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, friends } = await openCallers(browser);
  const boris = await createUser(baseURL, { displayName: 'Борис Громов' });
  await sendMessagesAs(baseURL, boris.username, friends.marina.username, ['Расскажешь?']);
  await button(marina, 'Назад').tap();
  await marina.getByRole('button', { name: /Борис Громов/ }).tap();
  const { hold } = await createFinger(marina);
  const findCentreOf = async (name: string) => {
    await button(marina, name).tap({ trial: true }); // waits until the chat has stopped moving
    const { x, y, width, height } = (await button(marina, name).boundingBox())!;
    return { x: x + width / 2, y: y + height / 2 };
  };
  const makeCall = async (beforeAnswer = async () => {}) => {
    await button(igor, 'Позвонить').click();
    await expect(button(marina, 'Ответить')).toBeVisible();
    await beforeAnswer();
    await button(marina, 'Ответить').tap();
    await Promise.all([expectAudible(igor), expectAudible(marina)]);
    await button(igor, 'Завершить').click();
    await expect(marina.getByText('Звонок завершён')).toBeHidden();
  };

  const microphone = await findCentreOf('Записать голосовое сообщение');
  // The finger stays on the microphone button until the call rings.
  const ringing = Promise.withResolvers<void>();
  const recording = hold(microphone, ringing.promise);
  const timer = recordingTimer(marina);
  await expect(timer).toBeVisible();
  await makeCall(() => {
    ringing.resolve();
    return recording;
  });
  await expect(button(marina, 'Продолжить запись')).toBeVisible();
  await expect(timer).toBeVisible();
  await button(marina, 'ОТМЕНА').tap();

  await hold(await findCentreOf('Камера'));
  await expect(timer).toBeVisible();
  await makeCall();
  await expect(marina.getByText('чтобы отправить')).toBeHidden();
  await expect(marina.getByRole('log').getByText(/^0:\d\d$/)).toHaveCount(0);
});

test('calls can be cancelled, refused for lack of microphone access, or placed by both users at the same time', async ({
  browser,
}) => {
  const { igor, marina } = await openCallers(browser);
  await button(igor, 'Позвонить').click();
  await expect(button(marina, 'Ответить')).toBeVisible();
  await button(igor, 'Завершить').click();
  await expect(marina.getByText('Звонок отменён')).toBeVisible();
  await button(marina, 'Назад').click();
  const callsTab = marina.getByRole('tab', { name: 'Звонки' });
  await expect(callsTab).toContainText('1');
  await callsTab.click();
  await expect(callsTab).not.toContainText('1');

  await marina.evaluate(() => {
    const { mediaDevices } = navigator;
    mediaDevices.getUserMedia = async () => {
      Reflect.deleteProperty(mediaDevices, 'getUserMedia'); // the next request succeeds
      throw new DOMException('', 'NotAllowedError');
    };
  });
  await button(igor, 'Позвонить').click();
  await button(marina, 'Ответить').click();
  await expect(igor.getByText('Вызов отклонён')).toBeVisible();
  await expect(marina.getByText('Нет доступа к микрофону')).toBeVisible();
  await button(marina, 'ОК').click();

  // Both browsers ask for the microphone before either call rings.
  for (const page of [igor, marina]) {
    await page.evaluate(() => {
      const { mediaDevices } = navigator;
      mediaDevices.getUserMedia = async (constraints) => {
        await new Promise((resolve) => setTimeout(resolve, 1500));
        return MediaDevices.prototype.getUserMedia.call(mediaDevices, constraints);
      };
    });
  }
  await Promise.all([
    button(igor, 'Позвонить').click(),
    button(marina, 'Позвонить: Игорь Соколов').first().click(),
  ]);
  await Promise.all([expectAudible(igor), expectAudible(marina)]);
  await button(igor, 'Завершить').click();
  await expect(button(igor, 'Перезвонить')).toHaveCount(3); // the simultaneous calls count as one
});

test('a call survives a lost connection, and ends when one user reloads the page', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, friends } = await openCallers(browser);
  const network = new CallNetwork();
  await Promise.all([network.join(igor), network.join(marina)]);
  await startCall(igor, marina);

  network.isConnected = false;
  // Browsers notice after 5 s, and the app waits another 5 s for the connection to recover on its own.
  await Promise.all(
    [igor, marina].map((page) => expect(page.getByText('Переподключение…')).toBeVisible({ timeout: 20_000 })),
  );
  await disconnectUser(baseURL, friends.igor.username);
  network.isConnected = true;
  await Promise.all([expectAudible(igor), expectAudible(marina)]);
  await Promise.all([igor, marina].map((page) => expect(page.getByText('Переподключение…')).toBeHidden()));
  await button(igor, 'Выкл. звук').click();
  await expect(marina.getByText('Собеседник отключил микрофон')).toBeVisible();

  await Promise.all([expect(marina.getByText('Звонок завершён')).toBeVisible(), igor.reload()]);
});

test('a voice recording pauses when the user places a call in another tab', async ({ browser, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  const recordingTab = await openWindow(browser, WIDE);
  const marinaPage = await openWindow(browser);
  await signIn(marinaPage, marina.email, marina.password);
  await signIn(recordingTab, igor.email, igor.password);
  await recordingTab.getByRole('button', { name: /Марина Ветрова/ }).click();
  await recordingTab.getByRole('button', { name: 'Записать голосовое сообщение' }).press('Enter');
  await expect(recordingTab.getByText('ОТМЕНА')).toBeVisible();

  const callingTab = await recordingTab.context().newPage();
  await callingTab.goto('/chats');
  await callingTab.getByRole('button', { name: /Марина Ветрова/ }).click();
  await button(callingTab, 'Позвонить').click();
  await expect(button(recordingTab, 'Продолжить запись')).toBeVisible();
});
