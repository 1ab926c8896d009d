import { useState } from 'react';
import { Image, Pressable, StyleSheet, Text, TextInput, View } from 'react-native';
import { useBackPress } from '@/ui/back-press';
import { ErrorLine } from '@/ui/error-line';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import appIcon from '../../../assets/logo.png';
import { useAppReviewStore } from './app-review-store';
import { SheetHeaderButton } from './app-update-sheet';
import { APP_STORES } from './install-source';
import { LIGHT, LightButton, LightSheet } from './light-sheet';

/** By number of stars. Without a rating, the space keeps the height of the line. */
const CAPTIONS = [
  ' ',
  'Очень жаль',
  'Нам есть над чем работать',
  'Неплохо, но можно лучше',
  'Рады, что нравится',
  'Спасибо, это приятно!',
];
const MAX_COMMENT_LENGTH = 1000;

/** Occasionally asks the user to rate the app. */
export function AppReviewSheet() {
  const { sent, sending, store, dismiss, openStoreReview } = useAppReviewStore();
  const name = APP_STORES[store ?? 'play'].name;
  return (
    <LightSheet label="Нравится Kestrup?" canClose={() => !sending} onClosed={dismiss}>
      <View style={styles.header}>
        <Image source={appIcon} style={styles.icon} accessible={false} />
        <View style={styles.texts}>
          <Text style={styles.title} accessibilityRole="header">
            {sent ? 'Спасибо вам!' : 'Нравится Kestrup?'}
          </Text>
          <Text style={styles.text}>
            {sent
              ? `Ваш ответ у нас. Если не сложно, оставьте отзыв и в ${name}: так о нас узнают другие.`
              : 'Ваше мнение помогает нам становиться лучше. Поставьте оценку — это займёт полминуты.'}
          </Text>
        </View>
        <SheetHeaderButton icon="x" label="Закрыть" onPress={dismiss} />
      </View>
      {sent ? (
        <>
          <LightButton label={`Оставить отзыв в ${name}`} onPress={() => void openStoreReview()} />
          <LightButton label="Позже" quiet onPress={dismiss} />
        </>
      ) : (
        <RatingForm />
      )}
    </LightSheet>
  );
}

function RatingForm() {
  const { sending, errorMessage, submit, dismiss } = useAppReviewStore();
  const [rating, setRating] = useState(0);
  const [comment, setComment] = useState('');
  useBackPress(sending, dismiss); // otherwise the sheet would stay open
  return (
    <>
      <View style={styles.stars}>
        {[1, 2, 3, 4, 5].map((star) => (
          <Pressable
            key={star}
            onPress={() => setRating(star)}
            accessibilityRole="button"
            accessibilityLabel={`Оценка ${star}`}
          >
            <MaterialCommunityIcons
              name={star <= rating ? 'star' : 'star-outline'}
              size={44}
              color={star <= rating ? '#F5B301' : '#C7C7CC'}
            />
          </Pressable>
        ))}
      </View>
      <Text style={styles.caption}>{CAPTIONS[rating]}</Text>
      {rating > 0 ? (
        <TextInput
          style={styles.comment}
          multiline
          maxLength={MAX_COMMENT_LENGTH}
          value={comment}
          onChangeText={setComment}
          placeholder={
            rating >= 4
              ? 'Что вам больше всего нравится? (необязательно)'
              : 'Что нам улучшить? (необязательно)'
          }
          placeholderTextColor={LIGHT.secondary}
          accessibilityLabel="Отзыв"
        />
      ) : null}
      <ErrorLine text={errorMessage} style={styles.error} />
      <LightButton
        label="Отправить"
        busy={sending}
        disabled={rating === 0}
        onPress={() => void submit(rating, comment)}
      />
      <LightButton label="Не сейчас" quiet disabled={sending} onPress={dismiss} />
    </>
  );
}

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'flex-start', gap: 12 },
  icon: { width: 48, height: 48, borderRadius: 12 },
  texts: { flex: 1, gap: 4 },
  title: { color: LIGHT.text, fontSize: 19, lineHeight: 25, fontWeight: '700' },
  text: { color: LIGHT.secondary, fontSize: 14, lineHeight: 20 },
  stars: { flexDirection: 'row', justifyContent: 'center', gap: 8, paddingTop: 8 },
  caption: { color: LIGHT.text, fontSize: 15, lineHeight: 20, textAlign: 'center' },
  comment: {
    minHeight: 88,
    maxHeight: 160,
    padding: 12,
    borderRadius: 12,
    backgroundColor: LIGHT.box,
    color: LIGHT.text,
    fontSize: 15,
    textAlignVertical: 'top',
  },
  error: { color: LIGHT.danger },
});
