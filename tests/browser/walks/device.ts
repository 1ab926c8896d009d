import type { Browser, Locator, Page } from '@playwright/test';
import { atRest, signIn, WIDE } from '../people.ts';
import { finger } from '../touch.ts';
import { openWindow } from '../windows.ts';
import {
  trackVisibility,
  VISIBILITY_TRACKER,
  type VisibilityReport,
  type VisibilityTracker,
} from './visibility-tracker.ts';
import { isCounted, type Message, NO_TOPIC, type Place, TOPICS, type World } from './world.ts';

export const ALL_TOPICS = 'Все';
const TOPIC_TABS = new RegExp([ALL_TOPICS, NO_TOPIC, ...TOPICS].join('|'));

/** A chat loads at least this many messages at once. */
export const PAGE = 40;
/** How many of them are below the first unread message, or below the one the reader has jumped to. */
export const LOADED_BELOW = 15;
/** The search for the first unread message goes back at least this far. Everything above counts as read. */
export const SEARCHED = 500;
/** New messages may reach a device this much later. */
export const KNOWN_MS = 1500;
const POLL_MS = 50;
const REST_MS = 600;
/** For the slowest case, a chat with very many unread messages that loads page after page. */
const WAY_MS = 20_000;

/** Waits until the condition is true. Returns false after the timeout. */
export async function until(isTrue: () => Promise<boolean>, ms: number): Promise<boolean> {
  const end = Date.now() + ms;
  while (!(await isTrue())) {
    if (Date.now() > end) return false;
    await new Promise((resolve) => setTimeout(resolve, POLL_MS));
  }
  return true;
}

/** One of the reader's two devices, and what they have seen on it. */
export class Device {
  readonly name: string;
  readonly page: Page;
  readonly isPhone: boolean;
  readonly #world: World;
  /** The chat that is open, as far as the walk knows. */
  place: Place | null = null;
  /** Where leaving the chat leads, if not to the chat list. */
  below: Message | null = null;
  /** The topic that is displayed in a chat with topics, or all of them. */
  topic = ALL_TOPICS;
  /** How often the app has locked on this device. It has a PIN from the first time on. */
  locks = 0;
  /**
   * Numbers of the messages that may count as read. Some are in view before it is known that they were sent.
   */
  readonly glimpsed = new Set<number>();
  /** Runs once the reader has clicked something that leads elsewhere. */
  meanwhile: (() => Promise<unknown>) | null = null;
  /** Messages above the position at which the chat was opened from the list. */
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
    await trackVisibility(page, (sight) => device.#note(sight));
    await signIn(page, world.reader.email, world.reader.password);
    return device;
  }

  #note(sight: VisibilityReport) {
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

  /**
   * Whether a message is unread. Seen messages after it might not count as read, because the read mark ends
   * before it.
   */
  #isUnread = (message: Message | undefined) =>
    message !== undefined && message.sequence > message.place.mark && !this.#world.seen.has(message.number);

  /** Notes a message as seen, and those that the reader has passed on the way there. */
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

  /** Leaves out the reader's own messages that the server has not received yet. */
  #known = (numbers: number[]) => numbers.flatMap((number) => this.#world.byNumber.get(number) ?? []);

  #onShow = (messages: Message[]) =>
    messages.filter(({ place, topic }) => place !== this.place || [ALL_TOPICS, topic].includes(this.topic));

