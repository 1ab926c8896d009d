import { type ChildProcess, fork } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { ConversationContext } from '@/model/types/timeline';
import type { AppAccess, ClientRequest } from './client-process.ts';

interface ClientResponse {
  id: number;
  result?: unknown;
  error?: string;
}

/** The client sends a response with this ID once it has started. */
const START_ID = 0;

/**
 * The app without its screens, in a process with its own database and session, so that a test can use
 * several. The caller provides the app's bundle (build-client.ts). A client started with the folder of a
 * killed one uses the same database.
 */
export class AppClient {
  readonly folder: string;
  private readonly process: ChildProcess;
  private readonly pendingRequests = new Map<
    number,
    { resolve(result: unknown): void; reject(error: Error): void }
  >();
  private readonly exited: Promise<void>;
  private lastId = START_ID;

  private constructor(clientFile: string, serverUrl: string, folder?: string) {
    this.folder = folder ?? mkdtempSync(path.join(tmpdir(), 'kestrup-client-'));
    this.process = fork(clientFile, {
      execArgv: ['--no-warnings', '--enable-source-maps'],
      env: {
        ...process.env,
        NODE_OPTIONS: '',
        EXPO_PUBLIC_API_URL: serverUrl,
        KESTRUP_TEST_DATABASES: this.folder,
      },
      serialization: 'advanced',
    });
    this.process.on('message', ({ id, result, error }: ClientResponse) => {
      const request = this.pendingRequests.get(id);
      this.pendingRequests.delete(id);
      if (error) request?.reject(new Error(error));
      else request?.resolve(result);
    });
    this.exited = new Promise((resolve) => {
      this.process.on('exit', () => {
        for (const { reject } of this.pendingRequests.values())
          reject(new Error('The client process has exited'));
        resolve();
      });
    });
  }

  static async start(clientFile: string, serverUrl: string, folder?: string): Promise<AppClient> {
    const client = new AppClient(clientFile, serverUrl, folder);
    await new Promise((resolve, reject) => client.pendingRequests.set(START_ID, { resolve, reject }));
    return client;
  }

  /** Runs a function in the client. It is sent as text, so it can only use its two arguments. */
  run<Result, Argument>(
    task: (app: AppAccess, argument: Argument) => Result | Promise<Result>,
    argument?: Argument,
  ): Promise<Result> {
    const id = ++this.lastId;
    return new Promise<unknown>((resolve, reject) => {
      this.pendingRequests.set(id, { resolve, reject });
      const request: ClientRequest = { id, source: task.toString(), argument };
      this.process.send(request, (error) => error && reject(error));
    }) as Promise<Result>;
  }

  /** Returns the user's ID once the first chat list has loaded. */
  signIn(email: string, password: string): Promise<string> {
    return this.run(
      async ({ list, session }, account) => {
        await session().login(account.email, account.password);
        await list().syncFromServer({ full: true });
        return session().user!.id;
      },
      { email, password },
    );
  }

  /** Returns the direct chat with a user, and creates it if there is none. */
  chatWith(userId: string): Promise<ConversationContext> {
    return this.run(async ({ conversationsApi }, peerUserId) => {
      const { id } = await conversationsApi.createDirectConversation(peerUserId);
      return {
        conversationId: id,
        conversationType: 'direct' as const,
        groupStateVersion: null,
        peerUserId,
      };
    }, userId);
  }

  /** Resolves when the message is delivered, rejected, or waiting for a better connection. */
  sendText(context: ConversationContext, text: string): Promise<string | null> {
    return this.run(({ messages }, message) => messages().sendMessage(message.context, message.text), {
      context,
      text,
    });
  }

  /** Opens the chat and waits until it shows the text. */
  async waitForText(context: ConversationContext, text: string): Promise<void> {
    await this.run(
      async ({ messages, waitUntil }, expected) => {
        const { conversationId } = expected.context;
        if (messages().activeConversationId !== conversationId) {
          messages().setActiveConversation(conversationId, expected.context);
          await messages().openConversation(expected.context, { atEnd: true });
        }
        const isShown = () =>
          messages().byConversation[conversationId]?.rows.some((row) => row.renderText === expected.text);
        await waitUntil(isShown);
      },
      { context, text },
    );
  }

  /** Suspends the client, like a phone does with an app in the background: nothing runs until `resume`. */
  async suspend(): Promise<void> {
    await this.run(({ appState }) => appState.setAppStateForTest('background'));
    this.process.kill('SIGSTOP');
  }

  async resume(): Promise<void> {
    this.process.kill('SIGCONT');
    await this.run(({ appState }) => appState.setAppStateForTest('active'));
  }

  /** Kills the process immediately, like pulling the plug. The database is kept for the next client. */
  async kill(): Promise<void> {
    this.process.kill('SIGKILL');
    await this.exited;
  }

  async close(): Promise<void> {
    await this.kill();
    rmSync(this.folder, { recursive: true, force: true });
  }
}
