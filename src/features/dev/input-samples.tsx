import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { Button } from '@/ui/button';
import { Card, CardTextInput } from '@/ui/cards';
import { Chip } from '@/ui/chip';
import { IconButton } from '@/ui/icon-button';
import { ListSearchField } from '@/ui/list-search-field';
import { PageCarousel, useCarousel } from '@/ui/page-carousel';
import { PillStrip } from '@/ui/pill-strip';
import {
  PillTab,
  PillTabsGroup,
  PillTabsScroller,
  pillTabsStripContentStyle,
  pillTabsStripStyle,
  usePillTabsContainerStyle,
} from '@/ui/pill-tabs';
import { ReorderableRow } from '@/ui/reorderable-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { WheelPicker } from '@/ui/wheel-picker';

export function CardSamples() {
  const [name, setName] = useState('');
  const [password, setPassword] = useState('пустельга');
  const [about, setAbout] = useState('Птицы, ветер и длинные дороги.');
  return (
    <>
      <Card divided>
        <CardTextInput value={name} onChangeText={setName} placeholder="Имя" />
        <CardTextInput value={password} onChangeText={setPassword} placeholder="Пароль" secureTextEntry />
        <CardTextInput value={about} onChangeText={setAbout} placeholder="О себе" multiline maxLength={500} />
      </Card>
      <Card invalid>
        <CardTextInput value="не адрес" onChangeText={() => {}} placeholder="Почта" />
      </Card>
      <Card confirmed>
        <CardTextInput value="+7 900 000-00-00" onChangeText={() => {}} placeholder="Телефон" />
      </Card>
      <ListSearchField value={name} onChangeText={setName} placeholder="Поиск" onClear={() => setName('')} />
    </>
  );
}

export function ButtonSamples() {
  const styles = useStyles();
  const { colors } = useTheme();
  const [isOn, setOn] = useState(true);
  return (
    <>
      <Button label="Сохранить" onPress={() => {}} />
      <Button label="Сохранить" disabled onPress={() => {}} />
      <Button label="Выключить" variant="danger" onPress={() => {}} />
      <View style={styles.toggles}>
        <Button label="Вступить" small onPress={() => {}} />
        <Button label="Отмена" variant="quiet" small onPress={() => {}} />
        <Button label="Удалить" variant="danger" small onPress={() => {}} />
        <Button label="Показать ещё" variant="link" onPress={() => {}} />
      </View>
      <View style={styles.toggles}>
        <Chip label="Пн" role="checkbox" isOn={isOn} onPress={() => setOn(!isOn)} />
        <Chip label="Вт" role="checkbox" isOn={!isOn} onPress={() => setOn(!isOn)} />
      </View>
      <View style={styles.toggles}>
        <IconButton icon="bell" label="Звук" isOn={isOn} onPress={() => setOn(!isOn)} />
        <IconButton icon="check" label="Готово" disabled onPress={() => {}} />
        <IconButton
          icon="phone"
          label="Позвонить"
          backgroundSize={40}
          backgroundColor={colors.accent}
          color={colors.onAccent}
          onPress={() => {}}
        />
        <IconButton
          icon="send"
          label="Отправить"
          busy
          backgroundSize={40}
          backgroundColor={colors.accent}
          color={colors.onAccent}
          onPress={() => {}}
        />
      </View>
      <View style={styles.toggles}>
        <Toggle value={isOn} onValueChange={setOn} accessibilityLabel="Звук" />
        <Toggle value={!isOn} onValueChange={() => setOn(!isOn)} accessibilityLabel="Тишина" />
        <Toggle value disabled accessibilityLabel="Всегда включено" />
      </View>
    </>
  );
}

const SPACES = ['Все', 'Семья', 'Работа', 'Клуб наблюдателей', 'Соседи', 'Дача', 'Архив', 'Кино', 'Музыка'];

