import type { ReportTarget } from '@/api/blocks-api';
import { createAccountStore } from '@/core/account-store';

export type ReportSubject = 'user' | 'group' | 'channel' | 'message' | 'bot';

export interface ReportRequest {
  /** Unique for each opening of the dialog. */
  id: number;
  subject: ReportSubject;
  target: ReportTarget;
}

let lastId = 0;

export const useReportStore = createAccountStore<{ request: ReportRequest | null }>(() => ({
  request: null,
}));

export function openReportSheet(subject: ReportSubject, target: ReportTarget) {
  lastId += 1;
  useReportStore.setState({ request: { id: lastId, subject, target } });
}

export const closeReportSheet = () => useReportStore.setState({ request: null });
