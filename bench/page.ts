/**
 * Browsers whose pages contain a meter. Times are measured inside the page, because the round trip from here
 * is slow.
 */
import { type BrowserContext, type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { FULL_BROWSER } from '../tests/browser/environment.ts';

export const VIEWPORT = { width: 390, height: 844 };

/** Launches a separate browser process with a real profile folder, like a user's. */
export async function openBrowser(
  folder = '',
  contextOptions: BrowserContextOptions = {},
): Promise<BrowserContext> {
  const context = await chromium.launchPersistentContext(folder, {
    ...FULL_BROWSER,
    args: [
      '--no-sandbox',
      '--enable-precise-memory-info',
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      '--allow-loopback-in-peer-connection', // for calls on a machine without a network
      '--js-flags=--expose-gc',
    ],
    viewport: VIEWPORT,
    locale: 'ru-RU',
    ...contextOptions,
  });
  await context.addInitScript(installMeter);
  return context;
}

/** Only the newest event of each type since the last reset counts. */
type UserEvent = 'click' | 'keydown';

interface Meter {
  /** Forgets earlier user events. Call this before the action to be timed. */
  resetEvents(): void;
  /**
   * Waits until an element with this text is painted in view. Returns the time since the user event, or since
   * the page started to load if `event` is missing.
   */
  waitForPaint(selector: string, text: string, event?: UserEvent): Promise<number>;
  /** Waits until the event has happened, and returns its wall-clock time. */
  waitForEvent(event: UserEvent): Promise<number>;
  /** Returns the wall-clock time at which the container, by default the chat, showed this many photos. */
  waitForPhotos(count: number, container?: string): Promise<number>;
  /** Simulates dropping a file from the desktop. */
  dropFile(target: Element, file: File): void;
  /** Returns the time from the user event until a player starts, or continues from another position. */
  waitForSound(event: UserEvent): Promise<number>;
  /** Starts recording frames; `stop` returns how long each one took. */
  recordFrames(): { stop(): number[] };
  /** Returns the longest time the page has been unresponsive since it loaded. */
  longestTask(): number;
  /** Waits until the page has not changed for half a second, and returns the time of its last change. */
  waitUntilIdle(): Promise<number>;
}

declare global {
  interface Window {
    meter: Meter;
    frameRecorder: ReturnType<Meter['recordFrames']>;
    firstChatRowPaint: Promise<number>;
  }
}

function installMeter() {
  const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
  /**
   * Resolves when a frame is laid out and about to be painted: changes the app makes at the start of a frame
   * belong to that frame.
   */
  const nextLayout = async () => {
    const startedAt = await nextFrame();
    await new Promise<void>((resolve) => {
      const observer = new ResizeObserver(() => {
        observer.disconnect();
        resolve();
      });
      observer.observe(document.body);
    });
    return startedAt;
  };
  /**
   * Resolves after the paint. A message posted within a frame arrives once the frame is painted, unless the
   * browser starts the next frame first, as it does after a key press.
   */
  const afterPaint = () =>
    new Promise<number>((resolve) => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(performance.now());
      port2.postMessage(null);
      requestAnimationFrame(() => resolve(performance.now()));
    });
  const isInView = (element: Element) => {
    const { top, bottom, left, right, height } = element.getBoundingClientRect();
    return (
      height > 0 &&
      bottom > 0 &&
      top < innerHeight &&
      right > 0 &&
      left < innerWidth &&
      element.checkVisibility({ opacityProperty: true, visibilityProperty: true })
    );
  };
  let longestTask = 0;
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) longestTask = Math.max(longestTask, duration);
  }).observe({ type: 'longtask', buffered: true });
  let changedAt = 0;
  new MutationObserver((changes) => {
    // Preloading scripts changes nothing on the screen.
    if (changes.some(({ target }) => target !== document.head)) changedAt = performance.now();
  }).observe(document, { childList: true, subtree: true, characterData: true });

  let eventTimes: Partial<Record<UserEvent, number>> = {};
  for (const event of ['click', 'keydown'] as const) {
    addEventListener(event, ({ timeStamp }) => (eventTimes[event] = timeStamp), { capture: true });
  }

  let playedAt = 0;
  const { play } = HTMLMediaElement.prototype;
  HTMLMediaElement.prototype.play = function () {
    for (const name of ['playing', 'seeked'])
      this.addEventListener(name, () => (playedAt = performance.now()));
    return play.call(this);
  };

  window.meter = {
    resetEvents: () => {
      eventTimes = {};
    },
    async waitForPaint(selector, text, event) {
      const deadline = performance.now() + 15_000;
      while (true) {
        if ((await nextLayout()) > deadline) throw new Error(`"${text}" did not appear`);
        const startedAt = event ? eventTimes[event] : 0;
        if (startedAt === undefined) continue; // the event has not happened yet
        const isShown = [...document.querySelectorAll<HTMLTextAreaElement>(selector)].some(
          (element) => (element.value || element.textContent).includes(text) && isInView(element),
        );
        if (isShown) return (await afterPaint()) - startedAt;
      }
    },
    async waitForEvent(event) {
      while (eventTimes[event] === undefined) await nextFrame();
      return performance.timeOrigin + eventTimes[event];
    },
    async waitForPhotos(count, container = '[role=log]') {
      const deadline = performance.now() + 60_000;
      while (true) {
        if ((await nextFrame()) > deadline) throw new Error(`${count} photos did not appear`);
        const images = [...document.querySelectorAll<HTMLImageElement>(`${container} img`)];
        if (images.filter(({ naturalWidth }) => naturalWidth > 1000).length < count) continue;
        return performance.timeOrigin + (await afterPaint());
      }
    },
    dropFile(target, file) {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(file);
      for (const type of ['dragenter', 'dragover', 'drop']) {
        target.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }));
      }
    },
    async waitForSound(event) {
      const deadline = performance.now() + 15_000;
      while (true) {
        if ((await nextFrame()) > deadline) throw new Error('no sound within 15 seconds');
        const startedAt = eventTimes[event];
        if (startedAt !== undefined && playedAt > startedAt) return playedAt - startedAt;
      }
    },
    longestTask: () => longestTask,
    recordFrames() {
      const durations: number[] = [];
      let isRunning = true;
      let frameStartedAt = 0;
      const recordFrame = (now: number) => {
        durations.push(now - frameStartedAt);
        frameStartedAt = now;
        if (isRunning) requestAnimationFrame(recordFrame);
      };
      requestAnimationFrame((now) => {
        frameStartedAt = now;
        requestAnimationFrame(recordFrame);
      });
      return {
        stop() {
          isRunning = false;
          return durations;
        },
      };
    },
    async waitUntilIdle() {
      while (performance.now() - changedAt < 500) await nextFrame();
      return changedAt;
    },
  };
  window.firstChatRowPaint = window.meter.waitForPaint('[role=button]', 'сообщение');
  window.firstChatRowPaint.catch(() => {}); // some pages have no list
}

