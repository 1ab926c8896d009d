import { usePathname } from 'expo-router';
import { useEffect, useRef } from 'react';
import { StyleSheet, type TextInputInstance, View } from 'react-native';
import { ComposerBody } from './composer-body';
import { ComposerSheet } from './composer-sheet';
import { composerLifecycle } from './recording';

interface FeedComposerProps {
  /** Slides in from under the header of the wide feed, not from the bottom. */
  atTop?: boolean;
  /** Part of the page: always open, for posts only. */
  inline?: boolean;
}

/** Composer for a post, or for a reply to an entry of the feed. */
export function FeedComposer({ atTop = false, inline = false }: FeedComposerProps) {
  return inline ? <InlineComposer /> : <ComposerSheet atTop={atTop} />;
}

function InlineComposer() {
  const input = useRef<TextInputInstance>(null);
  const isShown = usePathname() === '/feed';
  useEffect(() => {
    composerLifecycle.update({ isInline: isShown });
    return () => composerLifecycle.update({ isInline: false });
  }, [isShown]);
  return (
    <View style={styles.inline}>
      <ComposerBody input={input} target={null} isShown={isShown} isInline onClose={() => {}} />
    </View>
  );
}

/** Aligns its edges with those of the cards. */
const styles = StyleSheet.create({ inline: { paddingTop: 8, paddingHorizontal: 12 } });
