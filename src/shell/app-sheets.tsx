import { useEffect } from 'react';
import { useMiniAppConsentStore } from '@/features/mini-app-launch/consent';
import { useReportStore } from '@/features/people/report-store';
import { useAppReviewStore } from '@/features/updates/app-review-store';
import { useAppUpdateStore } from '@/features/updates/app-update-store';
import { useMessageStore } from '@/store/message-store';
import { usePhoneMenuStore } from '@/store/phone-menu-store';
import { lazyComponent } from '@/ui/lazy-component';

const ReportSheet = lazyComponent(() =>
  import('@/features/chat-actions/report-sheet').then((file) => file.ReportSheet),
);
const PhoneContextMenuHost = lazyComponent(() =>
  import('@/features/chat/text/phone-menu').then((file) => file.PhoneContextMenuHost),
);
const AppReviewSheet = lazyComponent(() =>
  import('@/features/updates/app-review-sheet').then((file) => file.AppReviewSheet),
);
const AppUpdateSheet = lazyComponent(() =>
  import('@/features/updates/app-update-sheet').then((file) => file.AppUpdateSheet),
);
const MiniAppConsentDialog = lazyComponent(() =>
  import('@/features/mini-app-launch/consent-dialog').then((file) => file.MiniAppConsentDialog),
);

/** Renders the sheets that can appear over any screen. */
export function AppSheets() {
  const report = useReportStore((state) => state.request);
  const asksForReview = useAppReviewStore((state) => state.visible);
  const offersUpdate = useAppUpdateStore((state) => state.availableVersion !== null);
  const asksForConsent = useMiniAppConsentStore((state) => state.request !== null);
  const hasPhoneMenu = usePhoneMenuStore((state) => state.menu !== null);
  // Loaded in advance: messages are what users report and long-press, and a delay would be visible there.
  const isChatOpen = useMessageStore((state) => state.activeConversationId !== null);
  useEffect(() => {
    if (!isChatOpen) return;
    void ReportSheet.fetch();
    void PhoneContextMenuHost.fetch();
  }, [isChatOpen]);
  return (
    <>
      {report ? <ReportSheet key={report.id} request={report} /> : null}
      {hasPhoneMenu ? <PhoneContextMenuHost /> : null}
      {asksForReview ? <AppReviewSheet /> : null}
      {offersUpdate ? <AppUpdateSheet /> : null}
      {asksForConsent ? <MiniAppConsentDialog /> : null}
    </>
  );
}
