import { PillStrip } from '@/ui/pill-strip';
import { PillTab } from '@/ui/pill-tabs';

export const SEARCH_TABS = [
  { id: 'chats', label: 'Чаты' },
  { id: 'channels', label: 'Каналы' },
  { id: 'apps', label: 'Приложения' },
  { id: 'bots', label: 'Боты' },
] as const;
export type SearchTab = (typeof SEARCH_TABS)[number]['id'];

interface SearchPillTabsProps<Id extends string> {
  tabs: readonly { id: Id; label: string }[];
  value: Id;
  onChange(id: Id): void;
}

export function SearchPillTabs<Id extends string>({ tabs, value, onChange }: SearchPillTabsProps<Id>) {
  return (
    <PillStrip centred style={{ marginTop: 0, marginBottom: 6 }}>
      {tabs.map(({ id, label }, index) => (
        <PillTab key={id} index={index} label={label} active={id === value} onPress={() => onChange(id)} />
      ))}
    </PillStrip>
  );
}
