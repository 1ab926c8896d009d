import { useTheme } from '@/ui/theme/use-theme';
import './sticker-skeleton.css';

/** The browser makes it pulse by itself: dozens of them at once would take the page its time, and leave much garbage. */
export function StickerSkeleton() {
  const { colors } = useTheme();
  return <div aria-hidden className="sticker-skeleton" style={{ backgroundColor: colors.border }} />;
}
