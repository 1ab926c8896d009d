import type { GlyphName } from '@/ui/glyphs';
import { SettingsRow } from '@/ui/settings-row';
import { Toggle } from '@/ui/toggle';

interface SwitchRowProps {
  icon?: GlyphName;
  title: string;
  hint?: string;
  value: boolean;
  disabled?: boolean;
  onChange(isOn: boolean): void;
}

export function SwitchRow({ icon, title, hint, value, disabled, onChange }: SwitchRowProps) {
  return (
    <SettingsRow
      disabled={disabled}
      icon={icon}
      iconBackground={null}
      title={title}
      subtitle={hint}
      right={<Toggle accessibilityLabel={title} value={value} disabled={disabled} onValueChange={onChange} />}
    />
  );
}
