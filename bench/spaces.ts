/** Hides a space with many chats on a device. */
import { importDatabase, signIn, startRecordingFrames } from './page.ts';
import type { Bench, Measurement } from './steps.ts';
import { createSpaceReader } from './world.ts';

/**
 * Records the wall-clock time at which the device's database confirms the deletion of messages. Runs in the
 * page.
 */
function watchDeletion() {
  const { postMessage } = Worker.prototype;
  window.messagesDeleted = new Promise((resolve) => {
    Worker.prototype.postMessage = function (request, ...rest: unknown[]) {
      if (JSON.stringify(request.args)?.includes('DELETE FROM local_messages ')) {
        this.addEventListener('message', ({ data }) => {
          if (data.id === request.id) resolve(performance.timeOrigin + performance.now());
        });
      }
      postMessage.call(this, request, ...(rest as []));
    };
  });
}

declare global {
  interface Window {
    messagesDeleted: Promise<number>;
  }
}

export async function hideSpace({ url, world, openFreshPage }: Bench): Promise<Measurement[]> {
  const { core } = world.server;
  const { reader, spaceId, device } = await createSpaceReader(world, 200);
  const page = await openFreshPage();
  await importDatabase(page, url, device);
  await signIn(page, url, reader.email, reader.password!);
  await page.getByRole('tab', { name: 'Студия' }).click();
  await page.getByRole('button').filter({ hasText: 'Комната' }).first().waitFor();
  await page.evaluate(() => window.meter.waitUntilIdle());
  await page.evaluate(watchDeletion);
  await startRecordingFrames(page);
  const removedFromScreen = page.evaluate(async () => {
    while (document.body.textContent.includes('Комната')) await new Promise(requestAnimationFrame);
    return performance.timeOrigin + performance.now();
  });

  const devices = core.db.all<{ id: string }>('SELECT id FROM devices WHERE userId = ?', reader.userId);
  const deviceIds = devices.map(({ id }) => id);
  for (const id of deviceIds) {
    core.db.run('INSERT INTO hidden_spaces (deviceId, spaceId) VALUES (?, ?)', id, spaceId);
  }
  const hiddenAt = Date.now();
  core.events.sendToAccount(reader.userId, 'spaces.visibility_changed', { deviceIds });
  const [removedAt, deletedAt] = await Promise.all([
    removedFromScreen,
    page.evaluate(() => window.messagesDeleted),
  ]);
  await page.evaluate(() => window.meter.waitUntilIdle());
  const longestFrame = Math.max(...(await page.evaluate(() => window.frameRecorder.stop())));
  await page.context().close();
  return [
    {
      name: 'hide a space of 200 chats',
      values: [removedAt - hiddenAt],
      unit: 'ms',
      target: 200,
    },
    { name: 'delete its 20,000 messages', values: [deletedAt - hiddenAt], unit: 'ms', target: 1000 },
    { name: 'longest frame while hiding it', values: [longestFrame], unit: 'ms', target: 34 },
  ];
}
