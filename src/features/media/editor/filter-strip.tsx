import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import type { ImageFile } from '@/model/types/media';
import { FilteredImage } from './filtered-image';
import { FILTERS, type Filter } from './filters';

const THUMBNAIL = { width: 72, height: 72 };

interface FilterStripProps {
  image: ImageFile;
  selected: Filter;
  onSelect(filter: Filter): void;
}

/** The image with each filter applied. */
export function FilterStrip({ image, selected, onSelect }: FilterStripProps) {
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.strip}
      contentContainerStyle={styles.row}
    >
      {FILTERS.map((filter) => {
        const isSelected = filter === selected;
        return (
          <Pressable
            key={filter.key}
            style={styles.filter}
            onPress={() => onSelect(filter)}
            accessibilityRole="button"
            accessibilityLabel={filter.label}
            accessibilityState={{ selected: isSelected }}
          >
            <View style={[styles.thumbnail, isSelected && styles.selected]}>
              <FilteredImage image={image} matrix={filter.matrix} box={THUMBNAIL} slice />
            </View>
            <Text style={[styles.label, isSelected && styles.selectedLabel]}>{filter.label}</Text>
          </Pressable>
        );
      })}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  strip: { flexGrow: 0 },
  row: { flexGrow: 1, justifyContent: 'center', gap: 10, paddingHorizontal: 12 },
  filter: { alignItems: 'center', gap: 6 },
  thumbnail: { borderWidth: 2, borderColor: 'transparent', borderRadius: 12, overflow: 'hidden' },
  selected: { borderColor: '#FFFFFF' },
  label: { color: 'rgba(255,255,255,0.7)', fontSize: 12 },
  selectedLabel: { color: '#FFFFFF', fontWeight: '700' },
});
