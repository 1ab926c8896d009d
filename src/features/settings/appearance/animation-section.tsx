import { useThemeStore } from '@/store/theme-store';
import { SettingsSection } from '@/ui/settings-page';
import { SwitchRow } from '../switch-row';

export function AnimationSection() {
  const store = useThemeStore();
  return (
    <SettingsSection label="Анимация">
      <SwitchRow
        icon="image"
        title="Анимация стикеров"
        hint="Играют только стикеры, которые видно на экране"
        value={store.animateStickers}
        onChange={(isOn) => store.setSwitch('animateStickers', isOn)}
      />
      <SwitchRow
        icon="smile"
        title="Анимация эмодзи"
        hint="Крупные эмодзи в сообщениях"
        value={store.animateEmoji}
        onChange={(isOn) => store.setSwitch('animateEmoji', isOn)}
      />
      <SwitchRow
        icon="heart"
        title="Анимация реакций в меню"
        hint="Эмодзи в меню реакций у сообщения"
        value={store.animateReactionMenu}
        onChange={(isOn) => store.setSwitch('animateReactionMenu', isOn)}
      />
    </SettingsSection>
  );
}
