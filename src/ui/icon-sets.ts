import createIconSet from '@expo/vector-icons/createIconSet';
import ionicons from '../../assets/icons/Ionicons.json';
import material from '../../assets/icons/MaterialCommunityIcons.json';

/**
 * Icons missing from the line icons. The complete fonts weigh 1.7 MB, so
 * `scripts/generate-assets/make-icons.mjs` extracts the ones used here.
 */
export const Ionicons = createIconSet(ionicons, 'ionicons', require('../../assets/icons/Ionicons.ttf'));
export const MaterialCommunityIcons = createIconSet(
  material,
  'material-community',
  require('../../assets/icons/MaterialCommunityIcons.ttf'),
);
