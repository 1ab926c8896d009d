import type { Browser, Locator, Page } from '@playwright/test';
import { atRest, signIn, WIDE } from '../people.ts';
import { finger } from '../touch.ts';
import { openWindow } from '../windows.ts';
import { EYES, type Eyes, type Sight, watchMessages } from './eyes.ts';
import { isCounted, type Message, NO_TOPIC, type Place, TOPICS, type World } from './world.ts';

export const ALL_TOPICS = 'Все';
const TOPIC_TABS = new RegExp([ALL_TOPICS, NO_TOPIC, ...TOPICS].join('|'));

/** So many messages a chat loads at once, at least. */
export const PAGE = 40;
/** So much of it below the first unread message, or one that he has gone to. */
export const LOADED_BELOW = 15;
/** The search for the first unread message goes back so far at least. What lies above counts as read. */
export const SEARCHED = 500;
/** What has just come may reach a device later. */
export const KNOWN_MS = 1500;
const POLL_MS = 50;
const REST_MS = 600;
/** On the slowest way, on which a chat with very many unread messages asks for page after page. */
const WAY_MS = 20_000;

/** Whether it has become true in that time. */
export async function until(isTrue: () => Promise<boolean>, ms: number): Promise<boolean> {
  const end = Date.now() + ms;
  while (!(await isTrue())) {
    if (Date.now() > end) return false;
    await new Promise((resolve) => setTimeout(resolve, POLL_MS));
  }
  return true;
}

/** One of the reader's two, with what he has seen there. */
export class Device {
  readonly name: string;
  readonly page: Page;
  readonly isPhone: boolean;
  readonly #world: World;
  /** The chat that is open, as far as the walk knows. */
  place: Place | null = null;
  /** Where leaving it leads, if not to the list of chats. */
  below: Message | null = null;
  /** What it shows of a chat with topics: all, or one of them. */
  topic = ALL_TOPICS;
  /** How often the app has locked there. It has a PIN from the first time on. */
  locks = 0;
  /** What may count as read, by numbers: some messages are in view before it is known that they were sent. */
  readonly glimpsed = new Set<number>();
  /** Happens once he has pressed what leads elsewhere. */
  meanwhile: (() => Promise<unknown>) | null = null;
  /** What lies above the place at which the chat was opened from the list. */
  #beforeSearch = new Set<number>();
  swipe!: Awaited<ReturnType<typeof finger>>['swipe'];

  private constructor(world: World, page: Page, isPhone: boolean) {
    this.#world = world;
    this.page = page;
    this.isPhone = isPhone;
    this.name = isPhone ? 'phone' : 'laptop';
  }

