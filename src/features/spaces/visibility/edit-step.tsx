import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { Pressable, ScrollView, Text, TextInput, View } from 'react-native';
import type { SpaceVisibilityOverview } from '@/api/space-visibility-api';
import { deviceDisplayName, devicePlatformStyle } from '@/features/settings/device-labels';
import { pluralWord } from '@/model/plural';
import type { Space } from '@/model/types/spaces';
import { Button } from '@/ui/button';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { DeviceSwitchRow, formatOtherDeviceStatus, SpaceSwitchRow } from './switch-rows';
import type { SpaceVisibilityDraft } from './use-space-visibility-draft';

const MIN_CODE_WORD_LENGTH = 4;
const MAX_CODE_WORD_LENGTH = 64;

interface EditStepProps {
  /** If set, the user selects which devices show this space; otherwise, which spaces one device shows. */
  space: Space | undefined;
  deviceId: string | undefined;
  onChooseDevice(deviceId: string): void;
  overview: SpaceVisibilityOverview;
  spaces: Space[];
  labelFor(space: Space): string;
  draft: SpaceVisibilityDraft;
  codeWord: string;
  onChangeCodeWord(text: string): void;
  onSave(): void;
}

export function EditStep(props: EditStepProps) {
  const { space, deviceId, onChooseDevice, overview, spaces, labelFor, draft, codeWord } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const [hint, setHint] = useState<string>();
  const createToggleHandler = (targetDeviceId: string, spaceId: string) => (visible: boolean) =>
    setHint(draft.setVisible(targetDeviceId, spaceId, visible));

  const needsCodeWord =
    !overview.hasCodeWord && draft.changes.some(({ hiddenSpaceIds }) => hiddenSpaceIds.length > 0);
  const wordLength = codeWord.trim().length;
  const isWordTooShort = wordLength > 0 && wordLength < MIN_CODE_WORD_LENGTH;
  const count = draft.changedDeviceIds.length;
  const countText = `${count} ${pluralWord(count, 'устройство', 'устройства', 'устройств')}`;
  return (
    <View>
      <Text style={styles.title} accessibilityRole="header">
        {space ? `Видимость пространства «${labelFor(space)}»` : 'Видимость на устройствах'}
      </Text>
      <Text style={styles.subtitle}>
        {space
          ? 'Выберите устройства, на которых будет доступно это пространство.'
          : 'Выберите устройство и отметьте пространства, которые на нём будут доступны.'}
      </Text>
      {space ? (
        overview.devices.map((device) => (
          <DeviceSwitchRow
            key={device.id}
            device={device}
            value={!draft.isHidden(device.id, space.id)}
            changed={draft.changedDeviceIds.includes(device.id)}
            onChange={createToggleHandler(device.id, space.id)}
          />
        ))
      ) : (
        <>
          <DeviceChips
            devices={overview.devices}
            selectedId={deviceId}
            changedIds={draft.changedDeviceIds}
            onChoose={(id) => {
              onChooseDevice(id);
              setHint(undefined);
            }}
          />
          {deviceId
            ? spaces.map((listedSpace) => (
                <SpaceSwitchRow
                  key={listedSpace.id}
                  space={listedSpace}
                  label={labelFor(listedSpace)}
                  value={!draft.isHidden(deviceId, listedSpace.id)}
                  onChange={createToggleHandler(deviceId, listedSpace.id)}
                />
              ))
            : null}
        </>
      )}
      {hint ? (
        <View style={styles.hint} accessibilityRole="alert">
          <Feather name="alert-circle" size={16} color={colors.danger} />
          <Text style={styles.hintText}>{hint}</Text>
        </View>
      ) : null}
      {needsCodeWord ? (
        <CodeWordField value={codeWord} isTooShort={isWordTooShort} onChange={props.onChangeCodeWord} />
      ) : null}
      <View style={styles.divider} />
      <View style={styles.note}>
        <Feather name="shield" size={18} color={colors.textSecondary} />
        <Text style={styles.noteText}>
          Скрытое пространство полностью исчезает с устройства: его чаты, данные и уведомления туда не
          передаются.
        </Text>
      </View>
      <Button
        label={count > 0 ? `Сохранить изменения · ${countText}` : 'Сохранить изменения'}
        disabled={count === 0 || isWordTooShort || (needsCodeWord && wordLength === 0)}
        onPress={props.onSave}
      />
    </View>
  );
}

