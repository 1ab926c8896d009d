/**
 * The network between two users who call each other on this machine. Their packets pass through here instead
 * of going straight from browser to browser, so a test can unplug it. API requests and the real-time channel
 * are not affected.
 *
 *   const cable = new Cable();
 *   await Promise.all([cable.join(igor), cable.join(marina)]);   // before the call
 *   cable.plugged = false;
 */
import { createSocket, type Socket } from 'node:dgram';
import type { Page } from '@playwright/test';

const HOST = '127.0.0.1';

declare global {
  interface Window {
    /** Returns an ICE candidate as seen from this side of the cable, or null if it would bypass the cable. */
    throughCable(line: string): Promise<string | null>;
  }
}

export class CallNetwork {
  plugged = true;
  /** Maps a browser's own port to the socket that represents it on the other side. */
  readonly #ends = new Map<number, Promise<Socket>>();

  async join(page: Page) {
    await page.exposeFunction('throughCable', (line: string) => this.#through(line));
    await page.evaluate(() => {
      const { addIceCandidate, setRemoteDescription } = RTCPeerConnection.prototype;
      Object.assign(RTCPeerConnection.prototype, {
        async addIceCandidate(this: RTCPeerConnection, candidate: RTCIceCandidate) {
          const line = await window.throughCable(candidate.candidate);
          if (line) await Reflect.apply(addIceCandidate, this, [{ ...candidate.toJSON(), candidate: line }]);
        },
        setRemoteDescription(this: RTCPeerConnection, { type, sdp }: RTCSessionDescription) {
          const description = { type, sdp: sdp.replace(/a=candidate.*\r\n/g, '') };
          return Reflect.apply(setRemoteDescription, this, [description]);
        },
      });
    });
  }

  async #through(line: string) {
    const parts = line.split(' ');
    // Browsers hide local addresses behind random `.local` names.
    if (parts[2]?.toLowerCase() !== 'udp' || !/^127\.0\.0\.1$|\.local$/.test(parts[4] ?? '')) return null;
    parts[4] = HOST;
    parts[5] = String((await this.#end(Number(parts[5]))).address().port);
    return parts.join(' ');
  }

  #end(port: number) {
    const end = this.#ends.get(port) ?? this.#open(port);
    this.#ends.set(port, end);
    return end;
  }

  async #open(port: number) {
    const socket = createSocket('udp4').unref();
    await new Promise<void>((done) => socket.bind(0, HOST, done));
    return socket.on('message', async (packet, sender) => {
      const from = await this.#end(sender.port);
      if (this.plugged) from.send(packet, port, HOST);
    });
  }
}
