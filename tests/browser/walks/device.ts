import type { Browser, Locator, Page } from '@playwright/test';
import { signIn, WIDE, waitUntilStable } from '../people.ts';
import { createFinger } from '../touch.ts';
import { openWindow } from '../windows.ts';
import {
  trackVisibility,
  VISIBILITY_TRACKER,
  type VisibilityReport,
  type VisibilityTracker,
} from './visibility-tracker.ts';
import { type Chat, canBeUnread, type Message, NO_TOPIC, TOPICS, type World } from './world.ts';

export const ALL_TOPICS = 'Все';
const TOPIC_TABS = new RegExp([ALL_TOPICS, NO_TOPIC, ...TOPICS].join('|'));

/** A chat loads at least this many messages at once. */
export const PAGE_SIZE = 40;
/** How many of them are below the first unread message, or below the one the reader has jumped to. */
export const LOADED_BELOW = 15;
/** The search for the first unread message goes back at least this far. Everything above counts as read. */
export const SEARCHED_MESSAGES = 500;
/** New messages may reach a device this much later. */
export const DELIVERY_MS = 1500;
const POLL_MS = 50;
const SETTLE_MS = 600;
/** For the slowest case, a chat with very many unread messages that loads page after page. */
const NAVIGATION_TIMEOUT_MS = 20_000;

/** Waits until the condition is true. Returns false after the timeout. */
export async function waitUntil(isTrue: () => Promise<boolean>, ms: number): Promise<boolean> {
  const end = Date.now() + ms;
  while (!(await isTrue())) {
    if (Date.now() > end) return false;
    await new Promise((resolve) => setTimeout(resolve, POLL_MS));
  }
  return true;
}

/** Returns whether a message was in view on any of these devices, if only briefly. */
export const wasInView = (devices: Device[], { number }: Message) =>
  devices.some(({ glimpsed }) => glimpsed.has(number));

/** One of the reader's two devices, and what they have seen on it. */
export class Device {
  readonly name: string;
  readonly page: Page;
  readonly isPhone: boolean;
  readonly #world: World;
  /** The chat that should be open after the steps so far. */
  chat: Chat | null = null;
  /** The post to which leaving the open chat returns, if it is the comments on one. */
  parentPost: Message | null = null;
  /** The topic that is displayed in a chat with topics, or all of them. */
  topic = ALL_TOPICS;
  /** How often the app has locked on this device, which has no PIN before the first time. */
  lockCount = 0;
  /** Messages that may count as read. By number, because some are in view before the server confirms them. */
  readonly glimpsed = new Set<number>();
  /** Runs when the reader has clicked something that leads to a message, before it is in view. */
  onNavigationStarted: (() => Promise<unknown>) | null = null;
  /** Numbers of messages too far up for the search for the first unread one when the chat was opened. */
  #aboveSearchedPart = new Set<number>();
  swipe!: Awaited<ReturnType<typeof createFinger>>['swipe'];

  private constructor(world: World, page: Page, isPhone: boolean) {
    this.#world = world;
    this.page = page;
    this.isPhone = isPhone;
    this.name = isPhone ? 'phone' : 'laptop';
  }

  static async open(browser: Browser, world: World, isPhone: boolean) {
    const page = await openWindow(browser, isPhone ? { hasTouch: true } : WIDE);
    const device = new Device(world, page, isPhone);
    device.swipe = (await createFinger(page)).swipe;
    await trackVisibility(page, (report) => device.#handleReport(report));
    await signIn(page, world.reader.email, world.reader.password);
    return device;
  }

  #handleReport(report: VisibilityReport) {
    if (report.kind !== 'glimpsed') this.#updateTopic(report.tabs);
    if (report.kind === 'skipped') {
      const endpoints = this.#findMessages(report.numbers);
      const sequences = endpoints.map(({ sequence }) => sequence);
      const [from, to] = [Math.min(...sequences), Math.max(...sequences)];
      const skipped = endpoints[0]?.chat.messages.filter(({ sequence }) => sequence > from && sequence < to);
      for (const { number } of this.#filterByTopic(skipped ?? [])) this.glimpsed.add(number);
      return;
    }
    this.glimpsed.add(report.number);
    if (report.kind === 'seen') this.#markSeen(report.number, report.fullyShownNumbers);
  }

  /** Whether a message is unread. If so, seen ones after it might not count as read either. */
  #isUnread = (message: Message | undefined) =>
    message !== undefined &&
    message.sequence > message.chat.lastReadSequence &&
    !this.#world.seen.has(message.number);

  /** Records a message as seen, together with those that were fully in view on the way there. */
  #markSeen(number: number, fullyShownNumbers: number[]) {
    const [message] = this.#findMessages([number]);
    if (!message) return;
    const { chat, sequence } = message;
    const firstShownSequence = Math.min(
      ...this.#findMessages(fullyShownNumbers).map((shown) => shown.sequence),
    );
    const messagesUpToHere = chat.messages.filter(
      (other) => canBeUnread(other) && other.sequence <= sequence,
    );
    const precedingMessage = messagesUpToHere.findLast((other) => other.sequence < firstShownSequence);
    // Everything above the searched part counts as read, and so do the messages between that and this one.
    if (precedingMessage && this.#aboveSearchedPart.has(precedingMessage.number)) {
      for (const other of messagesUpToHere) this.#world.seen.add(other.number);
    }
    if (this.#isUnread(precedingMessage)) return;
    for (const other of this.#filterByTopic(messagesUpToHere)) {
      if (other.sequence >= firstShownSequence) this.#world.seen.add(other.number);
    }
  }

  #updateTopic(openTabs: string) {
    this.topic = TOPIC_TABS.exec(openTabs)?.[0] ?? ALL_TOPICS;
  }

