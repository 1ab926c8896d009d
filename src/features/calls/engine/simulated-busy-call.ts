import { useCallStore } from '@/store/call-store';

const RINGING_MS = 2500;

let timer: ReturnType<typeof setTimeout> | undefined;

/** Simulates ringing and a busy line for a number without a user. Nothing is sent or recorded. */
export function showBusyForUnreachableNumber(phone: string) {
  stopSimulatedBusyCall();
  useCallStore.getState().set({
    callId: null,
    conversationId: null,
    direction: 'outgoing',
    peer: { id: '', name: phone, avatarUri: null },
    media: 'AUDIO',
    phase: 'outgoing',
    endReason: null,
    connectedAt: null,
    minimized: false,
  });
  timer = setTimeout(() => {
    timer = undefined;
    const { phase, set } = useCallStore.getState();
    if (phase === 'outgoing') set({ phase: 'ended', endReason: 'BUSY' });
  }, RINGING_MS);
}

/** Returns true if a number was still ringing. */
export function stopSimulatedBusyCall(): boolean {
  const wasRinging = timer !== undefined;
  clearTimeout(timer);
  timer = undefined;
  return wasRinging;
}
