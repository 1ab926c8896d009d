import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { findVoiceMessage } from './chat-audio';

test('a voice message is found by its attachment, a song is not', () => {
  const voice = { attachmentId: 'voice', waveform: [0.5] };
  const rows = [{ attachments: [{ attachmentId: 'song' }] }, { attachments: [voice] }] as MessageRow[];
  expect(findVoiceMessage(rows, 'voice')).toEqual({ row: rows[1], attachment: voice });
  expect(findVoiceMessage(rows, 'song')).toBeNull();
});