  /** Leaves out the reader's own messages that the server has not received yet. */
  #findMessages = (numbers: number[]) => numbers.flatMap((number) => this.#world.byNumber.get(number) ?? []);

  #filterByTopic = (messages: Message[]) =>
    messages.filter(({ chat, topic }) => chat !== this.chat || [ALL_TOPICS, topic].includes(this.topic));

  /**
   * Records that the reader has marked these messages as read, whether they have seen them or not. Those with
   * a higher number than `newestNumber` might not have reached the device yet.
   */
  markAllRead(messages: Message[], newestNumber = Number.POSITIVE_INFINITY) {
    for (const { number, sentAt, sequence, chat } of messages) {
      this.glimpsed.add(number);
      if (number > newestNumber) continue;
      const previousMessage = chat.messages.findLast(
        (other) => other.sequence < sequence && canBeUnread(other),
      );
      if (Date.now() - sentAt > DELIVERY_MS && !this.#isUnread(previousMessage)) this.#world.seen.add(number);
    }
  }

  /** Messages of the open chat, without those in other topics. */
  get messages(): Message[] {
    return this.#filterByTopic(this.chat?.messages ?? []);
  }

  async listInView(): Promise<Message[]> {
    const inView = await this.page.evaluate(
      (name) => (window as unknown as Record<string, VisibilityTracker>)[name]!.inView,
      VISIBILITY_TRACKER,
    );
    return this.#findMessages(inView);
  }

  async findMessageBelowDivider(): Promise<Message | undefined> {
    const number = await this.page.evaluate(
      (name) => (window as unknown as Record<string, VisibilityTracker>)[name]!.belowDivider,
      VISIBILITY_TRACKER,
    );
    return number === null ? undefined : this.#findMessages([number])[0];
  }

  get log() {
    return this.page.getByRole('log').last();
  }

  button(name: string | RegExp) {
    return this.page.getByRole('button', { name }).last();
  }

  async click(target: Locator, options = {}) {
    if (!this.isPhone) return target.click(options);
    await this.#waitUntilScrollEnds();
    return target.tap(options);
  }

  /** Waits until nothing scrolls: on a phone, a touch would only stop the scrolling, wherever it is. */
  async #waitUntilScrollEnds() {
    const readScrollPositions = () =>
      this.page.evaluate(() =>
        [...document.querySelectorAll('[role=log]')].map(({ scrollTop }) => scrollTop),
      );
    await waitUntilStable(readScrollPositions);
  }

  /** Returns false if the target does not exist. */
  async clickIfVisible(target: Locator): Promise<boolean> {
    if (!(await waitUntil(() => target.isVisible(), 300))) return false;
    try {
      await this.click(target, { timeout: 5000 });
      return true;
    } catch (error) {
      if (await target.isVisible()) throw error;
      return false; // it disappeared at that moment
    }
  }

  row({ chatId }: Chat) {
    return this.page.locator(`[id="chat-row-${chatId}"]`);
  }

