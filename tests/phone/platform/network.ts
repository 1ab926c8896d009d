import { request } from 'node:http';

const { SharedObject } = globalThis.expo;

interface ReceivedResponse {
  url: string;
  status: number;
  statusText: string;
  headers: [string, string][];
  content: Uint8Array;
}

/** The native half of `fetch`. The app is notified only when the whole response has arrived. */
class NativeResponse extends SharedObject<Record<string, never>> {
  received!: ReceivedResponse;

  get url() {
    return this.received.url;
  }
  get status() {
    return this.received.status;
  }
  get statusText() {
    return this.received.statusText;
  }
  get _rawHeaders() {
    return this.received.headers;
  }
  get redirected() {
    return false;
  }
  async startStreaming() {
    return this.received.content;
  }
  cancelStreaming() {}
  async arrayBuffer() {
    return this.received.content.buffer;
  }
  async text() {
    return new TextDecoder().decode(this.received.content);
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
      const outgoing = request(url, options, async (message) => {
        try {
          this.response.received = {
            url,
            status: message.statusCode!,
            statusText: message.statusMessage!,
            headers: Object.entries(message.headers).map(([name, value]) => [name, String(value)]),
            content: new Uint8Array(Buffer.concat(await message.toArray())),
          };
          resolve();
        } catch (error) {
          reject(error);
        }
      });
      outgoing.on('error', reject);
      outgoing.end(body);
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