/** Records frames until `window.frameRecorder.stop()` returns how long each one took. */
export const startRecordingFrames = (page: Page) =>
  page.evaluate(() => {
    window.frameRecorder = window.meter.recordFrames();
  });

/** Fills in the sign-in form, starts recording frames, and returns the submit button. */
export async function prepareSignIn(page: Page, url: string, email: string, password: string) {
  await page.goto(`${url}/login`);
  await page.getByPlaceholder('Email или телефон').fill(email);
  await page.getByPlaceholder('Пароль').fill(password);
  await startRecordingFrames(page);
  return page.getByRole('button', { name: 'Войти', exact: true });
}

export async function signIn(page: Page, url: string, email: string, password: string) {
  await (await prepareSignIn(page, url, email, password)).click();
  await page.getByPlaceholder('Поиск чатов').waitFor();
}

/** Stores a database image for the app to import. */
export async function importDatabase(
  page: Page,
  url: string,
  { name, image }: { name: string; image: Buffer },
) {
  await page.goto(`${url}/login`);
  await page.getByPlaceholder('Пароль').waitFor();
  await page.route('**/device.db', (route) => route.fulfill({ body: image }));
  await page.evaluate(async (key) => {
    const bytes = new Uint8Array(await (await fetch('/device.db')).arrayBuffer());
    const db = await new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open('kestrup');
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
    });
    await new Promise((resolve, reject) => {
      const transaction = db.transaction('database-images', 'readwrite');
      transaction.objectStore('database-images').put(bytes, key);
      transaction.oncomplete = resolve;
      transaction.onerror = reject;
    });
    db.close();
  }, name);
  await page.unroute('**/device.db'); // while a route is active, every request of the page is intercepted
}