  /** Waits until the device shows this chat, or the chat list for null. Returns false after the timeout. */
  async waitUntilShown(chat: Chat | null, ms = 2000): Promise<boolean> {
    if (!chat) return waitUntil(() => this.row(this.#world.chats[0]!).isVisible(), ms);
    return waitUntil(async () => (await this.listInView()).some((message) => message.chat === chat), ms);
  }

  /** Waits until the last action has been rendered, and updates which topic is displayed. */
  async waitForRender() {
    await this.page.evaluate(async () => {
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    });
    this.#updateTopic((await this.page.getByRole('tab', { selected: true }).allInnerTexts()).join());
  }

  /** Records that the reader is in this chat, or about to be. */
  setOpenChat(chat: Chat) {
    this.chat = chat;
    this.parentPost = null;
    this.topic = ALL_TOPICS;
    for (const { number } of chat.messages.slice(0, -SEARCHED_MESSAGES)) this.glimpsed.add(number);
  }

  /**
   * Runs `startNavigation`, and waits until one of these messages is in view. Until then, nothing counts as
   * seen, because the reader has clicked something that leads there. The page may reload on the way. With
   * `canReadMeanwhile`, messages on the way do count, as when a search steps through its matches. Returns
   * false after the timeout.
   */
  async navigate(
    targets: Message[],
    startNavigation: () => Promise<unknown>,
    { canReadMeanwhile = false } = {},
  ): Promise<boolean> {
    this.#aboveSearchedPart.clear();
    const numbers = targets.map(({ number }) => number);
    const setAwaitedNumbers = (awaitedNumbers: number[] | null) =>
      this.page.evaluate(
        ([name, value]) => {
          (window as unknown as Record<string, VisibilityTracker>)[name]!.awaitedNumbers = value;
          sessionStorage.setItem(name, JSON.stringify(value));
        },
        [VISIBILITY_TRACKER, awaitedNumbers] as const,
      );
    await setAwaitedNumbers(canReadMeanwhile ? null : numbers);
    await startNavigation();
    await this.onNavigationStarted?.();
    const isTargetInView = async () =>
      (await this.listInView()).some(({ number }) => numbers.includes(number));
    const hasArrived = await waitUntil(isTargetInView, NAVIGATION_TIMEOUT_MS);
    await setAwaitedNumbers(null);
    await this.#waitUntilSettled();
    await this.restartTracking();
    return hasArrived;
  }

  /** Waits until the view no longer changes: a chat may first show another position than its final one. */
  async #waitUntilSettled() {
    let previousNumbers = '';
    await waitUntil(async () => {
      const numbers = (await this.listInView()).map(({ number }) => number).join();
      const isSettled = numbers === previousNumbers;
      previousNumbers = numbers;
      if (!isSettled) await new Promise((resolve) => setTimeout(resolve, SETTLE_MS));
      return isSettled;
    }, NAVIGATION_TIMEOUT_MS);
  }

  /** Forgets what was seen in the open chat: only what the reader sees from now on must count as read. */
  async restartTracking() {
    await this.page.evaluate(
      (name) => (window as unknown as Record<string, VisibilityTracker>)[name]!.restart(),
      VISIBILITY_TRACKER,
    );
    for (const { number } of this.chat?.messages ?? []) this.#world.seen.delete(number);
  }

  /**
   * Clicks until it has an effect. Right after a chat was opened, another click is ignored as accidental, and
   * a first touch only stops the scrolling. On a busy machine, a tap may take so long that it selects a
   * message.
   */
  async clickUntil(target: Locator, hasEffect: () => Promise<boolean>) {
    for (let attempt = 0; attempt < 5; attempt++) {
      await this.click(target, { timeout: 1000 }).catch(() => {}); // what the last click opened may cover it
      if (await hasEffect()) return;
      const selection = this.button('Отменить выбор');
      if (await selection.isVisible()) await this.click(selection);
    }
    throw new Error(`clicking ${target} has no effect`);
  }

  async openFromList(chat: Chat) {
    this.setOpenChat(chat);
    this.#aboveSearchedPart = new Set(chat.messages.slice(0, -SEARCHED_MESSAGES).map(({ number }) => number));
    await this.clickUntil(this.row(chat), () => this.waitUntilShown(chat));
  }

  /** Opens the comments from their post, which is in view. */
  async openComments(comments: Chat) {
    this.setOpenChat(comments);
    this.parentPost = comments.post!;
    const commentsButton = this.log.getByRole('button', { name: /\d+ комментари/ });
    await this.navigate(comments.messages, () =>
      this.clickUntil(commentsButton, () => this.waitUntilShown(comments)),
    );
  }

  get listSearch() {
    return this.page.getByPlaceholder('Поиск чатов');
  }

  /** Clears the search, so that the list contains all chats again. */
  async closeListSearch() {
    if (!(await this.listSearch.inputValue())) return;
    await this.listSearch.fill('');
    await this.click(this.button('Закрыть поиск'));
  }

  async leave() {
    const post = this.parentPost;
    const backButton = this.button(this.isPhone || post ? 'Назад' : 'Закрыть чат');
    if (post) {
      this.setOpenChat(post.chat);
      await this.navigate([post], () => this.clickUntil(backButton, () => this.waitUntilShown(post.chat)));
      return;
    }
    const hasLeft = async () => (await this.listInView()).length === 0 && !(await backButton.isVisible());
    await this.clickUntil(backButton, () => waitUntil(hasLeft, 1000));
    this.chat = null;
    await this.closeListSearch();
  }
}
