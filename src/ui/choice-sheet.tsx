import { ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Layer } from './layer';
import { PopIn } from './pop-in';
import { SettingsRow } from './settings-row';
import { makeStyles } from './theme/make-styles';

interface ChoiceSheetProps<Value extends string> {
  title: string;
  /** Displayed below the title. */
  explanation?: string;
  choices: readonly { value: Value; label: string; hint?: string }[];
  chosen?: Value;
  onChoose(value: Value): void;
  onClose(): void;
}

/** A choice between a few options, at the bottom of the page it covers. Render it only while it is open. */
export function ChoiceSheet<Value extends string>(props: ChoiceSheetProps<Value>) {
  const { title, explanation, choices, chosen, onChoose, onClose } = props;
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  return (
    <Layer style={styles.layer} onLeave={onClose}>
      <PopIn style={styles.sheet}>
        <View role="dialog" aria-label={title} style={styles.content}>
          <Text style={styles.title}>{title}</Text>
          {explanation ? <Text style={styles.explanation}>{explanation}</Text> : null}
          <ScrollView contentContainerStyle={{ paddingBottom: bottom + 12 }}>
            {choices.map(({ value, label, hint }) => (
              <SettingsRow
                key={value}
                title={label}
                subtitle={hint}
                chosen={value === chosen}
                onPress={() => onChoose(value)}
              />
            ))}
          </ScrollView>
        </View>
      </PopIn>
    </Layer>
  );
}

const useStyles = makeStyles((colors) => ({
  layer: { zIndex: 40, justifyContent: 'flex-end' },
  sheet: {
    width: '100%',
    maxWidth: 640,
    maxHeight: '85%',
    alignSelf: 'center',
    overflow: 'hidden',
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
  content: { flexShrink: 1 },
  title: {
    paddingHorizontal: 16,
    paddingTop: 18,
    color: colors.textSecondary,
    fontSize: 13,
    fontWeight: '600',
    textTransform: 'uppercase',
  },
  explanation: {
    paddingHorizontal: 16,
    paddingTop: 6,
    color: colors.textSecondary,
    fontSize: 14,
    lineHeight: 19,
  },
}));
