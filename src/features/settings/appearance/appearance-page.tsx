import { useState } from 'react';
import { getDesktopShell } from '@/session/desktop-shell';
import { SettingsPage } from '@/ui/settings-page';
import { createSettingsRoute } from '@/ui/wide-layout';
import { PreviewSection } from '../wallpapers/preview-section';
import { WallpaperSection } from '../wallpapers/wallpaper-section';
import { AnimationSection } from './animation-section';
import { ColorThemeSection } from './color-theme-section';
import { DiscoverSection } from './discover-section';
import { QuickReactionSection } from './quick-reaction-section';
import { ReplySwipeSection } from './reply-swipe-section';
import { ThemeSection } from './theme-section';

/** Settings for appearance and gestures, shared by all accounts on this device. */
export function AppearancePage() {
  const [hasSwipes] = useState(() => getDesktopShell() === null);
  return (
    <SettingsPage title="Интерфейс">
      <PreviewSection />
      <ThemeSection />
      <ColorThemeSection />
      <WallpaperSection />
      <QuickReactionSection />
      <DiscoverSection />
      <AnimationSection />
      {hasSwipes ? <ReplySwipeSection /> : null}
    </SettingsPage>
  );
}

export const AppearanceScreen = createSettingsRoute('appearance', AppearancePage);
