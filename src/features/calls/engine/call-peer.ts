import type { IceConfiguration } from '@/model/types/calls';
import { openConnection, toIceCandidate } from '@/platform/webrtc';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';

const log = createDevLogger('call-peer');

/** A connection that recovers sooner is not reported as lost. */
const DISCONNECT_GRACE_MS = 5_000;
const RETRY_INTERVAL_MS = 10_000;
const RECONNECT_TIMEOUT_MS = 60_000;
const REOFFER_DELAY_MS = 300;

export interface PeerConnectionCallbacks {
  onLocalCandidate(candidate: RTCIceCandidate): void;
  /** Called once per track. */
  onRemoteStream(stream: MediaStream): void;
  /** Called only for the first connection. */
  onConnected(): void;
  /** Called when the connection is lost, possibly several times before it recovers. */
  onReconnecting(): void;
  /** Called when the connection is back after `onReconnecting`. */
  onRecovered(): void;
  onFailed(): void;
  /** Called with a renegotiation offer, which must reach the other side. */
  onNegotiationOffer(sdp: string): void;
}

type Timer = ReturnType<typeof setTimeout>;

/**
 * The WebRTC connection of one call, independent of how its signalling messages travel. When both sides make
 * an offer at the same time, the polite side, which is the callee, rolls its own back.
 */
export class CallPeerConnection {
  private readonly pc: RTCPeerConnection;
  /** Processes descriptions and candidates one at a time, because interleaved steps fail. */
  private readonly enqueue = createKeyedQueue();
  private hasRemoteDescription = false;
  /**
   * The callee's media, held back until the caller's first offer has arrived. A browser that sends earlier
   * receives nothing for the rest of the call if its own first offer has to be rolled back.
   */
  private pendingStream: MediaStream | null = null;
  private pendingCandidates: RTCIceCandidateInit[] = [];
  private reportedConnected = false;
  private isLost = false;
  private reofferAfterAnswer = false;
  /** Our latest offer restarts ICE. */
  private isRestartOffer = false;
  private closed = false;
  private reconnectingTimer: Timer | null = null;
  private giveUpTimer: Timer | null = null;
  private iceRestartTimer: Timer | null = null;
  private answerTimer?: Timer;

  constructor(
    { iceServers, iceTransportPolicy }: IceConfiguration,
    private readonly callbacks: PeerConnectionCallbacks,
    private readonly polite = false,
  ) {
    // With a candidate pool, the first ICE restart finds none, and a network change takes seconds longer.
    this.pc = openConnection({ iceServers, iceTransportPolicy, iceCandidatePoolSize: 0 });
    this.attachHandlers();
  }

  addLocalStream(stream: MediaStream) {
    if (this.polite && !this.hasRemoteDescription) this.pendingStream = stream;
    else for (const track of stream.getTracks()) this.pc.addTrack(track, stream);
  }

  /** Replaces the track currently sent of the same kind. */
  async replaceSentTrack(track: MediaStreamTrack) {
    await this.findSender(track.kind)?.replaceTrack(track);
  }

  /** A camera that was on before reuses its sender, which needs no new offer. */
  async addTrackAndRenegotiate(track: MediaStreamTrack, stream: MediaStream) {
    if (this.pendingStream) return; // which already has the track
    const sender = this.findSender(track.kind);
    if (sender?.track?.readyState === 'ended') {
      await sender.replaceTrack(track);
      return;
    }
    this.pc.addTrack(track, stream);
    await this.renegotiate();
  }

  renegotiate = (): Promise<void> =>
    this.runInOrder(async () => {
      if (this.closed) return;
      if (this.pc.signalingState !== 'stable') this.reofferAfterAnswer = true;
      else if (this.hasRemoteDescription) await this.sendOffer();
      // Otherwise the first offer is still to come, and will include everything.
    });

  isUp(): boolean {
    return ['connected', 'completed'].includes(this.pc.iceConnectionState);
  }

  hasRemoteVideo(): boolean {
    return this.pc
      .getReceivers()
      .some(({ track }) => track?.kind === 'video' && track.readyState === 'live' && !track.muted);
  }

  createOffer(options?: RTCOfferOptions): Promise<string> {
    return this.runInOrder(() => this.createLocalOffer(options));
  }

  /** Returns the answer, or null if the other side has to answer our own offer instead. */
  acceptOffer(sdp: string): Promise<string | null> {
    return this.runInOrder(async () => {
      if (this.pc.signalingState === 'have-local-offer') {
        if (!this.polite) {
          // The signalling channel may have been dead too, and our own offer lost with it.
          if (this.isRestartOffer) this.callbacks.onNegotiationOffer(this.pc.localDescription?.sdp ?? '');
          return null;
        }
        await this.pc.setLocalDescription({ type: 'rollback' });
        this.reofferAfterAnswer = true;
      }
      await this.applyRemoteDescription({ type: 'offer', sdp });
      this.sendPendingStream();
      const answer = await this.pc.createAnswer();
      await this.pc.setLocalDescription(answer);
      this.scheduleReoffer();
      return answer.sdp ?? '';
    });
  }

  acceptAnswer(sdp: string): Promise<void> {
    return this.runInOrder(async () => {
      if (this.pc.signalingState !== 'have-local-offer') {
        log('ignored an answer without a pending offer', { state: this.pc.signalingState });
        return;
      }
      await this.applyRemoteDescription({ type: 'answer', sdp });
      this.scheduleReoffer();
    });
  }

