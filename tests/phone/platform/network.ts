import { request } from 'node:http';

const { SharedObject } = globalThis.expo;

interface Answer {
  url: string;
  status: number;
  statusText: string;
  headers: [string, string][];
  content: Uint8Array;
}

/** The native half of `fetch`. The app is notified only when the whole response has arrived. */
class NativeResponse extends SharedObject<Record<string, never>> {
  answer!: Answer;

  get url() {
    return this.answer.url;
  }
  get status() {
    return this.answer.status;
  }
  get statusText() {
    return this.answer.statusText;
  }
  get _rawHeaders() {
    return this.answer.headers;
  }
  get redirected() {
    return false;
  }
  async startStreaming() {
    return this.answer.content;
  }
  cancelStreaming() {}
  async arrayBuffer() {
    return this.answer.content.buffer;
  }
  async text() {
    return new TextDecoder().decode(this.answer.content);
  }
}

interface RequestInit {
  method: string;
  headers: [string, string][];
}

class NativeRequest extends SharedObject<Record<string, never>> {
  private readonly response: NativeResponse;
  private readonly controller = new AbortController();

  constructor(response: NativeResponse) {
    super();
    this.response = response;
  }

  start(url: string, { method, headers }: RequestInit, body: Uint8Array | null) {
    const options = { method, headers: Object.fromEntries(headers), signal: this.controller.signal };
    return new Promise<void>((resolve, reject) => {
      const sent = request(url, options, async (answer) => {
        try {
          this.response.answer = {
            url,
            status: answer.statusCode!,
            statusText: answer.statusMessage!,
            headers: Object.entries(answer.headers).map(([name, value]) => [name, String(value)]),
            content: new Uint8Array(Buffer.concat(await answer.toArray())),
          };
          resolve();
        } catch (error) {
          reject(error);
        }
      });
      sent.on('error', reject);
      sent.end(body);
    });
  }

  cancel() {
    this.controller.abort();
  }
}

export const ExpoFetchModule = { NativeRequest, NativeResponse };

export const ExpoNetwork = {
  getNetworkStateAsync: async () => ({ type: 'WIFI', isConnected: true, isInternetReachable: true }),
  addListener: () => ({ remove() {} }),
};
