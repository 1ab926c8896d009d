/**
 * The network between two users who call each other on this machine. Their packets pass through here instead
 * of going straight from browser to browser, so a test can unplug it. API requests and the real-time channel
 * are not affected.
 *
 *   const network = new CallNetwork();
 *   await Promise.all([network.join(igor), network.join(marina)]);   // before the call
 *   network.isConnected = false;
 */
import { createSocket, type Socket } from 'node:dgram';
import type { Page } from '@playwright/test';

const HOST = '127.0.0.1';

declare global {
  interface Window {
    /**
     * Replaces the address in an ICE candidate by one of this network. Returns null for candidates that would
     * bypass the network.
     */
    translateCandidate(line: string): Promise<string | null>;
  }
}

export class CallNetwork {
  isConnected = true;
  /** Maps a browser's own port to the socket that represents it on the other side. */
  readonly #relaySockets = new Map<number, Promise<Socket>>();

  async join(page: Page) {
    await page.exposeFunction('translateCandidate', (line: string) => this.#translateCandidate(line));
    await page.evaluate(() => {
      const { addIceCandidate, setRemoteDescription } = RTCPeerConnection.prototype;
      Object.assign(RTCPeerConnection.prototype, {
        async addIceCandidate(this: RTCPeerConnection, candidate: RTCIceCandidate) {
          const line = await window.translateCandidate(candidate.candidate);
          if (line) await Reflect.apply(addIceCandidate, this, [{ ...candidate.toJSON(), candidate: line }]);
        },
        // Removes the candidates in it, which would bypass this network.
        setRemoteDescription(this: RTCPeerConnection, { type, sdp }: RTCSessionDescription) {
          const description = { type, sdp: sdp.replace(/a=candidate.*\r\n/g, '') };
          return Reflect.apply(setRemoteDescription, this, [description]);
        },
      });
    });
  }

  async #translateCandidate(line: string) {
    const [foundation, component, protocol, priority, address, port, ...attributes] = line.split(' ');
    // Browsers replace local addresses by random `.local` names.
    const isLocal = address === HOST || address?.endsWith('.local');
    if (protocol?.toLowerCase() !== 'udp' || !isLocal) return null;
    const relaySocket = await this.#getRelaySocket(Number(port));
    const relayPort = relaySocket.address().port;
    return [foundation, component, protocol, priority, HOST, relayPort, ...attributes].join(' ');
  }

  #getRelaySocket(port: number) {
    const socket = this.#relaySockets.get(port) ?? this.#openRelaySocket(port);
    this.#relaySockets.set(port, socket);
    return socket;
  }

  /**
   * Opens a socket that forwards packets to a browser's port, so that they seem to come from this network.
   */
  async #openRelaySocket(port: number) {
    const socket = createSocket('udp4').unref();
    await new Promise<void>((done) => socket.bind(0, HOST, done));
    return socket.on('message', async (packet, sender) => {
      const senderSocket = await this.#getRelaySocket(sender.port);
      if (this.isConnected) senderSocket.send(packet, port, HOST);
    });
  }
}