  static async open(browser: Browser, world: World, isPhone: boolean) {
    const page = await openWindow(browser, isPhone ? { hasTouch: true } : WIDE);
    const device = new Device(world, page, isPhone);
    device.swipe = (await finger(page)).swipe;
    await watchMessages(page, (sight) => device.#note(sight));
    await signIn(page, world.reader.email, world.reader.password);
    return device;
  }

  #note(sight: Sight) {
    if (sight.kind !== 'glimpsed') this.#noteTopic(sight.tabs);
    if (sight.kind === 'passed') {
      const ends = this.#known(sight.numbers);
      const sequences = ends.map(({ sequence }) => sequence);
      const [from, to] = [Math.min(...sequences), Math.max(...sequences)];
      const passed = ends[0]?.place.messages.filter(({ sequence }) => sequence > from && sequence < to);
      for (const { number } of this.#onShow(passed ?? [])) this.glimpsed.add(number);
      return;
    }
    this.glimpsed.add(sight.number);
    if (sight.kind === 'seen') this.#noteSeen(sight.number, sight.way);
  }

  /** Seen messages beyond it may be forgotten: the mark ends before it. */
  #isUnread = (message: Message | undefined) =>
    message !== undefined && message.sequence > message.place.mark && !this.#world.seen.has(message.number);

  /** With what he has passed on his way there. */
  #noteSeen(number: number, way: number[]) {
    const [message] = this.#known([number]);
    if (!message) return;
    const { place, sequence } = message;
    const first = Math.min(...this.#known(way).map((passed) => passed.sequence));
    const upToHere = place.messages.filter((other) => isCounted(other) && other.sequence <= sequence);
    const before = upToHere.findLast((other) => other.sequence < first);
    if (before && this.#beforeSearch.has(before.number)) {
      for (const other of upToHere) this.#world.seen.add(other.number);
    }
    if (this.#isUnread(before)) return;
    for (const other of this.#onShow(upToHere)) {
      if (other.sequence >= first) this.#world.seen.add(other.number);
    }
  }

  #noteTopic(openTabs: string) {
    this.topic = TOPIC_TABS.exec(openTabs)?.[0] ?? ALL_TOPICS;
  }

  /** Without those of his own that the server has yet to get. */
  #known = (numbers: number[]) => numbers.flatMap((number) => this.#world.byNumber.get(number) ?? []);

  #onShow = (messages: Message[]) =>
    messages.filter(({ place, topic }) => place !== this.place || [ALL_TOPICS, topic].includes(this.topic));

  /** All that stands there now is read by what he did, whether he has seen it or not. `newest`: beyond it he may know of none. */
  readAll(messages: Message[], newest = Number.POSITIVE_INFINITY) {
    for (const { number, writtenAt, sequence, place } of messages) {
      this.glimpsed.add(number);
      if (number > newest) continue;
      const before = place.messages.findLast((other) => other.sequence < sequence && isCounted(other));
      if (Date.now() - writtenAt > KNOWN_MS && !this.#isUnread(before)) this.#world.seen.add(number);
    }
  }

  /** Of the open chat, those that are not in another topic. */
  get messages(): Message[] {
    return this.#onShow(this.place?.messages ?? []);
  }

  async inView(): Promise<Message[]> {
    const inView = await this.page.evaluate(
      (name) => (window as unknown as Record<string, Eyes>)[name]!.inView,
      EYES,
    );
    return this.#known(inView);
  }

  async belowRule(): Promise<Message | undefined> {
    const number = await this.page.evaluate(
      (name) => (window as unknown as Record<string, Eyes>)[name]!.belowRule,
      EYES,
    );
    return number === null ? undefined : this.#known([number])[0];
  }

  get log() {
    return this.page.getByRole('log').last();
  }

  button(name: string | RegExp) {
    return this.page.getByRole('button', { name }).last();
  }

  async press(target: Locator, options = {}) {
    if (!this.isPhone) return target.click(options);
    await this.#standStill();
    return target.tap(options);
  }

  /** On a phone a touch only stops what still scrolls, wherever it is. */
  async #standStill() {
    const places = () =>
      this.page.evaluate(() =>
        [...document.querySelectorAll('[role=log]')].map(({ scrollTop }) => scrollTop),
      );
    await atRest(places);
  }

  /** False when it is not there. */
  async pressIfThere(target: Locator): Promise<boolean> {
    if (!(await until(() => target.isVisible(), 300))) return false;
    try {
      await this.press(target, { timeout: 5000 });
      return true;
    } catch (error) {
      if (await target.isVisible()) throw error;
      return false; // it has gone in that moment
    }
  }

  row({ chatId }: Place) {
    return this.page.locator(`[id="chat-row-${chatId}"]`);
  }

  /** A chat, or the list of chats. */
  async shows(place: Place | null, ms = 2000): Promise<boolean> {
    if (!place) return until(() => this.row(this.#world.places[0]!).isVisible(), ms);
    return until(async () => (await this.inView()).some((message) => message.place === place), ms);
  }

  /** What he has done is drawn and looked at, before he does something else. */
  async blink() {
    await this.page.evaluate(async () => {
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    });
    this.#noteTopic((await this.page.getByRole('tab', { selected: true }).allInnerTexts()).join());
  }

  /** He is there, or about to be. */
  enter(place: Place) {
    this.place = place;
    this.below = null;
    this.topic = ALL_TOPICS;
    for (const { number } of place.messages.slice(0, -SEARCHED)) this.glimpsed.add(number);
  }

  /**
   * Until one of these comes into view he looks at nothing: he has pressed what leads there. The page may be loaded anew for
   * it. With `looks` he may read on the way, as who searches a chat and is shown one match after the other.
   */
  async travel(targets: Message[], begin: () => Promise<unknown>, { looks = false } = {}): Promise<boolean> {
    this.#beforeSearch.clear();
    const numbers = targets.map(({ number }) => number);
    const wait = (awaits: number[] | null) =>
      this.page.evaluate(
        ([name, value]) => {
          (window as unknown as Record<string, Eyes>)[name]!.awaits = value;
          sessionStorage.setItem(name, JSON.stringify(value));
        },
        [EYES, awaits] as const,
      );
    await wait(looks ? null : numbers);
    await begin();
    await this.meanwhile?.();
    const isThere = async () => (await this.inView()).some(({ number }) => numbers.includes(number));
    const hasArrived = await until(isThere, WAY_MS);
    await wait(null);
    await this.#comeToRest();
    await this.lookAnew();
    return hasArrived;
  }

  /** A chat may first show another place than the one that it leads to. */
  async #comeToRest() {
    let before = '';
    await until(async () => {
      const now = (await this.inView()).map(({ number }) => number).join();
      const isAtRest = now === before;
      before = now;
      if (!isAtRest) await new Promise((resolve) => setTimeout(resolve, REST_MS));
      return isAtRest;
    }, WAY_MS);
  }

  /** Of the open chat, only what he sees from now on counts for sure. */
  async lookAnew() {
    await this.page.evaluate((name) => (window as unknown as Record<string, Eyes>)[name]!.begin(), EYES);
    for (const { number } of this.place?.messages ?? []) this.#world.seen.delete(number);
  }

  /**
   * Right after a chat was opened another press counts as a slip, and a first touch only stops what moves. On a busy machine
   * a tap may take so long that it selects a message.
   */
  async pressUntil(target: Locator, isDone: () => Promise<boolean>) {
    for (let turn = 0; turn < 5; turn++) {
      await this.press(target, { timeout: 1000 }).catch(() => {}); // what it opens may lie over it by now
      if (await isDone()) return;
      const selection = this.button('Отменить выбор');
      if (await selection.isVisible()) await this.press(selection);
    }
    throw new Error(`it leads nowhere to press ${target}`);
  }

  async openFromList(place: Place) {
    this.enter(place);
    this.#beforeSearch = new Set(place.messages.slice(0, -SEARCHED).map(({ number }) => number));
    await this.pressUntil(this.row(place), () => this.shows(place));
  }

  /** From the post, which is in view. */
  async openComments(comments: Place) {
    this.enter(comments);
    this.below = comments.post!;
    const pill = this.log.getByRole('button', { name: /\d+ комментари/ });
    await this.travel(comments.messages, () => this.pressUntil(pill, () => this.shows(comments)));
  }

  get listSearch() {
    return this.page.getByPlaceholder('Поиск чатов');
  }

  /** Back to the list as it was before. */
  async endListSearch() {
    if (!(await this.listSearch.inputValue())) return;
    await this.listSearch.fill('');
    await this.press(this.button('Закрыть поиск'));
  }

  async leave() {
    const post = this.below;
    const way = this.button(this.isPhone || post ? 'Назад' : 'Закрыть чат');
    if (post) {
      this.enter(post.place);
      await this.travel([post], () => this.pressUntil(way, () => this.shows(post.place)));
      return;
    }
    const hasLeft = async () => (await this.inView()).length === 0 && !(await way.isVisible());
    await this.pressUntil(way, () => until(hasLeft, 1000));
    this.place = null;
    await this.endListSearch();
  }
}
