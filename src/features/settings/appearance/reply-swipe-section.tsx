import { useThemeStore } from '@/store/theme-store';
import { SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';

const SIDES = [
  { side: 'left', title: 'Свайп влево', icon: 'arrow-left' },
  { side: 'right', title: 'Свайп вправо', icon: 'arrow-right' },
] as const;

export function ReplySwipeSection() {
  const selectedSide = useThemeStore((state) => state.replySwipe);
  return (
    <SettingsSection
      label="Ответ на сообщение"
      hint="Каким движением отвечать на сообщение: проведите по нему в выбранную сторону."
    >
      {SIDES.map(({ side, title, icon }) => (
        <SettingsRow
          key={side}
          icon={icon}
          iconBackground={null}
          title={title}
          chosen={side === selectedSide}
          onPress={() => useThemeStore.getState().setReplySwipe(side)}
        />
      ))}
    </SettingsSection>
  );
}