  /**
   * Notes that an action of the reader has marked everything there as read, whether they have seen it or not.
   * Messages after `newest` might not have reached the device yet.
   */
  readAll(messages: Message[], newest = Number.POSITIVE_INFINITY) {
    for (const { number, writtenAt, sequence, place } of messages) {
      this.glimpsed.add(number);
      if (number > newest) continue;
      const before = place.messages.findLast((other) => other.sequence < sequence && isCounted(other));
      if (Date.now() - writtenAt > KNOWN_MS && !this.#isUnread(before)) this.#world.seen.add(number);
    }
  }

  /** Messages of the open chat, without those in other topics. */
  get messages(): Message[] {
    return this.#onShow(this.place?.messages ?? []);
  }

  async inView(): Promise<Message[]> {
    const inView = await this.page.evaluate(
      (name) => (window as unknown as Record<string, VisibilityTracker>)[name]!.inView,
      VISIBILITY_TRACKER,
    );
    return this.#known(inView);
  }

  async belowRule(): Promise<Message | undefined> {
    const number = await this.page.evaluate(
      (name) => (window as unknown as Record<string, VisibilityTracker>)[name]!.belowRule,
      VISIBILITY_TRACKER,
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

  /** Waits until nothing scrolls: on a phone, a touch would only stop the scrolling, wherever it is. */
  async #standStill() {
    const places = () =>
      this.page.evaluate(() =>
        [...document.querySelectorAll('[role=log]')].map(({ scrollTop }) => scrollTop),
      );
    await atRest(places);
  }

  /** Returns false if the target does not exist. */
  async pressIfThere(target: Locator): Promise<boolean> {
    if (!(await until(() => target.isVisible(), 300))) return false;
    try {
      await this.press(target, { timeout: 5000 });
      return true;
    } catch (error) {
      if (await target.isVisible()) throw error;
      return false; // it disappeared at that moment
    }
  }

  row({ chatId }: Place) {
    return this.page.locator(`[id="chat-row-${chatId}"]`);
  }

  /** Whether the device shows this chat, or the chat list. */
  async shows(place: Place | null, ms = 2000): Promise<boolean> {
    if (!place) return until(() => this.row(this.#world.places[0]!).isVisible(), ms);
    return until(async () => (await this.inView()).some((message) => message.place === place), ms);
  }

  /** Waits until the last action has been rendered and seen, before the next one starts. */
  async blink() {
    await this.page.evaluate(async () => {
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    });
    this.#noteTopic((await this.page.getByRole('tab', { selected: true }).allInnerTexts()).join());
  }

  /** Notes that the reader is in this chat, or about to be. */
  enter(place: Place) {
    this.place = place;
    this.below = null;
    this.topic = ALL_TOPICS;
    for (const { number } of place.messages.slice(0, -SEARCHED)) this.glimpsed.add(number);
  }

  /**
   * Runs `begin`, and waits until one of these messages is in view. Until then the reader looks at nothing,
   * because they have clicked something that leads there. The page may be reloaded for it. With `looks` they
   * may read on the way, like someone who steps through the matches of a search.
   */
  async travel(targets: Message[], begin: () => Promise<unknown>, { looks = false } = {}): Promise<boolean> {
    this.#beforeSearch.clear();
    const numbers = targets.map(({ number }) => number);
    const wait = (awaits: number[] | null) =>
      this.page.evaluate(
        ([name, value]) => {
          (window as unknown as Record<string, VisibilityTracker>)[name]!.awaits = value;
          sessionStorage.setItem(name, JSON.stringify(value));
        },
        [VISIBILITY_TRACKER, awaits] as const,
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

  /**
   * Waits until the view no longer changes: a chat may first show another position than the one it leads to.
   */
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

  /** Starts again in the open chat: only what the reader sees from now on counts for certain. */
  async lookAnew() {
    await this.page.evaluate(
      (name) => (window as unknown as Record<string, VisibilityTracker>)[name]!.begin(),
      VISIBILITY_TRACKER,
    );
    for (const { number } of this.place?.messages ?? []) this.#world.seen.delete(number);
  }

  /**
   * Clicks until it has an effect. Right after a chat was opened, another click is ignored as accidental, and
   * a first touch only stops the scrolling. On a busy machine, a tap may take so long that it selects a
   * message.
   */
  async pressUntil(target: Locator, isDone: () => Promise<boolean>) {
    for (let turn = 0; turn < 5; turn++) {
      await this.press(target, { timeout: 1000 }).catch(() => {}); // what it opens may cover it by now
      if (await isDone()) return;
      const selection = this.button('Отменить выбор');
      if (await selection.isVisible()) await this.press(selection);
    }
    throw new Error(`pressing ${target} has no effect`);
  }

  async openFromList(place: Place) {
    this.enter(place);
    this.#beforeSearch = new Set(place.messages.slice(0, -SEARCHED).map(({ number }) => number));
    await this.pressUntil(this.row(place), () => this.shows(place));
  }

  /** Opens the comments from their post, which is in view. */
  async openComments(comments: Place) {
    this.enter(comments);
    this.below = comments.post!;
    const pill = this.log.getByRole('button', { name: /\d+ комментари/ });
    await this.travel(comments.messages, () => this.pressUntil(pill, () => this.shows(comments)));
  }

  get listSearch() {
    return this.page.getByPlaceholder('Поиск чатов');
  }

  /** Restores the chat list as it was before the search. */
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