  addRemoteCandidate(candidate: RTCIceCandidateInit): Promise<void> {
    return this.runInOrder(async () => {
      if (this.hasRemoteDescription) await this.addCandidateSafely(candidate);
      else this.pendingCandidates.push(candidate);
    });
  }

  /** Restarts ICE, and retries until the connection is back. */
  async restartIce() {
    if (this.closed) return;
    await this.runInOrder(() => this.sendOffer({ iceRestart: true })).catch((error) =>
      log('ICE restart failed', { error }),
    );
    if (this.closed) return;
    if (this.iceRestartTimer) clearTimeout(this.iceRestartTimer);
    this.iceRestartTimer = setTimeout(() => {
      this.iceRestartTimer = null;
      if (!this.isUp()) void this.restartIce();
    }, RETRY_INTERVAL_MS);
  }

  close() {
    this.closed = true;
    this.clearTimers();
    clearTimeout(this.answerTimer);
    this.pendingCandidates = [];
    try {
      this.pc.close();
    } catch {} // it is closed either way
  }

  private attachHandlers() {
    const { pc, callbacks } = this;
    pc.onicecandidate = ({ candidate }) => {
      if (candidate) callbacks.onLocalCandidate(candidate);
    };
    pc.ontrack = ({ streams: [stream] }) => {
      if (stream) callbacks.onRemoteStream(stream);
    };
    pc.oniceconnectionstatechange = () => {
      if (this.closed) return;
      if (this.isUp()) this.handleConnected();
      else if (pc.iceConnectionState === 'failed') this.handleLost();
      else if (pc.iceConnectionState === 'disconnected') this.waitForReconnect();
    };
  }

  private handleConnected() {
    this.clearTimers();
    if (!this.reportedConnected) {
      this.reportedConnected = true;
      this.callbacks.onConnected();
      // If the first offer that a browser ever makes is rolled back, it receives no media for the rest of the
      // call. After a lost connection both sides make offers at the same time, so the callee makes its first
      // offer now.
      if (this.polite) this.renegotiate().catch((error) => log('making our first offer failed', { error }));
    } else if (this.isLost) {
      this.callbacks.onRecovered();
    }
    this.isLost = false;
  }

  private waitForReconnect() {
    this.reconnectingTimer ??= setTimeout(() => {
      this.reconnectingTimer = null;
      if (this.pc.iceConnectionState === 'disconnected') this.handleLost();
    }, DISCONNECT_GRACE_MS);
  }

  private handleLost() {
    this.isLost = true;
    this.callbacks.onReconnecting();
    this.startGiveUpTimer();
    void this.restartIce();
  }

  private startGiveUpTimer() {
    this.giveUpTimer ??= setTimeout(() => {
      this.giveUpTimer = null;
      if (!this.closed && !this.isUp()) this.callbacks.onFailed();
    }, RECONNECT_TIMEOUT_MS);
  }

  private clearTimers() {
    for (const timer of [this.reconnectingTimer, this.giveUpTimer, this.iceRestartTimer]) {
      if (timer) clearTimeout(timer);
    }
    this.reconnectingTimer = this.giveUpTimer = this.iceRestartTimer = null;
  }

  private runInOrder<T>(task: () => Promise<T>): Promise<T> {
    return this.enqueue('', task);
  }

  private findSender(kind: string): RTCRtpSender | undefined {
    return this.pc.getSenders().find(({ track }) => track?.kind === kind);
  }

  private async createLocalOffer(options?: RTCOfferOptions): Promise<string> {
    const offer = await this.pc.createOffer(options);
    await this.pc.setLocalDescription(offer);
    return offer.sdp ?? '';
  }

  private async sendOffer(options?: RTCOfferOptions) {
    this.isRestartOffer = options?.iceRestart === true;
    this.callbacks.onNegotiationOffer(await this.createLocalOffer(options));
    clearTimeout(this.answerTimer);
    this.answerTimer = setTimeout(() => {
      // The offer or its answer was lost, and no other offer can be made before the answer. While the
      // connection itself is lost, `restartIce` makes new offers.
      if (!this.isUp() || this.pc.signalingState !== 'have-local-offer') return;
      this.runInOrder(() => this.sendOffer()).catch((error) => log('repeating the offer failed', { error }));
    }, RETRY_INTERVAL_MS);
  }

  private sendPendingStream() {
    const stream = this.pendingStream;
    this.pendingStream = null;
    if (stream) this.addLocalStream(stream);
  }

  private scheduleReoffer() {
    if (!this.reofferAfterAnswer) return;
    this.reofferAfterAnswer = false;
    setTimeout(
      () => this.renegotiate().catch((error) => log('making the postponed offer failed', { error })),
      REOFFER_DELAY_MS,
    );
  }

  private async applyRemoteDescription(description: RTCSessionDescriptionInit) {
    await this.pc.setRemoteDescription(description);
    this.hasRemoteDescription = true;
    await this.flushPendingCandidates();
  }

  private async flushPendingCandidates() {
    const candidates = this.pendingCandidates;
    this.pendingCandidates = [];
    for (const candidate of candidates) await this.addCandidateSafely(candidate);
  }

  private async addCandidateSafely(candidate: RTCIceCandidateInit) {
    try {
      await this.pc.addIceCandidate(toIceCandidate(candidate));
    } catch (error) {
      log('an ICE candidate was rejected', { error }); // others may work
    }
  }
}