interface CodeWordFieldProps {
  value: string;
  isTooShort: boolean;
  onChange(text: string): void;
}

function CodeWordField({ value, isTooShort, onChange }: CodeWordFieldProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.codeWord}>
      <Text style={styles.label}>Кодовое слово</Text>
      <TextInput
        style={styles.input}
        value={value}
        onChangeText={onChange}
        placeholder="Не меньше 4 символов"
        placeholderTextColor={colors.textSecondary}
        accessibilityLabel="Кодовое слово"
        maxLength={MAX_CODE_WORD_LENGTH}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="off"
        secureTextEntry
      />
      <Text style={styles.noteText}>
        {isTooShort
          ? 'Не меньше 4 символов.'
          : 'Если потеряете устройство, наберите это слово в поиске на экране «Пространства» любого другого — скрытые пространства покажутся там до закрытия приложения. Сменить его можно в «Конфиденциальности».'}
      </Text>
    </View>
  );
}

interface DeviceChipsProps {
  devices: SpaceVisibilityOverview['devices'];
  selectedId: string | undefined;
  changedIds: string[];
  onChoose(deviceId: string): void;
}

function DeviceChips({ devices, selectedId, changedIds, onChoose }: DeviceChipsProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.chipScroller}
      contentContainerStyle={styles.chips}
    >
      {devices.map((device) => {
        const isSelected = device.id === selectedId;
        const textColor = isSelected ? colors.onAccent : colors.text;
        return (
          <Pressable
            key={device.id}
            style={[styles.chip, isSelected && styles.chosenChip]}
            accessibilityRole="button"
            accessibilityState={{ selected: isSelected }}
            onPress={() => onChoose(device.id)}
          >
            <MaterialCommunityIcons name={devicePlatformStyle(device).glyph} size={16} color={textColor} />
            <View style={styles.chipTexts}>
              <Text style={[styles.chipText, { color: textColor }]} numberOfLines={1}>
                {deviceDisplayName(device)}
              </Text>
              <Text style={[styles.chipDetail, { color: textColor }]} numberOfLines={2}>
                {formatOtherDeviceStatus(device) ?? 'Это устройство'}
              </Text>
            </View>
            {changedIds.includes(device.id) ? (
              <View style={[styles.dot, isSelected && styles.chosenDot]} />
            ) : null}
          </Pressable>
        );
      })}
    </ScrollView>
  );
}

const useStyles = makeStyles((colors) => ({
  title: { color: colors.text, fontSize: 18, lineHeight: 24, fontWeight: '700' },
  subtitle: { marginTop: 6, marginBottom: 8, color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  hint: { flexDirection: 'row', alignItems: 'center', gap: 8, marginTop: 6 },
  hintText: { flex: 1, color: colors.danger, fontSize: 13, lineHeight: 18 },
  codeWord: { gap: 8, marginTop: 14 },
  label: { color: colors.text, fontSize: 14, fontWeight: '600' },
  input: {
    minHeight: 48,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 12,
    backgroundColor: colors.surface,
    color: colors.text,
    fontSize: 16,
  },
  divider: { height: 1, marginVertical: 14, backgroundColor: colors.divider },
  note: { flexDirection: 'row', gap: 10, marginBottom: 16 },
  noteText: { flex: 1, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  chipScroller: { flexGrow: 0, marginHorizontal: -20 },
  chips: { gap: 8, paddingHorizontal: 20, paddingVertical: 6 },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    maxWidth: 220,
    minHeight: 36,
    paddingHorizontal: 14,
    paddingVertical: 6,
    borderRadius: 18,
    backgroundColor: colors.fillSubtle,
  },
  chosenChip: { backgroundColor: colors.accent },
  chipTexts: { flexShrink: 1 },
  chipText: { fontSize: 14, fontWeight: '500' },
  chipDetail: { fontSize: 12, lineHeight: 16 },
  dot: { width: 7, height: 7, borderRadius: 4, backgroundColor: colors.accent },
  chosenDot: { backgroundColor: colors.onAccent },
}));