export function PillSamples() {
  const { colors } = useTheme();
  const container = usePillTabsContainerStyle();
  const [active, setActive] = useState(0);
  const [unreadOnly, setUnreadOnly] = useState(true);
  return (
    <>
      <PillTabsScroller
        style={[pillTabsStripStyle, container]}
        contentContainerStyle={pillTabsStripContentStyle}
      >
        <PillTabsGroup>
          {SPACES.map((label, index) => (
            <PillTab
              key={label}
              index={index}
              label={label}
              active={active === index}
              badge={[0, 3, 128][index]}
              reserveBadge
              sign={index === 2 ? <Feather name="moon" size={11} color={colors.textSecondary} /> : undefined}
              onPress={() => setActive(index)}
            />
          ))}
        </PillTabsGroup>
      </PillTabsScroller>
      <View style={{ flexDirection: 'row' }}>
        <PillTab
          label="Только непрочитанные"
          icon={<Feather name="filter" size={14} color={colors.textSecondary} />}
          active={unreadOnly}
          onPress={() => setUnreadOnly(!unreadOnly)}
        />
      </View>
    </>
  );
}

const PAGES = SPACES.slice(0, 4);

/** The highlight follows the page being swiped. */
export function PageSamples() {
  const styles = useStyles();
  const [page, setPage] = useState(PAGES[0]!);
  const [width, setWidth] = useState(0);
  const carousel = useCarousel({ order: PAGES, activeId: page, onChoose: setPage, width, focused: true });
  return (
    <View onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
      <PillStrip position={carousel.position}>
        {PAGES.map((label, index) => (
          <PillTab
            key={label}
            index={index}
            label={label}
            active={page === label}
            onPress={() => setPage(label)}
          />
        ))}
      </PillStrip>
      <View style={styles.pages}>
        <PageCarousel carousel={carousel} renderPage={(id) => <Text style={styles.note}>{id}</Text>} />
      </View>
    </View>
  );
}

const createNumberOptions = (count: number) =>
  Array.from({ length: count }, (_, value) => ({ value, label: String(value).padStart(2, '0') }));
const HOURS = createNumberOptions(24);
const MINUTES = createNumberOptions(60);
const UNITS = ['минут', 'часов', 'дней', 'недель'].map((label, value) => ({ value, label }));

export function WheelSamples() {
  const styles = useStyles();
  const [hour, setHour] = useState(23);
  const [minute, setMinute] = useState(5);
  const [unit, setUnit] = useState(1);
  return (
    <Card divided>
      <View style={styles.wheels}>
        <WheelPicker
          options={HOURS}
          value={hour}
          onChange={setHour}
          loop
          width={72}
          accessibilityLabel="Часы"
        />
        <WheelPicker
          options={MINUTES}
          value={minute}
          onChange={setMinute}
          loop
          width={72}
          accessibilityLabel="Минуты"
        />
        <WheelPicker options={UNITS} value={unit} onChange={setUnit} accessibilityLabel="Единица" />
      </View>
      <Text style={styles.note} testID="wheel-values">{`${hour}:${minute}, ${UNITS[unit]?.label}`}</Text>
    </Card>
  );
}

export function ReorderSamples() {
  const styles = useStyles();
  const [items, setItems] = useState(['Семья', 'Работа', 'Клуб наблюдателей']);
  const move = (from: number, to: number) =>
    setItems((current) => {
      const next = current.filter((_, index) => index !== from);
      next.splice(to, 0, current[from]!);
      return next;
    });
  return (
    <Card>
      {items.map((item, index) => (
        <ReorderableRow key={item} index={index} count={items.length} onMove={move} onDragEnd={() => {}}>
          <Text style={styles.item}>{item}</Text>
        </ReorderableRow>
      ))}
    </Card>
  );
}

const useStyles = makeStyles((colors) => ({
  wheels: { flexDirection: 'row', gap: 8, paddingHorizontal: 16 },
  toggles: { flexDirection: 'row', gap: 14 },
  pages: { height: 60, overflow: 'hidden' },
  note: { padding: 12, color: colors.textSecondary, textAlign: 'center' },
  item: { color: colors.text, fontSize: 16 },
}));
